// A line is put together first and written at once, so that the lines of several threads don't mix.
#include "blas/runtime/log.hpp"

#include <sys/time.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>

namespace blas {
namespace {

class Line
{
public:
    __attribute__((format(printf, 2, 3))) void add(const char* format, ...)
    {
        va_list values;
        va_start(values, format);
        const int length = std::vsnprintf(text + used, sizeof text - used, format, values);
        va_end(values);
        used = std::min(used + std::max(length, 0), int(sizeof text) - 1);
    }
    void add(const BlasVerboseEntry& item)
    {
        if (item.kind == item.integer) add("%s=%lld", item.key, static_cast<long long>(item.number));
        else if (item.kind == item.text) add("%s=%s", item.key, item.string);
        else if (item.kind == item.milliseconds) add("%s=%lldms", item.key, static_cast<long long>(item.number));
        else add("%s=null", item.key);
    }
    void print() const { std::fputs(text, stderr); }

private:
    char text[2048];
    int used = 0;
};

}  // namespace

CallLog::Time CallLog::now()
{
    timeval time;
    gettimeofday(&time, nullptr);
    return {time.tv_sec, time.tv_usec};
}

BlasVerboseEntry CallLog::since(Time start)
{
    const Time end = now();
    return {"Elapsed Time", (end.seconds - start.seconds) * 1000 + (end.microseconds - start.microseconds) / 1000,
        BlasVerboseEntry::milliseconds};
}

void CallLog::write(CallLog log, std::initializer_list<BlasVerboseEntry> items, std::initializer_list<BlasVerboseEntry> last)
{
    Line line;
    line.add("[%s] [component=lumenar-arx-blas, version=1.26.1.RC1, name=%s]", log.level > 1 ? "Debug" : "Info", log.entry);
    if (log.level > 1) {
        const char* separator = " [";
        for (const auto& part : {items, last})
            for (const auto& item : part) {
                line.add("%s", separator);
                line.add(item);
                separator = ", ";
            }
        line.add("]");
    }
    line.add("\n");
    line.print();
}

}  // namespace blas
