#include "plugins/opengl/ZelOpenGLDrawing.h"

#include "plugins/opengl/ZelOpenGLSymbols.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {
enum RecordFlag : uint32_t { Lit = 1, ElementColor = 2 };

// A batch that grows beyond this goes out early.
constexpr size_t maxVertices = size_t(1) << 18, maxIndices = size_t(1) << 20;
}

void ZelOpenGLVertex::Set(const float* point, uint32_t itsRecord)
{
    std::memcpy(position, point, sizeof position);
    record = itsRecord;
    normal[3] = 0;
}

void ZelOpenGLVertex::SetNormal(const float* n)
{
    const float length = std::sqrt(n[0] * n[0] + n[1] * n[1] + n[2] * n[2]);
    if (!(length > 0 && length < 1e18f)) return;
    for (int i = 0; i < 3; ++i) normal[i] = int16_t(std::lround(n[i] / length * 32767));
    normal[3] = 1;
}

GLenum ZelOpenGLDrawing::Style::GetPrimitive() const
{
    if (shape == ZelOpenGLShape::Mesh) return GL_TRIANGLES;
    if (shape == ZelOpenGLShape::Point) return GL_POINTS;
    return pattern == 0xFFFF ? GL_LINES : GL_LINE_STRIP;
}

ZelOpenGLDrawing::ZelOpenGLDrawing()
{
    GLint limit = 65536;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &limit);
    m_maxTexels = std::min(size_t(limit) / 4, size_t(1) << 20); // the stream buffer holds several batches
    glGenBuffers(1, &m_frameBuffer);
    glGenVertexArrays(1, &m_streamArray);
    glGenTextures(1, &m_texelTexture);
    MakeSymbols();
}

ZelOpenGLDrawing::~ZelOpenGLDrawing()
{
    glDeleteBuffers(1, &m_frameBuffer);
    glDeleteVertexArrays(1, &m_streamArray);
    glDeleteTextures(1, &m_texelTexture);
    glDeleteTextures(1, &m_symbols);
}

void ZelOpenGLDrawing::MakeSymbols()
{
    const auto pixels = ZelOpenGLSymbols::Draw();
    glGenTextures(1, &m_symbols);
    glActiveTexture(GL_TEXTURE0 + ZelOpenGLPrograms::SymbolUnit);
    glBindTexture(GL_TEXTURE_2D, m_symbols);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RG8, ZelOpenGLSymbols::Size, ZelOpenGLSymbols::Size * ZelOpenGLSymbols::Count, 0,
                 GL_RG, GL_UNSIGNED_BYTE, pixels.data());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
}

ZelOpenGLFrame& ZelOpenGLDrawing::ChangeFrame()
{
    Flush();
    m_frameChanged = true;
    return m_frame;
}

void ZelOpenGLDrawing::SetMatrix(const ZelOpenGLMatrix& toEye)
{
    m_matrix = toEye;
    m_record = None;
}

void ZelOpenGLDrawing::SetColor(uint32_t rgba)
{
    if (rgba != m_color) m_record = None;
    m_color = rgba;
}

void ZelOpenGLDrawing::SetLit(bool on)
{
    if (on != m_lit) m_record = None;
    m_lit = on;
}

void ZelOpenGLDrawing::SetMaterial(const ZelOpenGLMaterial& material, bool ownColors)
{
    if (ownColors == m_ownColors && !std::memcmp(&material, &m_material, sizeof material)) return;
    m_material = material;
    m_ownColors = ownColors;
    m_materialTexel = m_record = None;
}

void ZelOpenGLDrawing::SetLineStyle(int width, uint16_t pattern, int factor)
{
    m_lineWidth = uint8_t(std::clamp(width, 1, 255));
    m_linePattern = pattern;
    m_lineFactor = uint8_t(std::clamp(factor, 1, 255));
}

void ZelOpenGLDrawing::SetOrdered(bool on)
{
    if (on != m_ordered) Flush();
    m_ordered = on;
}

uint32_t ZelOpenGLDrawing::AddTexels(const void* values, unsigned count)
{
    const size_t first = m_texels.size();
    m_texels.resize(first + count);
    std::memcpy(&m_texels[first], values, count * sizeof(Texel));
    return uint32_t(first);
}

// The detail is the material of a lit mesh, the blanking colour of a symbol.
uint32_t ZelOpenGLDrawing::GetRecord(uint32_t detail, uint32_t flags)
{
    if (m_record != None && m_recordDetail == detail && m_recordFlags == flags) return m_record;

    struct {
        float rows[3][4];
        uint32_t color, detail, flags, symbol;
    } record;
    for (int r = 0; r < 3; ++r)
        for (int c = 0; c < 4; ++c) record.rows[r][c] = float(m_matrix.m[4 * c + r]);
    record.color = m_color;
    record.detail = detail;
    record.flags = flags & 0xFF;
    record.symbol = flags >> 8;
    m_recordDetail = detail;
    m_recordFlags = flags;
    return m_record = AddTexels(&record, 4);
}

ZelOpenGLDrawing::Group& ZelOpenGLDrawing::GetGroup(const Style& style)
{
    // The style that was used last is the likely one. In an ordered list only that one may go on.
    for (size_t i = m_groupCount; i-- > 0;) {
        if (m_groups[i].style == style) return m_groups[i];
        if (m_ordered) break;
    }
    if (m_groupCount == m_groups.size()) m_groups.emplace_back();
    Group& group = m_groups[m_groupCount++];
    group.style = style;
    group.ranges.clear();
    return group;
}

ZelOpenGLDrawing::Room ZelOpenGLDrawing::AddMesh(unsigned vertexCount, unsigned indexCount)
{
    MakeRoom(vertexCount, indexCount);
    if (!m_lit) return Add({}, vertexCount, indexCount, 0, 0);

    if (m_materialTexel == None) m_materialTexel = AddTexels(&m_material, 3);
    return Add({}, vertexCount, indexCount, m_materialTexel, m_ownColors ? Lit : Lit | ElementColor);
}

// Solid lines are pairs of points, which the driver takes in one go. A pattern needs strips to go on along them.
ZelOpenGLDrawing::Room ZelOpenGLDrawing::AddLines(unsigned vertexCount, unsigned indexCount)
{
    MakeRoom(vertexCount, indexCount);
    Style style;
    style.shape = ZelOpenGLShape::Line;
    style.width = m_lineWidth;
    style.pattern = m_linePattern;
    style.factor = DrawsStrips() ? m_lineFactor : uint8_t(1);
    return Add(style, vertexCount, indexCount, 0, 0);
}

void ZelOpenGLDrawing::MakeRoom(size_t vertexCount, size_t indexCount)
{
    if (!m_groupCount) return;
    if (m_vertices.size() + vertexCount > maxVertices || m_indices.size() + indexCount > maxIndices ||
        m_texels.size() + 8 > m_maxTexels)
        Flush();
}

ZelOpenGLDrawing::Room ZelOpenGLDrawing::Add(const Style& style, unsigned vertexCount, unsigned indexCount,
                                             uint32_t detail, uint32_t flags)
{
    const size_t firstIndex = m_indices.size();
    Room room;
    room.record = GetRecord(detail, flags);
    room.first = uint32_t(m_vertices.size());
    m_vertices.resize(room.first + size_t(vertexCount));
    m_indices.resize(firstIndex + indexCount);
    room.vertices = m_vertices.data() + room.first;
    room.indices = m_indices.data() + firstIndex;

    Group& group = GetGroup(style);
    if (!group.ranges.empty() && group.ranges.back().first + group.ranges.back().count == firstIndex)
        group.ranges.back().count += indexCount;
    else
        group.ranges.push_back({uint32_t(firstIndex), indexCount});
    return room;
}

void ZelOpenGLDrawing::AddTriangles(const float* points, const float* normals, unsigned count, const uint32_t* indices,
                                    unsigned indexCount)
{
    const Room room = AddMesh(count, indexCount);
    for (unsigned i = 0; i < count; ++i) {
        room.vertices[i].Set(points + 3 * size_t(i), room.record);
        if (normals) room.vertices[i].SetNormal(normals + 3 * size_t(i));
    }
    for (unsigned i = 0; i < indexCount; ++i) room.indices[i] = room.first + indices[i];
}

void ZelOpenGLDrawing::AddLine(const float* points, unsigned count, bool closed)
{
    if (count < 2) return;
    const bool strips = DrawsStrips();
    const Room room = AddLines(count, strips ? count + 1 + closed : 2 * (count - 1 + closed));
    for (unsigned i = 0; i < count; ++i) room.vertices[i].Set(points + 3 * size_t(i), room.record);

    uint32_t* index = room.indices;
    if (strips) {
        for (unsigned i = 0; i < count; ++i) *index++ = room.first + i;
        if (closed) *index++ = room.first;
        *index = Restart;
    } else {
        for (unsigned i = 1; i < count; ++i) {
            *index++ = room.first + i - 1;
            *index++ = room.first + i;
        }
        if (closed) {
            *index++ = room.first + count - 1;
            *index = room.first;
        }
    }
}

void ZelOpenGLDrawing::AddSegments(const float* points, unsigned count)
{
    count -= count % 2;
    if (!count) return;
    const bool strips = DrawsStrips();
    const Room room = AddLines(count, strips ? count / 2 * 3 : count);
    for (unsigned i = 0; i < count; ++i) room.vertices[i].Set(points + 3 * size_t(i), room.record);

    uint32_t* index = room.indices;
    for (unsigned i = 0; i < count; i += 2) {
        *index++ = room.first + i;
        *index++ = room.first + i + 1;
        if (strips) *index++ = Restart;
    }
}

void ZelOpenGLDrawing::AddSymbols(const float* points, unsigned count, unsigned symbol, uint32_t blankColor)
{
    if (!count || symbol >= unsigned(ZelOpenGLSymbols::Count)) return;
    MakeRoom(count, count);
    Style style;
    style.shape = ZelOpenGLShape::Point;
    const Room room = Add(style, count, count, blankColor, symbol << 8);
    for (unsigned i = 0; i < count; ++i) {
        room.vertices[i].Set(points + 3 * size_t(i), room.record);
        room.indices[i] = room.first + i;
    }
}

void ZelOpenGLDrawing::ApplyStyle(const Style& style, size_t firstTexel)
{
    const ZelOpenGLProgram& program = m_programs.Get(style.shape, style.switches);
    glUseProgram(program.id);
    glUniform1i(program.source, 0);
    glUniform1i(program.firstTexel, GLint(firstTexel));
    if (style.shape != ZelOpenGLShape::Line) return;

    glLineWidth(style.width);
    if (style.pattern == 0xFFFF) {
        glDisable(GL_LINE_STIPPLE);
    } else {
        glEnable(GL_LINE_STIPPLE);
        glLineStipple(style.factor, style.pattern);
    }
}

void ZelOpenGLDrawing::SendFrame()
{
    glBindBufferBase(GL_UNIFORM_BUFFER, ZelOpenGLPrograms::FrameBlock, m_frameBuffer);
    if (m_frameChanged) glBufferData(GL_UNIFORM_BUFFER, sizeof m_frame, &m_frame, GL_STREAM_DRAW);
    m_frameChanged = false;
}

// Where the open batch's vertices begin in their buffer differs from batch to batch, so the attributes are set anew.
void ZelOpenGLDrawing::SendVertices()
{
    const size_t place = m_vertexBuffer.Write(m_vertices.data(), m_vertices.size() * sizeof(ZelOpenGLVertex), 4);
    glBindVertexArray(m_streamArray);
    ZelOpenGLPrograms::SetVertexFormat(place);
}

size_t ZelOpenGLDrawing::SendTexels()
{
    const size_t place = m_texelBuffer.Write(m_texels.data(), m_texels.size() * sizeof(Texel), sizeof(Texel));
    glActiveTexture(GL_TEXTURE0 + ZelOpenGLPrograms::TexelUnit);
    glBindTexture(GL_TEXTURE_BUFFER, m_texelTexture);
    glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32UI, m_texelBuffer.GetId());
    return place / sizeof(Texel);
}

void ZelOpenGLDrawing::Flush()
{
    if (!m_groupCount) return;

    SendFrame();
    SendVertices();
    const size_t firstTexel = SendTexels();
    const size_t firstIndex = m_indexBuffer.Write(m_indices.data(), 4 * m_indices.size(), 4);
    glActiveTexture(GL_TEXTURE0 + ZelOpenGLPrograms::SymbolUnit);
    glBindTexture(GL_TEXTURE_2D, m_symbols);
    glEnable(GL_PRIMITIVE_RESTART);
    glPrimitiveRestartIndex(Restart);
    glEnable(GL_POINT_SPRITE);
    glEnable(GL_PROGRAM_POINT_SIZE);

    for (size_t i = 0; i < m_groupCount; ++i) {
        const Group& group = m_groups[i];
        ApplyStyle(group.style, firstTexel);
        m_counts.clear();
        m_offsets.clear();
        for (const Range& range : group.ranges) {
            m_counts.push_back(GLsizei(range.count));
            m_offsets.push_back(reinterpret_cast<const void*>(firstIndex + 4 * size_t(range.first)));
        }
        glMultiDrawElements(group.style.GetPrimitive(), m_counts.data(), GL_UNSIGNED_INT, m_offsets.data(),
                            GLsizei(m_counts.size()));
    }

    m_texels.clear();
    m_vertices.clear();
    m_indices.clear();
    m_groupCount = 0;
    m_record = m_materialTexel = None;
}
