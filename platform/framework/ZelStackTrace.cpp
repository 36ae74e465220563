/*
 * Captures the calling thread's return addresses and writes them, with symbols, to a stream's
 * descriptor.
 */
#include "platform/framework/ZelStackTrace.h"

#include <algorithm>
#include <execinfo.h>
#include <iterator>
#include <unistd.h>

void ZelBasicStackTrace::Print(FILE* out, int, int) const
{
    // The symbols bypass the stream's buffer, so flushing first keeps earlier text ahead of them.
    std::fflush(out);
    backtrace_symbols_fd(m_frames, m_count, fileno(out)); // needs no memory, so it works in a failing process too
}

ZelStackTrace ZelStackTrace::GetTrace()
{
    ZelStackTrace trace;
    trace.m_count = backtrace(trace.m_frames, int(std::size(trace.m_frames)));
    return trace;
}

void ZelStackTrace::DirectTrace(FILE* out, void*, int first, int frames)
{
    ZelStackTrace trace = GetTrace();
    // With 30 frames captured and first 5, 25 remain, and the default limit cuts them to 20.
    const int skipped = std::clamp(first, 0, trace.m_count);
    std::copy(trace.m_frames + skipped, trace.m_frames + trace.m_count, trace.m_frames);
    trace.m_count = std::min(trace.m_count - skipped, frames);
    trace.Print(out);
}
