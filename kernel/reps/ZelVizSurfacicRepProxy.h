#pragma once

#include "kernel/reps/ZelVizVertexBufferRep.h"

#include <memory>

class Zel3DGeomRep;
class ZelGraphicPrimitive;
namespace zel {
class SourceFile;
}

// A light stand-in for a tessellated rep in its stripped form: the same geometry over the same vertex buffer, without
// the graphic primitives.
class ZelVizSurfacicRepProxy : public ZelVizVertexBufferRep {
    ZEL_CLASS(ZelVizSurfacicRepProxy, ZelVizVertexBufferRep)
    ZelVizSurfacicRepProxy();
    ~ZelVizSurfacicRepProxy() override;

    // Once. Without copies it draws what the source's primitives keep, and holds these.
    void BuildFrom(Zel3DGeomRep* source, int copies);

    static void CopyRep(Zel3DRep& from, Zel3DRep& to); // all but the geometry

    // Where a file keeps the solid itself: the place among the file's solids, and its size. Position -1: nowhere.
    void SetFullRep(int position, int size) { m_position = position, m_size = size; }
    int GetFullRepPosition() const { return m_position; }
    int GetFullRepSize() const { return m_size; }
    float GetGeomAngle() const { return m_angle; } // of the solid's tessellation, as GetSag
    float GetGeomStep() const { return m_step; }
    void SetSolidsFile(std::shared_ptr<const zel::SourceFile> file) { m_file = std::move(file); }
    const std::shared_ptr<const zel::SourceFile>& GetSolidsFile() const { return m_file; }
    // Has the file's rep above brought in full, or what lies beside it. Answers the rep that stands in this one's place
    // from then on, or itself; null for a proxy without parents, which the caller holds.
    ZelRep* SwitchToFull();

    // Face by face, as those of the solid.
    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override;
    HRESULT Explode() override { return ExplodeFaces(true); }

protected:
    bool IsNumberedAsSolid() const override { return true; }

private:
    class Builder;
    std::vector<ZelVizPrimitive*> m_made; // for this proxy alone, in sets that own nothing
    std::vector<ZelRef<ZelGraphicPrimitive>> m_held;
    int m_position = -1, m_size = 0;
    float m_angle = 0, m_step = 0;
    std::shared_ptr<const zel::SourceFile> m_file;
};
