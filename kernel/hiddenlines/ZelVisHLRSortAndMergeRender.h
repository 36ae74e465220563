#pragma once

#include "kernel/hiddenlines/ZelVisHLRPrimitiveRender.h"

#include <vector>

// The different vertices of a rep in ascending order of x, y and z, and where each primitive has them.
class ZelVisHLRSortAndMergeRender : public ZelVisHLRPrimitiveRender {
    ZEL_CLASS(ZelVisHLRSortAndMergeRender, ZelVisHLRPrimitiveRender)
    using ZelVisHLRPrimitiveRender::Draw;
    using ZelVisHLRPrimitiveRender::ZelVisHLRPrimitiveRender;
    void Draw(ZelRep& rep); // nothing for one that isn't 3D

    const float* GetVertices() const { return m_merged.data(); } // three floats each
    int GetVerticesArraySize() const { return int(m_merged.size()); }
    // For each float of the primitive's own vertices its place in the merged ones. Primitives are numbered as they are
    // drawn; all of a rep that share one vertex array have one mapping.
    const int* GetMappingArray(int primitive) const;
    int LocateVertex(const float* point) const; // its number among the merged ones, or -1

    // Records of floats that are equal become one.
    static void SortAndMerge(const float* values, int count, int recordSize, std::vector<float>& merged,
                             std::vector<int>& mapping);

protected:
    void AddSurface(Zel3DBoundingGP& surface) override;
    void AddLine(const float* points, int count, int lineType) override;

private:
    bool m_gathers = false; // else the rep has one vertex array
    std::vector<float> m_gathered, m_merged;
    std::vector<int> m_starts, m_mapping;
};
