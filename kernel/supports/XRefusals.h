#pragma once

struct _XDisplay; // behind the Display of the X headers, which stay out of here

namespace zel {
// Xlib ends the process at an error unless somebody handles it. While one of these lives, what the server refuses on
// its display is an answer like others. Only one thread has one at a time.
class XRefusals {
public:
    explicit XRefusals(_XDisplay* display);
    ~XRefusals();
    XRefusals(const XRefusals&) = delete;
    XRefusals& operator=(const XRefusals&) = delete;
    bool Any() const; // of all requests so far
};
}
