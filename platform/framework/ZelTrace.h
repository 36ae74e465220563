// Channels for diagnosis, and the last words of a failing process.
#pragma once

// A named channel; all objects of one name share one switch: the variable "ZelTraces", a list with ":" or "*".
class ZelTrace {
public:
    ZelTrace(const char* channel, const char* comment, int mode = 0, const char* output = "STDERR", int size = 1024);
    int IsActive() const { return m_active; }
    void Print(const char* format, ...) __attribute__((format(printf, 2, 3))); // nothing while off

private:
    int m_active;
};

int ZelDevelopmentStage();                                         // 1 while "ZelTraces" is set, else 0
int ZelSysGetBatchMode();                                          // 0; 2 would mean a process without graphics
void ZelSysLogAbend(const char* message);                          // writes a line to standard error and returns
void ZelCheckFailed(const char* text, const char* file, int line); // the same
[[noreturn]] void ZelFatalError(const char* text, const char* file, int line); // prints, then abort
