/*
 * Reduces the vertices of one rep to the distinct ones, sorted, with a table that leads from each
 * original float to its merged place. Draw either takes the rep's own vertex array or lets the rep
 * draw itself into this render, where AddSurface and AddLine collect the primitives one after
 * another. Both ways end in SortAndMerge, whose results the lookups read. They therefore describe
 * the last rep drawn, and the next Draw replaces them.
 */
#include "kernel/hiddenlines/ZelVisHLRSortAndMergeRender.h"

#include "kernel/core/ZelFloatOrder.h"
#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/reps/ZelSurfacicRep.h"

#include <algorithm>
#include <numeric>

void ZelVisHLRSortAndMergeRender::Draw(ZelRep& rep)
{
    m_gathered.clear();
    m_merged.clear();
    m_mapping.clear();
    m_starts.clear();
    if (!rep.IsA3DRep()) return;
    if (rep.IsInvalid()) rep.ComputeBoundingElement(1);

    const auto* const solid =
        rep.IsAKindOf(ZelSurfacicRep::MetaObject()) ? static_cast<const ZelSurfacicRep*>(&rep) : nullptr;
    // Without a vertex array of its own, the rep has to be drawn to yield its vertices, and each
    // primitive then has its own start in the mapping.
    m_gathers = !solid || !solid->GetVertices();
    if (m_gathers) {
        rep.Draw(*this, 1);
        SortAndMerge(m_gathered.data(), int(m_gathered.size()), 3, m_merged, m_mapping);
    } else {
        SortAndMerge(solid->GetVertices(), solid->GetNumberOfVertices(), 3, m_merged, m_mapping);
    }
}

void ZelVisHLRSortAndMergeRender::AddSurface(Zel3DBoundingGP& surface)
{
    int allocated = 0, count = 0;
    float* vertices = nullptr;
    surface.GetVertices(&allocated, &vertices, &count);
    // The start is noted even if no vertices follow, since a primitive's number is its index in
    // m_starts.
    m_starts.push_back(int(m_gathered.size()));
    if (vertices) m_gathered.insert(m_gathered.end(), vertices, vertices + std::max(count, 0));
    // The vertices have been copied by now, so nothing here depends on the surface's array after
    // this call.
    surface.ClearVertices(&allocated, &vertices, &count);
}

void ZelVisHLRSortAndMergeRender::AddLine(const float* points, int count, int)
{
    // A line of fewer than two points adds no vertices but still takes a number, so that the later
    // primitives keep theirs.
    m_starts.push_back(int(m_gathered.size()));
    if (points && count >= 2) m_gathered.insert(m_gathered.end(), points, points + 3 * count);
}

const int* ZelVisHLRSortAndMergeRender::GetMappingArray(int primitive) const
{
    // Primitive 0 starts at 0 in any case, and unknown numbers get the start of the mapping too.
    const bool isKnown = m_gathers && primitive > 0 && size_t(primitive) < m_starts.size();
    return m_mapping.data() + (isKnown ? m_starts[size_t(primitive)] : 0);
}

int ZelVisHLRSortAndMergeRender::LocateVertex(const float* point) const
{
    // Halving works only because SortAndMerge sorted the records with the same ZelCompareFloats.
    // The range excludes `high`, and an empty array gives -1 at once.
    int low = 0, high = GetVerticesArraySize() / 3;
    while (low < high) {
        const int middle = (low + high) / 2;
        const int order = ZelCompareFloats(GetVertices() + 3 * middle, point, 3);
        if (order == 0) return middle;
        (order < 0 ? low : high) = order < 0 ? middle + 1 : middle;
    }
    return -1;
}

void ZelVisHLRSortAndMergeRender::SortAndMerge(const float* values, int count, int recordSize,
                                               std::vector<float>& merged, std::vector<int>& mapping)
{
    merged.clear();
    mapping.clear();
    if (!values || count < recordSize || recordSize < 1) return;
    std::vector<int> order(size_t(count / recordSize));
    std::iota(order.begin(), order.end(), 0);
    const auto compare = [&](int a, int b) {
        return ZelCompareFloats(values + a * recordSize, values + b * recordSize, recordSize);
    };
    std::sort(order.begin(), order.end(), [&](int a, int b) { return compare(a, b) < 0; });

    // The mapping is per float, not per record: for the records A, B, A of three floats with A
    // before B, merged holds A, B and the mapping is 0 1 2, 3 4 5, 0 1 2.
    mapping.resize(size_t(count));
    for (size_t i = 0; i < order.size(); ++i) {
        const float* const record = values + order[i] * recordSize;
        // Equal records are neighbours after the sort, so a look at the one before is enough. A
        // repeated record maps to the last one that was appended.
        if (i == 0 || compare(order[i - 1], order[i]) != 0) merged.insert(merged.end(), record, record + recordSize);
        std::iota(mapping.begin() + order[i] * recordSize, mapping.begin() + (order[i] + 1) * recordSize,
                  int(merged.size()) - recordSize);
    }
}
