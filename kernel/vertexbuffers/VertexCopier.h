#pragma once

#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>

namespace zel {
// Copies vertices from one buffer into another, with all attributes that the target has. What the source lacks becomes
// 0.
class VertexCopier {
public:
    VertexCopier(ZelVizVertexBuffer& from, ZelVizVertexBuffer& to)
        : m_attributes{{from.GetVertices(), to.GetVertices(), 3, from.GetNumberOfVertices()},
                       {from.GetNormals(), to.GetNormals(), 3, from.GetNumberOfNormals()},
                       {from.GetUV(), to.GetUV(), 2, from.GetNumberOfUV()},
                       {from.GetTextures(), to.GetTextures(), 3, from.GetNumberOfTextures()},
                       {from.GetTangents(), to.GetTangents(), 3, from.GetNumberOfTangents()},
                       {from.GetBinormals(), to.GetBinormals(), 3, from.GetNumberOfBinormals()}}
    {
    }

    void Copy(size_t first, size_t count, size_t target) const
    {
        for (const Attribute& a : m_attributes) {
            if (!a.to) continue;
            const size_t present = a.from && first < a.count ? std::min(count, a.count - first) : 0;
            float* to = a.to + a.floats * target;
            if (present) std::copy_n(a.from + a.floats * first, a.floats * present, to);
            std::fill_n(to + a.floats * present, a.floats * (count - present), 0.f);
        }
    }

private:
    struct Attribute {
        const float* from;
        float* to;
        size_t floats, count; // count of the source: a buffer may have fewer normals than vertices
    };
    Attribute m_attributes[6];
};
}
