#include "kernel/primitives/Zel3DIndexedLineGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"

using namespace zel;

Zel3DIndexedLineGP::Zel3DIndexedLineGP(const float* vertices, unsigned int vertexCount, unsigned int indexCount,
                                       const unsigned int* indices, unsigned char packed, int lineType,
                                       int allocationMode)
    : m_vertices(allocationMode & 1 ? ZelCopyArray(vertices, 3 * size_t(vertexCount)) : const_cast<float*>(vertices)),
      m_indices(ZelCopyArray(indices, indexCount)), m_vertexCount(m_vertices ? vertexCount : 0),
      m_indexCount(m_indices && m_vertices ? indexCount : 0), m_lineType(lineType & 3), m_packed(packed & 1),
      m_ownsVertices(allocationMode & 3)
{
}

Zel3DIndexedLineGP::~Zel3DIndexedLineGP()
{
    DropVertices();
    DropIndices();
}

void Zel3DIndexedLineGP::DropVertices()
{
    if (m_ownsVertices) ::operator delete(m_vertices);
    m_vertices = nullptr;
}

void Zel3DIndexedLineGP::DropIndices()
{
    ::operator delete(m_indices);
    m_indices = nullptr;
}

void Zel3DIndexedLineGP::GetVertices(float*& vertices, unsigned int& count) const
{
    vertices = m_vertices;
    count = m_vertexCount;
}

void Zel3DIndexedLineGP::GetIndices(void*& indices, unsigned int& count, unsigned char& packed,
                                    unsigned int& width) const
{
    indices = m_indices;
    count = m_indexCount;
    packed = m_packed;
    width = ZelIntIndices;
}

void Zel3DIndexedLineGP::Draw(ZelRender& render) { render.Draw3DIndexedLine(*this); }

// The record of a Zel3DLineGP with all points written out.
void Zel3DIndexedLineGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagLine);
    ZelGraphicPrimitive::Stream(streamer, 0);
    if (!StreamsGeometry(streamer)) return;
    const IndexList list = GetIndices();
    streamer.WriteInt(int(list.count), 0);
    streamer.WriteInt(m_lineType, 0);
    for (unsigned int i = 0; i < list.count; ++i) streamer.WriteFloat(m_vertices + list.Offset(i), 3);
}
