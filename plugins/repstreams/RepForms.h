#pragma once

#include "platform/framework/ZelResult.h"

#include <utility>
#include <vector>

class ZelStreamer;
class ZelRep;
namespace zel {
class RepReader;
class RepWriter;

// How a class of reps is written and read. The class tag stands in front of it.
struct RepForm {
    const char* className;
    const char* tagName;   // classes without a tag of their own take that of a custom rep, and say which one they are
    unsigned char variant; // among those of the same tag
    void (*write)(RepWriter& to, ZelRep& rep);
    ZelRep* (*read)(RepReader& from); // never null
};
}

const zel::RepForm* FindRepForm(const ZelRep& rep); // of its class or the next one above it; null when there is none
const zel::RepForm* FindRepForm(int classIndex, unsigned char variant);
bool HasVariants(const zel::RepForm& form); // the variant follows the tag
bool HasVariants(int classIndex);

// Boxes and cylinders are kept as their measures. Their texture coordinates follow behind the whole scene, where older
// readers don't look.
bool HoldsMeasures(const zel::RepForm& form);
bool HasTextures(ZelRep& measured);
using MeasuredReps = std::vector<std::pair<unsigned int, ZelRep*>>; // with their places in the stream, in this order
void WriteTextures(ZelStreamer& stream, const MeasuredReps& reps);
void ReadTextures(ZelStreamer& stream, const MeasuredReps& reps); // if they come next
ZelRep* ReadTextured(zel::RepReader& from);                       // a single one, with its own

// From the solids of a file, in the place of the proxy that comes in.
HRESULT RestoreSolid(ZelStreamer& solids, void*& object);

// --- The forms, by file ---
#define REP_FORM(Name)                                                                                                 \
    void Write##Name(zel::RepWriter& to, ZelRep& rep);                                                                 \
    ZelRep* Read##Name(zel::RepReader& from);

REP_FORM(Bag) // Bags.cpp
REP_FORM(SemanticBag)
REP_FORM(FilterBag)
REP_FORM(ScaledBag)
REP_FORM(ScaledFilterBag)
REP_FORM(Bag2D)
REP_FORM(ScaledBag2D)
REP_FORM(ScissorBag2D)
REP_FORM(Drawing)
REP_FORM(File)
REP_FORM(SortedBag)
REP_FORM(StyledBag)
REP_FORM(BoxedBag)
REP_FORM(Box)
REP_FORM(ScalePlane)
REP_FORM(Lod)
REP_FORM(Surfacic) // Solids.cpp
REP_FORM(MonoWire)
REP_FORM(VizWire)
REP_FORM(VertexBuffer)
REP_FORM(Proxy)
REP_FORM(Voxels)
REP_FORM(ExactSolid) // ExactSolids.cpp
REP_FORM(ExactWire)
REP_FORM(Custom) // SmallReps.cpp
REP_FORM(Custom2D)
REP_FORM(AxisSystem)
REP_FORM(Axis)
REP_FORM(FreeAxis)
REP_FORM(Cylinder)
REP_FORM(CurvedPipe)
REP_FORM(Curve)
REP_FORM(Line)
REP_FORM(Point)
REP_FORM(Cloud)
REP_FORM(Plane)
REP_FORM(ArcCircle)
REP_FORM(ArcEllipse)
REP_FORM(Cuboid)
REP_FORM(Light)
REP_FORM(Mirror)
REP_FORM(Point2D) // Drawings.cpp
REP_FORM(Line2D)
REP_FORM(ArcCircle2D)
REP_FORM(ArcEllipse2D)
REP_FORM(ArrowSymbol2D)
REP_FORM(Symbol2D)
REP_FORM(Polygon2D)
REP_FORM(PerforatedPolygon2D)
REP_FORM(Text2D)
REP_FORM(Image2D)
#undef REP_FORM
