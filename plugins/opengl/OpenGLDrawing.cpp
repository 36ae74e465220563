#include "plugins/opengl/OpenGLDrawing.h"

#include "kernel/core/ZelSymbolType.h"
#include "plugins/opengl/OpenGLEffects.h"
#include "plugins/opengl/OpenGLGlyphs.h"
#include "plugins/opengl/OpenGLLineCutter.h"
#include "plugins/opengl/ZelOpenGLGeometry.h"
#include "plugins/opengl/ZelOpenGLSymbols.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <numeric>
#include <tuple>
#include <utility>

using namespace zel;

namespace {

// A batch that grows beyond this goes out early.
constexpr size_t maxVertices = size_t(1) << 18, maxIndices = size_t(1) << 20;
// Where order doesn't matter across batches, one of so many texels is enough: GL draws it while the next one is noted,
// and what it needs for that it can use again.
constexpr size_t enoughTexels = size_t(1) << 14;

constexpr uint32_t squareCorners[] = {0, 1, 2, 0, 2, 3};

constexpr uint32_t white = 0xFFFFFF;
uint32_t Reflect(uint32_t color, const float (&factor)[3]) // without alpha
{
    uint32_t result = 0;
    for (int i = 0; i < 3; ++i)
        result |= uint32_t(std::clamp(float(color >> 8 * i & 0xFF) * factor[i], 0.f, 255.f) + 0.5f) << 8 * i;
    return result;
}

// One coordinate of a point that a matrix moves
template<class Number, class Coordinate> double Transform(const Number* matrix, const Coordinate* p, int row)
{
    return double(matrix[row]) * p[0] + double(matrix[4 + row]) * p[1] + double(matrix[8 + row]) * p[2] +
           double(matrix[12 + row]);
}
}

void OpenGLVertex::Set(const float* point, uint32_t itsRecord)
{
    std::memcpy(position, point, sizeof position);
    record = itsRecord;
    normal[3] = 0;
}

void OpenGLVertex::SetNormal(const float* n)
{
    const float length = std::sqrt(n[0] * n[0] + n[1] * n[1] + n[2] * n[2]);
    if (!(length > 0 && length < 1e18f)) return;
    for (int i = 0; i < 3; ++i) {
        const double scaled = n[i] / length * 32767;
        normal[i] = int16_t(int(scaled + std::copysign(0.5, scaled))); // the nearest, without a call
    }
    normal[3] = 1;
}

OpenGLDrawing::OpenGLDrawing()
{
    GLint limit = 65536;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &limit);
    m_maxTexels = std::min(size_t(limit) / 4, size_t(1) << 20); // the stream buffer holds several batches
}

OpenGLDrawing::~OpenGLDrawing() { glDeleteTextures(1, &m_image); }

void OpenGLDrawing::SetSections(OpenGLSections::Texels texels)
{
    if (texels == GetSections()) return;
    Flush();
    m_sender.SetSections(std::move(texels));
}

OpenGLFrame& OpenGLDrawing::ChangeFrame()
{
    Flush();
    return m_sender.ChangeFrame();
}

OpenGLDrawing::Scene* OpenGLDrawing::FindScene(const Screen::Rectangle& part)
{
    const auto sides = [](const Screen::Rectangle& r) { return std::tuple(r.x, r.y, r.width, r.height); };
    const auto found = std::ranges::find(m_scenes, sides(part), [&](const Scene& scene) { return sides(scene.part); });
    return found == m_scenes.end() ? nullptr : &*found;
}

void OpenGLDrawing::KeepScene(const Screen::Rectangle& part, const Depths& depths)
{
    Scene* scene = FindScene(part);
    if (!scene) {
        constexpr size_t most = 16; // windows are split anew
        if (m_scenes.size() == most) m_scenes.clear();
        scene = &m_scenes.emplace_back(Scene{part});
    }
    scene->depths = depths;
    scene->lights.assign(GetFrame().lights, GetFrame().lights + GetFrame().lightCount);
    for (OpenGLFrame::Light& light : scene->lights) light.cone[2] = 0; // shadows are made for frames
}

void OpenGLDrawing::UseSceneLights(const Screen::Rectangle& part)
{
    const Scene* const scene = FindScene(part);
    if (!scene) return;
    OpenGLFrame& frame = ChangeFrame();
    std::ranges::copy(scene->lights, frame.lights);
    frame.lightCount = int32_t(scene->lights.size());
}

OpenGLDrawing::Depths OpenGLDrawing::GetSceneDepths(const Screen::Rectangle& part)
{
    const Scene* const scene = FindScene(part);
    return scene ? scene->depths : Depths();
}

void OpenGLDrawing::SetMatrix(const OpenGLMatrix& toEye)
{
    m_matrix = toEye;
    m_outerMatrices.clear();
    m_record = None;
}

void OpenGLDrawing::PushMatrix(const OpenGLMatrix& matrix)
{
    m_outerMatrices.push_back(m_matrix);
    m_matrix = m_matrix * matrix;
    m_record = None;
}

void OpenGLDrawing::PopMatrix()
{
    if (m_outerMatrices.empty()) return;
    m_matrix = m_outerMatrices.back();
    m_outerMatrices.pop_back();
    m_record = None;
}

OpenGLMatrix OpenGLDrawing::ReplaceMatrix(const OpenGLMatrix& toEye)
{
    m_record = None;
    return std::exchange(m_matrix, toEye);
}

void OpenGLDrawing::SetColor(uint32_t rgba)
{
    if (rgba != m_color) m_record = None;
    m_color = rgba;
}

bool OpenGLDrawing::SetLit(bool on)
{
    if (on != m_lit) m_record = None;
    return std::exchange(m_lit, on);
}

void OpenGLDrawing::SetMaterial(const OpenGLMaterial& material, bool ownColors)
{
    if (ownColors == m_ownColors && !std::memcmp(&material, &m_material, sizeof material)) return;
    m_material = material;
    m_specular = Reflect(white, material.specular);
    m_ownColors = ownColors;
    m_record = None;
}

void OpenGLDrawing::SetTexture(const OpenGLTextureUse& use)
{
    if (use == m_texture) return;
    m_texture = use;
    m_record = None;
}

void OpenGLDrawing::ShowTexture(bool on) { m_showTexture = on; }

void OpenGLDrawing::SetLineStyle(int width, uint16_t pattern, int factor)
{
    if (width != m_lineWidth) m_record = None;
    m_lineWidth = uint8_t(std::clamp(width, 1, 255));
    m_linePattern = pattern;
    m_lineFactor = uint8_t(std::clamp(factor, 1, 255));
}

void OpenGLDrawing::BeginLines(Lines lines)
{
    m_lines = lines;
    m_lineCount = 0;
    m_record = None;
}

void OpenGLDrawing::SetEdges(bool on, bool areOfBlocks, bool areRims)
{
    if (on != m_areEdges || areOfBlocks != m_areOfBlocks || areRims != m_areRims) m_record = None;
    m_areEdges = on;
    m_areOfBlocks = areOfBlocks;
    m_areRims = areRims;
}

void OpenGLDrawing::SetOutward(const Outward& outward)
{
    uint32_t word = 0;
    if (outward != Outward() && (GetFrame().planeCount || GetFrame().sectionCount))
        for (const int i : {0, 1, 2}) word |= uint32_t(outward[size_t(i)] + 128) << 8 * i;
    if (word != m_outward) m_record = None;
    m_outward = word;
}

void OpenGLDrawing::SetOrder(Order order)
{
    if (order != m_batch.order) Flush();
    m_batch.order = order;
}

// Matrix and paint, as the programs read them.
uint32_t OpenGLDrawing::AddRecord(const Texel& paint)
{
    const size_t first = m_batch.texels.size();
    const double* const m = m_matrix.m;
    for (int r = 0; r < 3; ++r)
        m_batch.texels.push_back(
            std::bit_cast<Texel>(std::array{float(m[r]), float(m[4 + r]), float(m[8 + r]), float(m[12 + r])}));
    m_batch.texels.push_back(paint);
    if (m_texture.texture) {
        m_batch.texels.push_back({{m_texture.mapping, m_texture.function, m_texture.blendColor, 0}});
        for (const auto& plane : m_texture.planes) m_batch.texels.push_back(std::bit_cast<Texel>(plane));
    }
    return uint32_t(first);
}

// Where lines lie on each other, rounding would choose anew for each pixel and view: so each look comes a hair nearer
// than the one before, and lines nearer than edges. Answers by how many pixels. Wide lines hang over on both sides,
// where the face that they lie on may be nearer; GL alone would hide that.
float OpenGLDrawing::RaiseLine()
{
    constexpr float room = 0.2f, many = 100, manyAmongFaces = 300, ofBlocks = 0.5f;
    const bool areCompared = GetFrame().ComparesLines(); // with surfaces, so they may come nearer
    const float ofLines = areCompared ? 2.2f : 1;        // at least as much as in the programs
    const float width = m_lineWidth > 1 && !areCompared ? 0.5f * float(m_lineWidth) : 0;
    m_batch.hasOnlyEdges &= m_areEdges && m_lines == Lines::InOrder;
    if (m_lines == Lines::Above) return width + ofLines + room;
    const auto count = float(m_lineCount++);
    // Always compared. Maps have hundreds of these, such as the light and dark lines of roads.
    if (m_lines == Lines::AmongFaces) return ofLines - room + room * count / (count + manyAmongFaces);
    const float ofAll = m_areRims ? 1 : !m_areEdges ? ofLines : m_areOfBlocks ? ofBlocks : 0;
    return width + ofAll + room * count / (count + many);
}

uint32_t OpenGLDrawing::GetRecord(OpenGLShape shape)
{
    const bool lit = shape == OpenGLShape::Mesh && m_lit;
    if (m_record != None && m_recordLit == lit) return m_record;
    m_recordLit = lit;
    if (!lit) return m_record = AddRecord({{m_color, std::bit_cast<uint32_t>(RaiseLine()), m_outward, 0}});

    // The element's colour, or the material's own.
    const uint32_t color = m_ownColors ? white : m_color;
    const float alpha = float(m_color >> 24) * (m_ownColors ? m_material.alpha : 1);
    return m_record = AddRecord(
               {{Reflect(color, m_material.ambient) | uint32_t(alpha + 0.5f) << 24, Reflect(color, m_material.diffuse),
                 m_specular, std::bit_cast<uint32_t>(m_material.shininess)}});
}

OpenGLDrawing::Group& OpenGLDrawing::GetGroup(const Style& style)
{
    // Of parts in one place the one that is drawn first is seen, which must not change with what else a view shows. So
    // elements of any order keep theirs, too, until there are many groups: each one is a call.
    constexpr size_t many = 256;
    // The style that was used last is the likely one, and the only one that may go on where order matters.
    for (size_t i = m_batch.order == Order::FarFirst ? 0 : m_batch.groupCount; i-- > 0;) {
        if (m_batch.groups[i].style == style && m_batch.groups[i].record == None) return m_batch.groups[i];
        if (m_batch.order != Order::Any || i < many) break;
    }
    return AddGroup(style);
}

OpenGLDrawing::Group& OpenGLDrawing::AddGroup(const Style& style)
{
    if (m_batch.groupCount == m_batch.groups.size()) m_batch.groups.emplace_back();
    Group& group = m_batch.groups[m_batch.groupCount++];
    group.style = style;
    group.ranges.clear();
    group.record = None;
    group.depth = 0;
    group.isMirrored = m_batch.order == Order::FarFirst && m_matrix.GetDeterminant() < 0;
    return group;
}

OpenGLDrawing::Style OpenGLDrawing::GetStyle(OpenGLShape shape, bool hasCoordinates) const
{
    Style style;
    style.shape = shape;
    style.wires = shape == OpenGLShape::Mesh && m_wires;
    style.isOfSolid = shape == OpenGLShape::Mesh && !m_wires && m_ofSolids;
    if (shape == OpenGLShape::Mesh && m_lit) {
        style.switches = OpenGLPrograms::Lit;
        style.isPlanar = m_planar && !m_wires; // along lines nobody knows how a surface is turned
        if (m_closed && !m_wires) style.switches |= OpenGLPrograms::Closed;
    }
    if (shape == OpenGLShape::Mesh && m_showTexture && m_texture.texture &&
        (hasCoordinates || m_texture.mapping != 0)) {
        style.switches |= OpenGLPrograms::Textured;
        style.texture = m_texture.texture;
        style.sampler = m_texture.sampler;
    }
    if (shape == OpenGLShape::Mesh && m_mirror) style.switches = OpenGLPrograms::Mirror;
    if (style.wires || style.GetPrimitive() == GL_LINES) style.width = m_lineWidth;
    return style;
}

void OpenGLDrawing::MakeRoom(size_t vertexCount, size_t indexCount)
{
    if (!IsOpen()) return;
    // Each batch sends a word for all slices from its first to its last one.
    const size_t slices = m_batch.lastSlice ? m_batch.lastSlice - m_batch.firstSlice : 0;
    const bool isEnough = m_batch.order != Order::FarFirst && m_batch.texels.size() > std::max(enoughTexels, slices);
    if (!isEnough && m_batch.vertices.size() + vertexCount <= maxVertices &&
        m_batch.indices.size() + indexCount <= maxIndices && HasRoomForRecord())
        return;
    Flush();
    glFlush();
}

OpenGLDrawing::Room OpenGLDrawing::AddMesh(unsigned vertexCount, unsigned indexCount, bool hasCoordinates)
{
    MakeRoom(vertexCount, indexCount);
    Room room = Add(GetStyle(OpenGLShape::Mesh, hasCoordinates), vertexCount, indexCount, GetRecord(OpenGLShape::Mesh));
    if (hasCoordinates) {
        m_batch.coordinates.resize(2 * m_batch.vertices.size());
        room.coordinates = &m_batch.coordinates[2 * size_t(room.first)];
    }
    return room;
}

OpenGLDrawing::Room OpenGLDrawing::AddGradient(unsigned vertexCount, unsigned indexCount)
{
    MakeRoom(vertexCount, indexCount);
    return Add(GetStyle(OpenGLShape::Gradient), vertexCount, indexCount, GetRecord(OpenGLShape::Gradient));
}

// Pairs of points, which the driver takes in one go.
OpenGLDrawing::Room OpenGLDrawing::AddLines(unsigned vertexCount, unsigned indexCount)
{
    MakeRoom(vertexCount, indexCount);
    return Add(GetStyle(OpenGLShape::Line), vertexCount, indexCount, GetRecord(OpenGLShape::Line));
}

OpenGLDrawing::Room OpenGLDrawing::Add(const Style& style, unsigned vertexCount, unsigned indexCount, uint32_t record)
{
    const size_t firstIndex = m_batch.indices.size();
    Room room;
    room.record = record;
    room.first = uint32_t(m_batch.vertices.size());
    m_batch.vertices.resize(room.first + size_t(vertexCount));
    m_batch.indices.resize(firstIndex + indexCount);
    room.vertices = m_batch.vertices.data() + room.first;
    room.indices = m_batch.indices.data() + firstIndex;
    AddRange(style, {uint32_t(firstIndex), indexCount, 0});
    return room;
}

void OpenGLDrawing::AddRange(const Style& style, const Range& range)
{
    std::vector<Range>& ranges = GetGroup(style).ranges;
    if (!ranges.empty() && ranges.back().first + ranges.back().count == range.first && ranges.back().base == range.base)
        ranges.back().count += range.count;
    else
        ranges.push_back(range);
}

void OpenGLDrawing::AddStored(OpenGLShape shape, unsigned vertices, unsigned indices)
{
    const ZelOpenGLGeometry::Slice& triangles = ZelOpenGLGeometry::Get().Find(indices);
    MakeRoom(0, 0);
    if (triangles.count)
        AddStored(shape, vertices, {triangles.first, triangles.count, 0 - triangles.firstVertex}, indices,
                  uint16_t(triangles.buffer + 1));
}

OpenGLDrawing::Room OpenGLDrawing::AddStoredIndices(OpenGLShape shape, unsigned vertices, unsigned indexCount)
{
    MakeRoom(0, indexCount);
    const size_t firstIndex = m_batch.indices.size();
    const uint32_t firstVertex = ZelOpenGLGeometry::Get().Find(vertices).first;
    m_batch.indices.resize(firstIndex + indexCount);
    AddStored(shape, vertices, {uint32_t(firstIndex), indexCount, 0 - firstVertex}, 0, 0);
    return {nullptr, m_batch.indices.data() + firstIndex, firstVertex, 0};
}

bool OpenGLDrawing::HasOtherRecord(unsigned vertices, uint32_t record) const
{
    return vertices < m_batch.sliceUses.size() && m_batch.sliceUses[vertices].batch == m_batch.number &&
           m_batch.sliceUses[vertices].value != record;
}

void OpenGLDrawing::AddStored(OpenGLShape shape, unsigned vertices, Range range, unsigned indices, uint16_t indexBuffer)
{
    const ZelOpenGLGeometry::Slice& slice = ZelOpenGLGeometry::Get().Find(vertices);
    if (!slice.count) return;
    if (std::max(vertices, indices) >= m_batch.sliceUses.size())
        m_batch.sliceUses.resize(ZelOpenGLGeometry::Get().GetSliceCount());
    range.base += slice.first;
    Style style = GetStyle(shape, slice.hasCoordinates);
    style.vertices = uint16_t(slice.buffer + 1);
    style.indices = indexBuffer;

    const uint32_t record = GetRecord(style.shape);
    if (!HasOtherRecord(vertices, record)) {
        m_batch.sliceUses[vertices] = {m_batch.number, record};
        m_batch.firstSlice = std::min(m_batch.firstSlice, vertices);
        m_batch.lastSlice = std::max(m_batch.lastSlice, vertices);
        AddRange(style, range);
    } else if (m_batch.order == Order::Any) {
        return AddInstance(style, range, indices, record);
    } else {
        Group& group = AddGroup(style);
        group.record = record;
        group.ranges.push_back(range);
    }
    if (m_batch.order != Order::FarFirst) return;
    const std::array<float, 3> centre = ZelOpenGLGeometry::Get().GetCentre(vertices);
    m_batch.groups[m_batch.groupCount - 1].depth = float(Transform(m_matrix.m, centre.data(), 2));
}

void OpenGLDrawing::AddInstance(const Style& style, const Range& range, unsigned indices, uint32_t record)
{
    OpenGLBatch::SliceUse* const use = indices ? &m_batch.sliceUses[indices] : nullptr;
    if (use && use->batch == m_batch.number && m_batch.instanced[use->value].style == style &&
        m_batch.instanced[use->value].range == range) {
        OpenGLBatch::Instances& instances = m_batch.instanced[use->value];
        m_batch.instances.push_back({record, instances.last});
        instances.last = uint32_t(m_batch.instances.size() - 1);
        ++instances.count;
        return;
    }
    if (use) *use = {m_batch.number, uint32_t(m_batch.instanced.size())};
    m_batch.instances.push_back({record, None});
    m_batch.instanced.push_back({style, range, uint32_t(m_batch.instances.size() - 1), 1});
}

void OpenGLDrawing::AddTriangles(const float* points, const float* normals, unsigned count, const uint32_t* indices,
                                 unsigned indexCount)
{
    const Room room = AddMesh(count, indexCount);
    for (unsigned i = 0; i < count; ++i) {
        room.vertices[i].Set(points + 3 * size_t(i), room.record);
        if (normals) room.vertices[i].SetNormal(normals + 3 * size_t(i));
    }
    for (unsigned i = 0; i < indexCount; ++i) room.indices[i] = room.first + indices[i];
}

OpenGLLineCutter OpenGLDrawing::GetLineCutter() const
{
    return {OpenGLMatrix::From(GetFrame().projection) * m_matrix, GetFrame().viewport, m_lineWidth, 16 * m_lineFactor};
}

// Pieces of a line, whose ends know how far the pattern has come there.
template<class Piece> void OpenGLDrawing::AddDashes(unsigned count, Piece piece)
{
    MakeRoom(2 * size_t(count), 2 * size_t(count));
    const size_t first = m_batch.indices.size();
    OpenGLLineCutter cutter = GetLineCutter();
    for (unsigned i = 0; i < count; ++i) {
        const auto [from, to] = piece(i);
        OpenGLLineCutter::End ends[2];
        if (!cutter.Cut(from, to, ends)) continue;
        const uint32_t record = GetRecord(OpenGLShape::Dash);
        for (const auto& [place, along] : ends) {
            float point[3];
            for (int k = 0; k < 3; ++k) point[k] = float(from[k] + place * (double(to[k]) - from[k]));
            const auto pixels = int16_t(along);
            const int16_t pattern[] = {pixels, int16_t((along - pixels) * INT16_MAX), int16_t(m_linePattern),
                                       m_lineFactor};
            m_batch.indices.push_back(uint32_t(m_batch.vertices.size()));
            OpenGLVertex& vertex = m_batch.vertices.emplace_back();
            vertex.Set(point, record);
            std::copy_n(pattern, 4, vertex.normal);
        }
    }
    if (m_batch.indices.size() > first)
        AddRange(GetStyle(OpenGLShape::Dash), {uint32_t(first), uint32_t(m_batch.indices.size() - first), 0});
}

void OpenGLDrawing::AddLine(const float* points, unsigned count, bool closed)
{
    if (count < 2) return;
    if (IsDashed())
        return AddDashes(count - 1 + closed,
                         [=](size_t i) { return std::pair(points + 3 * i, points + 3 * ((i + 1) % count)); });
    const Room room = AddLines(count, 2 * (count - 1 + closed));
    for (unsigned i = 0; i < count; ++i) room.vertices[i].Set(points + 3 * size_t(i), room.record);

    uint32_t* index = room.indices;
    for (unsigned i = 1; i < count; ++i) {
        *index++ = room.first + i - 1;
        *index++ = room.first + i;
    }
    if (closed) {
        *index++ = room.first + count - 1;
        *index = room.first;
    }
}

void OpenGLDrawing::AddSegments(const float* points, unsigned count, const Outward* outwards)
{
    count -= count % 2;
    if (!count) return;
    if (IsDashed())
        return AddDashes(count / 2, [=, this](size_t i) {
            if (outwards && HasRoomForRecord()) SetOutward(outwards[i]);
            return std::pair(points + 6 * i, points + 6 * i + 3);
        });
    const Room room = AddLines(count, count);
    for (unsigned i = 0; i < count; ++i) room.vertices[i].Set(points + 3 * size_t(i), room.record);
    std::iota(room.indices, room.indices + count, room.first);
}

void OpenGLDrawing::AddEndless(const float* from, const float* to)
{
    const float line[] = {from[0], from[1], from[2], to[0], to[1], to[2]};
    if (IsDashed()) return AddSegments(line, 2);
    OpenGLLineCutter::End ends[2];
    if (!GetLineCutter().Cut(from, to, ends)) return;

    float points[6];
    for (int i = 0; i < 3; ++i) {
        const double first = Transform(m_matrix.m, from, i), last = Transform(m_matrix.m, to, i);
        for (int end = 0; end < 2; ++end) points[3 * end + i] = float(first + ends[end].place * (last - first));
    }
    const OpenGLMatrix matrix = std::exchange(m_matrix, {});
    m_record = None;
    AddSegments(points, 2);
    m_matrix = matrix;
    m_record = None;
}

void OpenGLDrawing::AddSymbols(const float* points, unsigned count, unsigned symbol, uint32_t blankColor)
{
    if (!count || symbol >= unsigned(ZelOpenGLSymbols::Count)) return;
    // Squares, since GL leaves out whole points whose middle lies beside the window.
    constexpr unsigned most = maxVertices / 4;
    const float scale = GetFrame().symbolScale;
    const int whole = ZelOpenGLSymbols::GetSize(scale);
    // Scans have hundreds of thousands of small dots, side by side at any scale.
    const bool isSmall = symbol == SMALLDOT;
    const int size = isSmall ? ZelOpenGLSymbols::GetStroke(scale) : whole;
    const int half = isSmall ? int(std::ceil(16 * scale)) : 16 * whole;      // in 32nds of a pixel
    const int left = (whole - size) / 2, upper = int(symbol) * whole + left; // in the image
    for (; count; count -= std::min(count, most), points += 3 * size_t(most)) {
        const unsigned squares = std::min(count, most);
        MakeRoom(4 * size_t(squares), 6 * size_t(squares));
        const Room room =
            Add(GetStyle(OpenGLShape::Point), 4 * squares, 6 * squares, AddRecord({{m_color, blankColor, 0, 0}}));
        for (unsigned i = 0; i < 4 * squares; ++i) {
            const bool right = i % 4 == 1 || i % 4 == 2, top = i % 4 >= 2;
            OpenGLVertex& vertex = room.vertices[i];
            vertex.Set(points + 3 * size_t(i / 4), room.record);
            vertex.normal[0] = int16_t(right ? half : -half);
            vertex.normal[1] = int16_t(top ? half : -half);
            vertex.normal[2] = int16_t(right ? left + size : left);
            vertex.normal[3] = int16_t(top ? upper : upper + size);
        }
        for (unsigned i = 0; i < 6 * squares; ++i) room.indices[i] = room.first + i / 6 * 4 + squareCorners[i % 6];
    }
}

void OpenGLDrawing::AddSprite(const Style& style, const float* point, const Sprite& sprite)
{
    MakeRoom(4, 6);
    const Room room = Add(style, 4, 6, GetRecord(OpenGLShape::Sprite));
    for (int i = 0; i < 4; ++i) {
        const int right = i == 1 || i == 2, top = i >= 2;
        OpenGLVertex& vertex = room.vertices[i];
        vertex.Set(point, room.record);
        vertex.normal[0] = int16_t(sprite.x + right * sprite.width);
        vertex.normal[1] = int16_t(sprite.y + top * sprite.height);
        vertex.normal[2] = int16_t((sprite.u + (sprite.solid ? 0 : right * sprite.width)) * sprite.detail);
        vertex.normal[3] = int16_t((sprite.v + (sprite.solid ? 0 : top * sprite.height)) * sprite.detail);
    }
    for (int i = 0; i < 6; ++i) room.indices[i] = room.first + squareCorners[i];
}

void OpenGLDrawing::AddSprite(const float* point, const Sprite& sprite, GLuint image)
{
    Style style = GetStyle(OpenGLShape::Sprite);
    style.texture = image;
    AddSprite(style, point, sprite);
}

// As the program of sprites does it
bool OpenGLDrawing::FindPlace(const float* point, Place& place) const
{
    for (int i = 0; i < 3; ++i) place.eye[i] = float(Transform(m_matrix.m, point, i));
    place.w = float(Transform(GetFrame().projection, place.eye, 3));
    if (!(place.w > 0)) return false;
    float pixel[2];
    for (int i = 0; i < 2; ++i) {
        const double x = Transform(GetFrame().projection, place.eye, i) / place.w - GetFrame().shift[i];
        pixel[i] = std::floor(float((x * 0.5 + 0.5) * GetFrame().viewport[i] + 0.01));
        if (!(std::abs(pixel[i]) < 1e9f)) return false;
    }
    place.point = point;
    place.x = int(pixel[0]);
    place.y = int(pixel[1]);
    return true;
}

void OpenGLDrawing::DrawImage(const Place& place, int x, int y, int width, int height, const uint8_t* rgba)
{
    Flush();
    // The last image may still wait to be drawn. In its texture, some drivers would show the new one there, too.
    glDeleteTextures(1, &m_image);
    glGenTextures(1, &m_image);
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::ImageUnit);
    glBindTexture(GL_TEXTURE_2D, m_image);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, rgba);

    Style style = GetStyle(OpenGLShape::Sprite);
    style.switches = OpenGLPrograms::Textured;
    style.texture = m_image;
    constexpr int farthest = INT16_MAX; // that a sprite can lie beside its point
    if (std::max(std::abs(x), std::abs(y)) + std::max(width, height) < farthest) {
        AddSprite(style, place.point, {x, y, width, height, 0, 0});
        return Flush();
    }
    const int corner[] = {place.x + x, place.y + y};
    float point[3] = {0, 0, place.eye[2]};
    for (int i = 0; i < 2; ++i) {
        const float there = ((float(corner[i]) + 0.5f) / GetFrame().viewport[i] * 2 - 1) * place.w;
        const float scale = GetFrame().projection[5 * i];
        point[i] = (there - GetFrame().projection[8 + i] * point[2] - GetFrame().projection[12 + i]) / scale;
    }
    const OpenGLMatrix matrix = std::exchange(m_matrix, {});
    m_record = None;
    AddSprite(style, point, {0, 0, width, height, 0, 0});
    Flush();
    m_matrix = matrix;
    m_record = None;
}

OpenGLGlyphs& OpenGLDrawing::GetGlyphs(float pixelScale)
{
    if (!m_glyphs) m_glyphs = std::make_unique<OpenGLGlyphs>(pixelScale);
    return *m_glyphs;
}

OpenGLEffects& OpenGLDrawing::GetEffects()
{
    if (!m_effects) m_effects = std::make_unique<OpenGLEffects>();
    return *m_effects;
}

bool OpenGLDrawing::Shows(GLuint texture) const
{
    const auto shows = [=](const auto& elements) { return elements.style.texture == texture; };
    return std::any_of(m_batch.groups.data(), m_batch.groups.data() + m_batch.groupCount, shows) ||
           std::ranges::any_of(m_batch.instanced, shows);
}

void OpenGLDrawing::Flush()
{
    if (!IsOpen()) return ZelOpenGLGeometry::Get().Send(); // what was stored may change from now on
    m_record = None;
    m_sender.Send(m_batch);
}
