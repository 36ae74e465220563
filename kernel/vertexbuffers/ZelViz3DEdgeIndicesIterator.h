#pragma once

#include "kernel/vertexbuffers/ZelViz3DEdge.h"

// Also rewrites the indices of an edge; writing outside does nothing, and the edge becomes wider when needed.
class ZelViz3DEdgeIndicesIterator : public zel::IndicesIterator {
public:
    explicit ZelViz3DEdgeIndicesIterator(ZelViz3DEdge& edge) : m_edge(edge) { InitDataFromEdge(); }
    void InitDataFromEdge() { m_list = m_edge.GetIndices(); } // after the edge has changed
    void SetIndex(unsigned int i, unsigned int value);
    void CheckIndexType(unsigned int value); // widens the edge so that the stored value fits

private:
    ZelViz3DEdge& m_edge;
};
