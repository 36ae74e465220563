// Who ends whom: bags, shared children, several parents, weak handles, paths.
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSorted3DBagRep.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <thread>

namespace {
int s_alive = 0;

class Leaf : public Zel3DRep {
public:
    explicit Leaf(float x = 0)
    {
        ++s_alive;
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(x, 0, 0), 1, 0);
    }
    ~Leaf() override { --s_alive; }
};

class Bag : public Zel3DBagRep {
public:
    Bag() { ++s_alive; }
    ~Bag() override { --s_alive; }
};

class RepLife : public testing::Test {
protected:
    void SetUp() override { s_alive = 0; }
    void TearDown() override { EXPECT_EQ(s_alive, 0); }
};

TEST_F(RepLife, ABagEndsTheChildrenThatNobodyElseHolds)
{
    auto* x = new Bag;
    auto* y = new Bag;
    auto* shared = new Leaf;
    auto* below = new Bag;
    EXPECT_EQ(x->AddChild(*shared), S_OK);
    EXPECT_EQ(y->AddChild(*shared), S_OK);
    EXPECT_EQ(x->AddChild(*below), S_OK);
    EXPECT_EQ(below->AddChild(*new Leaf), S_OK);
    for (int i = 0; i < 5; ++i) x->AddChild(*new Leaf(float(i)));

    x->Destroy();
    EXPECT_EQ(s_alive, 2); // y and the shared leaf
    EXPECT_EQ(shared->GetNbParents(), 1);
    EXPECT_EQ(shared->GetRepParents(0), y);
    y->Destroy();
}

TEST_F(RepLife, ADyingRepLeavesAllItsParents)
{
    Bag a, b;
    auto* leaf = new Leaf(5);
    a.AddChild(*leaf);
    b.AddChild(*leaf);
    b.AddChild(a);
    EXPECT_EQ(b.GetBoundingElement().center.x, 5);

    ZelRep_WR handle(leaf);
    ZelRepPath path;
    path.AddRep(a, 0);
    path.AddRep(leaf, 0);
    leaf->Destroy();

    EXPECT_EQ(a.GetChildren()->Count(), 0);
    EXPECT_EQ(b.GetChildren()->Count(), 1);
    EXPECT_EQ(b.GetBoundingElement().GetState(), ZelBoundingElement::Empty); // also what lay two levels up
    EXPECT_EQ(handle.GiveRep(), nullptr);
    EXPECT_TRUE(!handle);
    EXPECT_FALSE(handle == nullptr);
    EXPECT_FALSE(path.IsValid());
    path.InitToTopRep();
    EXPECT_EQ(path.NextChildRep(), &a);
    EXPECT_EQ(path.NextChildRep(), nullptr);
    EXPECT_FALSE(path.IsPastEnd());
}

TEST_F(RepLife, ADestructorOnlyLetsGo)
{
    auto* leaf = new Leaf;
    {
        Bag bag;
        bag.AddChild(*leaf);
    }
    EXPECT_EQ(leaf->GetNbParents(), 0);
    leaf->Destroy();
}

TEST_F(RepLife, AddChildRefusesWhatWouldBreakTheGraph)
{
    Bag top, middle, low;
    Leaf leaf;
    EXPECT_EQ(top.AddChild(middle), S_OK);
    EXPECT_EQ(middle.AddChild(low), S_OK);
    EXPECT_EQ(low.AddChild(leaf), S_OK);
    EXPECT_EQ(low.AddChild(leaf), E_FAIL);
    EXPECT_EQ(low.AddChild(low), E_FAIL);
    EXPECT_EQ(low.AddChild(top), E_FAIL);
    ZelRep notSpatial;
    EXPECT_EQ(low.AddChild(notSpatial), E_FAIL);
    EXPECT_EQ(low.GetChildren()->Count(), 1);
    EXPECT_EQ(leaf.GetNbParents(), 1);
}

TEST_F(RepLife, ASortedBagLetsItsChildrenGoAndRefusesWhatItLiesIn)
{
    Leaf leaf, leaving;
    Bag outer;
    ZelSorted3DBagRep bag;
    EXPECT_EQ(bag.AddChild(leaf), S_OK);
    EXPECT_EQ(bag.AddChild(leaving), S_OK);
    bag.RemoveChild(leaf);
    EXPECT_EQ(bag.GetChildren()->Count(), 1);
    EXPECT_EQ(leaf.GetNbParents(), 0);
    bag.RemoveChildren(leaving);
    bag.RemoveChild(leaving); // doesn't wait for the others
    EXPECT_EQ(leaving.GetNbParents(), 0);
    bag.EndRemoveChildren();
    EXPECT_EQ(bag.GetChildren()->Count(), 0);
    EXPECT_EQ(outer.AddChild(bag), S_OK);
    EXPECT_EQ(bag.AddChild(outer), E_FAIL);
}

TEST_F(RepLife, AWeakReferenceIsSharedAndComesBackAfterItsLastHolder)
{
    Leaf leaf, other;
    ZelRepWeakRef* first = leaf.GetRepWeakRef();
    EXPECT_EQ(leaf.GetRepWeakRef(), first);
    EXPECT_EQ(first->Release(), 1u);
    leaf.UnreferenceWeakRef();
    ZelRep_WR second(&leaf);
    EXPECT_EQ(first->GiveRep(), nullptr);
    first->SetRep(&leaf); // takes the place of the second one
    EXPECT_EQ(second.GiveRep(), nullptr);
    first->SetRep(&other);
    first->Release();
    EXPECT_EQ(ZelRep_WR(&other).GiveRep(), &other);
}

TEST_F(RepLife, ThreadsShareOneWeakReference)
{
    Leaf leaf;
    std::atomic<int> lost = 0;
    const auto ask = [&] {
        for (int i = 0; i < 20000; ++i) {
            const ZelRep_WR mine(&leaf);
            lost += mine.GiveRep() != &leaf;
        }
    };
    std::thread other(ask);
    ask();
    other.join();
    EXPECT_EQ(lost, 0);
}

TEST_F(RepLife, SpheresFollowChangesUpToTheRoots)
{
    Bag top, placed;
    auto* leaf = new Leaf(1);
    placed.AddChild(*leaf);
    top.AddChild(placed);
    Zel4x4Matrix matrix(ZelMathVectorf(10, 0, 0));
    placed.SetMatrix(matrix);
    EXPECT_EQ(top.GetBoundingElement().center.x, 11);
    EXPECT_FALSE(top.IsInvalid());

    auto* hidden = new Leaf(100);
    hidden->SetShowMode(1, 0);
    placed.AddChild(*hidden);
    EXPECT_EQ(top.GetBoundingElement().radius, 1);
    int someHidden = 0;
    EXPECT_GT(top.GetNoshowBoundingElement(someHidden).radius, 50);
    EXPECT_EQ(someHidden, 1);
    EXPECT_EQ(top.GetShowBoundingElement().radius, 1);
    leaf->Destroy();
    hidden->Destroy();
}

TEST_F(RepLife, BoundsThatABagWasGivenStayUntilThoseOfAPartChange)
{
    Bag top;
    auto* const leaf = new Leaf;
    top.AddChild(*leaf);
    top.GetBoundingElement();
    top.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(), 40, 0));
    leaf->SetLayerNumber(3);
    leaf->SetViewMode(2, 1, 0);
    leaf->SetFiltered(1);
    leaf->SetTransparentMode(1);
    leaf->SetInheritanceMode(ZelInheritTransparency);
    const float color[] = {1, 1, 1};
    leaf->SetGraphicMaterial(new ZelGraphicMaterial(color, color, color, 1, 1, 1, 1, 0.5f, 0));
    EXPECT_EQ(top.GetBoundingElement().radius, 40);
    leaf->SetInvalid();
    EXPECT_EQ(top.GetBoundingElement().radius, 1);
    leaf->Destroy();
}

TEST_F(RepLife, AChangeReachesEachRepAboveOnceHoweverManyWaysLeadThere)
{
    struct CountingBag : Zel3DBagRep {
        int changes = 0;
        void SetInvalid() override
        {
            ++changes;
            Zel3DBagRep::SetInvalid();
        }
    };
    constexpr int levels = 40; // 2^40 ways from the leaf to the root
    CountingBag root, bags[levels][2];
    Leaf leaf;
    for (int level = 0; level < levels; ++level)
        for (CountingBag& bag : bags[level]) {
            if (level == 0)
                root.AddChild(bag);
            else
                for (CountingBag& above : bags[level - 1]) above.AddChild(bag);
        }
    bags[levels - 1][0].AddChild(leaf);
    EXPECT_EQ(bags[levels - 1][1].AddChild(root), E_FAIL);

    root.changes = bags[0][1].changes = 0;
    root.GetBoundingElement();
    for (int change = 1; change <= 2; ++change) {
        leaf.SetInvalid(); // the second time everything above is invalid already
        EXPECT_EQ(root.changes, change);
        EXPECT_EQ(bags[0][1].changes, change);
        EXPECT_TRUE(root.IsInvalid());
    }
}

TEST_F(RepLife, MaterialsLiveAsLongAsTheirOwnersAndTheFrames)
{
    static int alive;
    struct Material : ZelGraphicMaterial {
        Material() { ++alive; }
        ~Material() override { --alive; }
    };
    alive = 0;
    auto* material = new Material;
    {
        Leaf a, b;
        a.SetGraphicMaterial(material);
        a.SetGraphicMaterial(material);
        b.SetGraphicMaterial(material);
        EXPECT_EQ(material->GetReferenceNumber(), 2);
        a.SetGraphicMaterial(nullptr);
        EXPECT_EQ(alive, 1);
        ZelVisualizationScheduler::LockCachedDestructions();
        ZelVisualizationScheduler::LockCachedDestructions();
    }
    ZelVisualizationScheduler::UnlockCachedDestructions();
    EXPECT_EQ(alive, 1);
    ZelVisualizationScheduler::UnlockCachedDestructions();
    EXPECT_EQ(alive, 0);
}

TEST_F(RepLife, APathFindsAnotherInsideItself)
{
    Leaf a, b, c, d;
    auto path = [](std::initializer_list<ZelRep*> reps) {
        ZelRepPath result;
        for (ZelRep* rep : reps) result.AddRep(rep, 0);
        return result;
    };
    ZelRepPath whole = path({&a, &b, &c});
    EXPECT_EQ(whole.Contains(path({&b, &c})), 1);
    EXPECT_EQ(whole.GetManipulatedRep(), &c);
    EXPECT_EQ(whole.Contains(path({&b, &d})), 0);
    EXPECT_EQ(whole.Contains(path({&c, &d})), 1); // cut short by the end of the path
    EXPECT_EQ(whole.Contains(path({&d})), 0);
}

// Each change is made twice: the second time nothing is new.
TEST_F(RepLife, WhoMakesShadowsHearsOfWhatHidesAndOfNothingElse)
{
    Leaf leaf;
    Zel3DBagRep bag;
    Zel3DBagRepWithBox casters;
    bag.AddChild(leaf);
    casters.AddChild(bag);
    const float white[] = {1, 1, 1};
    ZelGraphicMaterial opaque(white, white, white, 1, 1, 1, 1, 0, 0), glass(white, white, white, 1, 1, 1, 1, 0.5f, 0),
        other(white, white, white, 1, 1, 1, 1, 0, 0);
    for (ZelGraphicMaterial* material : {&opaque, &glass, &other}) material->AddReference();
    leaf.SetGraphicMaterial(&opaque);
    leaf.SetMaterialInheritance(1);
    ZelGraphicAttributeSet look = leaf.GetGraphicAttributes();
    look.SetColorRGBA(1, 2, 3, 4);

    const struct {
        const char* name;
        bool hides;
        std::function<void()> make;
    } changes[] = {
        {"highlight", false, [&] { leaf.SetHighlightMode(1, 0); }},
        {"highlighted bag", false, [&] { bag.SetHighlightMode(1, 1); }},
        {"lowlight", false, [&] { leaf.SetLowlightMode(1); }},
        {"colour", false, [&] { leaf.SetColorRGBA(255, 0, 0, 255); }},
        {"colour for all below", false, [&] { bag.SetInheritanceMode(ZelInheritColor); }},
        {"thickness", false, [&] { leaf.SetThickness(4); }},
        {"picks", false, [&] { leaf.SetPickMode(1); }},
        {"attributes", false, [&] { leaf.SetGraphicAttributes(look); }},
        {"a material like the one before", false, [&] { leaf.SetGraphicMaterial(&other); }},
        {"glass by material", true, [&] { leaf.SetGraphicMaterial(&glass); }},
        {"glass by attribute", true, [&] { leaf.SetTransparentMode(1); }},
        {"glass for all below", true, [&] { bag.SetInheritanceMode(ZelInheritTransparency); }},
        {"filtered", true, [&] { leaf.SetFiltered(1); }},
        {"layer", true, [&] { leaf.SetLayerNumber(5); }},
        {"edges alone", true, [&] { leaf.SetViewMode(2, 1, 0); }},
        {"empty", true, [&] { bag.Empty(); }},
    };
    for (const auto& change : changes)
        for (const bool isNew : {true, false}) {
            const unsigned before = casters.GetChangeCount();
            change.make();
            EXPECT_EQ(casters.GetChangeCount() > before, change.hides && isNew) << change.name;
        }

    const unsigned count = ZelGraphicMaterial::GetCoverChangeCount();
    glass.SetColor(ZelColorDiffuse, 1, 0, 0);
    glass.SetCoefficient(ZelCoefficientTransparency, 0.7f);
    EXPECT_EQ(ZelGraphicMaterial::GetCoverChangeCount(), count);
    glass.SetCoefficient(ZelCoefficientTransparency, 0);
    EXPECT_EQ(ZelGraphicMaterial::GetCoverChangeCount(), count + 1);

    auto* const grating = new ZelTexturePixelImage(2, 2, ZelPixelImageRGBA);
    glass.SetTextureImage(grating);
    const unsigned withHoles = ZelGraphicMaterial::GetCoverChangeCount();
    grating->ChangeFormat(ZelPixelImageGrey);
    EXPECT_EQ(ZelGraphicMaterial::GetCoverChangeCount(), withHoles + 1);
    grating->GetPixelsToModify();
    EXPECT_EQ(ZelGraphicMaterial::GetCoverChangeCount(), withHoles + 1);
    leaf.SetGraphicMaterial(nullptr);
}
}
