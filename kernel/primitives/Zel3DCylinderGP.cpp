#include "kernel/primitives/Zel3DCylinderGP.h"

#include "kernel/primitives/ZelCylinderNormalCollector.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

using namespace zel;

namespace {
// A direction across the axis, where rings start. The axis and its opposite give opposite directions; the sign tells
// which of the two a ring turns about, so that both have the same ring.
struct Start {
    ZelMathVectorf across;
    float sign;
};

Start FindStart(const ZelMathVectorf& unitAxis)
{
    constexpr float usable = 1.5e-6f;
    const ZelMathVectorf references[] = {{0, 1, 0}, {0, 0, 1}, {1, 0, 0}};
    for (int i = 0; i < 3; ++i) {
        const float component = unitAxis.Data()[i];
        if (std::abs(component) < usable) continue;
        const ZelMathVector across(ZelMathVector(unitAxis) ^ ZelMathVector(references[i]));
        return {ZelMathVectorf(across / across.Norm()), component > 0 ? 1.0f : -1.0f};
    }
    return {{0, 0, 1}, 1};
}

int CountSides(float radius, float sag)
{
    if (!(radius > 0) || !std::isfinite(radius)) return 0;
    if (sag >= radius) sag = radius / 10;
    if (!(sag > 0)) sag = radius / 100;
    constexpr float mostExact = 1 - 6e-8f; // the next float is 1, an angle of 0
    const auto angle = float(std::acos(std::min(1 - sag / radius, mostExact)));
    return std::max(3, int((Zel2PI + ZelEpsilon) / (2 * angle) + 0.5)); // two would make a flat sheet
}
}

// --- Life ---

Zel3DCylinderGP::Zel3DCylinderGP(const float* basePoint, const float* axis, float radius, float sag)
    : m_axis(axis[0], axis[1], axis[2])
{
    const int sides = CountSides(radius, sag);
    if (sides == 0 || !(m_axis.Norm() > 0)) return;
    const Start start = FindStart(GetUnitAxis());
    const ZelMathVectorf first = start.across ^ GetUnitAxis();
    m_normals = ZelCylinderNormalCollector::AddNormalSet(first, start.sign * start.across, sides);
    const ZelMathPointf center(basePoint[0], basePoint[1], basePoint[2]);
    for (const ZelMathVectorf& normal : m_normals->normals) m_base.push_back(center + normal * radius);
    ComputeBox();
}

Zel3DCylinderGP::~Zel3DCylinderGP() = default;

void Zel3DCylinderGP::Draw(ZelRender& render) { render.Draw3DCylinder(*this, 0); }

// --- Geometry ---

std::vector<ZelMathPointf> Zel3DCylinderGP::GetTop() const
{
    std::vector<ZelMathPointf> top(m_base);
    for (ZelMathPointf& point : top) point += m_axis;
    return top;
}

bool Zel3DCylinderGP::TurnsAboutAxis() const
{
    return m_normals->normals.size() > 1 && m_axis * (m_normals->normals[0] ^ m_normals->normals[1]) > 0;
}

void Zel3DCylinderGP::Get(const float** points, int* count, const float** normals, float* axis, float* unitAxis) const
{
    *count = GetNumberOfSides();
    *points = m_base.empty() ? nullptr : m_base[0].Data();
    *normals = m_base.empty() ? nullptr : m_normals->normals[0].Data();
    const ZelMathVectorf vector = m_base.empty() ? ZelMathVectorf() : m_axis;
    std::copy_n(vector.Data(), 3, axis);
    std::copy_n((m_base.empty() ? vector : GetUnitAxis()).Data(), 3, unitAxis);
}

void Zel3DCylinderGP::Get(float* axis, float* firstBase, float* secondBase, float* height, float* center) const
{
    const ZelMathVectorf unitAxis = m_normals ? GetUnitAxis() : ZelMathVectorf();
    const ZelMathVectorf first = m_normals ? m_normals->first : ZelMathVectorf();
    std::copy_n(unitAxis.Data(), 3, axis);
    std::copy_n(first.Data(), 3, firstBase);
    std::copy_n((unitAxis ^ first).Data(), 3, secondBase);
    *height = m_axis.Norm();
    std::copy_n(GetSphereCenter(), 3, center);
}

TubeGP::Mesh Zel3DCylinderGP::MakeMesh() const
{
    if (m_base.empty()) return {};
    const std::vector<ZelMathPointf> top = GetTop();
    const size_t n = m_base.size();
    Mesh mesh{m_base, std::vector(n, -GetUnitAxis()), {}, {int(2 * n + 2)}, {}, {int(n), int(n)}};
    for (size_t i = 0; i < n; ++i) {
        const ZelMathVectorf& normal = m_normals->normals[i];
        mesh.vertices.insert(mesh.vertices.end(), {m_base[i], top[i]});
        mesh.normals.insert(mesh.normals.end(), {normal, normal});
    }
    mesh.vertices.insert(mesh.vertices.end(), top.begin(), top.end());
    mesh.normals.insert(mesh.normals.end(), n, GetUnitAxis());

    // All triangles look outward: the way in which the ring turns decides which end of the strip comes first, and which
    // cap goes backwards.
    const bool turnsAboutAxis = TurnsAboutAxis();
    for (size_t i = 0; i <= n; ++i) {
        const int base = int(n + 2 * (i % n)), top = base + 1;
        mesh.strips.insert(mesh.strips.end(), {turnsAboutAxis ? top : base, turnsAboutAxis ? base : top});
    }
    for (size_t i = 0; i < n; ++i) mesh.caps.push_back(int(turnsAboutAxis ? n - 1 - i : i));
    for (size_t i = 0; i < n; ++i) mesh.caps.push_back(int(3 * n + (turnsAboutAxis ? i : n - 1 - i)));
    return mesh;
}

void Zel3DCylinderGP::ComputeBox()
{
    if (m_base.empty()) return;
    std::vector<ZelMathPointf> ends = GetTop();
    ends.insert(ends.end(), m_base.begin(), m_base.end());
    SetBox(ends[0].Data(), int(3 * ends.size()), 1);

    // The sphere around the middle of the axis is the smallest one, and its centre lies on the axis.
    ZelMathVectorf toBase;
    for (const ZelMathPointf& point : m_base) toBase += ZelMathVectorf(m_base[0], point) / float(m_base.size());
    const ZelMathPointf center = m_base[0] + toBase + m_axis * 0.5f;
    float radius = 0;
    for (const ZelMathPointf& point : ends) radius = std::max(radius, ZelMathVectorf(center, point).Norm());
    SetSphere(center.Data(), radius);
}

// --- Texture coordinates ---

void Zel3DCylinderGP::ComputeTextureCoordinates(const ZelMappingOperator& mapping)
{
    if (m_base.empty()) return;
    const int n = GetNumberOfSides();
    m_textures.assign(12 * m_base.size(), 0);
    const std::vector<ZelMathPointf> top = GetTop();
    const ZelMathVectorf up = GetUnitAxis(), down = -up;
    float* coordinates = m_textures.data();
    const auto compute = [&](const std::vector<ZelMathPointf>& ring, const ZelMathVectorf& normals, int normalCount) {
        mapping.ComputeTextureCoordinates(ring[0].Data(), n, normals.Data(), normalCount, nullptr, 0, coordinates);
        coordinates += 3 * n;
    };
    compute(m_base, down, 1);
    compute(top, up, 1);
    compute(m_base, m_normals->normals[0], n);
    compute(top, m_normals->normals[0], n);
}

size_t Zel3DCylinderGP::GetPlaceOfTexture(size_t vertex) const
{
    const size_t n = m_base.size();
    if (vertex < n) return vertex;
    if (vertex >= 3 * n) return vertex - 2 * n;
    return (2 + (vertex - n) % 2) * n + (vertex - n) / 2;
}

// --- Streaming ---

void Zel3DCylinderGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagCylinder);
    Zel3DBoundingGP::Stream(streamer, 0);
    streamer.WriteInt(GetNumberOfSides(), 0);
    streamer.WriteInt(int(m_textures.size() / 3), 0);
    streamer.WriteFloat(m_axis.Data(), 3);
    if (!m_base.empty()) streamer.WriteFloat(m_base[0].Data(), int(3 * m_base.size()));
    float axis[3], first[3], second[3], height, center[3];
    Get(axis, first, second, &height, center);
    streamer.WriteFloat(first, 3);
    streamer.WriteFloat(second, 3);
    WriteTextures(streamer);
}

void Zel3DCylinderGP::UnStream(ZelStreamer& streamer)
{
    Zel3DBoundingGP::UnStream(streamer);
    int sides = 0, textureCount = 0;
    streamer.ReadInt(sides);
    streamer.ReadInt(textureCount);
    streamer.ReadFloat(m_axis.Data(), 3);
    m_base.assign(size_t(streamer.CheckCount(sides, sizeof(ZelMathPointf))), {});
    if (!m_base.empty()) streamer.ReadFloat(m_base[0].Data(), int(3 * m_base.size()));
    ZelMathVectorf first, second;
    streamer.ReadFloat(first.Data(), 3);
    streamer.ReadFloat(second.Data(), 3);
    ReadTextures(streamer, textureCount);
    if (m_base.size() < 2 || !(m_axis.Norm() > 0)) {
        m_base.clear();
        m_textures.clear();
        m_normals.reset();
        return;
    }
    // The second vector was made for this axis; the ring may turn the other way.
    if ((m_base[1] - m_base[0]) * second < 0) second = -second;
    m_normals = ZelCylinderNormalCollector::AddNormalSet(first, second, GetNumberOfSides());
}
