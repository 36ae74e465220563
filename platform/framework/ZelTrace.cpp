/*
 * Switches diagnostic channels by an environment variable and writes messages to standard error. A
 * ZelTrace reads the variable once, when it is made, so later changes do not reach it.
 */
#include "platform/framework/ZelTrace.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <string_view>

namespace {
// Only whole names match: in "Draw:Paint" the channel "Paint" is found, "Pai" is not.
bool IsNamed(std::string_view channels, std::string_view channel)
{
    while (!channels.empty()) {
        const std::string_view name = channels.substr(0, channels.find(':'));
        if (name == "*" || name == channel) return true;
        // The ":" goes along with its name, except after the last one, where removing one more
        // than remains would be undefined.
        channels.remove_prefix(name.size() < channels.size() ? name.size() + 1 : name.size());
    }
    return false;
}
}

ZelTrace::ZelTrace(const char* channel, const char*, int, const char*, int)
{
    const char* channels = std::getenv("ZelTraces");
    m_active = channels && channel && IsNamed(channels, channel);
}

void ZelTrace::Print(const char* format, ...)
{
    if (!m_active) return;
    va_list arguments;
    va_start(arguments, format);
    std::vfprintf(stderr, format, arguments);
    va_end(arguments);
}

int ZelDevelopmentStage() { return std::getenv("ZelTraces") != nullptr; }
int ZelSysGetBatchMode() { return 0; }
void ZelSysLogAbend(const char* message) { std::fprintf(stderr, "%s\n", message ? message : ""); }

void ZelCheckFailed(const char* text, const char* file, int line)
{
    std::fprintf(stderr, "%s:%d: %s\n", file ? file : "", line, text ? text : "");
}

void ZelFatalError(const char* text, const char* file, int line)
{
    ZelCheckFailed(text, file, line);
    std::abort();
}
