#include "kernel/frames/ZelPassContainer.h"

#include "kernel/frames/ZelFrameData.h"

#include <memory>
#include <vector>

ZelPassContainer::~ZelPassContainer()
{
    for (int i = 0; i < m_children.Count(); ++i) {
        m_children[i]->SetTimeResponsible(nullptr); // frames may hold it longer
        m_children[i]->Release();
    }
}

void ZelPassContainer::AddChildPass(ZelPass* pass)
{
    if (!pass) return;
    pass->SetTimeResponsible(this);
    if (m_children.Locate(pass) >= 0) return;
    auto owned = ZelRef<ZelPass>::Take(pass);
    m_children.Append(pass);
    owned.Detach();
}

void ZelPassContainer::RemoveChildPass(ZelPass* pass)
{
    if (!pass) return;
    pass->SetTimeResponsible(nullptr);
    m_children.Remove(pass);
}

bool ZelPassContainer::Holds(const ZelMetaClass* kind) const
{
    for (int i = 0; i < m_children.Count(); ++i) {
        const ZelPass& pass = *m_children[i];
        if (pass.IsAKindOf(kind)) return true;
        if (pass.IsAKindOf(MetaObject()) && static_cast<const ZelPassContainer&>(pass).Holds(kind)) return true;
    }
    return false;
}

void ZelPassContainer::ComputeIDs(int* counter)
{
    if (!counter) return;
    ZelPass::ComputeIDs(counter);
    for (int i = 0; i < m_children.Count(); ++i) m_children[i]->ComputeIDs(counter);
}

ZelString ZelPassContainer::DescribeWithChildren(const char* kind) const
{
    ZelString text = ZelString(GetName()) + kind;
    for (int i = 0; i < m_children.Count(); ++i) (text += m_children[i]->GetDescription()) += ",";
    return text;
}

// --- Resources ---

ZelListValZelVisualizationResource ZelPassContainer::GetPassResourcesToLock()
{
    ZelListValZelVisualizationResource all;
    for (int i = 0; i < m_children.Count(); ++i) all.Append(m_children[i]->GetPassResourcesToLock());
    all.RemoveDuplicates();
    return all;
}

ZelListValZelVisualizationResource ZelPassContainer::GetPassResourcesToUnlock()
{
    ZelListValZelVisualizationResource all;
    for (int i = 0; i < m_children.Count(); ++i) all.Append(m_children[i]->GetPassResourcesToUnlock());
    all.RemoveDuplicates();
    return all;
}

// --- Times ---

void ZelPassContainer::OneOfYourPassIsBeginning(ZelFrameData* frame)
{
    if (!frame) return;
    std::scoped_lock lock(m_mutex);
    int begun = 0;
    frame->GetNbBegunChildren(begun, GetID());
    frame->SetNbBegunChildren(++begun, GetID());
    if (begun == 1) PreExecute(frame);
}

void ZelPassContainer::OneOfYourPassIsEnding(ZelFrameData* frame)
{
    if (!frame) return;
    std::scoped_lock lock(m_mutex);
    int begun = 0, ended = 0;
    frame->GetNbBegunChildren(begun, GetID());
    frame->GetNbEndedChildren(ended, GetID());
    frame->SetNbEndedChildren(++ended, GetID());
    if (begun != m_children.Count() || ended != begun) return;

    PostExecute(frame);
    frame->SetNbBegunChildren(0, GetID()); // the frame may run this group again
    frame->SetNbEndedChildren(0, GetID());
}

void ZelPassContainer::ComputeDurationTree(ZelVizDuration& tree, ZelFrameData* frame)
{
    ZelPass::ComputeDurationTree(tree, frame);
    std::vector<std::unique_ptr<ZelVizDuration>> nodes;
    for (int i = 0; i < m_children.Count(); ++i) {
        if (!m_children[i]->GetDisplayTimeFlag()) continue;
        nodes.push_back(std::make_unique<ZelVizDuration>(nullptr));
        m_children[i]->ComputeDurationTree(*nodes.back(), frame);
    }
    if (nodes.size() == 1) { // a group of one is that one
        tree = *nodes[0];
        return;
    }
    for (auto& node : nodes) {
        tree.AddChild(node.get());
        node.release();
    }
}

// --- Kinds ---

void ZelPassContainerAtomic::Execute(ZelFrameData* frame)
{
    for (int i = 0; i < m_children.Count(); ++i) m_children[i]->Run(frame);
}

void ZelPassContainerGeneral::ComputeIDs(int*)
{
    int counter = 0;
    ZelPassContainerSerial::ComputeIDs(&counter);
}

list<ZelPass> ZelPassContainerParallel::GetSubPasses()
{
    list<ZelPass> all;
    for (int i = 0; i < m_children.Count(); ++i) {
        const list<ZelPass> passes = m_children[i]->GetSubPasses();
        for (int j = 0; j < passes.Count(); ++j) all.Append(passes[j]);
    }
    return all;
}
