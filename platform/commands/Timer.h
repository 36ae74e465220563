#pragma once

struct _XtAppStruct; // behind Xt's XtAppContext: no Xt header needed here

namespace zel {
// Calls a function once from the event loop, after some milliseconds. Xt alone goes by the clock on the wall: when that
// is set back by an hour, its timeouts come an hour late.
class Timer {
public:
    using Function = void (*)(void* data);
    Timer(_XtAppStruct* context, unsigned int milliseconds, Function function, void* data);
    ~Timer(); // calls it off
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;

private:
    void Stop();
    void Expire(); // the function may end this

    const Function m_function;
    void* const m_data;
    unsigned long m_timeOut = 0, m_input = 0; // whichever comes first
    int m_file = -1;
};
}
