#include "plugins/opengl/OpenGLDrawing.h"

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
#include <limits>
#include <numeric>
#include <span>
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

GLenum OpenGLDrawing::Style::GetPrimitive() const
{
    return shape == OpenGLShape::Line || shape == OpenGLShape::Dash ? GL_LINES : GL_TRIANGLES;
}

OpenGLDrawing::OpenGLDrawing()
{
    GLint limit = 65536;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &limit);
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &m_maxImage);
    m_maxTexels = std::min(size_t(limit) / 4, size_t(1) << 20); // the stream buffer holds several batches
    glGenBuffers(1, &m_frameBuffer);
    glGenTextures(1, &m_texelTexture);
    glGenTextures(1, &m_recordTexture);
    MakeSymbols();
}

OpenGLDrawing::~OpenGLDrawing()
{
    glDeleteBuffers(1, &m_frameBuffer);
    for (const VertexArray& vertexArray : m_vertexArrays) glDeleteVertexArrays(1, &vertexArray.id);
    glDeleteSamplers(OpenGLTextureUse::SamplerCount, m_samplers);
    glDeleteTextures(1, &m_texelTexture);
    glDeleteTextures(1, &m_recordTexture);
    glDeleteTextures(1, &m_sectionTexture);
    glDeleteBuffers(1, &m_sectionBuffer);
    glDeleteTextures(1, &m_symbols);
    glDeleteTextures(1, &m_image);
}

void OpenGLDrawing::MakeSymbols()
{
    const auto pixels = ZelOpenGLSymbols::Draw();
    glGenTextures(1, &m_symbols);
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::SymbolUnit);
    glBindTexture(GL_TEXTURE_2D, m_symbols);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RG8, ZelOpenGLSymbols::Size, ZelOpenGLSymbols::Size * ZelOpenGLSymbols::Count, 0,
                 GL_RG, GL_UNSIGNED_BYTE, pixels.data());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
}

void OpenGLDrawing::SetSections(OpenGLSections::Texels texels)
{
    if (texels == m_sections) return;
    ChangeFrame().sectionCount = texels ? int32_t(texels->size() / 4) : 0;
    m_sections = std::move(texels);
}

// Only when something is drawn with them: most lists have little below most filters.
void OpenGLDrawing::SendSections()
{
    if (!m_sections) return;
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::SectionUnit);
    if (m_sections != m_sentSections) {
        m_sentSections = m_sections;
        if (!m_sectionBuffer) glGenBuffers(1, &m_sectionBuffer);
        if (!m_sectionTexture) glGenTextures(1, &m_sectionTexture);
        glBindBuffer(GL_TEXTURE_BUFFER, m_sectionBuffer);
        glBufferData(GL_TEXTURE_BUFFER, GLsizeiptr(m_sections->size() * sizeof(float)), m_sections->data(),
                     GL_STREAM_DRAW);
        glBindTexture(GL_TEXTURE_BUFFER, m_sectionTexture);
        glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32F, m_sectionBuffer);
    }
    glBindTexture(GL_TEXTURE_BUFFER, m_sectionTexture);
    glActiveTexture(GL_TEXTURE0);
}

OpenGLFrame& OpenGLDrawing::ChangeFrame()
{
    Flush();
    m_frameChanged = true;
    return m_frame;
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
    scene->lights.assign(m_frame.lights, m_frame.lights + m_frame.lightCount);
    for (OpenGLFrame::Light& light : scene->lights) light.cone[2] = 0; // shadows are made for frames
}

void OpenGLDrawing::UseSceneLights(const Screen::Rectangle& part)
{
    const Scene* const scene = FindScene(part);
    if (!scene) return;
    std::ranges::copy(scene->lights, ChangeFrame().lights);
    m_frame.lightCount = int32_t(scene->lights.size());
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

void OpenGLDrawing::BeginLines(bool areAbove)
{
    m_linesAreAbove = areAbove;
    m_lineCount = 0;
    m_record = None;
}

void OpenGLDrawing::SetEdges(bool on)
{
    if (on != m_areEdges) m_record = None;
    m_areEdges = on;
}

void OpenGLDrawing::SetOutward(const Outward& outward)
{
    uint32_t word = 0;
    if (outward != Outward() && (m_frame.planeCount || m_frame.sectionCount))
        for (const int i : {0, 1, 2}) word |= uint32_t(outward[size_t(i)] + 128) << 8 * i;
    if (word != m_outward) m_record = None;
    m_outward = word;
}

void OpenGLDrawing::SetOrder(Order order)
{
    if (order != m_order) Flush();
    m_order = order;
}

// Matrix and paint, as the programs read them.
uint32_t OpenGLDrawing::AddRecord(const Texel& paint)
{
    const size_t first = m_texels.size();
    const double* const m = m_matrix.m;
    for (int r = 0; r < 3; ++r)
        m_texels.push_back(
            std::bit_cast<Texel>(std::array{float(m[r]), float(m[4 + r]), float(m[8 + r]), float(m[12 + r])}));
    m_texels.push_back(paint);
    if (m_texture.texture) {
        m_texels.push_back({{m_texture.mapping, m_texture.function, m_texture.blendColor, 0}});
        for (const auto& plane : m_texture.planes) m_texels.push_back(std::bit_cast<Texel>(plane));
    }
    return uint32_t(first);
}

// Where lines lie on each other, rounding would choose anew for each pixel and view: so each look comes a hair nearer
// than the one before, and lines nearer than edges. Answers by how many pixels. Wide lines hang over on both sides,
// where the face that they lie on may be nearer; GL alone would hide that.
float OpenGLDrawing::RaiseLine()
{
    constexpr float room = 0.2f, many = 100, ofLines = 1; // this one as the programs have it
    const float width = m_lineWidth > 1 && !m_frame.ComparesLines() ? 0.5f * float(m_lineWidth) : 0;
    if (m_linesAreAbove) return width + ofLines + room;
    const auto count = float(m_lineCount++);
    return width + (m_areEdges ? 0 : ofLines) + room * count / (count + many);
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
    // The style that was used last is the likely one, and the only one that may go on where order matters.
    for (size_t i = m_order == Order::FarFirst ? 0 : m_groupCount; i-- > 0;) {
        if (m_groups[i].style == style && m_groups[i].record == None) return m_groups[i];
        if (m_order != Order::Any) break;
    }
    return AddGroup(style);
}

OpenGLDrawing::Group& OpenGLDrawing::AddGroup(const Style& style)
{
    if (m_groupCount == m_groups.size()) m_groups.emplace_back();
    Group& group = m_groups[m_groupCount++];
    group.style = style;
    group.ranges.clear();
    group.record = None;
    group.depth = 0;
    group.isMirrored = m_order == Order::FarFirst && m_matrix.GetDeterminant() < 0;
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
    const size_t slices = m_lastSlice ? m_lastSlice - m_firstSlice : 0;
    const bool isEnough = m_order != Order::FarFirst && m_texels.size() > std::max(enoughTexels, slices);
    if (!isEnough && m_vertices.size() + vertexCount <= maxVertices && m_indices.size() + indexCount <= maxIndices &&
        HasRoomForRecord())
        return;
    Flush();
    glFlush();
}

OpenGLDrawing::Room OpenGLDrawing::AddMesh(unsigned vertexCount, unsigned indexCount, bool hasCoordinates)
{
    MakeRoom(vertexCount, indexCount);
    Room room = Add(GetStyle(OpenGLShape::Mesh, hasCoordinates), vertexCount, indexCount, GetRecord(OpenGLShape::Mesh));
    if (hasCoordinates) {
        m_coordinates.resize(2 * m_vertices.size());
        room.coordinates = &m_coordinates[2 * size_t(room.first)];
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
    const size_t firstIndex = m_indices.size();
    Room room;
    room.record = record;
    room.first = uint32_t(m_vertices.size());
    m_vertices.resize(room.first + size_t(vertexCount));
    m_indices.resize(firstIndex + indexCount);
    room.vertices = m_vertices.data() + room.first;
    room.indices = m_indices.data() + firstIndex;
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
    const size_t firstIndex = m_indices.size();
    const uint32_t firstVertex = ZelOpenGLGeometry::Get().Find(vertices).first;
    m_indices.resize(firstIndex + indexCount);
    AddStored(shape, vertices, {uint32_t(firstIndex), indexCount, 0 - firstVertex}, 0, 0);
    return {nullptr, m_indices.data() + firstIndex, firstVertex, 0};
}

bool OpenGLDrawing::HasOtherRecord(unsigned vertices, uint32_t record) const
{
    return vertices < m_sliceUses.size() && m_sliceUses[vertices].batch == m_batch &&
           m_sliceUses[vertices].value != record;
}

void OpenGLDrawing::AddStored(OpenGLShape shape, unsigned vertices, Range range, unsigned indices, uint16_t indexBuffer)
{
    const ZelOpenGLGeometry::Slice& slice = ZelOpenGLGeometry::Get().Find(vertices);
    if (!slice.count) return;
    if (std::max(vertices, indices) >= m_sliceUses.size()) m_sliceUses.resize(ZelOpenGLGeometry::Get().GetSliceCount());
    range.base += slice.first;
    Style style = GetStyle(shape, slice.hasCoordinates);
    style.vertices = uint16_t(slice.buffer + 1);
    style.indices = indexBuffer;

    const uint32_t record = GetRecord(style.shape);
    if (!HasOtherRecord(vertices, record)) {
        m_sliceUses[vertices] = {m_batch, record};
        m_firstSlice = std::min(m_firstSlice, vertices);
        m_lastSlice = std::max(m_lastSlice, vertices);
        AddRange(style, range);
    } else if (m_order == Order::Any) {
        return AddInstance(style, range, indices, record);
    } else {
        Group& group = AddGroup(style);
        group.record = record;
        group.ranges.push_back(range);
    }
    if (m_order != Order::FarFirst) return;
    const std::array<float, 3> centre = ZelOpenGLGeometry::Get().GetCentre(vertices);
    m_groups[m_groupCount - 1].depth = float(Transform(m_matrix.m, centre.data(), 2));
}

void OpenGLDrawing::AddInstance(const Style& style, const Range& range, unsigned indices, uint32_t record)
{
    SliceUse* const use = indices ? &m_sliceUses[indices] : nullptr;
    if (use && use->batch == m_batch && m_instanced[use->value].style == style &&
        m_instanced[use->value].range == range) {
        Instances& instances = m_instanced[use->value];
        m_instances.push_back({record, instances.last});
        instances.last = uint32_t(m_instances.size() - 1);
        ++instances.count;
        return;
    }
    if (use) *use = {m_batch, uint32_t(m_instanced.size())};
    m_instances.push_back({record, None});
    m_instanced.push_back({style, range, uint32_t(m_instances.size() - 1), 1});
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
    return {OpenGLMatrix::From(m_frame.projection) * m_matrix, m_frame.viewport, m_lineWidth, 16 * m_lineFactor};
}

// Pieces of a line, whose ends know how far the pattern has come there.
template<class Piece> void OpenGLDrawing::AddDashes(unsigned count, Piece piece)
{
    MakeRoom(2 * size_t(count), 2 * size_t(count));
    const size_t first = m_indices.size();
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
            m_indices.push_back(uint32_t(m_vertices.size()));
            OpenGLVertex& vertex = m_vertices.emplace_back();
            vertex.Set(point, record);
            std::copy_n(pattern, 4, vertex.normal);
        }
    }
    if (m_indices.size() > first)
        AddRange(GetStyle(OpenGLShape::Dash), {uint32_t(first), uint32_t(m_indices.size() - first), 0});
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
    constexpr int16_t size = ZelOpenGLSymbols::Size;
    for (; count; count -= std::min(count, most), points += 3 * size_t(most)) {
        const unsigned squares = std::min(count, most);
        MakeRoom(4 * size_t(squares), 6 * size_t(squares));
        const Room room =
            Add(GetStyle(OpenGLShape::Point), 4 * squares, 6 * squares, AddRecord({{m_color, blankColor, 0, symbol}}));
        for (unsigned i = 0; i < 4 * squares; ++i) {
            const bool right = i % 4 == 1 || i % 4 == 2, top = i % 4 >= 2;
            const int16_t corner[] = {right ? size : int16_t(-size), top ? size : int16_t(-size),
                                      right ? size : int16_t(0), top ? int16_t(0) : size};
            room.vertices[i].Set(points + 3 * size_t(i / 4), room.record);
            std::copy_n(corner, 4, room.vertices[i].normal);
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
        vertex.normal[2] = int16_t(sprite.u + (sprite.solid ? 0 : right * sprite.width));
        vertex.normal[3] = int16_t(sprite.v + (sprite.solid ? 0 : top * sprite.height));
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
    place.w = float(Transform(m_frame.projection, place.eye, 3));
    if (!(place.w > 0)) return false;
    float pixel[2];
    for (int i = 0; i < 2; ++i) {
        const double x = Transform(m_frame.projection, place.eye, i) / place.w - m_frame.shift[i];
        pixel[i] = std::floor(float((x * 0.5 + 0.5) * m_frame.viewport[i] + 0.01));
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
    if (!m_image) glGenTextures(1, &m_image);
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
        const float there = ((float(corner[i]) + 0.5f) / m_frame.viewport[i] * 2 - 1) * place.w;
        const float scale = m_frame.projection[5 * i];
        point[i] = (there - m_frame.projection[8 + i] * point[2] - m_frame.projection[12 + i]) / scale;
    }
    const OpenGLMatrix matrix = std::exchange(m_matrix, {});
    m_record = None;
    AddSprite(style, point, {0, 0, width, height, 0, 0});
    Flush();
    m_matrix = matrix;
    m_record = None;
}

OpenGLGlyphs& OpenGLDrawing::GetGlyphs()
{
    if (!m_glyphs) m_glyphs = std::make_unique<OpenGLGlyphs>();
    return *m_glyphs;
}

OpenGLEffects& OpenGLDrawing::GetEffects()
{
    if (!m_effects) m_effects = std::make_unique<OpenGLEffects>();
    return *m_effects;
}

const OpenGLProgram& OpenGLDrawing::GetProgram(const Style& style)
{
    unsigned switches = style.switches;
    if (m_frame.planeCount) switches |= OpenGLPrograms::Clipped;
    if (m_frame.sectionCount) switches |= OpenGLPrograms::Sectioned;
    if (style.isOfSolid && (m_frame.planeCount || m_frame.sectionCount)) switches |= OpenGLPrograms::Volume;
    const bool isLine = style.GetPrimitive() == GL_LINES;
    if (m_frame.ComparesLines() && (isLine || style.shape == OpenGLShape::Point)) {
        switches |= OpenGLPrograms::Compared;
        if (m_frame.LooksBesideLines())
            switches |= OpenGLPrograms::Beside;
        else if (isLine && style.width == 1)
            switches |= OpenGLPrograms::Thin;
    }
    if (m_frame.content == OpenGLFrame::OnlySolids) switches |= OpenGLPrograms::Solids;
    if (m_frame.content == OpenGLFrame::OnlyCuts) switches |= OpenGLPrograms::Cuts;
    // Textures lie on faces: from a cut one would see those of the far sides, as if the solid were hollow.
    if (m_frame.content >= OpenGLFrame::OnlySolids) switches &= ~unsigned(OpenGLPrograms::Textured);
    if (m_frame.shadowColor[3] > 0) switches |= OpenGLPrograms::ShadowAlone;
    if (!(switches & OpenGLPrograms::Lit)) return m_programs.Get(style.shape, switches, 0);

    for (int i = 0; i < m_frame.lightCount; ++i) {
        if (m_frame.lights[i].position[3] != 0) switches |= OpenGLPrograms::Placed;
        if (m_frame.lights[i].cone[2] != 0) switches |= OpenGLPrograms::Shadowed;
    }
    return m_programs.Get(style.shape, switches, m_frame.lightCount);
}

// The surfaces of cuts belong to solids below sections; wires have none.
bool OpenGLDrawing::IsLeftOut(const Style& style) const
{
    return m_frame.content >= OpenGLFrame::OnlySolids &&
           (!m_frame.sectionCount || style.wires || !(style.switches & OpenGLPrograms::Lit));
}

// Binds the vertices and indices too. The source says how the program finds an element's record.
void OpenGLDrawing::ApplyStyle(const Style& style, int source)
{
    const OpenGLProgram& program = GetProgram(style);
    glUseProgram(program.id);
    glUniform1i(program.source, source);
    glUniform1i(program.isPlanar, style.isPlanar);
    glUniform1i(program.firstTexel, GLint(m_firstTexel));
    glUniform1i(program.firstSlice, GLint(m_firstRecord) - GLint(m_firstSlice));

    // Whole reps alternate, so this isn't a change of state that would end the batch.
    if (style.wires != m_drawsWires) glPolygonMode(GL_FRONT_AND_BACK, style.wires ? GL_LINE : GL_FILL);
    m_drawsWires = style.wires;
    BindVertices(style.vertices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER,
                 style.indices ? ZelOpenGLGeometry::Get().GetBuffer(style.indices - 1u) : m_indexBuffer.GetId());
    if (style.texture) BindTexture(style);
    SetBorder(program, style.width > 1 && program.window >= 0 ? style.width : 0);
    if (style.GetPrimitive() == GL_LINES || style.wires) glLineWidth(style.width);
}

// GL leaves out lines whose middle lies beside the window, however wide they are. So their window has a border.
void OpenGLDrawing::SetBorder(const OpenGLProgram& program, int pixels)
{
    if (pixels > 0 && m_border == 0) glGetIntegerv(GL_VIEWPORT, m_viewport);
    const auto& [x, y, width, height] = m_viewport;
    pixels = std::min(pixels, std::max(m_maxImage - std::max(width, height), 0) / 2);
    if (pixels != m_border) glViewport(x - pixels, y - pixels, width + 2 * pixels, height + 2 * pixels);
    m_border = pixels;
    // GL ends wide lines upright or level, whichever is nearer. Exact diagonals must not change with each rounding.
    const float slant = pixels > 0 ? 1.00002f : 1;
    glUniform2f(program.window, slant * float(width) / float(width + 2 * pixels),
                float(height) / float(height + 2 * pixels));
}

// Vertex arrays aren't shared, so each context learns by itself when a stored buffer gets coordinates.
void OpenGLDrawing::BindVertices(unsigned buffer)
{
    ZelOpenGLGeometry& geometry = ZelOpenGLGeometry::Get();
    if (buffer >= m_vertexArrays.size()) m_vertexArrays.resize(buffer + size_t(1));
    VertexArray& vertexArray = m_vertexArrays[buffer];
    const GLuint coordinates = buffer ? geometry.GetCoordinates(buffer - 1) : m_coordinateBuffer.GetId();
    if (vertexArray.id && vertexArray.coordinates == coordinates) return glBindVertexArray(vertexArray.id);

    if (!vertexArray.id) glGenVertexArrays(1, &vertexArray.id);
    vertexArray.coordinates = coordinates;
    glBindVertexArray(vertexArray.id);
    glBindBuffer(GL_ARRAY_BUFFER, buffer ? geometry.GetBuffer(buffer - 1) : m_vertexBuffer.GetId());
    OpenGLPrograms::SetVertexFormat();
    if (!coordinates) return;
    glBindBuffer(GL_ARRAY_BUFFER, coordinates);
    OpenGLPrograms::SetCoordinateFormat();
}

void OpenGLDrawing::BindTexture(const Style& style)
{
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::ImageUnit);
    glBindTexture(GL_TEXTURE_2D, style.texture);
    glBindSampler(OpenGLPrograms::ImageUnit, style.shape == OpenGLShape::Mesh ? GetSampler(style.sampler) : 0);
}

GLuint OpenGLDrawing::GetSampler(uint8_t filtersAndWrappings)
{
    GLuint& sampler = m_samplers[filtersAndWrappings];
    if (!sampler) {
        static constexpr GLint filters[] = {GL_NEAREST,
                                            GL_LINEAR,
                                            GL_NEAREST_MIPMAP_NEAREST,
                                            GL_LINEAR_MIPMAP_NEAREST,
                                            GL_NEAREST_MIPMAP_LINEAR,
                                            GL_LINEAR_MIPMAP_LINEAR},
                               wraps[] = {GL_CLAMP_TO_EDGE, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_BORDER};
        static constexpr GLfloat border[] = {1, 1, 1, 1};
        const int filter = filtersAndWrappings / 16;
        glGenSamplers(1, &sampler);
        glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, filters[filter / 6]);
        glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, filters[filter % 6]);
        glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, wraps[filtersAndWrappings / 4 % 4]);
        glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, wraps[filtersAndWrappings % 4]);
        glSamplerParameterfv(sampler, GL_TEXTURE_BORDER_COLOR, border);
    }
    return sampler;
}

void OpenGLDrawing::SendFrame()
{
    glBindBufferBase(GL_UNIFORM_BUFFER, OpenGLPrograms::FrameBlock, m_frameBuffer);
    if (!m_frameChanged) return;
    m_frameChanged = false;

    // The highlight of a light at infinity is strongest half way to the eye, the same everywhere.
    for (OpenGLFrame::Light& light : std::span(m_frame.lights, size_t(m_frame.lightCount))) {
        if (light.position[3] != 0) continue;
        float half[3] = {light.position[0], light.position[1], light.position[2] + 1};
        const float length = std::hypot(half[0], half[1], half[2]);
        for (int i = 0; i < 3; ++i) light.direction[i] = length > 0 ? half[i] / length : 0;
    }
    glBufferData(GL_UNIFORM_BUFFER, sizeof m_frame, &m_frame, GL_STREAM_DRAW);
}

void OpenGLDrawing::SendTexels()
{
    m_firstTexel = m_texelBuffer.Write(m_texels.data(), m_texels.size() * sizeof(Texel), sizeof(Texel)) / sizeof(Texel);
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::TexelUnit);
    glBindTexture(GL_TEXTURE_BUFFER, m_texelTexture);
    glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32UI, m_texelBuffer.GetId());
}

// The records of the stored slices, then those of all instances.
void OpenGLDrawing::SendSliceRecords()
{
    m_records.resize(m_lastSlice ? m_lastSlice - m_firstSlice + 1 : 0);
    for (size_t i = 0; i < m_records.size(); ++i) m_records[i] = m_sliceUses[m_firstSlice + i].value;
    for (const Instances& instances : m_instanced)
        for (uint32_t i = instances.last; i != None; i = m_instances[i].previous)
            m_records.push_back(m_instances[i].record);
    for (size_t i = 0; i < m_groupCount; ++i)
        if (m_groups[i].record != None) m_records.push_back(std::exchange(m_groups[i].record, m_records.size()));
    if (m_records.empty()) return;

    m_firstRecord = m_recordBuffer.Write(m_records.data(), 4 * m_records.size(), 4) / 4;
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::SliceUnit);
    glBindTexture(GL_TEXTURE_BUFFER, m_recordTexture);
    glTexBuffer(GL_TEXTURE_BUFFER, GL_R32UI, m_recordBuffer.GetId());
}

// Half way between the nearest and the farthest vertex.
float OpenGLDrawing::GetDepth(const Group& group) const
{
    if (group.style.vertices || group.ranges.empty()) return group.depth;
    float lowest = std::numeric_limits<float>::max(), highest = -lowest;
    for (const uint32_t index : std::span(m_indices).subspan(group.ranges[0].first, group.ranges[0].count)) {
        const OpenGLVertex& vertex = m_vertices[index];
        const auto row = std::bit_cast<std::array<float, 4>>(m_texels[vertex.record + 2]);
        const float depth =
            row[0] * vertex.position[0] + row[1] * vertex.position[1] + row[2] * vertex.position[2] + row[3];
        lowest = std::min(lowest, depth);
        highest = std::max(highest, depth);
    }
    return (lowest + highest) / 2;
}

void OpenGLDrawing::SortGroups()
{
    m_groupOrder.resize(m_groupCount);
    std::iota(m_groupOrder.begin(), m_groupOrder.end(), 0);
    if (m_order != Order::FarFirst) return;
    for (size_t i = 0; i < m_groupCount; ++i) m_groups[i].depth = GetDepth(m_groups[i]);
    // Equal ones stay in order.
    std::sort(m_groupOrder.begin(), m_groupOrder.end(), [this](uint32_t a, uint32_t b) {
        return m_groups[a].depth != m_groups[b].depth ? m_groups[a].depth < m_groups[b].depth : a < b;
    });
}

void OpenGLDrawing::DrawGroups()
{
    SortGroups();
    if (m_order == Order::FarFirst) return DrawGlass();
    for (const uint32_t i : m_groupOrder) DrawGroup(m_groups[i]);
}

// The triangles of a part come in any order, and its far sides may not cover the near ones.
void OpenGLDrawing::DrawGlass()
{
    // Pictures hide what lies behind them wherever they can't be seen through.
    const auto hasPicture = [this](uint32_t i) { return m_groups[i].style.texture != 0; };
    if (std::ranges::any_of(m_groupOrder, hasPicture)) {
        GLboolean writesDepth = GL_FALSE;
        glGetBooleanv(GL_DEPTH_WRITEMASK, &writesDepth);
        glDepthMask(GL_TRUE);
        glEnable(GL_ALPHA_TEST);
        glAlphaFunc(GL_GREATER, 0.998f);
        for (const uint32_t i : m_groupOrder)
            if (hasPicture(i)) DrawGroup(m_groups[i]);
        glDisable(GL_ALPHA_TEST);
        glDepthMask(writesDepth);
    }
    // Of all others what is turned away comes first. The faces of a part may share their vertices: they have one depth.
    const auto isMesh = [this](uint32_t i) { return m_groups[i].style.GetPrimitive() == GL_TRIANGLES; };
    for (auto first = m_groupOrder.begin(), end = first; first != m_groupOrder.end(); first = end) {
        end = std::find_if(first + 1, m_groupOrder.end(), [&](uint32_t i) {
            return !isMesh(i) || !isMesh(*first) || m_groups[i].depth != m_groups[*first].depth;
        });
        if (!isMesh(*first)) {
            DrawGroup(m_groups[*first]);
            continue;
        }
        glEnable(GL_CULL_FACE);
        for (const bool isNear : {false, true})
            for (auto i = first; i != end; ++i) {
                glCullFace(isNear == m_groups[*i].isMirrored ? GL_FRONT : GL_BACK);
                DrawGroup(m_groups[*i]);
            }
        glDisable(GL_CULL_FACE);
    }
    glCullFace(GL_BACK); // as ever
}

void OpenGLDrawing::DrawGroup(const Group& group)
{
    if (IsLeftOut(group.style)) return;
    ApplyStyle(group.style, group.record != None ? 2 : group.style.vertices ? 1 : 0);
    if (group.record != None) glUniform1i(GetProgram(group.style).firstInstance, GLint(m_firstRecord + group.record));
    const size_t firstIndex = group.style.indices ? 0 : m_streamedIndices;
    const uint32_t firstVertex = group.style.vertices ? 0 : uint32_t(m_streamedVertices);
    m_counts.clear();
    m_offsets.clear();
    m_bases.clear();
    for (const Range& range : group.ranges) {
        m_counts.push_back(GLsizei(range.count));
        m_offsets.push_back(reinterpret_cast<const void*>(4 * (firstIndex + range.first)));
        m_bases.push_back(GLint(firstVertex + range.base));
    }
    glMultiDrawElementsBaseVertex(group.style.GetPrimitive(), m_counts.data(), GL_UNSIGNED_INT, m_offsets.data(),
                                  GLsizei(m_counts.size()), m_bases.data());
}

void OpenGLDrawing::DrawInstances()
{
    size_t first = m_firstRecord + (m_lastSlice ? m_lastSlice - m_firstSlice + 1 : 0);
    const Style* applied = nullptr;
    for (const Instances& instances : m_instanced) {
        if (IsLeftOut(instances.style)) {
            first += instances.count;
            continue;
        }
        if (!applied || !(*applied == instances.style)) ApplyStyle(instances.style, 2);
        applied = &instances.style;
        glUniform1i(GetProgram(instances.style).firstInstance, GLint(first));
        const size_t firstIndex = instances.range.first + (instances.style.indices ? 0 : m_streamedIndices);
        glDrawElementsInstancedBaseVertex(instances.style.GetPrimitive(), GLsizei(instances.range.count),
                                          GL_UNSIGNED_INT, reinterpret_cast<const void*>(4 * firstIndex),
                                          GLsizei(instances.count), GLint(instances.range.base));
        first += instances.count;
    }
}

void OpenGLDrawing::GiveFrame()
{
    SendFrame();
    SendSections();
}

void OpenGLDrawing::Draw()
{
    ZelOpenGLGeometry::Get().Send();
    GiveFrame();
    SendTexels();
    SendSliceRecords();
    glBindVertexArray(0); // the index buffer's binding belongs to it
    m_streamedVertices =
        m_vertexBuffer.Write(m_vertices.data(), m_vertices.size() * sizeof(OpenGLVertex), sizeof(OpenGLVertex)) /
        sizeof(OpenGLVertex);
    if (!m_coordinates.empty()) {
        constexpr size_t pair = 2 * sizeof(float);
        m_coordinateBuffer.WriteBeside(m_vertexBuffer, sizeof(OpenGLVertex), m_coordinates.data(),
                                       m_coordinates.size() * sizeof(float), m_streamedVertices, pair);
    }
    m_streamedIndices = m_indexBuffer.Write(m_indices.data(), 4 * m_indices.size(), 4) / 4;

    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::SymbolUnit);
    glBindTexture(GL_TEXTURE_2D, m_symbols);
    DrawGroups();
    DrawInstances();
}

void OpenGLDrawing::Flush()
{
    if (!IsOpen()) return ZelOpenGLGeometry::Get().Send(); // what was stored may change from now on
    struct Batch {                                         // is over even when there was no memory to draw it
        OpenGLDrawing& drawing;
        ~Batch() { drawing.EndBatch(); }
    };
    const Batch batch{*this};
    Draw();
}

void OpenGLDrawing::EndBatch()
{
    if (std::exchange(m_drawsWires, false)) glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    if (std::exchange(m_border, 0)) glViewport(m_viewport[0], m_viewport[1], m_viewport[2], m_viewport[3]);
    glBindVertexArray(0);
    glBindSampler(OpenGLPrograms::ImageUnit, 0);

    m_texels.clear();
    m_vertices.clear();
    m_coordinates.clear();
    m_indices.clear();
    m_groupCount = 0;
    m_instanced.clear();
    m_instances.clear();
    ++m_batch;
    m_firstSlice = None;
    m_lastSlice = 0;
    m_record = None;
}
