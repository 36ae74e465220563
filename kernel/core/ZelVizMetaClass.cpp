#include "kernel/core/ZelVizMetaClassList.h"

// Constant objects: they exist before any code runs, also for primitives made while libraries load.
constinit const ZelVizMetaClass ZelVizMetaUnknown("ZelVizMetaUnknown", nullptr);
constinit const ZelVizMetaClass ZelVizMetaPrimitive("ZelVizMetaPrimitive", &ZelVizMetaUnknown);
constinit const ZelVizMetaClass ZelVizMeta3DPrimitive("ZelVizMeta3DPrimitive", &ZelVizMetaPrimitive);
constinit const ZelVizMetaClass ZelVizMetaBounding("ZelVizMetaBounding", &ZelVizMeta3DPrimitive);
constinit const ZelVizMetaClass ZelVizMetaFace("ZelVizMetaFace", &ZelVizMetaBounding);
constinit const ZelVizMetaClass ZelVizMetaEdge("ZelVizMetaEdge", &ZelVizMeta3DPrimitive);
constinit const ZelVizMetaClass ZelVizMetaCurve("ZelVizMetaCurve", &ZelVizMeta3DPrimitive);
constinit const ZelVizMetaClass ZelVizMetaPoint("ZelVizMetaPoint", &ZelVizMeta3DPrimitive);
constinit const ZelVizMetaClass ZelVizMetaLight("ZelVizMetaLight", &ZelVizMeta3DPrimitive);
constinit const ZelVizMetaClass ZelVizMeta2DPrimitive("ZelVizMeta2DPrimitive", &ZelVizMetaPrimitive);
constinit const ZelVizMetaClass ZelVizMeta2DCurve("ZelVizMeta2DCurve", &ZelVizMeta2DPrimitive);
constinit const ZelVizMetaClass ZelVizMeta2DPoint("ZelVizMeta2DPoint", &ZelVizMeta2DPrimitive);

int ZelVizMetaClass::IsAKindOf(const ZelVizMetaClassList& others) const
{
    for (int i = 0; const ZelVizMetaClass* other = others[i]; ++i)
        if (IsAKindOf(*other)) return 1;
    return 0;
}
