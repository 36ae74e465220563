#include "platform/commands/ZelCommand.h"

#include "platform/commands/ZelApplication.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>

using namespace zel;

struct ZelCommand::Analysis {
    ZelCommand *receiver, *sender;
    ZelString notificationClass;
    AnalysisMethod method;
    void* data;
    unsigned long id; // never used twice
};

std::vector<ZelCommand::Analysis>& ZelCommand::Analyses()
{
    static auto* const analyses = new std::vector<Analysis>;
    return *analyses;
}

ZelCommand::ZelCommand(ZelCommand* father, const ZelString& name) : m_name(name) { SetFather(father); }

ZelCommand::~ZelCommand()
{
    std::erase_if(Analyses(), [this](const Analysis& a) { return a.receiver == this || a.sender == this; });
    ZelCleaner::Forget(this);
    ZelApplication::Forget(this);
    for (ZelCommand* child : m_children) child->m_father = nullptr;
    SetFather(nullptr);
}

void ZelCommand::SetFather(ZelCommand* father)
{
    if (m_father) std::erase(m_father->m_children, this);
    m_father = father;
    if (m_father) m_father->m_children.push_back(this);
}

void ZelCommand::SendNotification(ZelCommand* to, ZelNotification* n)
{
    if (!to || !n) return;
    const Transaction transaction; // outlives the references: whoever dies with them may still send and queue
    const auto sender = ZelRef<ZelCommand>::Share(this), receiver = ZelRef<ZelCommand>::Share(to);
    const auto notification = ZelRef<ZelNotification>::Share(n);

    to->AnalyseNotification(this, n);

    std::vector<unsigned long> matches;
    for (const Analysis& a : Analyses())
        if (a.receiver == to && a.sender == this && n->IsAKindOf(a.notificationClass)) matches.push_back(a.id);

    // Any callback may remove others, so each is looked up again before its call.
    for (const unsigned long id : matches) {
        const auto& all = Analyses();
        const auto found = std::find_if(all.begin(), all.end(), [id](const Analysis& a) { return a.id == id; });
        if (found == all.end()) continue;
        const AnalysisMethod method = found->method;
        (to->*method)(this, n, found->data);
    }
}

void ZelCommand::AnalyseNotification(ZelCommand*, ZelNotification*) {}

void ZelCommand::AddAnalysis(ZelCommand* sender, const char* notificationClass, AnalysisMethod method, void* data)
{
    static unsigned long last = 0;
    if (sender && notificationClass) Analyses().push_back({this, sender, notificationClass, method, data, ++last});
}

void ZelCommand::RemoveAnalysis(ZelCommand* sender, const char* notificationClass, AnalysisMethod method, void* data)
{
    auto& all = Analyses();
    const auto found = std::find_if(all.begin(), all.end(), [&](const Analysis& a) {
        return a.receiver == this && a.sender == sender && a.method == method && a.data == data &&
               a.notificationClass == notificationClass;
    });
    if (found != all.end()) all.erase(found);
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
