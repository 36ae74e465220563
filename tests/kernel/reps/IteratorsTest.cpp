/*
 * Checks the iterators made for scene graph nodes: a leaf gets none, a bag reports its matrix, and
 * a flat drawing also answers whether it lies in a plane.
 */
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizIterators.h"
#include "platform/framework/ZelRef.h"

#include <gtest/gtest.h>

namespace {
using Iterator = ZelRef<ZelVizSceneGraphIterator>;

TEST(SceneGraphIterator, LetsChildrenDecideButForFlatDrawings)
{
    Zel3DBagRep bag;
    ZelSurfacicRep leaf;
    Zel2DTo3DRep drawing;
    const ZelMathPointf origin(1, 1, 0), above(0, 0, 2);
    const ZelMathVectorf z(0, 0, -1), x(1, 0, 0);

    EXPECT_EQ(CreateSceneGraphIterator(leaf), nullptr);
    const auto ofBag = Iterator::Take(CreateSceneGraphIterator(bag));
    Zel4x4Matrix matrix;
    EXPECT_EQ(ofBag->GetMatrix(matrix), E_FAIL);
    bag.SetMatrix(Zel4x4Matrix(ZelMathVectorf(1, 2, 3)));
    // The same iterator sees a matrix set after it was made.
    EXPECT_EQ(ofBag->GetMatrix(matrix), S_OK);
    EXPECT_EQ(matrix * ZelMathPointf(), ZelMathPointf(1, 2, 3));
    EXPECT_EQ(ofBag->IsInPlane(origin, z), E_NOTIMPL);

    const auto ofDrawing = Iterator::Take(CreateSceneGraphIterator(drawing));
    // The drawing lies in z = 0, so a plane through (0, 0, 2) or one facing x does not contain it.
    EXPECT_EQ(ofDrawing->IsInPlane(origin, z), S_OK);
    EXPECT_EQ(ofDrawing->IsInPlane(above, z), S_FALSE);
    EXPECT_EQ(ofDrawing->IsInPlane(origin, x), S_FALSE);
}
}
