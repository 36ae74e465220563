#pragma once

#include <pthread.h>

// One thread; derive and override Begin.
class ZelThreads {
public:
    explicit ZelThreads(const char* name, void* argument = nullptr, int = 0, int = 0, int = 0);
    ZelThreads(const ZelThreads&) = delete;
    ZelThreads& operator=(const ZelThreads&) = delete;
    virtual ~ZelThreads(); // only after Join

    virtual int Run(unsigned int stackSize = 0); // 0 when the thread started, else -1; 0 bytes: default size
    virtual int Begin(void* argument);           // the body, in the new thread
    virtual void Join();                         // returns at once when Run never succeeded

    static unsigned long GetCurrentThreadId(); // never used twice in a process, for foreign threads too
    static int GetProcessorsNumber();          // at least 1

private:
    static void* Start(void* self);

    char m_name[16]; // as much as the system shows
    void* m_argument;
    pthread_t m_thread{};
    bool m_started = false;
};

void ZelSleep(int milliseconds);
