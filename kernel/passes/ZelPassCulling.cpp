#include "kernel/passes/ZelPassCulling.h"

#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/filters/ZelVisFilter.h"
#include "kernel/filters/l_ZelVisFilter.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/frames/ZelShadowMappingTrace.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/passes/ZelPassHighlight.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <map>
#include <vector>

namespace {
// The boxes that show how the views of lights were fitted, part of the main viewpoint while it is recorded.
class ShadowFits {
public:
    explicit ShadowFits(ZelFrameData& frame) : m_viewpoint(frame.Get3DViewpointWithEffectList()[0])
    {
        const list<ZelDataShadowMapping>& data = frame.GetShadowDataList();
        if (ShowsShadowFits() && data.Count()) m_boxes = data[0]->GetShadowMappingDebugRep();
        if (m_viewpoint && m_boxes) m_viewpoint->AddRep(m_boxes);
    }
    ~ShadowFits()
    {
        if (m_viewpoint && m_boxes) m_viewpoint->RemoveRep(m_boxes);
    }
    ShadowFits(const ShadowFits&) = delete;
    ShadowFits& operator=(const ShadowFits&) = delete;

private:
    Zel3DViewpoint* const m_viewpoint;
    Zel3DBagRep* m_boxes = nullptr;
};

// Shows what the paths lead to, and nothing else.
class OnlyPaths : public l_ZelVisFilter {
public:
    explicit OnlyPaths(const list<ZelRepPath>& paths)
    {
        for (int i = 0; i < paths.Count(); ++i) {
            if (!paths[i]->IsValid()) continue;
            Node* node = &m_root;
            for (int k = 0; k < paths[i]->Size(); ++k) node = &node->sons[(*paths[i])[k]];
            node->isEnd = true;
        }
    }
    bool IsFiltered(ZelRep& rep, ZelRender&) override
    {
        const Node* const node = m_way.back();
        return node && !node->sons.contains(&rep);
    }
    void FilterRepresentation(ZelRep& rep, ZelRender&) override
    {
        const Node* node = m_way.back();
        if (node) node = &node->sons.find(&rep)->second;
        m_way.push_back(node && !node->isEnd ? node : nullptr);
    }
    void EndFilterRepresentation(ZelRep&, ZelRender&) override { m_way.pop_back(); }

private:
    struct Node {
        std::map<const ZelRep*, Node> sons;
        bool isEnd = false;
    };
    Node m_root;
    std::vector<const Node*> m_way{&m_root}; // to the rep that the walk is in; null below an end
};

class OnlyPathsFilter : public ZelVisFilter {
public:
    explicit OnlyPathsFilter(const list<ZelRepPath>& paths)
    {
        SetLetter(ZelRef<l_ZelVisFilter>::Take(new OnlyPaths(paths)).Get());
    }
};
}

ZelPassCulling::ZelPassCulling(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    // It was locked for what the support holds of this frame until now: the picture of the occluders, the sprites.
    if (support && (support->GetOcclusionMode() || support->GetSpritesActivation())) UnlockSupport();
}

void ZelPassCulling::PreExecute(ZelFrameData* frame)
{
    ZelPass::PreExecute(frame);
    ZelVisuContext* const context = m_support ? m_support->GetVisuContext() : nullptr;
    if (!context) return;
    ZelVisGPUStorageManager* const storage = context->GetGPUStorageManager();
    if (storage) storage->IncreaseFrameCounter();
    if (!frame) return;
    frame->SetGPUStorageManager(storage); // for the drawing too
    frame->SetTexturesStorageManager(context->GetTexturesStorageManager());
}

std::unique_ptr<ZelCullingRender> ZelPassCulling::CreateRender(const ZelFrameData& frame) const
{
    std::unique_ptr<ZelCullingRender> render(m_support->CreateCullingRender());
    if (!render) return nullptr;
    render->SetGPUStorageManager(frame.GetGPUStorageManager());
    render->SetTexturesStorageManager(frame.GetTexturesStorageManager());
    render->LeaveOutHidden();
    if (ZelPassHighlight::ReplacesColor(frame)) render->DisableMain3DHighlight();
    return render;
}

bool ZelPassCulling::HasSprites() const
{
    void *colors = nullptr, *depths = nullptr;
    if (m_support->GetSpritesActivation()) m_support->GetSprites(&colors, &depths);
    return colors || depths;
}

void ZelPassCulling::Execute(ZelFrameData* frame)
{
    if (!m_support || !frame) return;
    const std::unique_ptr<ZelCullingRender> render = CreateRender(*frame);
    if (!render) return;

    const ShadowFits fits(*frame);
    if (HasSprites())
        DrawOverSprites(*render, *frame);
    else
        m_support->DrawWithRender(*render, frame->GetMainViewpointList());
}

// There is a picture of all viewpoints up to the main one. Of that one, only what was left out is drawn anew, as in any
// other frame.
void ZelPassCulling::DrawOverSprites(ZelCullingRender& render, ZelFrameData& frame)
{
    list<ZelViewpoint>& viewpoints = frame.GetMainViewpointList();
    ZelViewpoint* main = frame.Get3DViewpointWithEffectList()[0];
    list<ZelViewpoint> above;
    for (int i = viewpoints.Locate(main) + 1; i < viewpoints.Count(); ++i) above.Append(viewpoints[i]);
    if (const std::unique_ptr<ZelCullingRender> leftOut = main ? CreateRender(frame) : nullptr) {
        leftOut->AddFilterForMainViewpoints(
            ZelRef<ZelVisFilter>::Take(new OnlyPathsFilter(*m_support->GetSpritesList())).Get());
        leftOut->DrawViewpoint(main);
    }
    render.Draw(above, 0, 0);
    render.DrawFurtive(viewpoints, 0, 0);
    render.DrawDialog(viewpoints, 0, 0);
}
