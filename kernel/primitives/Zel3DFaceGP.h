#pragma once

#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/vertexbuffers/ZelAllocationMode.h"

#include <atomic>
#include <vector>

class ZelViz3DFace;

// One tessellated face, on a vertex buffer that others may share. Indices are float offsets: vertex number 2 has the
// index 6. Vertices, normals and textures are counted in floats, too.
class Zel3DFaceGP : public Zel3DBoundingGP {
    ZEL_CLASS(Zel3DFaceGP, Zel3DBoundingGP)
    ZEL_VIZ_KIND(Zel3DFaceGP, ZelVizMetaFace)
    using ZelGraphicPrimitive::IsAKindOf;
    Zel3DFaceGP() = default;
    // Three normal floats are one normal for the whole face. Tangents come with binormals behind them. allocationMode
    // is made of ZelAllocationMode; 0 borrows the arrays, which must live as long.
    Zel3DFaceGP(const float* vertices, int vertexFloats, const float* normals, int normalFloats, const int* triangles,
                int triangleCount, const int* strips, int stripCount, const int* stripSizes, const int* fans,
                int fanCount, const int* fanSizes, const float* textures, int textureDimension, char allocationMode,
                const float* tangents, float sag = 1);
    ~Zel3DFaceGP() override;

    virtual Zel3DFaceGP* Clone() const; // with indices of its own, on the same vertex buffer

    void Draw(ZelRender& render) override;
    int DetailCulling(ZelRender* render) override;

    using Zel3DBoundingGP::Get;
    void Get(int* allocated, float** vertices, int* vertexFloats, float** normals, int* normalFloats, int** triangles,
             int* triangleCount, int** strips, int* stripCount, int** stripSizes, int** fans, int* fanCount,
             int** fanSizes) override;
    void GetVertices(int* allocated, float** vertices, int* vertexFloats) override;
    void GetUV(int* allocated, float** uv, int* uvFloats) override;
    int GetNVert() const; // indices of all triangles, strips and fans
    int HasVertices() override { return (m_allocationMode & (ZelCopyVertices | ZelAdoptVertices)) != 0; }
    int HasNormals() override { return (m_allocationMode & (ZelCopyNormals | ZelAdoptNormals)) != 0; }
    int HasTextures() const { return (m_allocationMode & (ZelCopyTextures | ZelAdoptTextures)) != 0; }
    int GetAllocationMode() const { return m_allocationMode; }
    // Whoever changes the buffer says what the face then has of its own. A face that stays on its own goes on so.
    void SetAllocationMode(int mode) { m_allocationMode = uint8_t(mode | (m_allocationMode & ZelNeverRegroup)); }
    void ComputeBox() override { ComputeBox(1); }
    virtual void ComputeBox(float sag);

    ZelVizVertexBuffer* GetVertexBuffer() override { return m_buffer; }
    void SetVertexBuffer(ZelVizVertexBuffer* buffer) override; // shared
    ZelViz3DFace* GetVizFace() const { return m_face; }
    ZelVizPrimitive* GetVizPrimitive(int& allocated) override;
    void SetVizPrimitive(ZelVizPrimitive* face, int copy) override;
    void ExchangeGeometry(Zel3DFaceGP& other); // both, with what says whose the arrays are

    using Zel3DBoundingGP::SetTextureCoordinates; // does nothing for faces
    void GetTextureCoordinates(float** coordinates) override;
    void GetTextureCoordinates(float** coordinates, int* dimension) override;
    virtual void SetTextureCoordinates(float* coordinates, int dimension, char mode); // a ZelAllocationMode
    void ComputeTextureCoordinates(const ZelMappingOperator& mapping) override;
    virtual void ComputeTextureCoordinates(const ZelMappingOperator* mapping, const ZelBaseUnknown* object);
    virtual void SetUV(float* uv);

    void Empty() override;
    virtual void ResetStorage(); // the GPU's copy of the triangles is out of date; vertices belong to the buffer
    unsigned int GetStorageId() const { return m_storageId; }
    void Prefetch() const { __builtin_prefetch(&m_storageId); } // that id, for callers who soon ask many faces
    void SetStorageId(unsigned int id) { m_storageId = id; }

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

protected:
    void StreamRecord(ZelStreamer& streamer); // without a tag
    void CopyFace(const Zel3DFaceGP& other);  // into a new one

private:
    void Build(float* vertices, int vertexFloats, float* normals, int normalFloats, const int* triangles,
               int triangleCount, const int* strips, int stripCount, const int* stripSizes, const int* fans,
               int fanCount, const int* fanSizes, float* textures, int textureDimension, float* uv, float* tangents,
               unsigned int bufferMode);
    void StreamOld(ZelStreamer& streamer) const;
    void UnStreamOld(ZelStreamer& streamer);
    std::vector<float> CollectUsedVertices() const;

    ZelVizVertexBuffer* m_buffer = nullptr;    // with a reference
    ZelViz3DFace* m_face = nullptr;            // owned
    std::atomic<unsigned int> m_storageId = 0; // several windows may store the face at once
    unsigned char m_allocationMode = 0;
    char m_streamByte = 1; // carried by files for others
};
