#include "platform/commands/ZelCommand.h"

#include "platform/commands/ZelApplication.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <unordered_set>
#include <utility>
#include <vector>

using namespace zel;

struct ZelCommand::Analysis {
    ZelCommand* receiver;
    ZelString notificationClass;
    AnalysisMethod method;
    void* data;
    unsigned long id; // never used twice
};

// Kept by the sender. The receiver knows whom it hears, so that either may end first.
struct ZelCommand::Callbacks {
    std::vector<Analysis> sent;
    std::unordered_set<ZelCommand*> heard;
};

ZelCommand::Callbacks& ZelCommand::GetCallbacks()
{
    if (!m_callbacks) m_callbacks = std::make_unique<Callbacks>();
    return *m_callbacks;
}

ZelCommand::ZelCommand(ZelCommand* father, const ZelString& name) : m_name(name) { SetFather(father); }

ZelCommand::~ZelCommand()
{
    if (m_callbacks) {
        for (const Analysis& a : m_callbacks->sent) a.receiver->m_callbacks->heard.erase(this);
        for (ZelCommand* sender : m_callbacks->heard)
            std::erase_if(sender->m_callbacks->sent, [this](const Analysis& a) { return a.receiver == this; });
    }
    if (m_queued > 0) ZelCleaner::Forget(this);
    ZelApplication::Forget(this);
    while (m_firstChild) m_firstChild->SetFather(nullptr);
    SetFather(nullptr);
}

void ZelCommand::SetFather(ZelCommand* father)
{
    if (m_father) {
        (m_previous ? m_previous->m_next : m_father->m_firstChild) = m_next;
        if (m_next) m_next->m_previous = m_previous;
    }
    m_father = father;
    m_previous = nullptr;
    m_next = father ? std::exchange(father->m_firstChild, this) : nullptr;
    if (m_next) m_next->m_previous = this;
}

void ZelCommand::SendNotification(ZelCommand* to, ZelNotification* n)
{
    if (!to || !n) return;
    const Transaction transaction; // outlives the references: whoever dies with them may still send and queue
    const auto sender = ZelRef<ZelCommand>::Share(this), receiver = ZelRef<ZelCommand>::Share(to);
    const auto notification = ZelRef<ZelNotification>::Share(n);

    to->AnalyseNotification(this, n);

    if (!m_callbacks) return;
    const std::vector<Analysis>& all = m_callbacks->sent;
    std::vector<unsigned long> matches;
    for (const Analysis& a : all)
        if (a.receiver == to && n->IsAKindOf(a.notificationClass)) matches.push_back(a.id);

    // Any callback may remove others, so each is looked up again before its call.
    for (const unsigned long id : matches) {
        const auto found = std::ranges::find(all, id, &Analysis::id);
        if (found == all.end()) continue;
        const AnalysisMethod method = found->method;
        (to->*method)(this, n, found->data);
    }
}

void ZelCommand::AnalyseNotification(ZelCommand*, ZelNotification*) {}

void ZelCommand::AddAnalysis(ZelCommand* sender, const char* notificationClass, AnalysisMethod method, void* data)
{
    static unsigned long last = 0;
    if (!sender || !notificationClass) return;
    std::vector<Analysis>& sent = sender->GetCallbacks().sent;
    sent.push_back({this, notificationClass, method, data, ++last});
    try {
        GetCallbacks().heard.insert(sender);
    } catch (...) { // both know each other, or neither does
        sent.pop_back();
        throw;
    }
}

void ZelCommand::RemoveAnalysis(ZelCommand* sender, const char* notificationClass, AnalysisMethod method, void* data)
{
    if (!m_callbacks || !m_callbacks->heard.contains(sender)) return;
    std::vector<Analysis>& sent = sender->m_callbacks->sent;
    const auto found = std::ranges::find_if(sent, [&](const Analysis& a) {
        return a.receiver == this && a.method == method && a.data == data && a.notificationClass == notificationClass;
    });
    if (found != sent.end()) sent.erase(found);
    if (std::ranges::find(sent, this, &Analysis::receiver) == sent.end()) m_callbacks->heard.erase(sender);
}

void ZelCommand::RequestDelayedDestruction()
{
    if (m_destructionRequested) return;
    m_destructionRequested = true;
    ZelCleaner::DeleteOnTransactionEnd(this);
}

ZelBaseUnknown* ZelCommand::SendCommandSpecificObject(const char*, ZelNotification*) { return nullptr; }

int ZelCommand::IsCapture() const
{
    const ZelRecord* record = ZelRecord::GetMain();
    return record ? record->IsCapture() : 0;
}

int ZelCommand::IsReplay() const
{
    const ZelRecord* record = ZelRecord::GetMain();
    return record ? record->IsReplay() : 0;
}

ZelCommand* ZelCommandSelector::GetCommandSelectorInstance()
{
    static ZelCommand* const selector = new ZelCommandSelector;
    return selector;
}

void ZelCommandDeletion(ZelCommand* command)
{
    if (command) command->RequestDelayedDestruction();
}
