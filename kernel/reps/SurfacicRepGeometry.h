#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"

#include <cstdint>
#include <memory>
#include <vector>

class Zel3DEdgeGP;
class Zel3DFaceGP;
class Zel3DIndexedLineGPVBO;
class Zel3DLineGP;
class ZelGeomGPSet;
class ZelOutlineBuilder;
class ZelVizVertexBuffer;

namespace zel {
struct SurfacicRepFace {
    ZelRef<Zel3DFaceGP> face; // null only where somebody put a null face in the place of another
    std::unique_ptr<ZelGraphicAttributeSet> attributes;
};
}

struct SurfacicRepLOD : zel::SurfacicRepFace {
    float sag = 0;
};

namespace zel {
struct SurfacicRepIsos {
    SurfacicRepIsos(Zel3DLineGP** lines, int lineCount, ZelGraphicAttributeSet* attributes);
    SurfacicRepIsos(SurfacicRepIsos&& other) noexcept;
    ~SurfacicRepIsos();
    Zel3DLineGP** lines; // the array from malloc, with a reference on each line
    int lineCount;
    std::unique_ptr<ZelGraphicAttributeSet> attributes;
};

// What few surfacic reps have.
struct SurfacicRepExtras {
    SurfacicRepExtras();
    ~SurfacicRepExtras();
    std::vector<SurfacicRepIsos> isos;
    std::vector<SurfacicRepLOD> lods; // in the order in which they were added
};

// What walks make from a rep's faces and edges, under its lock: copies merged for the GPU, and the mesh of its
// silhouette. A change to a face or an edge drops them, one in place with the next visit.
struct SurfacicRepMerged {
    SurfacicRepMerged();
    ~SurfacicRepMerged();
    std::vector<SurfacicRepFace> faces;
    ZelRef<Zel3DIndexedLineGPVBO> edge;         // all edges
    bool facesTried = false, edgeTried = false; // when there is none, don't try again
    std::unique_ptr<ZelOutlineBuilder> outlineBuilder;
};

enum class SurfacicTransparency : uint8_t { Unknown, SomeFaces, NoFace }; // or all
}

// What a surfacic rep holds, as the tools that merge faces and edges see it.
struct SurfacicRepGeometry {
    SurfacicRepGeometry();
    ~SurfacicRepGeometry();
    SurfacicRepGeometry(const SurfacicRepGeometry&) = delete;
    SurfacicRepGeometry& operator=(const SurfacicRepGeometry&) = delete;
    zel::SurfacicRepMerged& GetMerged();
    bool IsSolid() const; // by its first face

    std::vector<zel::SurfacicRepFace> faces;
    std::vector<Zel3DEdgeGP*> edges; // with a reference each
    ZelGraphicAttributeSet edgesAttribute;
    std::unique_ptr<ZelGeomGPSet> gpSets;       // the head of their chain
    ZelVizVertexBuffer* vertexBuffer = nullptr; // with a reference; there while all faces share it
    std::unique_ptr<zel::SurfacicRepExtras> extras;
    std::unique_ptr<zel::SurfacicRepMerged> merged;
    zel::SurfacicTransparency transparency = zel::SurfacicTransparency::Unknown;
    bool edgeColorsChanged = false; // what the colours follow from that edges have of their faces
    // The sphere that the rep took from its geometry, as long as nobody gives it another one.
    ZelMathPointf measuredCenter;
    float measuredRadius = -1;
    // The last change of any vertex buffer when all that is made from the faces was up to date; 0: nothing is.
    unsigned int copiedChange = 0;
};
