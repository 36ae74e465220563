#pragma once

#include "kernel/primitives/TubeGP.h"

// A tube along a polyline: rings of equally many points, one around each point of the line, and caps.
class Zel3DCurvedPipeGP : public zel::TubeGP {
    ZEL_CLASS(Zel3DCurvedPipeGP, Zel3DBoundingGP)
    Zel3DCurvedPipeGP() = default; // without points, until it is read from a stream
    // Takes over both arrays, from operator new. Seen from in front of the start, rings run counter-clockwise. The
    // normals are those of the caps.
    Zel3DCurvedPipeGP(float* centerLine, int ringCount, float* rings, int ringSize, const float* startNormal,
                      const float* endNormal, float radius);
    ~Zel3DCurvedPipeGP() override;

    void Draw(ZelRender& render) override;

    using zel::TubeGP::Get;
    // Not copies: the centre line, then ring after ring.
    void Get(const float** centerLine, int* ringCount, const float** rings, int* ringSize, const float** startNormal,
             const float** endNormal, float* inverseRadius) const;
    // The same for pointers that aren't const; nobody may write there.
    void Get(float** centerLine, int* ringCount, float** rings, int* ringSize, float** startNormal, float** endNormal,
             float* inverseRadius) const
    {
        Get(const_cast<const float**>(centerLine), ringCount, const_cast<const float**>(rings), ringSize,
            const_cast<const float**>(startNormal), const_cast<const float**>(endNormal), inverseRadius);
    }
    void ComputeTextureCoordinates(const ZelMappingOperator& mapping) override;
    void ComputeBox() override;

    unsigned int GetStorageId() const { return m_storageId; }
    void SetStorageId(unsigned int id) { m_storageId = id; }

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    Mesh MakeMesh() const override; // first ring, pairs of points of neighbouring rings, last ring
    size_t GetMeshSize() const override { return 2 * m_rings.size(); }
    size_t GetRingSize() const { return m_centers.empty() ? 0 : m_rings.size() / m_centers.size(); }

    std::vector<ZelMathPointf> m_centers, m_rings;
    ZelMathVectorf m_startNormal, m_endNormal;
    float m_inverseRadius = 0;
    unsigned int m_storageId = 0;
};
