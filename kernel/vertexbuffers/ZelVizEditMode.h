#pragma once

#include "platform/framework/ZelList.h"
#include "platform/framework/ZelResult.h"

class Zel3DFaceGP;
class ZelViz3DEdge;
class ZelViz3DFace;
class ZelVizVertexBuffer;

// A face with the edges that index the same vertices, on its way between a buffer of its own and a shared one.
struct ZelVizEditModeList_ {
    ZelViz3DFace* face = nullptr;
    Zel3DFaceGP* faceGP = nullptr; // the caller's business
    unsigned int lodLevel = 0;     // 0: no level of detail
    ZelVizPtrList<ZelViz3DEdge> edges;
    ZelVizVertexBuffer* vertexBuffer = nullptr;
};

// Merges the vertices of all faces into one new buffer, the caller's with one reference, and renumbers faces and edges.
// Vertices are the same when all that both have is exactly equal. First come those of the levels of detail, last those
// that only planar faces use: these have no normals. On failure nothing has changed, unless memory was short: callers
// work on copies.
HRESULT ZelVizStripGeometry(const ZelVizPtrList<ZelVizEditModeList_>& items, ZelVizVertexBuffer*& sharedBuffer);

// The way back: each face that lies on the shared buffer gets a new one with the vertices that it and its edges use.
// Such items have another buffer then, with a reference for the caller, also when memory ran short before the end.
HRESULT ZelVizExplodeGeometry(const ZelVizPtrList<ZelVizEditModeList_>& items, ZelVizVertexBuffer* sharedBuffer);
