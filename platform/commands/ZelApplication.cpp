#include "platform/commands/ZelApplication.h"

#include "platform/commands/Timer.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/commands/ZelCommand.h"
#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <memory>

using namespace zel;

namespace {
ZelApplication* s_main = nullptr;

struct TimeOut {
    ZelApplication* application;
    ZelCommand* command;
    void* data;
    void (*function)(void*);
    std::unique_ptr<Timer> timer;
};

std::vector<std::unique_ptr<TimeOut>>& TimeOuts()
{
    static auto* const timeOuts = new std::vector<std::unique_ptr<TimeOut>>;
    return *timeOuts;
}

template<class Condition> void RemoveTimeOuts(Condition condition)
{
    std::erase_if(TimeOuts(), [&](const std::unique_ptr<TimeOut>& t) { return condition(*t); });
}

void Expire(void* timeOut)
{
    auto& all = TimeOuts();
    const auto found = std::find_if(all.begin(), all.end(), [&](const auto& t) { return t.get() == timeOut; });
    if (found == all.end()) return;
    const std::unique_ptr<TimeOut> expired = std::move(*found);
    all.erase(found);
    const auto alive = ZelRef<ZelCommand>::Share(expired->command);
    expired->function(expired->data);
}
}

ZelApplication::ZelApplication(_XtAppStruct* context) : m_context(context) { s_main = this; }

ZelApplication::~ZelApplication()
{
    RemoveTimeOuts([this](const TimeOut& t) { return t.application == this; });
    if (s_main == this) s_main = nullptr;
}

ZelApplication* ZelApplication::MainApplication() { return s_main; }

void ZelApplication::AddTimeOut(int milliseconds, ZelCommand* command, void* data, void (*function)(void*))
{
    if (!function) return;
    TimeOut* timeOut = TimeOuts().emplace_back(new TimeOut{this, command, data, function}).get();
    timeOut->timer = std::make_unique<Timer>(m_context, std::max(milliseconds, 0), Expire, timeOut);
}

void ZelApplication::Forget(ZelCommand* command)
{
    RemoveTimeOuts([command](const TimeOut& t) { return t.command == command; });
}

void ZelApplication::EndTransactionSoon()
{
    if (m_endsTransaction) return;
    m_endsTransaction = true;
    AddTimeOut(0, nullptr, this, [](void* self) {
        static_cast<ZelApplication*>(self)->m_endsTransaction = false;
        const Transaction transaction;
    });
}
