#pragma once

#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "platform/framework/ZelResult.h"

#include <atomic>
#include <cstdint>

class ZelBaseUnknown;
class ZelMappingOperator;
class ZelStreamer;
class ZelViz3DFace;

// The per-vertex arrays that viz primitives index: positions, normals, texture coordinates (three a vertex), UV,
// tangents and binormals. Shared by reference count; owns its storage in the GPU. There may be fewer normals than
// vertices: check an index against GetNumberOfNormals.
class ZelVizVertexBuffer {
public:
    ZelVizVertexBuffer() = default;
    ZelVizVertexBuffer(const ZelVizVertexBuffer&) = delete;
    ZelVizVertexBuffer& operator=(const ZelVizVertexBuffer&) = delete;
    virtual ~ZelVizVertexBuffer();

    // Makes room in an empty buffer; E_FAIL, and nothing allocated, when memory is short.
    virtual HRESULT Allocate(unsigned int vertices, unsigned int normals, int hasTextures, int textureDimension,
                             int hasUV, int hasTangents, int zeroFill) = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;
    virtual uint32_t GetRefCount() = 0;

    virtual unsigned int GetNumberOfVertices() = 0;
    virtual unsigned int GetNumberOfNormals() = 0;
    virtual unsigned int GetNumberOfTextures() = 0;
    virtual unsigned int GetNumberOfTextureCoordinates() = 0; // for each vertex
    virtual unsigned int GetNumberOfUV() = 0;
    virtual unsigned int GetNumberOfTangents() = 0;
    virtual unsigned int GetNumberOfBinormals() = 0;
    virtual float* GetVertices() = 0;
    virtual float* GetNormals() = 0;
    virtual float* GetTextures() = 0;
    virtual float* GetUV() = 0;
    virtual float* GetTangents() = 0;
    virtual float* GetBinormals() = 0;
    virtual int HasVertices() { return GetVertices() != nullptr; }
    virtual int HasNormals() { return GetNormals() != nullptr; }
    virtual int HasTextures() { return GetTextures() != nullptr; }
    virtual int HasUV() { return GetUV() != nullptr; }
    virtual int HasTangents() { return GetTangents() != nullptr; }
    virtual int HasBinormals() { return GetBinormals() != nullptr; }

    virtual HRESULT SetTextures(const float*, int /*dimension*/, int /*mode*/) { return E_NOTIMPL; }
    virtual HRESULT ComputeTextures(const ZelMappingOperator&, const ZelBaseUnknown* /*object*/,
                                    const float* /*faceNormal*/)
    {
        return E_NOTIMPL;
    }
    virtual HRESULT ComputeTangentBinormal(ZelViz3DFace*) { return E_NOTIMPL; }
    virtual HRESULT SetUV(const float*, int /*mode*/) { return E_NOTIMPL; }
    virtual void Empty() = 0;
    virtual void EmptyVBO(unsigned int& dropped) = 0; // drops arrays that the GPU holds, where a class does so

    void Stream(ZelStreamer& streamer);
    void UnStream(ZelStreamer& streamer); // into an empty buffer; throws ZelResourceError when memory is short

    unsigned int GetStorageId() const { return m_storageId; }
    void SetStorageId(unsigned int id) { m_storageId = id; }
    // After a change of its arrays: the GPU's copy is out of date.
    void ResetStorage()
    {
        NoteChange();
        ZelVisGPUStorageManager::sResetStorageInAllManagers(m_storageId, ZelVertexBufferSpace);
    }

    // For those who keep what they make of the arrays, or of indices into them: the number of the last change, by one
    // count for the process. Whoever has many buffers marks them as copied, and asks them again only after a change of
    // some buffer that has this mark.
    void NoteChange();
    unsigned int GetChange() const { return m_change & ~CopiedBit; }
    void MarkCopied() { m_change |= CopiedBit; } // up to the next change
    static unsigned int GetLastChange();
    static unsigned int GetLastChangeOfCopied();

private:
    static constexpr unsigned int CopiedBit = 1;
    unsigned int m_storageId = ZelNoStorage;
    std::atomic<unsigned int> m_change = 0;
};
