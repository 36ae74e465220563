#include "platform/commands/ZelCleaner.h"

#include "platform/commands/ZelApplication.h"
#include "platform/commands/ZelCommand.h"

#include <deque>

namespace {
struct Queue {
    int openTransactions = 0;
    bool isFlushing = false;
    std::deque<ZelNotification*> notifications;
    std::deque<ZelCommand*> commands;
};

Queue& TheQueue()
{
    static Queue* const queue = new Queue;
    return *queue;
}

template<class T> void Add(std::deque<T*>& entries, T* entry)
{
    if (!entry) return;
    entries.push_back(entry);
    ZelApplication* application = ZelApplication::MainApplication();
    if (TheQueue().openTransactions == 0 && application) application->EndTransactionSoon();
}

template<class T> bool ReleaseFirst(std::deque<T*>& entries)
{
    if (entries.empty()) return false;
    T* entry = entries.front();
    entries.pop_front();
    entry->Release();
    return true;
}
}

void ZelNotifierTransactionMode(int mode, int)
{
    Queue& queue = TheQueue();
    if (mode == -1) ++queue.openTransactions;
    if (mode == 0 && queue.openTransactions > 0 && --queue.openTransactions == 0) ZelCleaner::Flush();
}

void ZelCleaner::DeleteOnTransactionEnd(ZelNotification* n) { Add(TheQueue().notifications, n); }
void ZelCleaner::DeleteOnTransactionEnd(ZelCommand* command) { Add(TheQueue().commands, command); }
void ZelCleaner::Forget(ZelCommand* command) { std::erase(TheQueue().commands, command); }

void ZelCleaner::Flush()
{
    Queue& queue = TheQueue();
    if (queue.isFlushing) return; // whoever dies may send and queue: the running flush takes that along
    queue.isFlushing = true;
    while (ReleaseFirst(queue.notifications) || ReleaseFirst(queue.commands)) {}
    queue.isFlushing = false;
}
