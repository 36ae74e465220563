#pragma once

struct _XDisplay; // behind the Display of the X headers, which stay out of here

// Xlib ends the process at an error unless somebody handles it. While one of these lives, what the server refuses on
// its display is an answer like others. Only one thread has one at a time.
class ZelXRefusals {
public:
    explicit ZelXRefusals(_XDisplay* display);
    ~ZelXRefusals();
    ZelXRefusals(const ZelXRefusals&) = delete;
    ZelXRefusals& operator=(const ZelXRefusals&) = delete;
    bool Any() const; // of all requests so far
};
