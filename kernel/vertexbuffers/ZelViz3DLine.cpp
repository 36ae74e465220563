#include "kernel/vertexbuffers/ZelViz3DLine.h"

#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

ZelViz3DLine::ZelViz3DLine(const float* points, unsigned int count, unsigned int lineType, unsigned int allocationMode,
                           unsigned char)
    : m_points(points, count, lineType, allocationMode != 0)
{
}

void ZelViz3DLine::Allocate(float** points, unsigned int count, unsigned char, unsigned int lineType)
{
    *points = m_points.Allocate(count, lineType);
}

HRESULT ZelViz3DLine::ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, int)
{
    tangents = nullptr;
    count = allocated = 0;
    return E_NOTIMPL;
}

void ZelViz3DLine::Draw(ZelRender& render) { render.DrawZelViz3DLine(this); }

namespace {
void Write(ZelStreamer& streamer, const float* points, unsigned int count, unsigned int lineType)
{
    streamer.WriteUInt(count);
    streamer.WriteUInt(lineType);
    streamer.WriteFloat(points, int(3 * count));
}
}

void ZelViz3DLine::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelVizTagLine);
    Write(streamer, GetPoints(), GetNumberOfPoints(), GetLineType());
}

void ZelViz3DLine::Stream(ZelStreamer& streamer, Zel3DLineGP* line)
{
    if (line) Write(streamer, line->GetPoints(), unsigned(line->GetNumberOfPoints()), unsigned(line->GetLineType()));
}

void ZelViz3DLine::UnStream(ZelStreamer& streamer)
{
    unsigned int count = 0, lineType = 0;
    streamer.ReadUInt(count);
    streamer.ReadUInt(lineType);
    m_points.Read(streamer, count, lineType);
}
