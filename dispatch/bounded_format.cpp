// A printf that never writes past the room it is given.
//
// An item of the format is read into an Item record first and printed from that. Integers, characters and texts are written
// here; a real number goes to the C library with a format made from the record, straight into the room that is left. Nothing
// is allocated.
#include "dispatch/bounded_format.hpp"

#include <algorithm>
#include <climits>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <cwchar>
#include <string_view>

namespace {

constexpr long long largest_width = 214748360;

constexpr std::string_view flag_letters = "+ -0#";

struct Item {
    bool flags[flag_letters.size()] = {};
    long long width = 0, precision = -1;  // precision -1: none
    bool char_size = false, short_size = false, long_size = false, long_long_size = false, pointer_size = false, other_64_bits = false;
    bool wide = false, long_double = false;

    bool& flag(char letter) { return flags[flag_letters.find(letter)]; }
    bool flag(char letter) const { return flags[flag_letters.find(letter)]; }

    // Sizes can be combined; the first in this order counts.
    int bits() const
    {
        return long_long_size || pointer_size || long_size ? 64 : char_size ? 8 : short_size ? 16 : other_64_bits ? 64 : 32;
    }
    bool is_wide(bool capital) const { return long_size || wide || (capital && !short_size); }
};

bool is_one_of(std::string_view letters, char letter) { return letters.find(letter) != letters.npos; }

class Printer
{
public:
    Printer(BoundedOutStream& out, va_list list) : out(out) { va_copy(arguments, list); }
    Printer(const Printer&) = delete;
    ~Printer() { va_end(arguments); }

    int print(const char* format)
    {
        for (at = format; good && *at;) {
            if (*at != '%') {
                const char* const next = strchrnul(at, '%');
                write({at, next});
                at = next;
            } else if (*++at == '%') {
                write({at++, 1});
            } else if (Item item; read_width(item) && read_precision(item) && read_sizes(item)) {
                print_item(item, *at ? *at++ : '\0');
            }
        }
        return good ? count : -1;
    }

private:
    // ---- Reading: true as long as the item goes on ----

    // Flags and width come in any order, as in "%5-d". A later width replaces an earlier one, except that digits never replace
    // a width from the argument list.
    bool read_width(Item& item)
    {
        bool in_width = false, listed = false;
        for (; good; ++at) {
            if (*at == '*' && !in_width) {
                const long long width = va_arg(arguments, int);
                if (width < 0) item.flag('-') = true;
                item.width = width < 0 ? -width : width;
                good = item.width <= largest_width;
                in_width = listed = true;
            } else if (in_width ? is_digit() : is_digit() && *at != '0') {
                if (!in_width && !listed) item.width = 0;
                if (!listed) append_digit(item.width);
                in_width = true;
            } else if (is_one_of(flag_letters, *at)) {
                item.flag(*at) = true;
                in_width = false;
            } else {
                break;
            }
        }
        return good;
    }

    bool read_precision(Item& item)
    {
        if (*at != '.') return true;
        item.precision = 0;
        const bool listed = *++at == '*';
        if (listed) {
            ++at;
            item.precision = std::max(va_arg(arguments, int), -1);
            good = item.precision <= largest_width;
        }
        for (; is_digit(); ++at)
            if (!listed) append_digit(item.precision);
        return good;
    }

    bool is_digit() const { return *at >= '0' && *at <= '9'; }

    void append_digit(long long& number)
    {
        good &= number <= largest_width / 10;
        if (good) number = number * 10 + (*at - '0');
    }

    bool read_sizes(Item& item)
    {
        for (;; ++at) {
            switch (*at) {
                case 'h':
                    (skip("h") ? item.char_size : item.short_size) = true;
                    break;
                case 'l':
                    (skip("l") ? item.long_long_size : item.long_size) = true;
                    break;
                case 'L':
                case 'q':
                    item.long_long_size = item.long_double = true;
                    break;
                case 'j':
                case 't':
                case 'z':
                case 'Z':
                    item.other_64_bits = true;
                    break;
                case 'w':
                    item.wide = true;
                    break;
                case 'N':
                    break;
                case 'I':
                    if (!read_pointer_size(item)) return false;
                    break;
                default:
                    return true;
            }
        }
    }

    // An I is a size before 64, 32 and the integer conversions. Elsewhere it is an ordinary letter, and the item is dropped.
    bool read_pointer_size(Item& item)
    {
        item.pointer_size = !skip("32");
        if (!item.pointer_size || skip("64") || is_one_of("Xdioux", at[1])) return true;
        write({at++, 1});
        return false;
    }

    // Steps over a text that follows the present letter.
    bool skip(std::string_view text)
    {
        const bool follows = !std::strncmp(at + 1, text.data(), text.size());
        if (follows) at += text.size();
        return follows;
    }

    // ---- Printing ----

    void print_item(const Item& item, char conversion)
    {
        if (is_one_of("diopuxX", conversion)) print_integer(item, conversion);
        else if (is_one_of("eEfFgG", conversion) && item.long_double) print_real(item, conversion, va_arg(arguments, long double));
        else if (is_one_of("eEfFgG", conversion)) print_real(item, conversion, va_arg(arguments, double));
        else if (is_one_of("cC", conversion)) print_letter(item, va_arg(arguments, int), item.is_wide(conversion == 'C'));
        else if (is_one_of("sS", conversion) && item.is_wide(conversion == 'S')) print_text(item, text_argument(item, L"(null)", wcsnlen));
        else if (is_one_of("sS", conversion)) print_text(item, text_argument(item, "(null)", strnlen));
        else good = false;
    }

    void print_integer(const Item& item, char conversion)
    {
        const bool pointer = conversion == 'p', is_signed = is_one_of("di", conversion), hexadecimal = is_one_of("pxX", conversion);
        std::uint64_t value = integer_argument(pointer ? 64 : item.bits(), is_signed);
        if (pointer && !value) return print_text(item, std::string_view("(nil)"));
        const bool negative = is_signed && std::int64_t(value) < 0;
        if (negative) value = -value;

        std::string_view prefix;
        if (is_signed) prefix = negative ? "-" : item.flag('+') ? "+" : item.flag(' ') ? " " : "";
        if (hexadecimal && value && (pointer || item.flag('#'))) prefix = conversion == 'X' ? "0X" : "0x";

        char buffer[22];  // 64 bits in octal
        char *const end = buffer + sizeof buffer, *first = end;
        const unsigned radix = hexadecimal ? 16 : conversion == 'o' ? 8 : 10;
        for (; value; value /= radix) *--first = (conversion == 'X' ? "0123456789ABCDEF" : "0123456789abcdef")[value % radix];
        const bool leading_zero = conversion == 'o' && item.flag('#');
        print_digits(item, prefix, {first, end}, pointer ? -1 : item.precision, leading_zero);
    }

    // The precision is the least number of digits. Without one, the width can be filled with zeros.
    void print_digits(const Item& item, std::string_view prefix, std::string_view digits, long long precision, bool leading_zero)
    {
        const long long length = prefix.size() + digits.size();
        long long zeros = (precision < 0 ? 1 : std::min(precision, 512LL)) - (long long)digits.size();
        if (precision < 0 && item.flag('0') && !item.flag('-')) zeros = std::max(zeros, item.width - length);
        zeros = std::max(zeros, leading_zero ? 1LL : 0LL);
        pad(item, length + zeros, [&] {
            write(prefix);
            fill('0', zeros);
            write(digits);
        });
    }

    std::uint64_t integer_argument(int bits, bool is_signed)
    {
        const std::int64_t value = bits == 64 ? va_arg(arguments, std::int64_t) : va_arg(arguments, int);
        const int unused = 64 - bits;
        return is_signed ? value << unused >> unused : std::uint64_t(value) << unused >> unused;
    }

    template <class Letter, class Length> std::basic_string_view<Letter> text_argument(const Item& item, const Letter* null, Length length)
    {
        const Letter* text = va_arg(arguments, const Letter*);
        if (!text) text = null;
        return {text, length(text, item.precision < 0 ? PTRDIFF_MAX / sizeof(Letter) : item.precision)};
    }

    void print_letter(const Item& item, int letter, bool is_wide)
    {
        const char narrow = char(letter);
        const wchar_t wide = letter;
        is_wide ? print_text(item, std::wstring_view(&wide, 1)) : print_text(item, std::string_view(&narrow, 1));
    }

    // The width counts letters, the output bytes.
    template <class Letter> void print_text(const Item& item, std::basic_string_view<Letter> text)
    {
        pad(item, text.size(), [&] { write(text); });
    }

    // Rebuilding the format leaves no size or order in it that the C library reads differently.
    template <class Real> void print_real(const Item& item, char conversion, Real value)
    {
        char format[12], *next = format;
        *next++ = '%';
        for (const char letter : flag_letters)
            if (item.flag(letter)) *next++ = letter;
        next = stpcpy(next, item.long_double ? "*.*L" : "*.*");
        *next++ = conversion;
        *next = 0;
        const int length = std::snprintf(out.next, out.free, format, int(item.width), int(item.precision), value);
        good = length >= 0;
        if (good) take(length);
    }

    // ---- Writing ----

    template <class Body> void pad(const Item& item, long long length, Body body)
    {
        if (!item.flag('-')) fill(' ', item.width - length);
        body();
        if (item.flag('-')) fill(' ', item.width - length);
    }

    void fill(char letter, long long times)
    {
        if (times <= 0 || !good) return;
        std::memset(out.next, letter, std::min<long long>(times, out.free));
        take(times);
    }

    void write(std::string_view text)
    {
        if (!good) return;
        std::memcpy(out.next, text.data(), std::min<std::size_t>(text.size(), out.free));
        take(text.size());
    }

    void write(std::wstring_view text)
    {
        for (const wchar_t letter : text) {
            char bytes[MB_LEN_MAX];
            std::mbstate_t state = {};
            const std::size_t length = std::wcrtomb(bytes, letter, &state);
            good &= length != std::size_t(-1);
            if (!good) return;
            write(std::string_view(bytes, length));
        }
    }

    void take(long long length)
    {
        if (length > out.free) {
            out.free = -1;
            good = false;
        } else {
            out.free -= int(length);
            out.next += length;
            count += int(length);
        }
    }

    BoundedOutStream& out;
    va_list arguments;
    const char* at = nullptr;
    int count = 0;
    bool good = true;
};

}  // namespace

int bounded_format_engine(BoundedOutStream& out, const char* format, va_list arguments) { return Printer(out, arguments).print(format); }
