#include "kernel/reps/RepBeforeFrame.h"

#include "platform/framework/ZelList.h"
#include "platform/threads/ZelMutex.h"

using namespace zel;

namespace {
struct All {
    ZelMutex lock;
    list<RepBeforeFrame> reps;
};
All& GetAll()
{
    static All& all = *new All; // reps may outlive static objects
    return all;
}
}

void RepBeforeFrame::EnterFrames()
{
    std::scoped_lock lock(GetAll().lock);
    GetAll().reps.Append(this);
}

void RepBeforeFrame::LeaveFrames()
{
    std::scoped_lock lock(GetAll().lock);
    GetAll().reps.RemoveOnly(this);
}

void RepBeforeFrame::UpdateAll()
{
    std::scoped_lock lock(GetAll().lock);
    for (int i = 0; RepBeforeFrame* rep = GetAll().reps[i]; ++i) rep->UpdateBeforeFrame();
}
