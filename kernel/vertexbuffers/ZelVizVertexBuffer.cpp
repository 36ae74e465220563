#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelError.h"

#include <algorithm>
#include <climits>

ZelVizVertexBuffer::~ZelVizVertexBuffer()
{
    if (StorageIDisValid(m_storageId))
        ZelVisGPUStorageManager::sFreeStorageInAllManagers(m_storageId, ZelVertexBufferSpace);
}

// --- Changes ---

namespace {
constinit std::atomic<unsigned int> s_lastChange = 2, s_lastChangeOfCopied = 0; // 0: none, for those with copies, too
}

void ZelVizVertexBuffer::NoteChange()
{
    constexpr unsigned int next = 2 * CopiedBit;
    const unsigned int change = s_lastChange.fetch_add(next) + next;
    if (m_change.exchange(change) & CopiedBit) s_lastChangeOfCopied = change;
}

unsigned int ZelVizVertexBuffer::GetLastChange() { return s_lastChange; }
unsigned int ZelVizVertexBuffer::GetLastChangeOfCopied() { return s_lastChangeOfCopied; }

// --- Streams ---

void ZelVizVertexBuffer::Stream(ZelStreamer& streamer)
{
    // Arrays that were dropped are written as not there, never with a count alone.
    const int vertices = HasVertices() ? int(GetNumberOfVertices()) : 0;
    const int normals = HasNormals() ? int(GetNumberOfNormals()) : 0;
    const bool textures = vertices > 0 && HasTextures(), uv = vertices > 0 && HasUV();
    const bool tangents = vertices > 0 && HasTangents() && HasBinormals();
    streamer.WriteUInt(unsigned(vertices));
    streamer.WriteUInt(unsigned(normals));
    streamer.WriteUChar(textures);
    streamer.WriteUChar(uv);
    streamer.WriteUChar(tangents);
    if (textures) streamer.WriteTexturesArray(GetTextures(), int(GetNumberOfTextureCoordinates()) * vertices);
    if (vertices > 0) streamer.WriteVerticesArray(GetVertices(), 3 * vertices);
    if (normals > 0) streamer.WriteNormalsArray(GetNormals(), 3 * normals);
    if (uv) streamer.WriteFloat(GetUV(), 2 * vertices);
    if (tangents) {
        streamer.WriteFloat(GetTangents(), 3 * vertices);
        streamer.WriteFloat(GetBinormals(), 3 * vertices);
    }
}

void ZelVizVertexBuffer::UnStream(ZelStreamer& streamer)
{
    unsigned int vertexCount = 0, normalCount = 0;
    unsigned char hasTextures = 0, hasUV = 0, hasTangents = 0, textureType = 0;
    streamer.ReadUInt(vertexCount);
    streamer.ReadUInt(normalCount);
    streamer.ReadUChar(hasTextures);
    streamer.ReadUChar(hasUV);
    streamer.ReadUChar(hasTangents);
    if (hasTextures) streamer.ReadUChar(textureType);

    // A vertex that equals the one before takes two bits, and a normal along an axis four.
    const int64_t textureFloats = hasTextures ? std::min<int>(textureType, 3) : 0;
    const int64_t floats = textureFloats + (hasUV ? 2 : 0) + (hasTangents ? 6 : 0);
    const int64_t leastSize = (int64_t(vertexCount) + 3) / 4 + (int64_t(normalCount) + 1) / 2 +
                              int64_t(vertexCount) * floats * int64_t(sizeof(float));
    const bool fits =
        std::max(vertexCount, normalCount) <= INT_MAX / 3 && streamer.CheckCount(leastSize, 1) == leastSize;
    if (!fits) streamer.SetCorrupted();
    const int vertices = fits ? int(vertexCount) : 0, normals = fits ? int(normalCount) : 0;
    if (Allocate(unsigned(vertices), unsigned(normals), hasTextures, textureType, hasUV, hasTangents, 1) != S_OK)
        ZelResourceError().Throw(__FILE__, __LINE__);
    if (vertices > 0 && HasTextures()) streamer.ReadTexturesArray(GetTextures(), 3 * vertices, textureType);
    if (vertices > 0) streamer.ReadVerticesArray(GetVertices(), 3 * vertices);
    if (normals > 0) streamer.ReadNormalsArray(GetNormals(), 3 * normals);
    if (vertices > 0 && hasUV) streamer.ReadFloat(GetUV(), 2 * vertices);
    if (vertices > 0 && hasTangents) {
        streamer.ReadFloat(GetTangents(), 3 * vertices);
        streamer.ReadFloat(GetBinormals(), 3 * vertices);
    }
}
