#pragma once

#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "platform/mathematics/ZelMathVector.h"

#include <memory>

class Zel3DBoundingGP;

namespace zel {
// The triangles of any primitive with a surface. Reading changes nothing, so several threads may read the same one; the
// primitive has to outlive the mesh. Vertices go by their float offset, three times the vertex number.
class Mesh {
public:
    explicit Mesh(Zel3DBoundingGP& gp);
    ~Mesh();
    Mesh(const Mesh&) = delete;
    Mesh& operator=(const Mesh&) = delete;

    // Calls visit(a, b, c) for each triangle that has all of its vertices, also for those in strips and fans; all look
    // outward.
    template<class Visit> void ForEachTriangle(Visit visit) const
    {
        if (m_face) m_face->ForEachTriangle(m_vertexCount, visit);
    }
    size_t CountTriangles() const { return m_face ? m_face->CountTriangles() : 0; }
    const ZelViz3DFace* GetFace() const { return m_face; } // null when there is nothing to read
    ZelViz3DFace::Parts GetParts() const { return m_face ? m_face->GetParts() : ZelViz3DFace::Parts(); }

    unsigned int GetVertexCount() const { return m_vertexCount; } // a shared buffer has those of other faces too
    const float* GetVertices() const { return m_vertices; }       // null when there is nothing to read
    ZelMathPointf Point(unsigned int offset) const
    {
        return {m_vertices[offset], m_vertices[offset + 1], m_vertices[offset + 2]};
    }
    const float* GetNormal(unsigned int offset) const // that of the whole face if it has one; null without any
    {
        return m_faceNormal ? m_faceNormal : offset < m_normalFloats ? m_normals + offset : nullptr;
    }

private:
    struct Arrays;
    std::unique_ptr<Arrays> m_arrays; // of primitives that make their mesh when they are asked
    const ZelViz3DFace* m_face = nullptr;
    const float *m_vertices = nullptr, *m_normals = nullptr, *m_faceNormal = nullptr;
    unsigned int m_vertexCount = 0, m_normalFloats = 0;
};
}
