#include "plugins/opengl/OpenGLSender.h"

#include "plugins/opengl/ZelOpenGLGeometry.h"
#include "plugins/opengl/ZelOpenGLSymbols.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <numeric>
#include <span>
#include <utility>

using namespace zel;

namespace {
// Half way between the nearest and the farthest vertex.
float GetDepth(const OpenGLBatch& batch, const OpenGLBatch::Group& group)
{
    if (group.style.vertices || group.ranges.empty()) return group.depth;
    float lowest = std::numeric_limits<float>::max(), highest = -lowest;
    for (const uint32_t index : std::span(batch.indices).subspan(group.ranges[0].first, group.ranges[0].count)) {
        const OpenGLVertex& vertex = batch.vertices[index];
        const auto row = std::bit_cast<std::array<float, 4>>(batch.texels[vertex.record + 2]);
        const float depth =
            row[0] * vertex.position[0] + row[1] * vertex.position[1] + row[2] * vertex.position[2] + row[3];
        lowest = std::min(lowest, depth);
        highest = std::max(highest, depth);
    }
    return (lowest + highest) / 2;
}
}

GLenum OpenGLBatch::Style::GetPrimitive() const
{
    return shape == OpenGLShape::Line || shape == OpenGLShape::Dash ? GL_LINES : GL_TRIANGLES;
}

void OpenGLBatch::Clear()
{
    texels.clear();
    hasOnlyEdges = true;
    vertices.clear();
    coordinates.clear();
    indices.clear();
    groupCount = 0;
    instanced.clear();
    instances.clear();
    ++number;
    firstSlice = None;
    lastSlice = 0;
}

OpenGLSender::OpenGLSender()
{
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &m_maxImage);
    glGetFloatv(GL_ALIASED_LINE_WIDTH_RANGE, m_lineWidths);
    glGenBuffers(1, &m_frameBuffer);
    glGenTextures(1, &m_texelTexture);
    glGenTextures(1, &m_recordTexture);
}

OpenGLSender::~OpenGLSender()
{
    glDeleteBuffers(1, &m_frameBuffer);
    for (const VertexArray& vertexArray : m_vertexArrays) glDeleteVertexArrays(1, &vertexArray.id);
    glDeleteSamplers(OpenGLTextureUse::SamplerCount, m_samplers);
    glDeleteTextures(1, &m_texelTexture);
    glDeleteTextures(1, &m_recordTexture);
    glDeleteTextures(1, &m_sectionTexture);
    glDeleteBuffers(1, &m_sectionBuffer);
    for (const auto& [scale, symbols] : m_symbols) glDeleteTextures(1, &symbols);
}

void OpenGLSender::BindSymbols()
{
    const float scale = m_frame.symbolScale;
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::SymbolUnit);
    const auto known = m_symbols.find(scale);
    if (known != m_symbols.end()) return glBindTexture(GL_TEXTURE_2D, known->second);

    const int size = ZelOpenGLSymbols::GetSize(scale);
    const std::vector<uint8_t> pixels = ZelOpenGLSymbols::Draw(scale);
    GLuint& symbols = m_symbols[scale];
    glGenTextures(1, &symbols);
    glBindTexture(GL_TEXTURE_2D, symbols);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RG8, size, size * ZelOpenGLSymbols::Count, 0, GL_RG, GL_UNSIGNED_BYTE,
                 pixels.data());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
}

OpenGLFrame& OpenGLSender::ChangeFrame()
{
    m_frameChanged = true;
    return m_frame;
}

void OpenGLSender::SetSections(OpenGLSections::Texels texels)
{
    ChangeFrame().sectionCount = texels ? int32_t(texels->size() / 4) : 0;
    m_sections = std::move(texels);
}

// Only when something is drawn with them: most lists have little below most filters.
void OpenGLSender::SendSections()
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

const OpenGLProgram& OpenGLSender::GetProgram(const Style& style)
{
    unsigned switches = style.switches;
    if (m_frame.planeCount) switches |= OpenGLPrograms::Clipped;
    if (m_frame.sectionCount) switches |= OpenGLPrograms::Sectioned;
    if (style.isOfSolid && (m_frame.planeCount || m_frame.sectionCount)) switches |= OpenGLPrograms::Volume;
    const bool isLine = style.GetPrimitive() == GL_LINES;
    if (isLine && float(style.width) > m_lineWidths[1]) switches |= OpenGLPrograms::Wide;
    if (m_frame.ComparesLines() && (isLine || style.shape == OpenGLShape::Point)) {
        switches |= OpenGLPrograms::Compared;
        if (isLine && m_hasOnlyEdges) switches |= OpenGLPrograms::Edges;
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
bool OpenGLSender::IsLeftOut(const Style& style)
{
    const bool isLine = style.GetPrimitive() == GL_LINES || style.shape == OpenGLShape::Point;
    m_hasLines |= isLine && m_part == Part::Faces;
    if (m_part == (isLine ? Part::Faces : Part::Lines)) return true;
    return m_frame.content >= OpenGLFrame::OnlySolids &&
           (!m_frame.sectionCount || style.wires || !(style.switches & OpenGLPrograms::Lit));
}

// Binds the vertices and indices too. The source says how the program finds an element's record.
void OpenGLSender::ApplyStyle(const Style& style, int source)
{
    const OpenGLProgram& program = GetProgram(style);
    glUseProgram(program.id);
    glUniform1i(program.source, source);
    glUniform1i(program.isPlanar, style.isPlanar);
    glUniform1i(program.firstTexel, GLint(m_firstTexel));
    glUniform1i(program.firstSlice, GLint(m_firstRecord) - GLint(m_firstSlice));

    BindVertices(style.vertices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER,
                 style.indices ? ZelOpenGLGeometry::Get().GetBuffer(style.indices - 1u) : m_indexBuffer.GetId());
    if (style.texture) BindTexture(style);
    if (style.shape == OpenGLShape::Point) BindSymbols();
    SetBorder(program, style.width > 1 && program.window >= 0 ? style.width : 0);
    SetWide(program.halfWidth >= 0);
    SetLines(style.wires || program.halfWidth >= 0);
    SetWires(style.wires);
    if (style.GetPrimitive() == GL_LINES || style.wires) glLineWidth(style.width);
}

// GL leaves out lines whose middle lies beside the window, however wide they are. So their window has a border.
void OpenGLSender::SetBorder(const OpenGLProgram& program, int pixels)
{
    if (pixels > 0 && m_border == 0) glGetIntegerv(GL_VIEWPORT, m_viewport);
    const auto& [x, y, width, height] = m_viewport;
    const auto lineWidth = float(pixels);
    pixels = std::min(pixels, std::max(m_maxImage - std::max(width, height), 0) / 2);
    if (pixels != m_border) glViewport(x - pixels, y - pixels, width + 2 * pixels, height + 2 * pixels);
    m_border = pixels;
    // GL ends wide lines upright or level, whichever is nearer. Exact diagonals must not change with each rounding.
    const float slant = pixels > 0 ? 1.00002f : 1;
    glUniform2f(program.window, slant * float(width) / float(width + 2 * pixels),
                float(height) / float(height + 2 * pixels));
    if (program.halfWidth >= 0)
        glUniform2f(program.halfWidth, lineWidth / float(width + 2 * pixels), lineWidth / float(height + 2 * pixels));
}

// To GL these lines are faces, but they aren't left out as such.
void OpenGLSender::SetWide(bool on)
{
    if (std::exchange(m_drawsWide, on) == on) return;
    if (on) m_cullsFaces = glIsEnabled(GL_CULL_FACE);
    if (m_cullsFaces) (on ? glDisable : glEnable)(GL_CULL_FACE);
}

// Nor are they moved back; some drivers lose wires by that.
void OpenGLSender::SetLines(bool on)
{
    if (std::exchange(m_drawsLines, on) == on) return;
    if (on) m_movesFaces = glIsEnabled(GL_POLYGON_OFFSET_FILL);
    if (m_movesFaces) (on ? glDisable : glEnable)(GL_POLYGON_OFFSET_FILL);
}

// Whole reps alternate, so this isn't a change of state that would end the batch. Among lines wires come nearer, to be
// seen on their own faces. Some drivers move faces by that, too, so it ends with the wires.
void OpenGLSender::SetWires(bool on)
{
    if (std::exchange(m_drawsWires, on) == on) return;
    glPolygonMode(GL_FRONT_AND_BACK, on ? GL_LINE : GL_FILL);
    if (!m_isAmongLines || m_movesFaces) return;
    glPolygonOffset(on ? 1 : 0, 0);
    (on ? glEnable : glDisable)(GL_POLYGON_OFFSET_LINE);
}

// Vertex arrays aren't shared, so each context learns by itself when a stored buffer gets coordinates.
void OpenGLSender::BindVertices(unsigned buffer)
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

void OpenGLSender::BindTexture(const Style& style)
{
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::ImageUnit);
    glBindTexture(GL_TEXTURE_2D, style.texture);
    glBindSampler(OpenGLPrograms::ImageUnit, style.shape == OpenGLShape::Mesh ? GetSampler(style.sampler) : 0);
}

GLuint OpenGLSender::GetSampler(uint8_t filtersAndWrappings)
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

void OpenGLSender::SendFrame()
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

void OpenGLSender::SendTexels(const OpenGLBatch& batch)
{
    constexpr size_t texel = sizeof(OpenGLBatch::Texel);
    m_firstTexel = m_texelBuffer.Write(batch.texels.data(), batch.texels.size() * texel, texel) / texel;
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::TexelUnit);
    glBindTexture(GL_TEXTURE_BUFFER, m_texelTexture);
    glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32UI, m_texelBuffer.GetId());
}

// The records of the stored slices, then those of all instances.
void OpenGLSender::SendSliceRecords(OpenGLBatch& batch)
{
    m_records.resize(batch.lastSlice ? batch.lastSlice - batch.firstSlice + 1 : 0);
    for (size_t i = 0; i < m_records.size(); ++i) m_records[i] = batch.sliceUses[batch.firstSlice + i].value;
    for (const OpenGLBatch::Instances& instances : batch.instanced) {
        for (uint32_t i = instances.last; i != OpenGLBatch::None; i = batch.instances[i].previous)
            m_records.push_back(batch.instances[i].record);
        std::reverse(m_records.end() - instances.count, m_records.end());
    }
    for (size_t i = 0; i < batch.groupCount; ++i)
        if (batch.groups[i].record != OpenGLBatch::None)
            m_records.push_back(std::exchange(batch.groups[i].record, m_records.size()));
    if (m_records.empty()) return;

    m_firstSlice = batch.firstSlice;
    m_firstRecord = m_recordBuffer.Write(m_records.data(), 4 * m_records.size(), 4) / 4;
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::SliceUnit);
    glBindTexture(GL_TEXTURE_BUFFER, m_recordTexture);
    glTexBuffer(GL_TEXTURE_BUFFER, GL_R32UI, m_recordBuffer.GetId());
}

void OpenGLSender::SortGroups(OpenGLBatch& batch)
{
    m_groupOrder.resize(batch.groupCount);
    std::iota(m_groupOrder.begin(), m_groupOrder.end(), 0);
    if (batch.order != OpenGLBatch::Order::FarFirst) return;
    for (size_t i = 0; i < batch.groupCount; ++i) batch.groups[i].depth = GetDepth(batch, batch.groups[i]);
    // Equal ones stay in order.
    std::sort(m_groupOrder.begin(), m_groupOrder.end(), [&](uint32_t a, uint32_t b) {
        return batch.groups[a].depth != batch.groups[b].depth ? batch.groups[a].depth < batch.groups[b].depth : a < b;
    });
}

void OpenGLSender::DrawGroups(OpenGLBatch& batch)
{
    SortGroups(batch);
    if (batch.order == OpenGLBatch::Order::FarFirst) return DrawGlass(batch);
    for (const uint32_t i : m_groupOrder) DrawGroup(batch.groups[i]);
}

// The triangles of a part come in any order, and its far sides may not cover the near ones.
void OpenGLSender::DrawGlass(const OpenGLBatch& batch)
{
    // Pictures hide what lies behind them wherever they can't be seen through.
    const auto hasPicture = [&](uint32_t i) { return batch.groups[i].style.texture != 0; };
    if (std::ranges::any_of(m_groupOrder, hasPicture)) {
        GLboolean writesDepth = GL_FALSE;
        glGetBooleanv(GL_DEPTH_WRITEMASK, &writesDepth);
        glDepthMask(GL_TRUE);
        glEnable(GL_ALPHA_TEST);
        glAlphaFunc(GL_GREATER, 0.998f);
        const auto drawPictures = [&] {
            for (const uint32_t i : m_groupOrder)
                if (hasPicture(i)) DrawGroup(batch.groups[i]);
        };
        drawPictures();
        if (m_depthCopy) {
            GLint target = 0;
            glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &target);
            glBindFramebuffer(GL_FRAMEBUFFER, m_depthCopy);
            drawPictures();
            glBindFramebuffer(GL_FRAMEBUFFER, GLuint(target));
        }
        glDisable(GL_ALPHA_TEST);
        glDepthMask(writesDepth);
    }
    // Of all others what is turned away comes first. The faces of a part may share their vertices: they have one depth.
    const auto isMesh = [&](uint32_t i) { return batch.groups[i].style.GetPrimitive() == GL_TRIANGLES; };
    for (auto first = m_groupOrder.begin(), end = first; first != m_groupOrder.end(); first = end) {
        end = std::find_if(first + 1, m_groupOrder.end(), [&](uint32_t i) {
            return !isMesh(i) || !isMesh(*first) || batch.groups[i].depth != batch.groups[*first].depth;
        });
        if (!isMesh(*first)) {
            DrawGroup(batch.groups[*first]);
            continue;
        }
        glEnable(GL_CULL_FACE);
        for (const bool isNear : {false, true})
            for (auto i = first; i != end; ++i) {
                glCullFace(isNear == batch.groups[*i].isMirrored ? GL_FRONT : GL_BACK);
                DrawGroup(batch.groups[*i]);
            }
        glDisable(GL_CULL_FACE);
    }
    glCullFace(GL_BACK); // as ever
}

void OpenGLSender::DrawGroup(const OpenGLBatch::Group& group)
{
    if (IsLeftOut(group.style)) return;
    ApplyStyle(group.style, group.record != OpenGLBatch::None ? 2 : group.style.vertices ? 1 : 0);
    if (group.record != OpenGLBatch::None)
        glUniform1i(GetProgram(group.style).firstInstance, GLint(m_firstRecord + group.record));
    const size_t firstIndex = group.style.indices ? 0 : m_streamedIndices;
    const uint32_t firstVertex = group.style.vertices ? 0 : uint32_t(m_streamedVertices);
    m_counts.clear();
    m_offsets.clear();
    m_bases.clear();
    for (const OpenGLBatch::Range& range : group.ranges) {
        m_counts.push_back(GLsizei(range.count));
        m_offsets.push_back(reinterpret_cast<const void*>(4 * (firstIndex + range.first)));
        m_bases.push_back(GLint(firstVertex + range.base));
    }
    glMultiDrawElementsBaseVertex(group.style.GetPrimitive(), m_counts.data(), GL_UNSIGNED_INT, m_offsets.data(),
                                  GLsizei(m_counts.size()), m_bases.data());
}

void OpenGLSender::DrawInstances(const OpenGLBatch& batch)
{
    size_t first = m_firstRecord + (batch.lastSlice ? batch.lastSlice - batch.firstSlice + 1 : 0);
    const Style* applied = nullptr;
    for (const OpenGLBatch::Instances& instances : batch.instanced) {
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

void OpenGLSender::GiveFrame()
{
    SendFrame();
    SendSections();
}

void OpenGLSender::Send(OpenGLBatch& batch)
{
    struct End { // comes even when there is no memory to draw it
        OpenGLSender& sender;
        OpenGLBatch& batch;
        ~End() { sender.EndBatch(batch); }
    };
    const End end{*this, batch};

    ZelOpenGLGeometry::Get().Send();
    GiveFrame();
    SendTexels(batch);
    SendSliceRecords(batch);
    glBindVertexArray(0); // the index buffer's binding belongs to it
    constexpr size_t vertex = sizeof(OpenGLVertex), pair = 2 * sizeof(float);
    m_streamedVertices = m_vertexBuffer.Write(batch.vertices.data(), batch.vertices.size() * vertex, vertex) / vertex;
    if (!batch.coordinates.empty())
        m_coordinateBuffer.WriteBeside(m_vertexBuffer, vertex, batch.coordinates.data(),
                                       batch.coordinates.size() * sizeof(float), m_streamedVertices, pair);
    m_streamedIndices = m_indexBuffer.Write(batch.indices.data(), 4 * batch.indices.size(), 4) / 4;

    m_hasOnlyEdges = batch.hasOnlyEdges;
    m_isAmongLines = batch.order == OpenGLBatch::Order::AsGiven;
    DrawGroups(batch);
    DrawInstances(batch);
}

void OpenGLSender::EndBatch(OpenGLBatch& batch)
{
    SetWires(false);
    SetWide(false);
    SetLines(false);
    if (std::exchange(m_border, 0)) glViewport(m_viewport[0], m_viewport[1], m_viewport[2], m_viewport[3]);
    glBindVertexArray(0);
    glBindSampler(OpenGLPrograms::ImageUnit, 0);
    batch.Clear();
}
