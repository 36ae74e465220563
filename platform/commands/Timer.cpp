#include "platform/commands/Timer.h"

#include "platform/framework/ZelShortMemory.h"

#include <X11/Intrinsic.h>

#include <sys/timerfd.h>
#include <unistd.h>
#include <utility>

using namespace zel;

Timer::Timer(XtAppContext context, unsigned int milliseconds, Function function, void* data)
    : m_function(function), m_data(data)
{
    m_timeOut = XtAppAddTimeOut(
        context, milliseconds, [](XtPointer self, XtIntervalId*) { static_cast<Timer*>(self)->Expire(); }, this);
    m_file = timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK);
    if (m_file < 0) return; // no more files may be open
    itimerspec time{};
    time.it_value = {time_t(milliseconds / 1000), long(milliseconds % 1000) * 1000000 + 1}; // nothing but 0 stops it
    timerfd_settime(m_file, 0, &time, nullptr);
    m_input = XtAppAddInput(
        context, m_file, reinterpret_cast<XtPointer>(XtInputReadMask),
        [](XtPointer self, int*, XtInputId*) { static_cast<Timer*>(self)->Expire(); }, this);
}

Timer::~Timer() { Stop(); }

void Timer::Stop()
{
    if (const XtIntervalId timeOut = std::exchange(m_timeOut, 0)) XtRemoveTimeOut(timeOut);
    if (const XtInputId input = std::exchange(m_input, 0)) XtRemoveInput(input);
    if (const int file = std::exchange(m_file, -1); file >= 0) close(file);
}

void Timer::Expire()
{
    Stop();
    ZelFailWhenMemoryIsShort(false, [this] { return m_function(m_data), true; }); // nothing is thrown into the toolkit
}
