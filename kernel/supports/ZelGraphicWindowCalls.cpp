#include "kernel/supports/ZelGraphicWindow.h"

#include "platform/commands/Timer.h"

#include <algorithm>
#include <memory>
#include <vector>

using namespace zel;

namespace {

struct DelayedCall {
    ZelBaseUnknown* target;
    ZelGraphicWindow::DelayedOperation operation;
    void* data;
};

// A pending call. Those of all windows stand in one list, in the order of scheduling.
struct TimeOutData {
    ZelGraphicWindow* window;
    DelayedCall call;
    unsigned long id;
    std::unique_ptr<Timer> timer;
};

using TimeOuts = std::vector<std::unique_ptr<TimeOutData>>;

TimeOuts& Pending()
{
    static auto* const pending = new TimeOuts; // windows may close until the very end
    return *pending;
}

// Takes out what can't run any more.
template<class Condition> void Cancel(Condition condition)
{
    std::erase_if(Pending(), [&](const std::unique_ptr<TimeOutData>& timeOut) { return condition(*timeOut); });
}

void RunDelayed(void* clientData)
{
    const auto entry = std::ranges::find(Pending(), clientData, [](const auto& timeOut) { return timeOut.get(); });
    if (entry == Pending().end()) return;
    const std::unique_ptr<TimeOutData> timeOut = std::move(*entry);
    Pending().erase(entry);

    const auto alive = ZelRef<ZelGraphicWindow>::Share(timeOut->window);
    const DelayedCall& call = timeOut->call;
    (call.target->*call.operation)(call.data);
}

} // namespace

unsigned long ZelGraphicWindow::SetDelayedCall(unsigned int milliseconds, ZelBaseUnknown* target,
                                               DelayedOperation operation, void* data)
{
    if (!m_appContext || !target) return 0;
    static unsigned long s_lastId = 0;
    auto& timeOut = Pending().emplace_back(new TimeOutData{this, {target, operation, data}, ++s_lastId});
    timeOut->timer = std::make_unique<Timer>(m_appContext, milliseconds, RunDelayed, timeOut.get());
    return timeOut->id;
}

void ZelGraphicWindow::CancelDelayedCall(unsigned long id)
{
    if (id) Cancel([&](const TimeOutData& timeOut) { return timeOut.id == id; });
}

void ZelGraphicWindow::CancelAllDelayedCall()
{
    Cancel([&](const TimeOutData& timeOut) { return timeOut.window == this; });
}
