/*
 * Gives access to single indices through a snapshot of the face's parts, taken by
 * InitDataFromFace. A write brings the value into the face's form, has the face widened if need
 * be, which renews the snapshot, and then stores.
 */
#include "kernel/vertexbuffers/ZelViz3DFaceTrianglesIterator.h"

void ZelViz3DFaceTrianglesIterator::InitDataFromFace()
{
    m_parts = m_face.GetParts();
    m_arrays[0] = m_parts.triangles;
    m_arrays[1] = m_parts.strips;
    m_arrays[2] = m_parts.fans;
    m_counts[0] = 3 * m_parts.triangleCount;
    m_counts[1] = m_counts[2] = 0;
    for (unsigned int i = 0; i < m_parts.stripCount; ++i) m_counts[1] += m_parts.stripSizes[i];
    for (unsigned int i = 0; i < m_parts.fanCount; ++i) m_counts[2] += m_parts.fanSizes[i];
}

int ZelViz3DFaceTrianglesIterator::Locate(unsigned int& i) const
{
    // With 2 triangles and a strip of 4, index 7 becomes place 1 in array 1. An index past
    // everything ends in the fans, beyond their count, where Read and Write turn it away.
    int array = 0;
    while (array < 2 && i >= m_counts[array]) i -= m_counts[array++];
    return array;
}

unsigned int ZelViz3DFaceTrianglesIterator::Read(int array, unsigned int i) const
{
    if (i >= m_counts[array]) return 0;
    const unsigned int offset = m_parts.Offset(m_arrays[array], i);
    return m_asOffsets ? offset : offset / 3;
}

unsigned int ZelViz3DFaceTrianglesIterator::GetIndex(unsigned int i) const
{
    const int array = Locate(i);
    return Read(array, i);
}

void ZelViz3DFaceTrianglesIterator::SetIndex(unsigned int i, unsigned int value)
{
    const int array = Locate(i);
    Write(array, i, value);
}

void ZelViz3DFaceTrianglesIterator::CheckIndexType(unsigned int value)
{
    const unsigned int width = ZelIndexWidthFor(value);
    if (width <= m_parts.width) return;
    m_face.ConvertIndicesTo(width, 1);
    InitDataFromFace();
}

void ZelViz3DFaceTrianglesIterator::Write(int array, unsigned int i, unsigned int value)
{
    const unsigned int vertex = m_asOffsets ? value / 3 : value;
    // Vertex 5 is stored as 5 in a packed face, as 15 in one of float offsets.
    const unsigned int stored = m_face.IsPacked() ? vertex : m_asOffsets ? value : 3 * value;
    CheckIndexType(stored);
    if (i >= m_counts[array]) return;
    m_face.IndicesChanged();
    ZelStoreIndex(const_cast<void*>(m_arrays[array]), i, m_parts.width, stored);
}
