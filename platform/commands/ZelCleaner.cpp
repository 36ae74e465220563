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

template<class T> T* TakeFirst(std::deque<T*>& entries)
{
    if (entries.empty()) return nullptr;
    T* const first = entries.front();
    entries.pop_front();
    return first;
}
}

void ZelNotifierTransactionMode(int mode, int)
{
    Queue& queue = TheQueue();
    if (mode == -1) ++queue.openTransactions;
    if (mode == 0 && queue.openTransactions > 0 && --queue.openTransactions == 0) ZelCleaner::Flush();
}

void ZelCleaner::DeleteOnTransactionEnd(ZelNotification* n) { Add(TheQueue().notifications, n); }
void ZelCleaner::DeleteOnTransactionEnd(ZelCommand* command)
{
    Add(TheQueue().commands, command);
    if (command) ++command->m_queued;
}

void ZelCleaner::Forget(ZelCommand* command) { std::erase(TheQueue().commands, command); }

void ZelCleaner::Flush()
{
    Queue& queue = TheQueue();
    if (queue.isFlushing) return; // whoever dies may send and queue: the running flush takes that along
    queue.isFlushing = true;
    for (;;) {
        if (ZelNotification* const notification = TakeFirst(queue.notifications)) {
            notification->Release();
        } else if (ZelCommand* const command = TakeFirst(queue.commands)) {
            --command->m_queued; // it needn't be looked for when it dies now
            command->Release();
        } else {
            break;
        }
    }
    queue.isFlushing = false;
}
