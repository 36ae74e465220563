#pragma once

#include <cstdio>

// The frames of a thread at one moment.
class ZelBasicStackTrace {
public:
    void Print(FILE* out, int = 0, int = 0) const;

protected:
    void* m_frames[64];
    int m_count = 0;
};

class ZelStackTrace : public ZelBasicStackTrace {
public:
    static ZelStackTrace GetTrace();
    static void DirectTrace(FILE* out, void* = nullptr, int first = 0, int frames = 20);
};
