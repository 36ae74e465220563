#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/primitives/Zel3DArrowGP.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/Zel3DFixedPlanGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/Zel3DCurveRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DGeomRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/streaming/ZelStreamer.h"

using namespace zel;

namespace {
enum WqsClass { Lines, Surfaces, Both };

template<class... Kinds> bool IsAnyOf(const ZelBaseUnknown& object)
{
    return (object.IsAKindOf(Kinds::MetaObject()) || ...);
}

// Lines in front of surfaces go along with them; those behind make it both.
template<class Rep, class IsSurface> WqsClass ClassifyPrimitives(const Rep& rep, IsSurface isSurface)
{
    WqsClass found = Lines;
    for (int i = 0; i < rep.GetGPSize(); ++i) {
        const ZelGraphicPrimitive* const gp = rep.GetGP(i);
        if (gp && isSurface(*gp))
            found = Surfaces;
        else if (found == Surfaces)
            return Both;
    }
    return found;
}

WqsClass ClassifyLeaf(ZelRep& rep)
{
    if (rep.IsAKindOf(Zel3DGeomRep::MetaObject())) {
        const auto& solid = static_cast<const Zel3DGeomRep&>(rep);
        bool hasAny = solid.GeomNumberOfFaces() > 0 || solid.GeomNumberOfEdges() > 0;
        for (const ZelGeomType type : {ZelGeomBorderEdges, ZelGeomInnerEdges, ZelGeomSmoothEdges})
            hasAny |= solid.GeomNumberOfElt(type) > 0;
        return hasAny ? Surfaces : Lines;
    }
    if (rep.IsAKindOf(Zel3DCustomRep::MetaObject()))
        return ClassifyPrimitives(static_cast<const Zel3DCustomRep&>(rep), [](const ZelGraphicPrimitive& gp) {
            return !IsAnyOf<Zel3DLineGP, Zel3DMarkerGP, Zel3DFixedArrowGP, Zel3DArrowGP, Zel3DFixedPlanGP>(gp);
        });
    if (rep.IsAKindOf(Zel2DCustomRep::MetaObject()))
        return ClassifyPrimitives(static_cast<const Zel2DCustomRep&>(rep),
                                  [](const ZelGraphicPrimitive& gp) { return IsAnyOf<Zel2DGeometricTextGP>(gp); });
    if (IsAnyOf<Zel3DCurveRep, Zel3DPointRep, Zel3DPlanRep, Zel3DLineRep>(rep)) return Lines;
    return rep.IsA3DRep() ? Surfaces : Lines;
}

int Classify(ZelRep& rep, std::unordered_map<const ZelRep*, int>& classes)
{
    if (const auto known = classes.find(&rep); known != classes.end()) return known->second;
    const list<ZelRep>* const children = rep.GetChildren();
    const int count = children ? children->Count() : 0;
    int found = count > 0 ? -1 : ClassifyLeaf(rep);
    for (int i = 0; i < count; ++i) { // all of them, since each is looked up
        const int child = Classify(*(*children)[i], classes);
        found = found < 0 || found == child ? child : Both;
    }
    return classes.try_emplace(&rep, found).first->second;
}
}

int ZelStreamer::PreProcessWQS(ZelRep* rep)
{
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly);
    if (rep) Classify(*rep, m_classes);
    return 0;
}

int ZelStreamer::GetWQSClass(const ZelRep* rep) const
{
    const auto found = m_classes.find(rep);
    return found == m_classes.end() ? -1 : found->second;
}
