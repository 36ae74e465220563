#pragma once

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/hiddenlines/ZelHLRDisplayList.h"
#include "kernel/render/ZelCullingRender.h"

#include <unordered_map>

// Walks a viewpoint for an engine that removes hidden lines: a rep that reports itself becomes an instance in the list
// for the engine, once in each place. What reps draw beside that is recorded as ever.
class ZelHLRCullingRender : public ZelCullingRender {
    ZEL_CLASS(ZelHLRCullingRender, ZelCullingRender)
    explicit ZelHLRCullingRender(const ZelSupport& support);

    virtual ZelHLRDisplayList* GetHLRDisplayList() { return &m_instances; }
    int ClearDLs();                                                       // before the next viewpoint
    int SearchAndAddInDittoList(ZelRep* rep, const Zel4x4Matrix& matrix); // 1: it was there

    using ZelCullingRender::BeginDraw;
    void BeginDraw(ZelViewpoint& viewpoint, unsigned int content) override;
    void EndDraw(ZelViewpoint& viewpoint) override;
    void DrawDialog(list<ZelViewpoint>&, int, float) override {}
    using ZelCullingRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;
    void AddInstance(ZelRep* rep) override;
    using ZelCullingRender::SetCurrentAttribute;
    void SetCurrentAttribute(const ZelGraphicAttributeSet& set) override;

    void AddClippingPlanes(float* record) override;
    void RemoveClippingPlanes(float* record) override;
    void DrawScissor(float* polygon, ZelGraphicAttributeSet& set) override;
    void EndDrawScissor() override;

private:
    ZelHLRDisplayList m_instances;
    std::unordered_map<ZelRep*, std::vector<Zel4x4Matrix>> m_places; // that have an instance
    ZelGraphicAttributeSet m_attributes;
    Zel3DBoundingSphere m_sphere; // of the 3D rep entered last, in the scene

    // A semantic bag of type 2 is reported as one: by the first rep below it that stands for a model object.
    static constexpr unsigned char ReportedAsOne = 2;
    const ZelModelIdentificator* m_group = nullptr;
    ZelRep* m_groupRep = nullptr;
    bool m_groupReported = false;

    // Views on a sheet: each outermost background opens one, which keeps its number when it holds an instance.
    unsigned int m_viewCount = 0, m_view = 0, m_backgrounds = 0;
    int m_instancesInView = 0;
};
