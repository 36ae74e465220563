#include "kernel/primitives/Mesh.h"

#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelShortMemory.h"

#include <cstddef>
#include <new>
#include <optional>

using namespace zel;

struct zel::Mesh::Arrays {
    explicit Arrays(Zel3DBoundingGP& gp) : Arrays(gp, nullptr) // so that they end with whatever fails here
    {
        gp.Get(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
               &stripCount, &stripSizes, &fans, &fanCount, &fanSizes);
        const auto indices = [](const int* array) { return reinterpret_cast<const unsigned int*>(array); };
        if (vertices)
            face.emplace(indices(triangles), unsigned(triangleCount), indices(strips), unsigned(stripCount),
                         indices(stripSizes), indices(fans), unsigned(fanCount), indices(fanSizes),
                         normalFloats == 3 ? normals : nullptr);
    }
    ~Arrays()
    {
        gp.Clear(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                 &stripCount, &stripSizes, &fans, &fanCount, &fanSizes);
    }
    Arrays(const Arrays&) = delete;
    Arrays& operator=(const Arrays&) = delete;

    Arrays(Zel3DBoundingGP& gp, std::nullptr_t) : gp(gp) {}

    Zel3DBoundingGP& gp;
    int allocated = 0, vertexFloats = 0, normalFloats = 0, triangleCount = 0, stripCount = 0, fanCount = 0;
    float *vertices = nullptr, *normals = nullptr;
    int *triangles = nullptr, *strips = nullptr, *stripSizes = nullptr, *fans = nullptr, *fanSizes = nullptr;
    std::optional<ZelViz3DFace> face;
};

zel::Mesh::Mesh(Zel3DBoundingGP& gp)
{
    int allocated = 0;
    ZelVizVertexBuffer* const buffer = gp.GetVertexBuffer();
    const ZelViz3DFace* const face = ZelViz3DFace::From(gp.GetVizPrimitive(allocated));
    if (buffer && face) {
        if (!buffer->GetVertices()) return; // only the graphics card has them
        m_face = face;
        m_vertices = buffer->GetVertices();
        m_vertexCount = buffer->GetNumberOfVertices();
        m_normals = buffer->GetNormals();
        m_normalFloats = m_normals ? 3 * buffer->GetNumberOfNormals() : 0;
    } else {
        const ShortMemoryWatch watch;
        m_arrays = std::make_unique<Arrays>(gp);
        if (watch.HasSeenAny()) throw std::bad_alloc(); // else outlines without the primitive would be kept
        if (!m_arrays->face) return;
        m_face = &*m_arrays->face;
        m_vertices = m_arrays->vertices;
        m_vertexCount = unsigned(m_arrays->vertexFloats / 3);
        m_normals = m_arrays->normals;
        m_normalFloats = unsigned(m_arrays->normalFloats);
    }
    m_faceNormal = m_face->GetParts().normal;
}

zel::Mesh::~Mesh() = default;
