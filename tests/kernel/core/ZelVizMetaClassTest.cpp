#include "kernel/core/ZelVizMetaClassList.h"

#include <gtest/gtest.h>

TEST(ZelVizMetaClass, KindsFormATreeThatIsComparedByAddress)
{
    EXPECT_TRUE(ZelVizMetaFace.IsAKindOf(ZelVizMetaBounding));
    EXPECT_FALSE(ZelVizMetaEdge.IsAKindOf(ZelVizMetaBounding));
    EXPECT_FALSE(ZelVizMeta2DCurve.IsAKindOf(ZelVizMeta3DPrimitive));
    EXPECT_FALSE(ZelVizMetaPrimitive.IsAKindOf(ZelVizMetaFace));
    for (const ZelVizMetaClass* kind : {&ZelVizMetaFace, &ZelVizMetaLight, &ZelVizMeta2DPoint, &ZelVizMetaPrimitive})
        EXPECT_TRUE(kind->IsAKindOf(ZelVizMetaUnknown) && kind->IsAKindOf(ZelVizMetaPrimitive)) << kind->GetName();

    const ZelVizMetaClass namesake("ZelVizMetaFace", &ZelVizMetaBounding);
    EXPECT_FALSE(ZelVizMetaFace.IsAKindOf(namesake));
}

TEST(ZelVizMetaClass, AListOfKindsEndsAtItsFirstNullElement)
{
    ZelVizMetaClassList kinds;
    EXPECT_FALSE(ZelVizMetaFace.IsAKindOf(kinds));
    kinds.Append(&ZelVizMetaEdge);
    kinds.Append(&ZelVizMetaFace);
    EXPECT_TRUE(ZelVizMetaFace.IsAKindOf(kinds));
    kinds.Prepend(nullptr);
    EXPECT_FALSE(ZelVizMetaFace.IsAKindOf(kinds));
}
