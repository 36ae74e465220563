#include "plugins/xmlstreams/XmlStreamer.h"

#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "plugins/xmlstreams/XmlNumbers.h"

#include <cmath>
#include <cstdio>
#include <memory>
#include <numeric>
#include <utility>
#include <vector>

using namespace zel;

namespace {
template<class Item> using Array = std::unique_ptr<Item[]>;

// The text of an array becomes an attribute; an empty array leaves none.
void SetText(ZelLightXmlElementItf& element, const char* name, const ZelUnicodeString& text)
{
    if (!text.IsEmpty()) element.SetAttributeValue(name, text);
}

void AddText(ZelLightXmlElementItf& element, const char* name, const ZelUnicodeString& text)
{
    if (text.IsEmpty()) return;
    ZelLightXmlElement child;
    child.SetName(name);
    child.SetText(text);
    element.AddChild(child);
}

ZelUnicodeString GetText(const ZelLightXmlElementItf& element, const char* name)
{
    ZelLightXmlElement child;
    ZelVizXMLGetChild(element, name, child);
    return child.GetText();
}
}

// --- Vertices ---

// Below matrices normals stay upright on stretched surfaces, and outside on mirrored ones.
void XmlStreamer::StreamNormals(const float* normals, unsigned int count, ZelUnicodeString& text)
{
    std::vector<float> turned(normals, normals + 3 * size_t(count));
    if (const Zel4x4Matrix* const matrix = GetMatrix(); matrix && !matrix->IsIdentity()) {
        ZelMathVectorf u, v, w;
        ZelMathPointf origin;
        matrix->GetComponents(u, v, w, origin);
        const ZelMathVectorf sides[] = {v ^ w, w ^ u, u ^ v};
        for (size_t i = 0; i < turned.size(); i += 3) {
            const ZelMathVectorf normal = sides[0] * turned[i] + sides[1] * turned[i + 1] + sides[2] * turned[i + 2];
            const float length = std::hypot(normal.x, normal.y, normal.z);
            const float factor = length > 0 ? (IsMirrored() ? -1 : 1) / length : 0;
            for (int axis = 0; axis < 3; ++axis) turned[i + size_t(axis)] = normal.Data()[axis] * factor;
        }
    }
    m_unplaced.StreamNormalArray(turned.data(), count, text);
}

HRESULT XmlStreamer::StreamVertexBuffer(ZelVizVertexBuffer& buffer, ZelLightXmlElementItf& element, int)
{
    SetVertexBuffer(&buffer);
    ZelUnicodeString positions, normals, textures;
    const HRESULT result = StreamVertexArray(buffer.GetVertices(), buffer.GetNumberOfVertices(), positions, 0);
    if (result != S_OK) return result;
    if (buffer.GetNormals()) StreamNormals(buffer.GetNormals(), buffer.GetNumberOfNormals(), normals);
    if (buffer.GetTextures())
        StreamTextureArray(buffer.GetTextures(), buffer.GetNumberOfTextures(), 0,
                           buffer.GetNumberOfTextureCoordinates(), textures, nullptr);
    AddText(element, "Positions", positions);
    AddText(element, "Normals", normals);
    AddText(element, "TextureCoordinates", textures);
    return S_OK;
}

HRESULT XmlStreamer::UnStreamVertexBuffer(const ZelLightXmlElementItf& element, ZelVizVertexBuffer*& buffer)
{
    buffer = nullptr;
    float *vertices = nullptr, *normals = nullptr, *textures = nullptr;
    unsigned int count = 0, normalCount = 0, textureCount = 0, dimension = 0;
    const HRESULT result = UnStreamVertexArray(GetText(element, "Positions"), vertices, count);
    UnStreamNormalArray(GetText(element, "Normals"), normals, normalCount);
    UnStreamTextureArray(GetText(element, "TextureCoordinates"), textures, textureCount, dimension);
    const Array<float> owners[] = {Array<float>(vertices), Array<float>(normals), Array<float>(textures)};
    if (result != S_OK || normalCount > count || (textures && textureCount != count)) return E_FAIL;
    buffer = new ZelVizOptimizedVertexBuffer(count, normalCount, vertices, normals, textures, int(dimension), nullptr,
                                             nullptr);
    SetVertexBuffer(buffer);
    return S_OK;
}

// --- Faces ---

// Of all triangles. A mirroring matrix would turn these inside out, unless they go the other way round.
std::vector<unsigned int> XmlStreamer::GetCorners(const ZelViz3DFace& face, unsigned int vertexCount) const
{
    std::vector<unsigned int> corners;
    face.ForEachTriangle(vertexCount, [&](unsigned int a, unsigned int b, unsigned int c) {
        if (IsMirrored()) std::swap(b, c);
        corners.insert(corners.end(), {a, b, c});
    });
    return corners;
}

HRESULT XmlStreamer::StreamFace(Zel3DFaceGP& face, ZelLightXmlElementItf& element, int)
{
    if (!face.GetVizFace()) return E_FAIL;
    const ZelViz3DFace::Parts parts = face.GetVizFace()->GetPlainParts();
    const auto write = [&](const char* name, const void* indices, unsigned int count, bool isRaw) {
        ZelUnicodeString text;
        StreamIndexArray(static_cast<unsigned int*>(const_cast<void*>(indices)), count, text, isRaw);
        SetText(element, name, text);
    };
    const auto countIndices = [](const unsigned int* sizes, unsigned int count) {
        return std::accumulate(sizes, sizes + count, 0u);
    };
    if (IsMirrored()) {
        const std::vector<unsigned int> corners = GetCorners(*face.GetVizFace(), ~0u);
        write("triangles", corners.data(), unsigned(corners.size()), false);
    } else {
        write("triangles", parts.triangles, 3 * parts.triangleCount, false);
        write("strips", parts.strips, countIndices(parts.stripSizes, parts.stripCount), false);
        write("stripSizes", parts.stripSizes, parts.stripCount, true);
        write("fans", parts.fans, countIndices(parts.fanSizes, parts.fanCount), false);
        write("fanSizes", parts.fanSizes, parts.fanCount, true);
    }
    if (!parts.normal) return S_OK;
    ZelUnicodeString normal;
    StreamNormals(parts.normal, 1, normal);
    SetText(element, "normal", normal);
    return S_OK;
}

namespace {
// Vertex numbers from a document, as float offsets.
struct Indices {
    Array<unsigned int> items;
    unsigned int count = 0;
    bool IsBelow(unsigned int vertexCount)
    {
        for (unsigned int i = 0; i < count; ++i) {
            if (items[i] >= vertexCount) return false;
            items[i] *= 3;
        }
        return true;
    }
    bool HasSizes(const Indices& sizes) const
    {
        uint64_t total = 0;
        for (unsigned int i = 0; i < sizes.count; ++i) total += sizes.items[i];
        return total == count;
    }
};

Indices ReadIndices(XmlStreamer& streamer, const ZelLightXmlElementItf& element, const char* name)
{
    unsigned int* items = nullptr;
    Indices indices;
    streamer.UnStreamIndexArray(element.GetAttributeValue(name), items, indices.count);
    indices.items.reset(items);
    return indices;
}
}

HRESULT XmlStreamer::UnStreamFace(const ZelLightXmlElementItf& element, Zel3DFaceGP*& face)
{
    constexpr unsigned int mostVertices = ~0u / 3;
    face = nullptr;
    const unsigned int vertexCount = GetVertexBuffer() ? GetVertexBuffer()->GetNumberOfVertices() : 0;
    Indices triangles = ReadIndices(*this, element, "triangles"), strips = ReadIndices(*this, element, "strips"),
            fans = ReadIndices(*this, element, "fans");
    const Indices stripSizes = ReadIndices(*this, element, "stripSizes"),
                  fanSizes = ReadIndices(*this, element, "fanSizes");
    const bool isSound = vertexCount > 0 && vertexCount <= mostVertices && triangles.count % 3 == 0 &&
                         strips.HasSizes(stripSizes) && fans.HasSizes(fanSizes) && triangles.IsBelow(vertexCount) &&
                         strips.IsBelow(vertexCount) && fans.IsBelow(vertexCount);
    if (!isSound) return E_FAIL;

    float normal[3] = {0, 0, 0};
    const bool isPlanar = !element.GetAttributeValue("normal").IsEmpty();
    if (isPlanar) XmlNumberReader{element}("normal", normal, 3);
    ZelPrimitivePtr<Zel3DFaceGP> read(isPlanar ? new Zel3DPlanarFaceGP : new Zel3DFaceGP);
    read->SetVizPrimitive(new ZelViz3DFace(triangles.items.get(), triangles.count / 3, strips.items.get(),
                                           stripSizes.count, stripSizes.items.get(), fans.items.get(), fanSizes.count,
                                           fanSizes.items.get(), isPlanar ? normal : nullptr),
                          0);
    read->SetVertexBuffer(GetVertexBuffer());
    read->ComputeBox();
    face = read.release();
    return S_OK;
}

// --- Edges, lines and points ---

HRESULT XmlStreamer::StreamEdge(Zel3DEdgeGP& edge, ZelLightXmlElementItf& element, int)
{
    if (!edge.GetVizEdge()) return E_FAIL;
    const IndexList list = edge.GetVizEdge()->GetIndices();
    std::vector<unsigned int> vertices(list.count);
    for (size_t i = 0; i < vertices.size(); ++i) vertices[i] = list.Vertex(i);
    ZelUnicodeString text;
    const HRESULT result = StreamIndexArray(vertices.data(), list.count, text, 1);
    SetText(element, "vertices", text);
    return result;
}

HRESULT XmlStreamer::UnStreamEdge(const ZelLightXmlElementItf& element, Zel3DEdgeGP*& edge, int& first, int& second)
{
    edge = nullptr;
    first = ReadNumber(element, "first");
    second = ReadNumber(element, "second");
    Indices vertices = ReadIndices(*this, element, "vertices");
    if (!vertices.IsBelow(~0u / 3)) return E_FAIL;
    edge = new Zel3DEdgeGP;
    edge->SetVizPrimitive(new ZelViz3DEdge(vertices.items.get(), vertices.count, ZelIntIndices, 1), 0);
    return S_OK;
}

HRESULT XmlStreamer::StreamEdgeAsLine(Zel3DEdgeGP& edge, ZelLightXmlElementItf& element, int)
{
    ZelVizVertexBuffer* const buffer = edge.GetFirstFace() ? edge.GetFirstFace()->GetVertexBuffer() : nullptr;
    if (!buffer || !edge.GetVizEdge()) return E_FAIL;
    const IndexList list = edge.GetVizEdge()->GetIndices();
    std::vector<unsigned int> offsets(list.count);
    for (size_t i = 0; i < offsets.size(); ++i) offsets[i] = list.Offset(i);
    ZelUnicodeString text;
    const HRESULT result = StreamVertexArrayFromIndices(buffer->GetVertices(), list.count, offsets.data(), text);
    SetText(element, "points", text);
    element.SetAttributeValue("join", ZelVizXMLFormatString(int(ZelLineOpen)));
    return result;
}

HRESULT XmlStreamer::StreamLine(Zel3DLineGP& line, ZelLightXmlElementItf& element, int)
{
    ZelUnicodeString text;
    const HRESULT result =
        StreamVertexArray(const_cast<float*>(line.GetPoints()), unsigned(line.GetNumberOfPoints()), text, 0);
    SetText(element, "points", text);
    element.SetAttributeValue("join", ZelVizXMLFormatString(line.GetLineType()));
    return result;
}

HRESULT XmlStreamer::UnStreamLine(const ZelLightXmlElementItf& element, Zel3DLineGP*& line)
{
    line = nullptr;
    float* points = nullptr;
    unsigned int count = 0;
    const HRESULT result = UnStreamVertexArray(element.GetAttributeValue("points"), points, count);
    const Array<float> owner(points);
    const int join = ReadNumber(element, "join");
    if (result != S_OK || join < ZelLineSegments || join > ZelLineClosed) return E_FAIL;
    line = new Zel3DLineGP(points, int(count), 1, join);
    return S_OK;
}

HRESULT XmlStreamer::StreamPoint(Zel3DMarkerGP& marker, ZelLightXmlElementItf& element, int)
{
    ZelUnicodeString text;
    const HRESULT result =
        StreamVertexArray(const_cast<float*>(marker.GetPoints()), unsigned(marker.GetNumberOfPoints()), text, 0);
    SetText(element, "points", text);
    return result;
}

HRESULT XmlStreamer::UnStreamPoint(const ZelLightXmlElementItf& element, Zel3DMarkerGP*& marker)
{
    marker = nullptr;
    float* points = nullptr;
    unsigned int count = 0;
    const HRESULT result = UnStreamVertexArray(element.GetAttributeValue("points"), points, count);
    const Array<float> owner(points);
    if (result != S_OK) return E_FAIL;
    marker = new Zel3DMarkerGP(points, int(count), m_options->GetDefaultPointSymbol(), 1);
    return S_OK;
}

// --- How they look ---

namespace {
// What a look has beside its colour and its line type. Highlights and the like belong to a session.
constexpr struct {
    const char* name;
    int (*get)(const ZelGraphicAttributeSet& look);
    void (*set)(ZelGraphicAttributeSet& look, unsigned int value);
} lookFields[] = {
#define FIELD(name, Get, Set)                                                                                          \
    {                                                                                                                  \
        name, [](const ZelGraphicAttributeSet& look) { return int(look.Get()); },                                      \
            [](ZelGraphicAttributeSet& look, unsigned int value) { look.Set; }                                         \
    }
    FIELD("thickness", GetThickness, SetRawThickness(value & 0x3F)),
    FIELD("priority", GetPriority, SetPriority(value & 0xF)),
    FIELD("kind", GetGeometryKind, SetGeometryKind(ZelGeometryKind(value & 3))),
    FIELD("transparent", IsTransparent,
          attributes = value ? look.attributes | look.Transparent : look.attributes & ~uint32_t(look.Transparent)),
    FIELD("hidden", IsHidden, SetShowMode(value)),
    FIELD("showFree", IsShowFree, SetShowFreeMode(value)),
    FIELD("pickable", IsPickable, SetPickMode(!value)),
#undef FIELD
};

ZelUnicodeString FormatColor(uint32_t rgba)
{
    char text[16];
    std::snprintf(text, sizeof text, "#%08X", rgba);
    return text;
}

uint32_t ParseColor(const ZelUnicodeString& text)
{
    unsigned int rgba = 0;
    std::sscanf(text.ConvertToChar(), "#%8x", &rgba);
    return rgba;
}
}

ZelGraphicAttributeSet XmlStreamer::GetShownColor(ZelGraphicAttributeSet look) const
{
    const ZelGraphicAttributeSet own = look;
    if (GetInheritanceMode(ZelXMLInheritColor, look) && own.GetColor() == ZelColorTrueColor)
        look.SetAlpha(own.GetAlpha()); // which no colour from above changes
    if (GetInheritanceMode(ZelXMLInheritTransparency, look) && look.GetAlpha() == 255) look.SetTransparentMode(0);
    return look;
}

void XmlStreamer::WriteLook(ZelGraphicAttributeSet look, const ZelGraphicAttributeSet& usual,
                            ZelLightXmlElementItf& element, const ZelUnicodeString& symbol)
{
    look = GetShownColor(look);
    GetInheritanceMode(ZelXMLInheritLineType, look);
    GetInheritanceMode(ZelXMLInheritThickness, look);
    ZelLightXmlElement child;
    child.SetName("Look");
    // Readers without this colour table take the colour itself.
    RGBAStruct color{uint8_t(look.GetRed()), uint8_t(look.GetGreen()), uint8_t(look.GetBlue()), 0};
    if (look.GetColor() != ZelColorTrueColor) {
        child.SetAttributeValue("colorIndex", ZelVizXMLFormatString(look.GetColor()));
        ConvertIndexedColorToRGBColor(unsigned(look.GetColor()), color);
    }
    child.SetAttributeValue("color", FormatColor(uint32_t(color.red) << 24 | uint32_t(color.green) << 16 |
                                                 uint32_t(color.blue) << 8 | uint32_t(look.GetAlpha())));
    if (look.GetLineType() != usual.GetLineType())
        child.SetAttributeValue("lineType", NameOf(ZelVizXMLLineTypeNames(), look.GetLineType()));
    for (const auto& field : lookFields)
        if (const int value = field.get(look); value != field.get(usual))
            child.SetAttributeValue(field.name, ZelVizXMLFormatString(value));
    SetText(child, "symbol", symbol);
    element.AddChild(child);
}

ZelGraphicAttributeSet XmlStreamer::ReadLook(const ZelLightXmlElementItf& element, const ZelGraphicAttributeSet& usual)
{
    ZelGraphicAttributeSet look = usual;
    ZelLightXmlElement child;
    if (ZelVizXMLGetChild(element, "Look", child) < 0) return look;
    if (const ZelUnicodeString lineType = child.GetAttributeValue("lineType"); !lineType.IsEmpty())
        look.SetLineType(unsigned(ValueOf(ZelVizXMLLineTypeNames(), lineType)));
    for (const auto& field : lookFields) field.set(look, unsigned(ReadNumber(child, field.name, field.get(usual))));

    const uint32_t rgba = ParseColor(child.GetAttributeValue("color"));
    const int index = ReadNumber(child, "colorIndex", ZelColorTrueColor);
    RGBAStruct own{};
    if (index >= 0 && index < ZelColorTrueColor) ConvertIndexedColorToRGBColor(unsigned(index), own);
    const bool isOwn =
        index >= 0 && index < ZelColorTrueColor &&
        (uint32_t(own.red) << 24 | uint32_t(own.green) << 16 | uint32_t(own.blue) << 8) == (rgba & ~0xFFu);
    if (isOwn) {
        look.SetColor(unsigned(index));
        look.rgba = rgba & 0xFF;
    } else {
        look.SetTrueColor(rgba);
    }
    return look;
}

HRESULT XmlStreamer::StreamFaceAttribute(ZelGraphicAttributeSet& look, ZelLightXmlElementItf& element, int)
{
    WriteLook(look, m_options->GetDefaultFaceAttribute(), element);
    return S_OK;
}

HRESULT XmlStreamer::StreamLineAttribute(ZelGraphicAttributeSet& look, ZelLightXmlElementItf& element, int)
{
    WriteLook(look, m_options->GetDefaultLineAttribute(), element);
    return S_OK;
}

HRESULT XmlStreamer::StreamPointAttribute(ZelGraphicAttributeSet& look, ZelLightXmlElementItf& element,
                                          ZelSymbolType symbol, int)
{
    WriteLook(look, m_options->GetDefaultPointAttribute(), element, NameOf(ZelVizXMLSymbolNames(), symbol));
    return S_OK;
}

HRESULT XmlStreamer::UnStreamFaceAttribute(const ZelLightXmlElementItf& element, ZelGraphicAttributeSet*& look)
{
    look = new ZelGraphicAttributeSet(ReadLook(element, m_options->GetDefaultFaceAttribute()));
    return S_OK;
}

HRESULT XmlStreamer::UnStreamLineAttribute(const ZelLightXmlElementItf& element, ZelGraphicAttributeSet*& look)
{
    look = new ZelGraphicAttributeSet(ReadLook(element, m_options->GetDefaultLineAttribute()));
    return S_OK;
}

HRESULT XmlStreamer::UnStreamPointAttribute(const ZelLightXmlElementItf& element, ZelGraphicAttributeSet*& look,
                                            ZelSymbolType& symbol)
{
    look = new ZelGraphicAttributeSet(ReadLook(element, m_options->GetDefaultPointAttribute()));
    symbol = m_options->GetDefaultPointSymbol();
    ZelLightXmlElement child;
    if (ZelVizXMLGetChild(element, "Look", child) < 0) return S_OK;
    const int value = ValueOf(ZelVizXMLSymbolNames(), child.GetAttributeValue("symbol"));
    if (value > NOTUSED && value <= DOUBLE_FILLED_ARROW) symbol = ZelSymbolType(value);
    return S_OK;
}

// --- Lights ---

namespace {
template<class Light, class Visit> void ForEachField(Light& light, Visit visit)
{
    visit("position", light.position.Data(), 3);
    visit("direction", light.direction.Data(), 3);
    visit("up", light.up.Data(), 3);
    visit("right", light.right.Data(), 3);
    visit("ambient", light.ambient, 4);
    visit("diffuse", light.diffuse, 4);
    visit("specular", light.specular, 4);
    visit("cutOff", &light.cutOff, 1);
    visit("exponent", &light.exponent, 1);
    visit("innerAngle", &light.innerAngle, 1);
    visit("attenuation", light.attenuation, 3);
    visit("falloff", light.falloff, 2);
    visit("area", light.area, 2);
    visit("areaArray", light.areaArray, 2);
}
}

HRESULT XmlStreamer::StreamLightSource(Zel3DLightSourceRep& light, ZelLightXmlElementItf& element, int)
{
    Zel3DLightSourceGP::Light values = light.GetLightSourceGP()->GetLight();
    if (const Zel4x4Matrix* const matrix = GetMatrix()) {
        values.position = *matrix * values.position;
        for (ZelMathDirectionf* direction : {&values.direction, &values.up, &values.right})
            *direction = *matrix * *direction;
    }
    element.SetAttributeValue("type", ZelVizXMLFormatString(int(values.type)));
    element.SetAttributeValue("mode", ZelVizXMLFormatString(int(values.mode)));
    element.SetAttributeValue("active", ZelVizXMLFormatString(light.IsActive()));
    ForEachField(std::as_const(values), XmlNumberWriter(element));
    return S_OK;
}

HRESULT XmlStreamer::UnStreamLightSource(const ZelLightXmlElementItf& element, Zel3DLightSourceRep*& light)
{
    Zel3DLightSourceGP::Light values;
    ForEachField(values, XmlNumberReader(element));
    const int type = ReadNumber(element, "type");
    values.type = type == ZelSpotLight ? ZelSpotLight : ZelDirectionalLight;
    values.mode = ZelLightSourceMode(ReadNumber(element, "mode"));
    light = new Zel3DLightSourceRep;
    light->SetLight(values);
    light->SetActive(ReadNumber(element, "active", 1));
    return S_OK;
}

// --- XAML ---

HRESULT XmlStreamer::StreamMesh(Zel3DFaceGP& face, ZelGraphicAttributeSet& look, ZelLightXmlElementItf& element)
{
    ZelVizVertexBuffer* const buffer = face.GetVertexBuffer();
    if (!buffer || !face.GetVizFace()) return E_FAIL;
    std::vector<unsigned int> corners = GetCorners(*face.GetVizFace(), buffer->GetNumberOfVertices());
    // The triangles of this face alone, whatever else lies in the buffer.
    ZelUnicodeString positions, indices;
    const HRESULT result =
        StreamVertexArrayFromIndices(buffer->GetVertices(), unsigned(corners.size()), corners.data(), positions);
    if (result != S_OK) return result;
    std::iota(corners.begin(), corners.end(), 0u);
    StreamIndexArray(corners.data(), unsigned(corners.size()), indices, 1);

    const ZelGraphicAttributeSet shown = GetShownColor(look);
    RGBAStruct color{uint8_t(shown.GetRed()), uint8_t(shown.GetGreen()), uint8_t(shown.GetBlue()), 0};
    if (shown.GetColor() != ZelColorTrueColor) ConvertIndexedColorToRGBColor(unsigned(shown.GetColor()), color);
    char text[16]; // alpha first
    std::snprintf(text, sizeof text, "#%02X%02X%02X%02X", unsigned(shown.GetAlpha()), unsigned(color.red),
                  unsigned(color.green), unsigned(color.blue));

    const auto wrap = [](const char* name, const ZelLightXmlElement& inner) {
        ZelLightXmlElement outer;
        outer.SetName(name);
        outer.AddChild(inner);
        return outer;
    };
    ZelLightXmlElement mesh, brush;
    mesh.SetName("MeshGeometry3D");
    mesh.SetAttributeValue("Positions", positions);
    mesh.SetAttributeValue("TriangleIndices", indices);
    brush.SetName("SolidColorBrush");
    brush.SetAttributeValue("Color", text);
    ZelLightXmlElement model = wrap("GeometryModel3D", wrap("GeometryModel3D.Geometry", mesh));
    model.AddChild(wrap("GeometryModel3D.Material", wrap("DiffuseMaterial", wrap("DiffuseMaterial.Brush", brush))));
    element.AddChild(model);
    return S_OK;
}
