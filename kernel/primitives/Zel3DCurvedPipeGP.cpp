#include "kernel/primitives/Zel3DCurvedPipeGP.h"

#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <numeric>

using namespace zel;

// --- Life ---

Zel3DCurvedPipeGP::Zel3DCurvedPipeGP(float* centerLine, int ringCount, float* rings, int ringSize,
                                     const float* startNormal, const float* endNormal, float radius)
    : m_startNormal(startNormal[0], startNormal[1], startNormal[2]),
      m_endNormal(endNormal[0], endNormal[1], endNormal[2]), m_inverseRadius(1 / radius)
{
    if (ringCount > 0 && ringSize > 0) {
        m_centers.resize(size_t(ringCount));
        m_rings.resize(size_t(ringCount) * size_t(ringSize));
        std::copy_n(centerLine, 3 * m_centers.size(), m_centers[0].Data());
        std::copy_n(rings, 3 * m_rings.size(), m_rings[0].Data());
    }
    ::operator delete(centerLine);
    ::operator delete(rings);
    ComputeBox();
}

Zel3DCurvedPipeGP::~Zel3DCurvedPipeGP()
{
    ZelVisGPUStorageManager::sFreeStorageInAllManagers(m_storageId, ZelPrimitiveSpace);
}

void Zel3DCurvedPipeGP::Draw(ZelRender& render) { render.Draw3DCurvedPipe(*this); }

// --- Geometry ---

void Zel3DCurvedPipeGP::Get(const float** centerLine, int* ringCount, const float** rings, int* ringSize,
                            const float** startNormal, const float** endNormal, float* inverseRadius) const
{
    *centerLine = m_centers.empty() ? nullptr : m_centers[0].Data();
    *rings = m_rings.empty() ? nullptr : m_rings[0].Data();
    *ringCount = int(m_centers.size());
    *ringSize = int(GetRingSize());
    *startNormal = m_startNormal.Data();
    *endNormal = m_endNormal.Data();
    *inverseRadius = m_inverseRadius;
}

TubeGP::Mesh Zel3DCurvedPipeGP::MakeMesh() const
{
    if (m_rings.empty()) return {};
    const size_t size = GetRingSize(), bands = m_centers.size() - 1;
    Mesh mesh{{m_rings.begin(), m_rings.begin() + long(size)}, std::vector(size, m_startNormal), {}, {}, {}, {}};
    for (size_t band = 0; band < bands; ++band) {
        const size_t first = mesh.vertices.size();
        for (size_t i = 0; i < size; ++i)
            for (const size_t ring : {band, band + 1}) {
                const ZelMathPointf& point = m_rings[ring * size + i];
                mesh.vertices.push_back(point);
                mesh.normals.push_back((point - m_centers[ring]) * m_inverseRadius);
            }
        for (size_t i = 0; i < 2 * size + 2; ++i) mesh.strips.push_back(int(first + i % (2 * size)));
        mesh.stripSizes.push_back(int(2 * size + 2));
    }
    mesh.vertices.insert(mesh.vertices.end(), m_rings.end() - long(size), m_rings.end());
    mesh.normals.insert(mesh.normals.end(), size, m_endNormal);

    mesh.caps.resize(2 * size);
    std::iota(mesh.caps.begin(), mesh.caps.begin() + long(size), 0);
    std::iota(mesh.caps.rbegin(), mesh.caps.rbegin() + long(size), int(mesh.vertices.size() - size));
    mesh.capSizes = {int(size), int(size)};
    return mesh;
}

void Zel3DCurvedPipeGP::ComputeBox()
{
    if (!m_rings.empty()) SetBox(m_rings[0].Data(), int(3 * m_rings.size()), 1);
}

void Zel3DCurvedPipeGP::ComputeTextureCoordinates(const ZelMappingOperator& mapping)
{
    const Mesh mesh = MakeMesh();
    if (mesh.vertices.empty()) return;
    const int count = int(mesh.vertices.size());
    m_textures.assign(3 * mesh.vertices.size(), 0);
    mapping.ComputeTextureCoordinates(mesh.vertices[0].Data(), count, mesh.normals[0].Data(), count, nullptr, 0,
                                      m_textures.data());
}

// --- Streaming ---

void Zel3DCurvedPipeGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagCurvedPipe);
    Zel3DBoundingGP::Stream(streamer, 0);
    const auto writePoints = [&](const std::vector<ZelMathPointf>& points) {
        if (!points.empty()) streamer.WriteFloat(points[0].Data(), int(3 * points.size()));
    };
    streamer.WriteInt(int(m_centers.size()), 0);
    writePoints(m_centers);
    streamer.WriteInt(int(GetRingSize()), 0);
    writePoints(m_rings);
    streamer.WriteFloat(m_startNormal.Data(), 3);
    streamer.WriteFloat(m_endNormal.Data(), 3);
    streamer.WriteFloat(m_inverseRadius);
    streamer.WriteInt(int(m_textures.size() / 3), 0);
    WriteTextures(streamer);
}

void Zel3DCurvedPipeGP::UnStream(ZelStreamer& streamer)
{
    Zel3DBoundingGP::UnStream(streamer);
    const auto readPoints = [&](std::vector<ZelMathPointf>& points, int64_t count) {
        points.assign(size_t(streamer.CheckCount(count, sizeof(ZelMathPointf))), {});
        if (!points.empty()) streamer.ReadFloat(points[0].Data(), int(3 * points.size()));
    };
    int ringCount = 0, ringSize = 0, textureCount = 0;
    streamer.ReadInt(ringCount);
    readPoints(m_centers, ringCount);
    streamer.ReadInt(ringSize);
    readPoints(m_rings, int64_t(ringSize) * int64_t(m_centers.size()));
    if (m_rings.empty()) m_centers.clear();
    streamer.ReadFloat(m_startNormal.Data(), 3);
    streamer.ReadFloat(m_endNormal.Data(), 3);
    streamer.ReadFloat(m_inverseRadius);
    streamer.ReadInt(textureCount);
    ReadTextures(streamer, textureCount);
}
