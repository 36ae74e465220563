#pragma once

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

// Runs the work in a process of its own. It must not rely on threads of this one.
template<class Work> pid_t StartChild(Work&& work)
{
    const pid_t child = fork();
    if (child == 0) _exit(std::forward<Work>(work)());
    return child;
}

inline int WaitForChild(pid_t child) // its exit code, or -1 when a signal ended it
{
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

inline void KillChild(pid_t child)
{
    kill(child, SIGKILL);
    WaitForChild(child);
}
