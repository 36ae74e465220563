// Reps found again: by the places of their surfaces, and by the numbers that files carry.
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelRepMapping.h"
#include "kernel/picking/ZelRepPathFromIDs.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "tests/support/Surroundings.h"

#include <gtest/gtest.h>

#include <string>

namespace {

ZelSurfacicRep* MakeSteps(int count, unsigned int rgba) // faces over one another, two units apart
{
    auto* rep = new ZelSurfacicRep;
    for (int i = 0; i < count; ++i) {
        const float z = 2 * float(i), corners[] = {0, 0, z, 3, 0, z, 0, 3, z};
        const int triangle[] = {0, 3, 6};
        ZelGraphicAttributeSet look;
        look.SetTrueColor(rgba + (unsigned(i) << 8));
        look.SetGeometryKind(ZelKindSkin);
        rep->AddGeomFace(new Zel3DFaceGP(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                         nullptr, 0, ZelCopyVertices, nullptr),
                         new ZelGraphicAttributeSet(look));
    }
    rep->SetGeomSag(0.5f);
    rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, float(count)}, 3 + float(count), 0));
    return rep;
}

TEST(RepMapping, SurfacesFindWhatLiesAtTheirPlaces)
{
    const EnvironmentVariable display("DISPLAY", nullptr);
    auto *const reference = new Zel3DBagRep, *const mapped = new Zel3DBagRep;
    ZelSurfacicRep *const full = MakeSteps(3, 0x10000000), *const light = MakeSteps(4, 0);
    const float sag = 0.1f;
    auto* const tube = new Zel3DCylinderRep(ZelMathPointf(20, 0, 0), ZelMathPointf(20, 5, 0), 1, &sag);
    auto* const sameTube = new Zel3DCylinderRep(ZelMathPointf(20, 0, 0), ZelMathPointf(20, 5, 0), 1.05f, &sag);
    const float corners[] = {0, 0, 50, 3, 0, 50, 0, 3, 50};
    const int damaged[] = {0, 3, 300000000};
    auto* const custom = new Zel3DCustomRep;
    custom->AddGP(new Zel3DFaceGP(corners, 9, nullptr, 0, damaged, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                                  0, ZelCopyVertices, nullptr),
                  {});
    mapped->AddChild(*custom);           // finds nothing
    auto* const moved = new Zel3DBagRep; // one step up, so that the lower faces find the upper ones
    moved->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, 2.1f)));
    moved->AddChild(*light);
    mapped->AddChild(*moved);
    mapped->AddChild(*tube);
    reference->AddChild(*full);
    reference->AddChild(*sameTube);

    ZelRepMapping mapping;
    EXPECT_EQ(mapping.DoMapping(nullptr, mapped), E_FAIL);
    mapping.DoColorMapping(1);
    for (int run = 0; run < 2; ++run) {
        ASSERT_EQ(mapping.DoMapping(reference, mapped), S_OK);
        const list<ZelRep>*hits, *reps;
        const list<int>*hitIndices, *indices;
        mapping.GetMapping(&hits, &hitIndices, &reps, &indices);
        std::string found;
        for (int i = 0; i < hits->Count(); ++i) {
            EXPECT_EQ((*hits)[i] == full, (*reps)[i] == light);
            found += std::to_string(*(*indices)[i]) + ">" + std::to_string(*(*hitIndices)[i]) + " ";
        }
        EXPECT_EQ(found, "0>1 1>2 -1>-1 ");
    }
    ZelGraphicAttributeSet look;
    light->GetGeomFaceAttribut(1, look);
    EXPECT_EQ(look.rgba, 0x10000200u);
    light->GetGeomFaceAttribut(2, look);
    EXPECT_EQ(look.rgba, 0x200u) << "has found nothing";
    reference->Destroy();
    mapped->Destroy();
}

class Numbered : public Zel3DBagRep {
public:
    explicit Numbered(unsigned int id) : m_id(id) {}
    unsigned int GetGqmId() override { return m_id; }

private:
    unsigned int m_id;
};

TEST(RepPathFromIDs, GoesAsDeepAsTheNumbersMatch)
{
    auto* const root = new Numbered(7);
    auto *const between = new Numbered(0), *const leaf = new Numbered(9), *const other = new Numbered(8);
    root->AddChild(*between);
    between->AddChild(*other);
    between->AddChild(*leaf);
    const auto find = [&](std::initializer_list<unsigned int> ids) {
        ZelPickPath path;
        ZelFindRepsFromIDs(root, int(ids.size()), ids.begin(), path, 0);
        std::string found;
        for (int i = 0; i < path.Size(); ++i) found += std::to_string(path[i]->GetGqmId());
        return found;
    };
    EXPECT_EQ(find({7, 9}), "709");
    EXPECT_EQ(find({7, 8, 3}), "708");
    EXPECT_EQ(find({7, 5}), "7");
    EXPECT_EQ(find({5}), "");
    EXPECT_EQ(find({}), "");
    root->Destroy();
}

} // namespace
