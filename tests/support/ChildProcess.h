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

// Lets a process of its own save states 1, 2, 3 ... and kills it somewhere in the middle of a later save, however fast
// the machine is. Answers the last state that was surely saved; 0: saving has failed.
template<class Save> int SaveUntilKilled(int saves, unsigned int microsecondsMore, Save&& save)
{
    int ends[2];
    if (pipe(ends) != 0) return 0;
    const pid_t writer = StartChild([&] {
        for (char done = 0; save();)
            if (write(ends[1], &done, 1) != 1) break;
        return 1;
    });
    close(ends[1]);
    int saved = 0;
    for (char done; saved < saves && read(ends[0], &done, 1) == 1;) ++saved;
    usleep(microsecondsMore); // into the next one
    KillChild(writer);
    for (char done; read(ends[0], &done, 1) == 1;) ++saved;
    close(ends[0]);
    return saved;
}
