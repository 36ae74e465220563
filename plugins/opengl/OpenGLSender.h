#pragma once

#include "plugins/opengl/OpenGLPrograms.h"
#include "plugins/opengl/OpenGLSections.h"
#include "plugins/opengl/OpenGLStreamBuffer.h"
#include "plugins/opengl/ZelOpenGLShaderData.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <vector>

namespace zel {
// Elements that go to GL together. Everything keeps its memory for the next ones.
struct OpenGLBatch {
    static constexpr uint32_t None = 0xFFFFFFFF;
    enum class Order { Any, AsGiven, FarFirst };
    struct Texel {
        uint32_t words[4];
    };
    // What elements that go out in one call have in common.
    struct Style {
        OpenGLShape shape = OpenGLShape::Mesh;
        uint8_t switches = 0;
        uint8_t width = 1;
        uint8_t sampler = 0;
        bool wires = false, isPlanar = false, isOfSolid = false;
        uint32_t texture = 0;
        uint16_t vertices = 0, indices = 0; // numbers of the stored buffers from 1 on; 0: streamed
        bool operator==(const Style&) const = default;
        GLenum GetPrimitive() const;
    };
    struct Range {
        uint32_t first, count, base;
        bool operator==(const Range&) const = default;
    };
    struct Group {
        Style style;
        std::vector<Range> ranges;
        uint32_t record; // of a stored slice that already has another one in this batch; else None
        float depth;     // the eye looks down: the lowest is the farthest
        bool isMirrored; // which turns its triangles round; asked of glass alone
    };
    // A stored slice has one record in a batch. Where order doesn't matter, further ones are drawn by instances.
    struct Instances {
        Style style;
        Range range;
        uint32_t last, count; // in the list of records
    };
    struct Instance {
        uint32_t record, previous;
    };
    struct SliceUse {
        uint32_t batch = 0, value = 0; // vertices: their record; indices: their instances
    };

    bool IsEmpty() const { return !groupCount && instanced.empty(); }
    void Clear();

    Order order = Order::AsGiven;
    std::vector<Texel> texels; // the records
    bool hasOnlyEdges = true;  // of all lines
    std::vector<OpenGLVertex> vertices;
    std::vector<float> coordinates; // two for each vertex, or none
    std::vector<uint32_t> indices;
    std::vector<Group> groups;
    size_t groupCount = 0;
    std::vector<Instances> instanced;
    std::vector<Instance> instances;
    std::vector<SliceUse> sliceUses; // by handle
    uint32_t number = 1;             // what slices were used for in other batches doesn't count
    uint32_t firstSlice = None, lastSlice = 0;
};

// Sends batches to GL in a few calls, with what programs know about their frame.
class OpenGLSender {
public:
    OpenGLSender(); // this and the rest with the context current
    ~OpenGLSender();

    // --- Of the next batch ---
    const OpenGLFrame& GetFrame() const { return m_frame; }
    OpenGLFrame& ChangeFrame();
    // Lines and symbols among faces can be left out, and drawn alone when these are there.
    enum class Part { All, Faces, Lines };
    void SetPart(Part part)
    {
        m_part = part;
        m_hasLines = false;
    }
    Part GetPart() const { return m_part; }
    bool HasLeftLines() const { return m_hasLines; }
    // A frame buffer that also gets the depths of pictures among glass; 0: none
    void SetDepthCopy(GLuint frameBuffer) { m_depthCopy = frameBuffer; }
    const OpenGLSections::Texels& GetSections() const { return m_sections; }
    void SetSections(OpenGLSections::Texels texels);

    void Send(OpenGLBatch& batch); // which is empty then
    void GiveFrame();
    GLuint GetSampler(uint8_t filtersAndWrappings); // see OpenGLTextureUse::GetSampler
    int GetLargestImage() const { return m_maxImage; }

private:
    using Style = OpenGLBatch::Style;
    void BindSymbols();
    void SendFrame();
    void SendSections();
    void SendTexels(const OpenGLBatch& batch);
    void SendSliceRecords(OpenGLBatch& batch);
    void EndBatch(OpenGLBatch& batch);
    void SortGroups(OpenGLBatch& batch);
    void DrawGroups(OpenGLBatch& batch);
    void DrawGlass(const OpenGLBatch& batch);
    void DrawGroup(const OpenGLBatch::Group& group);
    void DrawInstances(const OpenGLBatch& batch);
    const OpenGLProgram& GetProgram(const Style& style);
    bool IsLeftOut(const Style& style);
    void ApplyStyle(const Style& style, int source);
    void SetBorder(const OpenGLProgram& program, int pixels);
    void SetWide(bool on);
    void SetLines(bool on);
    void SetWires(bool on); // after SetLines
    void BindVertices(unsigned buffer);
    void BindTexture(const Style& style);

    OpenGLPrograms m_programs;
    OpenGLStreamBuffer m_vertexBuffer{GL_ARRAY_BUFFER}, m_indexBuffer{GL_ELEMENT_ARRAY_BUFFER};
    OpenGLStreamBuffer m_texelBuffer{GL_TEXTURE_BUFFER}, m_recordBuffer{GL_TEXTURE_BUFFER};
    OpenGLStreamBuffer m_coordinateBuffer{GL_ARRAY_BUFFER}; // beside the vertices
    GLuint m_frameBuffer = 0, m_texelTexture = 0, m_recordTexture = 0, m_sectionBuffer = 0, m_sectionTexture = 0;
    std::map<float, GLuint> m_symbols; // textures by their scale; scanned images have 1 in any picture
    struct VertexArray {
        GLuint id = 0, coordinates = 0; // the buffer that it has them from
    };
    std::vector<VertexArray> m_vertexArrays; // streamed, then one for each stored buffer
    GLuint m_samplers[OpenGLTextureUse::SamplerCount] = {};
    GLint m_maxImage = 0;
    GLfloat m_lineWidths[2] = {}; // that GL draws, from the least to the greatest

    OpenGLFrame m_frame{};
    OpenGLSections::Texels m_sections, m_sentSections;
    bool m_frameChanged = true;
    Part m_part = Part::All;
    bool m_hasLines = false; // that were left out
    GLuint m_depthCopy = 0;

    // What GL does at present
    bool m_drawsWires = false;
    bool m_drawsWide = false;                        // lines that are wider than its own
    bool m_drawsLines = false;                       // these or wires
    bool m_movesFaces = false, m_cullsFaces = false; // apart from them
    int m_border = 0;                                // in pixels around the window
    GLint m_viewport[4] = {0, 0, 1, 1};              // without the last one

    // The batch on its way: where it lies in the buffers, and lists that keep their memory
    bool m_hasOnlyEdges = false;
    bool m_isAmongLines = false; // or what else keeps its order
    size_t m_streamedVertices = 0, m_streamedIndices = 0, m_firstTexel = 0, m_firstRecord = 0;
    uint32_t m_firstSlice = 0;
    std::vector<uint32_t> m_groupOrder, m_records;
    std::vector<GLsizei> m_counts;
    std::vector<const void*> m_offsets;
    std::vector<GLint> m_bases;
};
}
