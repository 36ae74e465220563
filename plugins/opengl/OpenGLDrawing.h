#pragma once

#include "kernel/core/Screen.h"
#include "kernel/core/ZelMaterialTypes.h"
#include "kernel/vertexbuffers/Outward.h"
#include "plugins/opengl/OpenGLMatrix.h"
#include "plugins/opengl/OpenGLSender.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace zel {
class OpenGLEffects;
class OpenGLGlyphs;
class OpenGLLineCutter;

// Notes elements, and how they look, until Flush has all of them sent. Whoever changes GL state calls it before. The
// drawing render borrows it from its context, since it keeps memory from frame to frame.
class OpenGLDrawing {
public:
    OpenGLDrawing(); // this and the rest with the context current
    ~OpenGLDrawing();
    OpenGLDrawing(const OpenGLDrawing&) = delete;
    OpenGLDrawing& operator=(const OpenGLDrawing&) = delete;

    // --- The frame: sends out what is open, since that was meant for the old values ---
    const OpenGLFrame& GetFrame() const { return m_sender.GetFrame(); }
    OpenGLFrame& ChangeFrame();
    void SetPart(OpenGLSender::Part part) { m_sender.SetPart(part); }
    OpenGLSender::Part GetPart() const { return m_sender.GetPart(); }
    bool HasLeftLines() const { return m_sender.HasLeftLines(); }
    void SetDepthCopy(GLuint frameBuffer) { m_sender.SetDepthCopy(frameBuffer); }
    bool LeavesOutFaces() const { return m_sender.GetPart() == OpenGLSender::Part::Lines && !m_wires; } // may be dashed
    // What is open lies on them, too.
    void SetDrawings(const OpenGLFrame::Drawings& drawings) { m_sender.ChangeFrame().drawings = drawings; }

    // --- The last scene in each part of the window. What is drawn over its picture has its lights and depths ---
    struct Depths {
        float scale = 0, offset = 0; // of the projection; 0: there was no scene yet
        unsigned priorities = 0;     // of what solids hide, a bit for each
        OpenGLFrame::Drawings drawings;
    };
    void KeepScene(const Screen::Rectangle& part, const Depths& depths);
    void UseSceneLights(const Screen::Rectangle& part);
    Depths GetSceneDepths(const Screen::Rectangle& part);

    // --- How the next elements look ---
    void SetMatrix(const OpenGLMatrix& toEye);   // ends all pushes
    void PushMatrix(const OpenGLMatrix& matrix); // is applied before those pushed so far
    void PopMatrix();                            // nothing without a push
    const OpenGLMatrix& GetMatrix() const { return m_matrix; }
    // What was pushed stays; answers the one before.
    OpenGLMatrix ReplaceMatrix(const OpenGLMatrix& toEye);
    void SetColor(uint32_t rgba);                  // red in the lowest byte
    bool SetLit(bool on);                          // answers whether they were
    void SetOfSolids(bool on) { m_ofSolids = on; } // the meshes
    void SetClosed(bool on) { m_closed = on; }     // lit meshes show only what looks towards the eye
    void SetMirror(bool on) { m_mirror = on; }     // meshes show the picture on the mirrors' texture unit
    void SetMaterial(const OpenGLMaterial& material, bool ownColors);
    void SetTexture(const OpenGLTextureUse& use); // of texture 0: none
    void ShowTexture(bool on);
    // Lines are seen before earlier ones in the same place, and before the edges of solids; those above, before all.
    // Those among faces cover edges, but none of the lines that come later, such as their own highlights.
    enum class Lines { InOrder, AmongFaces, Above };
    void BeginLines(Lines lines);
    // Those of blocks are seen before other edges, and rims of tubes before all: these are lines else.
    void SetEdges(bool on, bool areOfBlocks = false, bool areRims = false);
    void SetOutward(const Outward& outward); // of the edges that come, where these may lie in a cut
    bool KnowsOutward() const { return m_outward != 0; }
    void SetWires(bool on) { m_wires = on; }   // triangles show their sides only
    void SetPlanar(bool on) { m_planar = on; } // whatever normals the vertices of lit meshes have
    void SetLineStyle(int width, uint16_t pattern, int factor);
    using Order = OpenGLBatch::Order;
    void SetOrder(Order order);

    // --- Elements from arrays of three floats a vertex, valid only during the call ---
    void AddTriangles(const float* points, const float* normals, unsigned count, const uint32_t* indices,
                      unsigned indexCount);
    void AddLine(const float* points, unsigned count, bool closed);
    // Each pair of points. Where given, dashes have an outside for each pair.
    void AddSegments(const float* points, unsigned count, const Outward* outwards = nullptr);
    void AddEndless(const float* from, const float* to); // a segment so long that GL would lose its place
    void AddSymbols(const float* points, unsigned count, unsigned symbol, uint32_t blankColor = 0);

    // A rectangle of pixels, its lower left corner beside the pixel of the point.
    struct Sprite {
        int x, y, width, height;
        int u, v;           // where it lies in the image
        bool solid = false; // all of it in the colour of that one place
        int detail = 1;     // so many texels of the image along each side of a pixel
    };
    void AddSprite(const float* point, const Sprite& sprite, GLuint image); // of glyphs, in the element's colour
    struct Place {
        const float* point;
        int x, y; // its pixel in the picture
        float eye[3], w;
    };
    bool FindPlace(const float* point, Place& place) const; // false: behind the eye, or far outside
    int GetLargestImage() const { return m_sender.GetLargestImage(); }
    // At once; its lower left corner so many pixels beside the place
    void DrawImage(const Place& place, int x, int y, int width, int height, const uint8_t* rgba);

    // The same for callers that write vertices and indices themselves: room for both, valid until the next call.
    struct Room {
        OpenGLVertex* vertices;
        uint32_t* indices;
        uint32_t first;               // number of the first vertex
        uint32_t record;              // for each vertex
        float* coordinates = nullptr; // two for each vertex, when asked for
    };
    Room AddMesh(unsigned vertexCount, unsigned indexCount, bool hasCoordinates = false); // triangles
    bool WantsCoordinates() const { return MapsBy(ZelMappingOwn); }
    bool MapsByPlanes() const { return MapsBy(ZelMappingPlanar); }
    Room AddGradient(unsigned vertexCount, unsigned indexCount); // the same with colours in place of normals
    Room AddLines(unsigned vertexCount, unsigned indexCount);    // pairs, solid whatever the style says
    bool IsDashed() const { return m_linePattern != 0xFFFF; }
    bool HasDashedWires() const { return m_wires && IsDashed(); } // which meshes have to be drawn as, line by line

    // --- The same over vertices that ZelOpenGLGeometry stores ---
    void AddStored(OpenGLShape shape, unsigned vertices, unsigned indices);           // lines: pairs of points
    Room AddStoredIndices(OpenGLShape shape, unsigned vertices, unsigned indexCount); // without vertices to write

    void SetSections(OpenGLSections::Texels texels); // only what they keep is drawn
    const OpenGLSections::Texels& GetSections() const { return m_sender.GetSections(); }

    void Flush();
    void GiveFrame() { m_sender.GiveFrame(); } // with its sections, to programs of effects
    OpenGLGlyphs& GetGlyphs(float pixelScale); // a context has pictures of one scale
    OpenGLEffects& GetEffects();
    GLuint GetSampler(uint8_t filtersAndWrappings) { return m_sender.GetSampler(filtersAndWrappings); }
    std::vector<float>& GetPoints() { return m_points; } // room for callers, as the next one
    std::vector<uint8_t>& GetPixels() { return m_pixels; }
    bool IsOpen() const { return !m_batch.IsEmpty(); }
    bool Shows(GLuint texture) const; // what is open

private:
    static constexpr uint32_t None = OpenGLBatch::None;
    using Texel = OpenGLBatch::Texel;
    using Style = OpenGLBatch::Style;
    using Range = OpenGLBatch::Range;
    using Group = OpenGLBatch::Group;

    bool MapsBy(ZelMappingFunction mapping) const
    {
        return m_showTexture && m_texture.texture && m_texture.mapping == uint32_t(mapping);
    }
    bool HasRoomForRecord() const { return m_batch.texels.size() + 8 <= m_maxTexels; } // in this batch
    void MakeRoom(size_t vertexCount, size_t indexCount);
    Room Add(const Style& style, unsigned vertexCount, unsigned indexCount, uint32_t record);
    void AddRange(const Style& style, const Range& range);
    template<class Piece> void AddDashes(unsigned count, Piece piece);
    OpenGLLineCutter GetLineCutter() const;
    void AddInstance(const Style& style, const Range& range, unsigned indices, uint32_t record);
    bool HasOtherRecord(unsigned vertices, uint32_t record) const;
    void AddStored(OpenGLShape shape, unsigned vertices, Range range, unsigned indices, uint16_t indexBuffer);
    Style GetStyle(OpenGLShape shape, bool hasCoordinates = false) const;
    uint32_t GetRecord(OpenGLShape shape);
    float RaiseLine();
    uint32_t AddRecord(const Texel& paint);
    Group& GetGroup(const Style& style);
    Group& AddGroup(const Style& style);
    void AddSprite(const Style& style, const float* point, const Sprite& sprite);

    OpenGLSender m_sender;
    OpenGLBatch m_batch;
    size_t m_maxTexels; // of one batch
    std::unique_ptr<OpenGLGlyphs> m_glyphs;
    std::unique_ptr<OpenGLEffects> m_effects;
    GLuint m_image = 0;
    std::vector<float> m_points;
    std::vector<uint8_t> m_pixels;

    struct Scene {
        Screen::Rectangle part;
        Depths depths;
        std::vector<OpenGLFrame::Light> lights;
    };
    Scene* FindScene(const Screen::Rectangle& part); // null: there was none yet
    std::vector<Scene> m_scenes;

    // What the next element is drawn with; its record is made when it is needed.
    OpenGLMatrix m_matrix;
    std::vector<OpenGLMatrix> m_outerMatrices;
    uint32_t m_color = 0xFFFFFFFF;
    uint32_t m_outward = 0; // as the programs read it; 0: not known
    OpenGLMaterial m_material{{1, 1, 1}, 75, {1, 1, 1}, 1, {1, 1, 1}, 0};
    uint32_t m_specular = 0xFFFFFF; // of it, as a colour
    bool m_ownColors = false, m_lit = false, m_closed = false, m_mirror = false, m_wires = false, m_ofSolids = false;
    bool m_planar = false;
    OpenGLTextureUse m_texture;
    bool m_showTexture = true;
    Lines m_lines = Lines::InOrder;
    bool m_areEdges = false, m_areOfBlocks = false, m_areRims = false;
    unsigned m_lineCount = 0; // so far, each with a record of its own
    uint8_t m_lineWidth = 1, m_lineFactor = 1;
    uint16_t m_linePattern = 0xFFFF;
    uint32_t m_record = None; // of meshes when it is lit, else of everything
    bool m_recordLit = false;
};
}
