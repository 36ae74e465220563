#include "kernel/vertexbuffers/ZelViz3DEdgeIndicesIterator.h"

void ZelViz3DEdgeIndicesIterator::CheckIndexType(unsigned int value)
{
    const unsigned int width = ZelIndexWidthFor(value);
    if (width <= m_list.width) return;
    m_edge.ConvertIndicesTo(width, 1);
    InitDataFromEdge();
}

void ZelViz3DEdgeIndicesIterator::SetIndex(unsigned int i, unsigned int value)
{
    const unsigned int offset = m_asOffsets ? value : 3 * value, stored = offset / m_list.factor;
    CheckIndexType(stored);
    if (i >= m_list.count) return;
    m_edge.IndicesChanged();
    ZelStoreIndex(const_cast<void*>(m_list.indices), i, m_list.width, stored);
}
