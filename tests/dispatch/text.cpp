// Texts and formatted print in buffers of a known size, and messages.
#include <cerrno>
#include <climits>
#include <clocale>

#include "arx_rt.h"
#include "dispatch/loader.hpp"
#include "tests/kit/kit.hpp"

namespace {

constexpr std::size_t too_large = std::size_t(INT_MAX) + 1;

struct Result {
    int code;
    std::string text;
    bool operator==(const Result&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Result& result) { return out << result.code << " \"" << result.text << '"'; }
};

// The buffer ends where its capacity ends: a byte too many stops the program.
template <class Call> Result in_buffer(std::size_t capacity, const char* before, Call call)
{
    kit::Guarded<char> buffer(capacity);
    std::strncpy(buffer, before, capacity);
    const int code = call(buffer.data());
    EXPECT_TRUE(buffer.intact());
    return {code, std::string(buffer, strnlen(buffer, capacity))};
}

template <class... Arguments> Result print(std::size_t capacity, std::size_t count, const char* format, Arguments... arguments)
{
    return in_buffer(capacity, "old", [&](char* buffer) { return snprintf_s(buffer, capacity, count, format, arguments...); });
}

template <class... Arguments> Result print(const char* format, Arguments... arguments) { return print(64, 64, format, arguments...); }

template <class... Arguments> Result print_truncated(std::size_t capacity, const char* format, Arguments... arguments)
{
    return in_buffer(8, "old", [&](char* buffer) { return snprintf_truncated_s(buffer, capacity, format, arguments...); });
}

Result ok(const std::string& text) { return {int(text.size()), text}; }
const Result wrong = {-1, ""};

}  // namespace

TEST(Text, copy)
{
    const auto copy = [](std::size_t capacity, const char* source) {
        const auto error = in_buffer(8, "old", [&](char* buffer) { return strcpy_error(buffer, capacity, source); });
        const auto result = in_buffer(8, "old", [&](char* buffer) { return strcpy_s(buffer, capacity, source); });
        EXPECT_EQ(error, (Result{result.code, result.code ? result.text : "old"}));
        return result;
    };
    EXPECT_EQ(copy(4, "abc"), (Result{0, "abc"}));
    EXPECT_EQ(copy(3, "abc"), (Result{162, ""}));
    EXPECT_EQ(copy(INT_MAX, "abc"), (Result{0, "abc"}));
    EXPECT_EQ(copy(0, "abc"), (Result{34, "old"}));
    EXPECT_EQ(copy(too_large, "abc"), (Result{34, "old"}));
    EXPECT_EQ(copy(8, nullptr), (Result{150, ""}));
    EXPECT_EQ(strcpy_s(nullptr, 8, "abc"), 22);
    EXPECT_EQ(in_buffer(8, "abc", [](char* b) { return strcpy_s(b, 8, b); }), (Result{0, "abc"}));
    EXPECT_EQ(in_buffer(8, "abc", [](char* b) { return strcpy_s(b, 8, b + 1); }), (Result{182, ""}));
    EXPECT_EQ(in_buffer(8, "abc", [](char* b) { return strcpy_s(b + 3, 5, b); }), (Result{182, "abc"}));
    EXPECT_EQ(in_buffer(8, "abc", [](char* b) { return strcpy_s(b + 4, 4, b); }), (Result{0, "abc"}));
    EXPECT_EQ(in_buffer(8, "abcde", [](char* b) { return strcpy_s(b, 8, b + 3); }), (Result{0, "de"}));
}

TEST(Text, append)
{
    const auto append = [](std::size_t capacity, const char* before, const char* source) {
        return in_buffer(8, before, [&](char* buffer) { return strcat_s(buffer, capacity, source); });
    };
    EXPECT_EQ(append(5, "ab", "cd"), (Result{0, "abcd"}));
    EXPECT_EQ(append(4, "ab", "cd"), (Result{162, ""}));
    EXPECT_EQ(append(3, "ab", "cd"), (Result{162, ""}));
    EXPECT_EQ(append(2, "ab", "cd"), (Result{150, ""}));
    EXPECT_EQ(append(0, "ab", "cd"), (Result{34, "ab"}));
    EXPECT_EQ(append(too_large, "ab", "cd"), (Result{34, "ab"}));
    EXPECT_EQ(append(8, "ab", nullptr), (Result{150, ""}));
    EXPECT_EQ(strcat_s(nullptr, 8, "cd"), 22);
    EXPECT_EQ(in_buffer(8, "ab", [](char* b) { return strcat_s(b, 8, b); }), (Result{162, ""}));
    EXPECT_EQ(in_buffer(8, "ab", [](char* b) { return strcat_s(b, 2, b); }), (Result{150, ""}));
    EXPECT_EQ(in_buffer(8, "abcd", [](char* b) { return strcat_s(b, 8, b + 2); }), (Result{182, ""}));
    EXPECT_EQ(in_buffer(8, "abcd", [](char* b) { return strcat_s(b, 2, b + 2); }), (Result{150, ""}));
    EXPECT_EQ(in_buffer(8, "abcd", [](char* b) { return strcat_s(b + 2, 6, b); }), (Result{182, "ab"}));
    EXPECT_EQ(in_buffer(8, "a c", [](char* b) { return b[1] = 0, strcat_s(b, 8, b + 2); }), (Result{182, ""}));
}

TEST(Text, copy_and_append_paths)
{
    const std::string longest(1023, 'a'), too_long(1024, 'a');
    const struct {
        void (*function)(char*, const char*);
        std::string source, result, message;
    } cases[] = {{CopyString, longest, longest, ""}, {ConnectString, "abc", "oldabc", ""},
        {CopyString, too_long, "", "Error! strcpy_s failed, source string is: " + too_long + ", ret is 162\n"},
        {ConnectString, longest, "", "Error! strcat_s failed, target string is: " + longest + ", ret is 162\n"}};
    for (const auto& [function, source, result, message] : cases) {
        char path[1024] = "old";
        EXPECT_EQ(kit::capture([&] { function(path, source.c_str()); }).out, message);
        EXPECT_EQ(path, result);
    }
}

TEST(Text, print_in_too_little_room)
{
    EXPECT_EQ(print(1, 1, "%s", ""), ok(""));
    EXPECT_EQ(print(10, 5, "%s", "12345678"), (Result{-1, "12345"}));
    EXPECT_EQ(print(5, 10, "%s", "123456"), wrong);
    EXPECT_EQ(print(9, 8, "%s", "12345678"), ok("12345678"));
    EXPECT_EQ(print(9, 8, "%s", "123456789"), (Result{-1, "12345678"}));
    EXPECT_EQ(print(8, 8, "%s", "12345678"), wrong);
    EXPECT_EQ(print(8, 4, "%f", 1.5), (Result{-1, "1.50"}));
    EXPECT_EQ(print(9, INT_MAX - 1, "%f", 1.5), ok("1.500000"));
    EXPECT_EQ(print(8, 8, "%f", 1.5), wrong);
    EXPECT_EQ(print(8, INT_MAX, "%s", "1"), wrong);
    EXPECT_EQ(print_truncated(5, "%s", "12345678"), (Result{4, "1234"}));
    EXPECT_EQ(print_truncated(5, "%s%", "12345678"), (Result{4, "1234"}));
    EXPECT_EQ(print_truncated(8, nullptr), wrong);
    for (const std::size_t capacity : {std::size_t(0), too_large})
        EXPECT_EQ(print_truncated(capacity, "%s", "12345678"), (Result{-1, "old"}));
    EXPECT_EQ(snprintf_s(nullptr, 8, 8, "1"), -1);
    EXPECT_EQ(snprintf_truncated_s(nullptr, 8, "1"), -1);
}

TEST(Text, integers)
{
    EXPECT_EQ(print("%05d|%5-d|%-5d|%.3d|%*d", -42, 42, 42, 7, -6, 1), ok("-0042|42   |42   |007|1     "));
    EXPECT_EQ(print("%.0d|%.*d|%.0o|%#.0o|%+.2d|% d|%08.3d", 0, -1, 0, 0, 0, 5, 5, 5), ok("|0||0|+05| 5|     005"));
    EXPECT_EQ(print("%#Io|%#x|%#Ix|%#IX|%#06x|%Iu", 8L, 0, 255L, 255L, 255, -1L), ok("010|0|0xff|0XFF|0x00ff|18446744073709551615"));
    EXPECT_EQ(print("%hhd|%hu|%hhu|%I32d|%d", 200, 65537, 511, -1, INT_MIN), ok("-56|1|255|-1|-2147483648"));
    for (const char* format : {"%I64d", "%lld", "%ld", "%zd", "%jd", "%td", "%Ld", "%qd", "%Zd", "%Id", "%Ii"})
        EXPECT_EQ(print(format, LONG_MIN + 1), ok("-9223372036854775807")) << format;
    EXPECT_EQ(print("%p|%p|%8p|%010p", nullptr, 0xab, nullptr, 0xab), ok("(nil)|0xab|   (nil)|0x000000ab"));
    EXPECT_EQ(print(600, 600, "%.600d", 1).code, 512);
}

TEST(Text, numbers_look_as_the_C_library_prints_them)
{
    const auto compare = [](const std::string& format, auto value) {
        char expected[64];
        std::snprintf(expected, sizeof expected, format.c_str(), value);
        EXPECT_EQ(print(format.c_str(), value), ok(expected)) << format;
    };
    for (const std::string flags : {"%", "%-", "% ", "%+0", "%#0", "%-+ #0"})
        for (const std::string shape : {"", "30", "9.", ".3"}) {
            for (const std::string size : {"", "hh", "h", "l", "ll", "j", "z", "t"})
                for (const char conversion : {'d', 'i', 'u', 'o', 'x', 'X'})
                    for (const long value : {0L, 200L, -1L}) compare(flags + shape + size + conversion, value);
            for (const char conversion : {'e', 'E', 'f', 'F', 'g', 'G'}) {
                compare(flags + shape + conversion, -12.5);
                compare(flags + shape + 'L' + conversion, 1e10L);
            }
        }
}

TEST(Text, letters_and_texts)
{
    std::setlocale(LC_CTYPE, "C.UTF-8");
    const kit::Guarded<char> narrow(2, 'a');  // without a terminator
    const kit::Guarded<wchar_t> wide(1, L'a');
    EXPECT_EQ(print("%%|%c|%3c|%-3c|", 'a', 'b', 'c'), ok("%|a|  b|c  |"));
    EXPECT_EQ(print("%s|%.2s|%5.1s|%05s|%-3s|", nullptr, narrow.data(), "abc", "x", "y"), ok("(null)|aa|    a|    x|y  |"));
    EXPECT_EQ(print("%ls|%S|%lc|%C|%hC|%hS", L"\u00fc", L"ab", 0xfc, 0x1f600, 'x', "yz"), ok("\u00fc|ab|\u00fc|\U0001f600|x|yz"));
    EXPECT_EQ(print("%3ws|%.1ls|%ls", L"\u00fc", wide.data(), nullptr), ok("  \u00fc|a|(null)"));
    EXPECT_EQ(print("%Iq|%I", 1).text, "Iq|I");
    errno = 0;
    EXPECT_EQ(print("ab%lc", 0xd800), wrong);
    EXPECT_EQ(errno, 0);
}

TEST(Text, real_numbers)
{
    EXPECT_EQ(print("%f|%.2e|%G|%+.0f|%#.0f", 1.5, 1234.5, 1e-10, 2.0, 2.0), ok("1.500000|1.23e+03|1E-10|+2|2."));
    EXPECT_EQ(print("%llf|%5-f|%I64f|%lf", 1.5, 1.5, 1.5, 1.5), ok("1.500000|1.500000|1.500000|1.500000"));
    EXPECT_EQ(print("%Lf|%*.*f|%-*.1f|%08.2f", 1.5L, 7, 2, 1.5, 6, 1.5, -1.5), ok("1.500000|   1.50|1.5   |-0001.50"));
    EXPECT_EQ(print(514, 514, "%513.162f", 1.5).code, 513);
    EXPECT_EQ(print(400, 400, "%f", 1e308).code, 316);
    EXPECT_EQ(print(6000, 6000, "%.600f%Lf", 0.5, 1e4932L).code, 602 + 4940);
}

TEST(Text, wrong_formats)
{
    for (const char* format : {"%", "1%", "%5", "%l", "%5%", "%n", "%a", "%..1d", "%5*d", "%.-1d", "%214748370d", "%.214748370d", "%y"})
        EXPECT_EQ(print_truncated(8, format, 1, 1), wrong) << format;
    for (const int width : {INT_MIN, 214748361}) EXPECT_EQ(print_truncated(8, "%*d", width, 1), wrong);
    EXPECT_EQ(print_truncated(8, "%.*d", 214748361, 1), wrong);
    for (const char* format : {"%214748360d", "%*d"}) EXPECT_EQ(print_truncated(8, format, 214748360, 1), (Result{7, "       "}));
}

TEST(Text, messages)
{
    const auto messages = kit::capture([] {
        for (const auto report : {ArxInform, ArxCannotContinue}) report("%d of %s", 3, "four"), report(nullptr);
    });
    EXPECT_EQ(messages.err,
        "ARX INFORM: 3 of four\nARX INFORM: called with NULL message\n"
        "ARX FATAL ERROR: 3 of four\nARX FATAL ERROR: called with NULL message\n");
}
