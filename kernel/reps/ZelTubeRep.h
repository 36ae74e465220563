#pragma once

#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/vertexbuffers/ZelOutlineBuilder.h"
#include "platform/mathematics/ZelMathVector.h"

#include <memory>
#include <utility>
#include <vector>

namespace zel {
class TubeGP;
}

// What cylinder and curved-pipe reps have in common: the same tube at several levels of detail, each with half the
// facets of the one before, until only a line along its middle is left.
class ZelTubeRep : public Zel3DRep {
public:
    int GetLevelCount() const { return int(m_sags.size()); } // 0: it draws nothing
    const float* GetSags() const { return m_sags.data(); }   // ascending; the last one is the radius
    ZelGraphicPrimitive* GetLevel(int level) const { return m_levels[size_t(level)].get(); } // the finest one first
    // The sags of all levels. Without one for the first level it follows from the radius, as for one that isn't between
    // 0 and the radius. The levels that there were are gone.
    void ComputeSag(float radius);
    void ComputeSag(float sag, float radius);

    const ZelOutlineBuilder* GetOutlineBuilder() override;
    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override;
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;

protected:
    ZelTubeRep();
    ZelTubeRep(ZelModelIdentificator& id, void* controller);

    void SetLevel(int level, ZelGraphicPrimitive* gp); // owned
    std::vector<ZelPrimitivePtr<>> TakeLevels() { return std::exchange(m_levels, {}); }
    zel::TubeGP* GetTube(int level) const; // null for the line

    struct EndRings {
        std::vector<float> points; // of the first one, then of the other
        ZelMathVectorf outwards[2];
    };
    virtual EndRings GetEndRings(int level) const = 0;
    virtual bool IsDrawnAtAll(float /*toleranceScale*/) const { return true; }

private:
    class Drawing;
    bool HasAllLevels() const; // and at least one

    std::vector<float> m_sags;
    std::vector<ZelPrimitivePtr<>> m_levels;
    std::unique_ptr<ZelOutlineBuilder> m_outlineBuilder;
};
