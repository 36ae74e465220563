#pragma once

#include "platform/framework/ZelResult.h"

#include <atomic>

class Zel3DViewpoint;
class Zel3DViewport;
class ZelVizUV3DEdge;
class ZelVizUV3DFace;
class ZelVizUV3DLine;
class ZelVizVertexBuffer;

// Makes finer triangles and segments of UV primitives, as fine as a view needs them, and hands them to a callback.
//
// Clients share one engine on the thread of the GUI, so each sets everything that it relies on before it refines. Other
// threads take private ones.
class ZelRefinementEngine {
public:
    enum ZelEngineType : int { ZelBuiltInEngine = 0 };
    enum ZelEngineSafety : int { ZelSharedEngine = 0, ZelPrivateEngine = 1 };

    // With a reference for the caller; null for what there isn't.
    static ZelRefinementEngine* GetEngine(ZelEngineType type, ZelEngineSafety safety);
    // Stands in for all engines until it is taken back. The caller keeps it alive.
    static void SetHRVEngine(ZelRefinementEngine* engine);
    static void ResetHRVEngine() { SetHRVEngine(nullptr); }
    void AddRef() { ++m_references; }
    void Release();

    // --- What callbacks get: arrays that are valid during the call ---
    struct MeshCBData {
        unsigned int triangleCount = 0;
        const void* triangles = nullptr; // three vertex numbers each
        unsigned int indexWidth = 0;     // a ZelIndexWidth
        unsigned int reserved = 0;
        float* vertices = nullptr;
        float* normals = nullptr;
        float* textures = nullptr;   // as many floats a vertex as the layout says
        float* faceNormal = nullptr; // if there is one for all vertices
        unsigned int layout = 3;
        unsigned int GetTextureDimension() const { return layout >> 30; }
        void SetTextureDimension(unsigned int dimension) { layout = dimension << 30 | 3; }
    };
    struct BarsCBData {
        unsigned int count = 0;        // of points, or of indices when the segments are separate
        const void* indices = nullptr; // vertex numbers; null: the points in their order
        unsigned int indexWidth = 0;
        float* points = nullptr;
        unsigned int dimension = 3;
        int kind = 0; // 0: a segment for each pair of indices, 1: one line through all points
    };
    using MeshCallback = void (*)(void* data, MeshCBData& mesh);
    using BarsCallback = void (*)(void* data, BarsCBData& bars);

    void SetQuality(float quality) { m_quality = quality; } // what the coarse mesh is off by at most
    void SetScale(float scale) { m_scale = scale; } // what may be off, at a distance of 1 and for a UV quality of 1
    void SetViewpoint(Zel3DViewpoint* viewpoint) { m_viewpoint = viewpoint; } // both in the frame of the primitives,
    void SetViewport(Zel3DViewport* viewport) { m_viewport = viewport; }      // and not owned
    void ActivateFrustumCulling(unsigned char on) { m_culls = on != 0; }      // leaves out what nobody sees
    void SetMeshCallback(MeshCallback callback, void* data) { m_meshCallback = callback, m_meshData = data; }
    void SetBarsCallback(BarsCallback callback, void* data) { m_barsCallback = callback, m_barsData = data; }
    void SetTextureDimension(unsigned int dimension) { m_textureDimension = dimension; }

    // A negative answer: nothing has been reported, and the primitive is good enough as it stands.
    virtual HRESULT Refine(ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer) = 0;
    virtual HRESULT Refine(ZelVizUV3DEdge& edge, ZelVizVertexBuffer& buffer) = 0;
    virtual HRESULT Refine(ZelVizUV3DLine& line) = 0;
    virtual ~ZelRefinementEngine() = default;

protected:
    float m_quality = 0, m_scale = 0;
    Zel3DViewpoint* m_viewpoint = nullptr;
    Zel3DViewport* m_viewport = nullptr;
    bool m_culls = true;
    MeshCallback m_meshCallback = nullptr;
    void* m_meshData = nullptr;
    BarsCallback m_barsCallback = nullptr;
    void* m_barsData = nullptr;
    unsigned int m_textureDimension = 0;

private:
    std::atomic<int> m_references{1};
};

// Engines of other modules that live as long as this library.
class ZelEnginesLifeCycle {
public:
    static void RegisterEngine(ZelRefinementEngine* engine); // is deleted when the library goes, the last one first
};
