// The classes of reps that XML knows, and the entry of the library.
#include "kernel/core/ZelGeomType.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DFilterBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelWQSRep.h"
#include "kernel/streaming/ZelProtocolXMLStream.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/ZelVisuRepAppearAnimation.h"
#include "plugins/xmlstreams/XmlNumbers.h"
#include "plugins/xmlstreams/XmlStreamer.h"

#include <memory>
#include <unordered_map>

using namespace zel;

namespace {
constexpr const char *typeAttribute = "xsi:type", *inheritanceAttribute = "inheritance";
constexpr int mostRepsInEachOther = 500; // deeper scenes would need more stack than a thread may have

using Element = ZelLightXmlElementItf;
using Look = std::unique_ptr<ZelGraphicAttributeSet>;

struct XmlContext {
    XmlStreamer& streamer;
    ZelVizXMLStreamOptions& options;
    bool IsQubex() const { return options.GetStreamingFormat() == ZelXMLQubex; }
};

HRESULT Merge(HRESULT result, HRESULT next)
{
    return result < 0 ? result : next < 0 || next == S_FALSE ? S_FALSE : result;
}

ZelLightXmlElement Make(const char* name)
{
    ZelLightXmlElement element;
    element.SetName(name);
    return element;
}

// --- Materials ---

// The one that is in force, which may come from a rep above.
HRESULT WriteMaterial(const XmlContext& to, Element& element)
{
    if (!to.options.SaveMaterials() || !to.streamer.GetMaterial()) return S_OK;
    ZelLightXmlElement material = Make("Material");
    const HRESULT result = to.options.StreamMaterial(*to.streamer.GetMaterial(), material);
    if (result < 0) return result;
    material.SetAttributeValue(inheritanceAttribute, ZelVizXMLFormatString(int(to.streamer.GetMaterialInheritance())));
    element.AddChild(material);
    return result;
}

void ReadMaterial(const XmlContext& from, const Element& element, ZelRep& rep)
{
    ZelLightXmlElement child;
    ZelGraphicMaterial* material = nullptr;
    if (ZelVizXMLGetChild(element, "Material", child) < 0) return;
    if (from.options.UnStreamMaterial(child, material) < 0 || !material) return;
    rep.SetGraphicMaterial(material);
    rep.SetMaterialInheritance(ReadNumber(child, inheritanceAttribute, 1)); // older documents don't tell
}

// --- Solids ---

class SolidWriter {
public:
    SolidWriter(const XmlContext& to, ZelSurfacicRep& rep, Element& element)
        : m_to(to), m_streamer(to.streamer), m_rep(rep), m_element(element)
    {
    }
    HRESULT Write();

private:
    void Note(HRESULT result) { m_result = Merge(m_result, result); }
    void NoteAttached(const ZelGraphicPrimitive& gp) { Note(gp.IsDecoration() ? S_FALSE : S_OK); }
    void WriteFace(Zel3DFaceGP* face, const ZelGraphicAttributeSet* look, float sag);
    void WriteMeshes();
    void WriteElement(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet* look, int group);
    void WriteEdge(Zel3DEdgeGP& edge, ZelGraphicAttributeSet look, int group);
    bool Wants(_ZelVizXMLType type) const { return m_to.options.SaveType(type); }

    const XmlContext& m_to;
    XmlStreamer& m_streamer;
    ZelSurfacicRep& m_rep;
    Element& m_element;
    std::unordered_map<const Zel3DBoundingGP*, int> m_numbers; // of faces, from 1
    HRESULT m_result = S_OK;
};

HRESULT SolidWriter::Write()
{
    if (!m_to.IsQubex()) {
        WriteMeshes();
        return m_result;
    }
    Note(WriteMaterial(m_to, m_element));
    m_streamer.SetVertexBuffer(nullptr);
    m_element.SetAttributeValue("sag", ZelVizXMLFormatString(m_rep.GetGeomSag()));
    if (Wants(ZelXMLFaces))
        for (int i = 0; i < m_rep.GeomNumberOfFaces(); ++i) WriteFace(m_rep.GeomFace(i), m_rep.FindFaceAttribut(i), 0);
    for (int i = 0; Wants(ZelXMLEdges) && i < m_rep.GeomNumberOfEdges(); ++i)
        WriteElement(m_rep.GeomEdge(i), m_rep.GeomEdgeAttributes(), ZelGeomRepEdges);
    for (int group = ZelGeomBorderEdges; group <= ZelGeomOthers; ++group)
        for (int i = 0; i < m_rep.GeomNumberOfElt(ZelGeomType(group)); ++i)
            WriteElement(m_rep.GeomElt(ZelGeomType(group), i), m_rep.FindEltAttribut(ZelGeomType(group), i), group);
    for (int i = 0; Wants(ZelXMLLevelsOfDetail) && i < m_rep.NumberOfLODs(); ++i)
        WriteFace(m_rep.LODFace(i), m_rep.FindLODFaceAttribut(i), m_rep.LODSag(i));
    if (m_rep.GeomNumberOfIsos() > 0) Note(S_FALSE);
    return m_result;
}

// Faces follow the vertices that they use.
void SolidWriter::WriteFace(Zel3DFaceGP* face, const ZelGraphicAttributeSet* look, float sag)
{
    ZelVizVertexBuffer* const buffer = face ? face->GetVertexBuffer() : nullptr;
    if (!buffer) return;
    if (buffer != m_streamer.GetVertexBuffer()) {
        ZelLightXmlElement vertices = Make("VertexBuffer");
        Note(m_streamer.StreamVertexBuffer(*buffer, vertices, 0));
        if (buffer == m_rep.GetVertexBuffer()) vertices.SetAttributeValue("shared", "1");
        m_element.AddChild(vertices);
    }
    m_numbers.try_emplace(face, int(m_numbers.size()) + 1);
    ZelLightXmlElement element = Make(sag > 0 ? "LevelOfDetail" : "Face");
    if (sag > 0) element.SetAttributeValue("sag", ZelVizXMLFormatString(sag));
    Note(m_streamer.StreamFace(*face, element, 0));
    NoteAttached(*face);
    ZelGraphicAttributeSet own = look ? *look : ZelGraphicAttributeSet();
    m_streamer.StreamFaceAttribute(own, element, 0);
    m_element.AddChild(element);
}

void SolidWriter::WriteMeshes()
{
    for (int i = 0; i < m_rep.GeomNumberOfFaces(); ++i) {
        if (!m_rep.GeomFace(i)) continue;
        ZelGraphicAttributeSet look = m_rep.FindFaceAttribut(i) ? *m_rep.FindFaceAttribut(i) : ZelGraphicAttributeSet();
        Note(m_streamer.StreamMesh(*m_rep.GeomFace(i), look, m_element));
    }
}

void SolidWriter::WriteElement(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet* look, int group)
{
    if (gp) NoteAttached(*gp);
    ZelGraphicAttributeSet own = look ? *look : ZelGraphicAttributeSet();
    if (auto* edge = dynamic_cast<Zel3DEdgeGP*>(gp)) {
        if (Wants(ZelXMLEdges)) WriteEdge(*edge, own, group);
    } else if (auto* line = dynamic_cast<Zel3DLineGP*>(gp)) {
        if (!Wants(ZelXMLLines)) return;
        ZelLightXmlElement element = Make("Line");
        element.SetAttributeValue("group", ZelVizXMLFormatString(group));
        Note(m_streamer.StreamLine(*line, element, 0));
        m_streamer.StreamLineAttribute(own, element, 0);
        m_element.AddChild(element);
    } else if (auto* marker = dynamic_cast<Zel3DMarkerGP*>(gp)) {
        if (!Wants(ZelXMLPoints)) return;
        ZelLightXmlElement element = Make("Points");
        element.SetAttributeValue("group", ZelVizXMLFormatString(group));
        Note(m_streamer.StreamPoint(*marker, element, 0));
        m_streamer.StreamPointAttribute(own, element, marker->GetSymbolType(), 0);
        m_element.AddChild(element);
    } else if (gp) {
        Note(S_FALSE);
    }
}

void SolidWriter::WriteEdge(Zel3DEdgeGP& edge, ZelGraphicAttributeSet look, int group)
{
    const bool isLine =
        m_to.options.ConvertEdgesToLines() || !m_numbers.count(edge.GetFirstFace()); // which isn't there
    ZelLightXmlElement element = Make(isLine ? "Line" : "Edge");
    element.SetAttributeValue("group", ZelVizXMLFormatString(isLine ? int(ZelGeomCurves) : group));
    if (isLine) {
        Note(m_streamer.StreamEdgeAsLine(edge, element, 0));
    } else {
        Note(m_streamer.StreamEdge(edge, element, 0));
        const std::pair<const char*, const Zel3DBoundingGP*> faces[] = {{"first", edge.GetFirstFace()},
                                                                        {"second", edge.GetSecondFace()}};
        for (const auto& [name, face] : faces) {
            const auto number = m_numbers.find(face);
            if (number != m_numbers.end()) element.SetAttributeValue(name, ZelVizXMLFormatString(number->second));
        }
    }
    m_streamer.StreamLineAttribute(look, element, 0);
    m_element.AddChild(element);
}

class SolidReader {
public:
    SolidReader(const XmlContext& from, ZelSurfacicRep& rep) : m_from(from), m_streamer(from.streamer), m_rep(rep) {}
    HRESULT Read(const Element& element);

private:
    HRESULT ReadVertices(const Element& element);
    HRESULT ReadFace(const Element& element);
    HRESULT ReadEdge(const Element& element);
    HRESULT ReadLine(const Element& element);
    HRESULT ReadPoints(const Element& element);
    HRESULT Add(const Element& element, ZelPrimitivePtr<> gp, ZelGraphicAttributeSet* look);
    Zel3DFaceGP* FindFace(int number) const
    {
        return number > 0 && number <= m_rep.GeomNumberOfFaces() ? m_rep.GeomFace(number - 1) : nullptr;
    }

    const XmlContext& m_from;
    XmlStreamer& m_streamer;
    ZelSurfacicRep& m_rep;
    bool m_isShared = false; // the present vertices are those of the rep
};

HRESULT SolidReader::Read(const Element& element)
{
    static constexpr struct {
        const char* name;
        HRESULT (SolidReader::*read)(const Element& element);
    } forms[] = {{"VertexBuffer", &SolidReader::ReadVertices},
                 {"Face", &SolidReader::ReadFace},
                 {"LevelOfDetail", &SolidReader::ReadFace},
                 {"Edge", &SolidReader::ReadEdge},
                 {"Line", &SolidReader::ReadLine},
                 {"Points", &SolidReader::ReadPoints}};
    m_streamer.SetVertexBuffer(nullptr);
    float sag = 0;
    XmlNumberReader{element}("sag", &sag, 1);
    m_rep.SetGeomSag(sag);
    ReadMaterial(m_from, element, m_rep);
    for (size_t i = 0; i < element.GetChildCount(); ++i) {
        const Element& child = element.GetChild(i);
        const ZelUnicodeString name = child.GetName();
        for (const auto& form : forms)
            if (name == form.name)
                if (const HRESULT result = (this->*form.read)(child); result < 0) return result;
    }
    return S_OK;
}

HRESULT SolidReader::ReadVertices(const Element& element)
{
    ZelVizVertexBuffer* made = nullptr;
    const HRESULT result = m_streamer.UnStreamVertexBuffer(element, made);
    const auto buffer = ZelRef<ZelVizVertexBuffer>::Take(made);
    m_isShared = ReadNumber(element, "shared") && !m_rep.GetVertexBuffer() && m_rep.GeomNumberOfFaces() == 0;
    if (m_isShared && buffer) m_rep.SetVertexBuffer(buffer.Get());
    return result;
}

HRESULT SolidReader::ReadFace(const Element& element)
{
    Zel3DFaceGP* made = nullptr;
    if (const HRESULT result = m_streamer.UnStreamFace(element, made); result < 0) return result;
    ZelPrimitivePtr<Zel3DFaceGP> face(made);
    const bool hasNormal = !element.GetAttributeValue("normal").IsEmpty();
    face->SetAllocationMode(m_isShared ? hasNormal ? ZelCopyNormals : ZelBorrowAll
                                       : ZelCopyVertices | ZelCopyNormals | ZelCopyTextures);
    ZelGraphicAttributeSet* look = nullptr;
    m_streamer.UnStreamFaceAttribute(element, look);
    float sag = 0;
    XmlNumberReader{element}("sag", &sag, 1);
    return sag > 0 ? m_rep.AddLOD(face.release(), look, sag) : m_rep.AddGeomFace(face.release(), look);
}

HRESULT SolidReader::ReadEdge(const Element& element)
{
    Zel3DEdgeGP* made = nullptr;
    int first = 0, second = 0;
    if (const HRESULT result = m_streamer.UnStreamEdge(element, made, first, second); result < 0) return result;
    ZelPrimitivePtr<Zel3DEdgeGP> edge(made);
    if (!FindFace(first) || edge->SetFaces(FindFace(first), FindFace(second)) != S_OK) return E_FAIL;
    ZelGraphicAttributeSet* look = nullptr;
    m_streamer.UnStreamLineAttribute(element, look);
    if (ReadNumber(element, "group", ZelGeomRepEdges) != ZelGeomRepEdges) return Add(element, std::move(edge), look);
    m_rep.SetGeomEdgesAttribut(*Look(look));
    return m_rep.AddGeomEdge(edge.release());
}

HRESULT SolidReader::ReadLine(const Element& element)
{
    Zel3DLineGP* made = nullptr;
    if (const HRESULT result = m_streamer.UnStreamLine(element, made); result < 0) return result;
    ZelPrimitivePtr<> line(made);
    ZelGraphicAttributeSet* look = nullptr;
    m_streamer.UnStreamLineAttribute(element, look);
    return Add(element, std::move(line), look);
}

HRESULT SolidReader::ReadPoints(const Element& element)
{
    Zel3DMarkerGP* made = nullptr;
    if (const HRESULT result = m_streamer.UnStreamPoint(element, made); result < 0) return result;
    ZelPrimitivePtr<Zel3DMarkerGP> marker(made);
    ZelGraphicAttributeSet* look = nullptr;
    ZelSymbolType symbol = marker->GetSymbolType();
    m_streamer.UnStreamPointAttribute(element, look, symbol);
    marker->SetSymbolType(symbol);
    return Add(element, std::move(marker), look);
}

HRESULT SolidReader::Add(const Element& element, ZelPrimitivePtr<> gp, ZelGraphicAttributeSet* look)
{
    Look own(look);
    const int group = ReadNumber(element, "group", ZelGeomCurves);
    if (group < ZelGeomBorderEdges || group > ZelGeomOthers) return E_FAIL;
    const auto type = ZelGeomType(group);
    const bool hasOwnLook = type >= ZelGeomSinglePoints;
    if (const HRESULT result = m_rep.AddGeomElt(type, gp.get(), hasOwnLook ? own.get() : nullptr); result < 0)
        return result;
    static_cast<void>(gp.release());
    if (!hasOwnLook) return m_rep.SetGeomEltAttribut(type, *own);
    static_cast<void>(own.release());
    return S_OK;
}

HRESULT Write(const XmlContext& to, ZelSurfacicRep& rep, Element& element)
{
    return SolidWriter(to, rep, element).Write();
}
HRESULT Read(const XmlContext& from, const Element& element, ZelSurfacicRep& rep)
{
    return SolidReader(from, rep).Read(element);
}

// --- Lights ---

HRESULT Write(const XmlContext& to, Zel3DLightSourceRep& light, Element& element)
{
    if (!to.IsQubex() || !to.options.SaveType(ZelXMLLights)) return S_FALSE;
    return to.streamer.StreamLightSource(light, element, 0);
}

// --- Bags ---

bool IsWanted(const ZelVizXMLStreamOptions& options, ZelRep& rep)
{
    if (rep.GetGraphicAttributes().IsShowFree()) return options.SaveShowFreeSpace() || options.SaveShowSpace();
    return rep.IsHidden() ? options.SaveNoShowSpace() : options.SaveShowSpace();
}

using Extension = ZelRef<ZelProtocolXMLStream>;

// Bags of other classes do more than hold their children: they cut, sort, or say what these are.
bool IsPlain(const Zel3DBagRep& bag)
{
    if (const auto* filtering = dynamic_cast<const Zel3DFilterBagRep*>(&bag);
        filtering && filtering->GetFilters().empty())
        return !dynamic_cast<const Zel3DFilterBagRepWithToleranceScale*>(&bag);
    return bag.GetMetaObject() == Zel3DBagRep::MetaObject() || bag.GetMetaObject() == ZelWQSRep::MetaObject();
}

HRESULT Write(const XmlContext& to, Zel3DBagRep& bag, Element& element)
{
    const list<ZelRep>* const children = bag.GetChildren();
    HRESULT result = IsPlain(bag) ? S_OK : S_FALSE;
    if (bag.GetMatrix()) to.streamer.PushMatrix(*bag.GetMatrix());
    ++to.streamer.depth;
    for (int i = 0; children && i < children->Count(); ++i) {
        ZelRep* const rep = (*children)[i];
        if (!rep) continue;
        const bool isWanted = to.streamer.isBelowHidden || IsWanted(to.options, *rep);
        const bool mayHoldOthers = to.options.SaveNoShowSpace() || (to.options.SaveShowFreeSpace() && !rep->IsHidden());
        if (!isWanted && !(mayHoldOthers && rep->GetChildren())) continue;
        const Extension extension =
            to.streamer.depth < mostRepsInEachOther ? ZelProtocolXMLStream::Find(*rep) : Extension();
        if (!extension) {
            result = S_FALSE;
            continue;
        }
        // XAML has models only, one beside the other.
        ZelLightXmlElement child = Make("Rep");
        const HRESULT written = extension->Stream(to.IsQubex() ? child : element, &to.streamer, to.options);
        ZelLightXmlElement first;
        if (to.IsQubex() && written >= 0 && (isWanted || ZelVizXMLGetChild(child, "Rep", first) >= 0))
            element.AddChild(child);
        result = Merge(result, written);
    }
    --to.streamer.depth;
    if (bag.GetMatrix()) to.streamer.PopMatrix();
    return result;
}

HRESULT Read(const XmlContext& from, const Element& element, Zel3DBagRep& bag)
{
    if (from.streamer.depth >= mostRepsInEachOther) return E_FAIL;
    ++from.streamer.depth;
    HRESULT result = S_OK;
    for (size_t i = 0; i < element.GetChildCount() && result >= 0; ++i) {
        const Element& child = element.GetChild(i);
        if (!(child.GetName() == "Rep")) continue;
        const Extension extension =
            ZelProtocolXMLStream::Find(ZelVizXMLConvertFromXSIType(child.GetAttributeValue(typeAttribute)));
        if (!extension) continue;
        ZelRep* rep = nullptr;
        result = extension->UnStream(child, &from.streamer, from.options, rep);
        ZelOwned<ZelRep> read(rep);
        if (rep && bag.AddChild(*rep) == S_OK) static_cast<void>(read.release());
    }
    --from.streamer.depth;
    return result;
}

// --- The extensions ---

template<class Rep> class XmlStream : public ZelProtocolXMLStream {
public:
    static ZelVizBaseCodeExtension* Make() { return new XmlStream; }

    HRESULT Stream(Element& element, ZelVizXMLStreamer* streamer, ZelVizXMLStreamOptions& options) override
    {
        auto* const rep = dynamic_cast<Rep*>(static_cast<ZelBaseUnknown*>(GetImpl()));
        auto* const own = dynamic_cast<XmlStreamer*>(streamer);
        if (!rep || !own) return E_FAIL;
        own->Use(options);
        const XmlContext to{*own, options};
        if (to.IsQubex()) element.SetAttributeValue(typeAttribute, ZelVizXMLConvertToXSIType(Rep::ClassName()));
        if (to.IsQubex()) WriteMarks(*rep, element);

        // What the rep brings along holds for all that it shows.
        ZelGraphicMaterial* const material = rep->GetGraphicMaterial();
        const auto [look, inheritance] = ZelVisuRepAppearAnimation::GetOwnLook(*rep);
        const unsigned int mode = inheritance & rep->GetBracketsToOpen(); // without stored end bits
        own->SetInheritanceMode(mode, look, 0);
        if (material) own->PushMaterial(material, _XMLMaterialInheritance(rep->GetMaterialInheritance() % 3));
        const bool wasBelowHidden = own->isBelowHidden;
        own->isBelowHidden |= options.SaveNoShowSpace() && rep->IsHidden();
        const HRESULT result = Write(to, *rep, element);
        own->isBelowHidden = wasBelowHidden;
        if (material) own->PopMaterial();
        own->SetInheritanceMode(mode, look, 1);
        constexpr unsigned int otherBrackets = ZelInheritSeparateColor | ZelInheritSuppression |
                                               ZelInheritFilteredReps | ZelInheritPickPriority | ZelInheritOwnColor;
        const bool hasOtherMarks = (mode & otherBrackets) || look.IsLowlighted() || !look.IsPickable() ||
                                   rep->IsFiltered() || !rep->KeepsAttributes() || rep->ViewMode(~0, nullptr) != 0 ||
                                   rep->GetRepPickMode(~0) != 0 || rep->GetNamingContext() != 0;
        return hasOtherMarks ? Merge(result, S_FALSE) : result;
    }

    HRESULT UnStream(const Element& element, ZelVizXMLStreamer* streamer, ZelVizXMLStreamOptions& options,
                     ZelRep*& out) override
    {
        out = nullptr;
        auto* const own = dynamic_cast<XmlStreamer*>(streamer);
        if (!own) return E_FAIL;
        own->Use(options);
        if constexpr (std::is_same_v<Rep, Zel3DLightSourceRep>) {
            Zel3DLightSourceRep* light = nullptr;
            const HRESULT result = own->UnStreamLightSource(element, light);
            out = light;
            ReadMarks(out, element);
            return result;
        } else {
            ZelOwned<Rep> rep(new Rep);
            const HRESULT result = Read(XmlContext{*own, options}, element, *rep);
            ReadMarks(rep.get(), element);
            if (result >= 0) out = rep.release();
            return result;
        }
    }

private:
    static void WriteMarks(ZelRep& rep, Element& element)
    {
        if (rep.IsHidden()) element.SetAttributeValue("hidden", "1");
        if (rep.GetGraphicAttributes().IsShowFree()) element.SetAttributeValue("showFree", "1");
        if (const int layer = rep.GetLayerNumber(); layer >= 0)
            element.SetAttributeValue("layer", ZelVizXMLFormatString(layer));
    }
    static void ReadMarks(ZelRep* rep, const Element& element)
    {
        if (!rep) return;
        if (ReadNumber(element, "hidden")) rep->SetShowMode(1, 0);
        if (ReadNumber(element, "showFree")) rep->SetShowFreeMode(1);
        if (const int layer = ReadNumber(element, "layer", -1); layer >= 0) rep->SetLayerNumber(layer);
    }
};

const ZelVizBaseCodeExtensionID s_bags("XmlStream", "Zel3DBagRep", "ZelProtocolXMLStream",
                                       XmlStream<Zel3DBagRep>::Make),
    s_solids("XmlStream", "ZelSurfacicRep", "ZelProtocolXMLStream", XmlStream<ZelSurfacicRep>::Make),
    s_lights("XmlStream", "Zel3DLightSourceRep", "ZelProtocolXMLStream", XmlStream<Zel3DLightSourceRep>::Make);
}

extern "C" ZelVizXMLStreamer* CreateXMLStreamer(_ZelVizXMLFormat format) { return new XmlStreamer(format); }
