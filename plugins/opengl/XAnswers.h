#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <set>

struct _XDisplay; // behind the Display of the X headers, which stay out of here
struct _XInternalAsync;

namespace zel {
// A connection on which errors are answers: what the server refuses is counted, and when the server goes, that is
// noted. Handlers of the application know nothing of this connection, and Xlib would end the process after them. It
// also hears when windows of other connections end. Ends after the display.
class XAnswers {
public:
    explicit XAnswers(_XDisplay* display);
    ~XAnswers();
    XAnswers(const XAnswers&) = delete;
    XAnswers& operator=(const XAnswers&) = delete;

    int CountRefusals(); // of all requests so far
    bool IsLost() const { return m_lost; }

    void Watch(unsigned long window);
    bool HasWindow(unsigned long window); // a watched one, by what has arrived: doesn't wait for the server

private:
    void ReadEnds();

    _XDisplay* const m_display;
    std::unique_ptr<_XInternalAsync> m_handler;
    std::atomic<int> m_refusals{0};
    std::atomic<bool> m_lost{false};
    std::mutex m_windowsLock;
    std::set<unsigned long> m_windows; // watched ones that haven't ended
};
}
