// 2D reps.
#include "kernel/drawing2d/Zel2DAnnotationTextGP.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DImagePixelGP.h"
#include "kernel/drawing2d/Zel2DImagePixelRep.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DMarkerGP.h"
#include "kernel/drawing2d/Zel2DPerforatedPolygonRep.h"
#include "kernel/drawing2d/Zel2DPointRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DSymbolGP.h"
#include "platform/framework/ZelUnicodeString.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepReader.h"
#include "plugins/repstreams/RepWriter.h"

using namespace zel;

namespace {
void WriteOne(RepWriter& to, ZelRep& rep)
{
    auto& one = static_cast<Zel2DPrimitiveRep&>(rep);
    one.Stream(to.stream, 0);
    to.WritePrimitive(one.GetPrimitive());
}

template<class Primitive> ZelRep* ReadOne(RepReader& from, Zel2DPrimitiveRep* rep)
{
    rep->UnStream(from.stream);
    rep->SetPrimitive(from.ReadPrimitive<Primitive>().release());
    return rep;
}
}

namespace {
ZelRep* FitArc(ZelRep* rep)
{
    auto& arc = static_cast<Zel2DPrimitiveRep&>(*rep);
    if (const auto* const curve = static_cast<const Zel2DArcEllipseGP*>(arc.GetPrimitive());
        curve && curve->FillsWithTurn(arc.GetBoundingElement()))
        arc.SetBoundingElement(curve->GetBox());
    return rep;
}
}

void WritePoint2D(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadPoint2D(RepReader& from) { return ReadOne<Zel2DMarkerGP>(from, from.New<Zel2DPointRep>()); }
void WriteLine2D(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadLine2D(RepReader& from) { return ReadOne<Zel2DLineGP>(from, from.New<Zel2DLineRep>()); }
void WriteArcCircle2D(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadArcCircle2D(RepReader& from)
{
    return FitArc(ReadOne<Zel2DArcCircleGP>(from, from.New<Zel2DArcCircleRep>()));
}
void WriteArcEllipse2D(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadArcEllipse2D(RepReader& from)
{
    return FitArc(ReadOne<Zel2DArcEllipseGP>(from, from.New<Zel2DArcEllipseRep>()));
}
void WriteArrowSymbol2D(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadArrowSymbol2D(RepReader& from)
{
    return ReadOne<Zel2DArrowSymbolGP>(from, from.New<Zel2DArrowSymbolRep>());
}
void WritePolygon2D(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadPolygon2D(RepReader& from) { return ReadOne<Zel2DPolygonGP>(from, from.New<Zel2DPolygonRep>()); }
void WriteSymbol2D(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadSymbol2D(RepReader& from) { return ReadOne<Zel2DSymbolGP>(from, from.New<Zel2DSymbolRep>()); }

void WriteImage2D(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadImage2D(RepReader& from) { return ReadOne<Zel2DImagePixelGP>(from, from.New<Zel2DImagePixelRep>()); }

void WriteText2D(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadText2D(RepReader& from)
{
    const float nowhere[] = {0, 0};
    auto* const text =
        from.New<Zel2DAnnotationTextRep>(nowhere, ZelUnicodeString(), ZelAnchorBottomLeft, 1.f, 0, nullptr, nullptr);
    ReadOne<Zel2DAnnotationTextGP>(from, text);
    if (text->GetBoundingElement().GetState() == ZelBoundingElement::Empty) text->SetBounds(); // older files have none
    return text;
}

void WritePerforatedPolygon2D(RepWriter& to, ZelRep& rep)
{
    auto& polygon = static_cast<Zel2DPerforatedPolygonRep&>(rep);
    polygon.Stream(to.stream, 0);
    polygon.StreamPerforatedPolygon(to.stream);
    to.stream.WriteUInt(unsigned(polygon.GetOutlines().size()));
    for (const auto& outline : polygon.GetOutlines()) to.WritePrimitive(outline.get());
}

ZelRep* ReadPerforatedPolygon2D(RepReader& from)
{
    auto* rep = from.New<Zel2DPerforatedPolygonRep>(0, nullptr, nullptr, 0);
    rep->UnStream(from.stream);
    rep->UnStreamPerforatedPolygon(from.stream);
    unsigned int stored = 0;
    from.stream.ReadUInt(stored);
    const int count = from.stream.CheckCount(stored, 2);
    for (int i = 0; i < count && !from.stream.IsCorrupted(); ++i) rep->AddOutline(from.ReadPrimitive<Zel2DPolygonGP>());
    return rep;
}
