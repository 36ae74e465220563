// Paths of model objects: building, walking, comparing, and who keeps whom alive.
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/selection/ZelISearchObject.h"
#include "kernel/selection/ZelModelForRep.h"
#include "kernel/selection/ZelModelForSubElement.h"
#include "kernel/selection/ZelPathElement.h"
#include "kernel/selection/ZelPathElementGC.h"
#include "platform/framework/ZelTie.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <deque>
#include <string>
#include <unistd.h>

namespace {

int s_living = 0;
class Part : public ZelBaseUnknown {
    ZEL_CLASS(Part, ZelBaseUnknown)
    explicit Part(char name) : name(name) { ++s_living; }
    ~Part() override { --s_living; }
    int IsEqual(const ZelBaseUnknown* other) const override { return static_cast<const Part*>(other)->name == name; }
    char name;
};

char NameOf(const ZelBaseUnknown* object) { return object ? static_cast<const Part*>(object)->name : '-'; }

std::string Read(ZelPathElement& path) // main objects, each with its brothers
{
    std::string text;
    path.InitToTopElement();
    while (ZelBaseUnknown* object = path.NextChildElement()) {
        text += NameOf(object);
        list<ZelBaseUnknown>& brothers = *path.BrotherList(object);
        for (int i = 0; i < brothers.Count(); ++i) text += std::string("+") + NameOf(brothers[i]);
    }
    return text;
}

std::string GetPlace(const ZelPathElement& path)
{
    int level, brother;
    path.GetPosition(&level, &brother);
    return std::to_string(level) + "," + std::to_string(brother);
}

class PathElement : public testing::Test {
protected:
    PathElement()
    {
        path.AddChildElement(&b);
        path.AddChildElement(&c);
    }
    Part a{'a'}, b{'b'}, c{'c'}, x{'x'}, y{'y'}, z{'z'};
    ZelPathElement path{&a};
};

TEST_F(PathElement, GrowsWhereItIsToldTo)
{
    path.AddChildElement(&x, &a);
    EXPECT_EQ(path.CurrentElement(), &x);
    path.AddFatherElement(&y, &c);
    EXPECT_EQ(path.CurrentElement(), &y);
    EXPECT_EQ(Read(path), "axbyc");
    path.AddFatherElement(&z);
    EXPECT_EQ(Read(path), "zaxbyc");

    path.AddChildElement(&z, &b); // there already
    path.AddChildElement(nullptr);
    Part brother('q'), stranger('s');
    path.AddBrotherElement(&brother, &b);
    path.AddChildElement(&stranger, &brother); // a brother has no level below it
    path.AddFatherElement(&stranger, &stranger);
    EXPECT_EQ(Read(path), "zaxb+qyc");
    path.RemoveElement(&b);
    path.Reverse();
    EXPECT_EQ(Read(path), "cyxaz");
}

TEST_F(PathElement, WalksBothWaysOverBrothers)
{
    path.AddBrotherElement(&x, &b);
    path.AddBrotherElement(&z, &x);
    path.AddBrotherElement(&y, &x);
    path.AddBrotherElement(&y); // there already
    EXPECT_EQ(Read(path), "ab+x+y+zc");
    EXPECT_EQ(path.ChildrenList(&a)->Count(), 4);
    EXPECT_EQ(path.ChildrenList(&c), nullptr);

    std::string right, left;
    path.InitToTopElement();
    while (ZelBaseUnknown* object = path.NextRightElement()) right += NameOf(object);
    while (ZelBaseUnknown* object = path.NextLeftElement()) left += NameOf(object);
    EXPECT_EQ(right, "abxyzc");
    EXPECT_EQ(left, "czyxba");

    ASSERT_TRUE(path.FindElement(&z));
    EXPECT_EQ(path.CurrentBigBrother(), &b);
    path.RemoveElement(&y); // with those behind it
    EXPECT_EQ(path.CurrentElement(), &x);
    EXPECT_EQ(Read(path), "ab+xc");
}

TEST_F(PathElement, TheCursorStaysOnWhatIsThereWhenLevelsGo)
{
    path.AddBrotherElement(&x, &a);
    path.AddBrotherElement(&y, &x);
    path.FindElement(&b);
    path.RemoveElement(&a); // its brothers go, too
    EXPECT_EQ(path.CurrentElement(), &b);
    path.RemoveElement(&b);
    path.RemoveElement(&c);
    EXPECT_EQ(GetPlace(path), "-1,-1");
    EXPECT_EQ(path.NextRightElement(), nullptr);
    path.InitToLeafElement();
    EXPECT_EQ(GetPlace(path), "0,-1");
    path.AddBrotherElement(&x); // nobody's brother
    EXPECT_EQ(path.CurrentElement(), nullptr);

    path.AddChildElement(&a);
    path.NextChildElement(); // behind the last one
    path.RemoveElement(&a);
    EXPECT_EQ(GetPlace(path), "-1,-1");
}

TEST_F(PathElement, ManyBrothersAreKnownWhenSomeHaveGone)
{
    std::deque<Part> parts;
    for (int i = 0; i < 54; ++i) parts.emplace_back('p');
    ZelPathElement chosen(&a);
    const auto add = [&](size_t first, size_t end) {
        for (size_t i = first; i < end; ++i) chosen.AddBrotherElement(&parts[i]);
    };
    add(0, 32);
    add(0, 1);                        // there already
    chosen.RemoveElement(&parts[10]); // and all behind it
    add(32, 54);
    add(20, 21);
    EXPECT_TRUE(chosen.FindElement(&parts[20]));
    add(40, 41); // there already
    EXPECT_EQ(chosen.BrotherList(&a)->Count(), 33);
}

TEST_F(PathElement, TheLeafCanBeLeftOut)
{
    path.Last();
    path.InitToLeafElement();
    EXPECT_EQ(path.CurrentElement(), nullptr);
    EXPECT_EQ(path.NextFatherElement(), &b);
    EXPECT_EQ(path.ChildrenList(&b), nullptr);
    EXPECT_EQ(Read(path), "abc");
    path.Next();
    path.Next();
    path.InitToLeafElement();
    EXPECT_EQ(path.NextFatherElement(), &c);

    path.AddBrotherElement(&x, &c);
    path.AddBrotherElement(&y, &x);
    path.Last();
    EXPECT_EQ(path.NextLeftElement(), &x) << "from there one comes back";
}

TEST(PathElementLife, PathsKeepTheirObjectsAlive)
{
    auto share = [](char name) { return ZelRef<Part>::Take(new Part(name)); };
    ZelRef<Part> top = share('a'), leaf = share('b'), brother = share('c');
    auto path = ZelRef<ZelPathElement>::Take(new ZelPathElement(top.Get()));
    path->AddChildElement(leaf.Get());
    path->AddBrotherElement(brother.Get());
    path->SetInteractiveContext(ZelVisInteractiveContext(3));
    top = leaf = brother = {};

    auto copy = ZelRef<ZelPathElement>::Take(path->Clone());
    ZelPathElement assigned;
    assigned = *path;
    EXPECT_EQ(GetPlace(*copy), "1,0");
    EXPECT_EQ(GetPlace(assigned), "0,0");
    EXPECT_EQ(copy->GetInteractiveContext(), 0);
    ZelPathElement::SetCurrent(*path);
    path = {};
    EXPECT_EQ(ZelPathElement::GetCurrent(), nullptr);
    EXPECT_EQ(Read(*copy), "ab+c");
    EXPECT_TRUE(*copy == assigned);
    assigned = ZelPathElement();
    copy = {};
    EXPECT_EQ(s_living, 0);
}

TEST(PathElementLife, LeavesMayCompareThemselves)
{
    struct ByValue : ZelPathElement {
        explicit ByValue(const ZelBaseUnknown* object) : ZelPathElement(object) { m_comparesLeaves = true; }
    };
    Part top('a'), one('b'), same('b'), other('c');
    ZelPathElement strict(&top), second(&top), third(&top);
    ByValue loose(&top);
    strict.AddChildElement(&one);
    loose.AddChildElement(&one);
    second.AddChildElement(&same);
    third.AddChildElement(&other);
    EXPECT_FALSE(strict == second);
    EXPECT_TRUE(static_cast<ZelPathElement&>(loose) == second);
    EXPECT_FALSE(static_cast<ZelPathElement&>(loose) == third);
}

// --- Searches ---

constexpr IID IID_IOwner = ZelNameId("TestIOwner");
class IOwner : public ZelBaseUnknown {
    ZEL_INTERFACE(IOwner, IID_IOwner)
};
class Product : public Part {
    ZEL_CLASS(Product, Part)
    using Part::Part;
};
class TieOwner final : public ZelTie<IOwner, Product> {
public:
    using ZelTie::ZelTie;
};
const ZelFillDictionary s_owner(Product::MetaObject(), IOwner::MetaObject(), ZelMakeTie<TieOwner>);

class Searches : public testing::Test {
protected:
    Searches()
    {
        path.AddChildElement(&owner);
        path.AddChildElement(&leaf);
    }
    static std::string ReadAndRelease(ZelPathElement* found)
    {
        const auto owned = ZelRef<ZelPathElement>::Take(found);
        return found ? Read(*found) : "";
    }
    Part top{'t'}, leaf{'l'}, first{'1'}, third{'3'};
    Product owner{'o'}, brother{'b'}, second{'2'}, fourth{'4'};
    ZelPathElement path{&top};
};

TEST_F(Searches, FindTheNearestObjectWithTheInterface)
{
    const auto found = ZelRef<ZelBaseUnknown>::Take(path.FindElement(IID_IOwner));
    ASSERT_TRUE(found);
    EXPECT_EQ(found->GetImpl(), &owner);
    EXPECT_EQ(path.CurrentElement(), &owner);
    path.AddBrotherElement(&brother, &leaf);

    void* answer = nullptr; // through the interface, by those who don't know the class
    const ZelRef<ZelISearchObject> search = ZelQuery<ZelISearchObject>(&path);
    ASSERT_TRUE(search);
    ASSERT_EQ(search->Search(IID_IOwner, &answer), S_OK);
    EXPECT_EQ(ZelRef<ZelBaseUnknown>::Take(static_cast<ZelBaseUnknown*>(answer))->GetImpl(), &brother);
    EXPECT_EQ(search->Search(ZelNameId("Nobody"), &answer), E_NOINTERFACE);
    EXPECT_EQ(answer, nullptr);
    EXPECT_EQ(path.SearchObject("Nobody"), nullptr);
    EXPECT_EQ(ZelRef<ZelBaseUnknown>::Take(path.SearchObject("IOwner"))->GetImpl(), &brother);
}

TEST_F(Searches, SubPathsEndAtWhatWasFound)
{
    EXPECT_EQ(ReadAndRelease(path.GetSubPath("IOwner")), "to");
    path.AddBrotherElement(&brother, &leaf);
    path.AddBrotherElement(&leaf, &owner);
    EXPECT_EQ(ReadAndRelease(path.GetSubPath("IOwner")), "tob");
    EXPECT_EQ(Read(path), "to+ll+b") << "the path itself stays";
    path.Last();
    EXPECT_EQ(ReadAndRelease(path.GetSubPath("IOwner")), "to");
    EXPECT_EQ(path.GetSubPath("Nobody"), nullptr);
}

// Brothers that answer B, A, nothing, A.
TEST_F(Searches, WithNamesGoOnFromAnOffset)
{
    for (ZelBaseUnknown* object : std::initializer_list<ZelBaseUnknown*>{&fourth, &third, &second, &first})
        path.AddBrotherElement(object, &leaf);
    ZelListValZelString names;
    names.Append("IOwner");
    names.Append("Part");
    int name = 0;
    EXPECT_EQ(ReadAndRelease(path.GetSubPath(names, name)), "to4");
    EXPECT_EQ(name, 1);
    path.SetOffsetForSearch(3);
    path.SetOffsetForSearch(-5);
    path.SetOffsetForSearch(2);
    const std::string found = ReadAndRelease(path.GetSubPath(names, name)); // both owners are passed over
    EXPECT_EQ(name, 2);
    EXPECT_TRUE(found == "to1" || found == "to3") << found;
    path.SetOffsetForSearch(100);
    EXPECT_EQ(path.GetSubPath(names, name), nullptr);
    EXPECT_EQ(name, -1);
}

// --- Models of reps and their elements ---

TEST(ModelObjects, ARepNamesItsModelAsLongAsThatLives)
{
    Zel3DBagRep a, b;
    const auto modelOf = [](ZelRep& rep) { return rep.GetIdentificator()->GetId(); };
    auto model = ZelRef<ZelModelForRep>::Take(new ZelModelForRep);
    {
        Zel3DBagRep brief;
        model->SetRep(&brief);
    }
    EXPECT_EQ(model->GiveRep(), nullptr);
    model->SetRep(&a);
    model->SetRep(&b);
    EXPECT_EQ(modelOf(a), nullptr);
    EXPECT_EQ(modelOf(b), model.Get());

    int three = 3, seven = 7;
    list<int> indices;
    for (int* index : {&three, &three, &seven}) indices.Append(index);
    model->SetSubElementList(indices);
    model->SetSubElementList(model->GetSubElementList());
    ASSERT_EQ(model->GetSubElementList().Count(), 3);
    EXPECT_EQ(*model->GetSubElementList()[2], 7);
    model = {};
    EXPECT_EQ(modelOf(b), nullptr);
}

TEST(ModelObjects, SubElementsAreTheSameByPrimitiveAndIndex)
{
    const float points[] = {0, 0, 0, 1, 0, 0};
    ZelSurfacicRep rep;
    for (int i = 0; i < 2; ++i) rep.AddGeomElt(ZelGeomBorderEdges, new Zel3DLineGP(points, 2, 1, ZelLineOpen), nullptr);
    ZelLightModelForSubElement light, tooFar;
    const auto weak = ZelRef<ZelRepWeakRef>::Take(rep.GetRepWeakRef());
    for (auto [model, index] : {std::pair(&light, 1), std::pair(&tooFar, 2)}) {
        model->SetIndex(index);
        model->SetRepWeakRef(weak.Get());
    }
    const auto primitive = ZelRef<ZelGraphicPrimitive>::Take(light.GetGraphicalObject());
    EXPECT_EQ(primitive.Get(), rep.GetGeomElement(1));
    EXPECT_EQ(tooFar.GetGraphicalObject(), nullptr);

    ZelModelForSubElement same, other;
    same.SetIndex(1);
    same.SetGraphicalObject(primitive.Get());
    other.SetIndex(1);
    EXPECT_TRUE(same.IsEqual(&light));
    EXPECT_FALSE(other.IsEqual(&light));
}

// --- What nobody releases ---

// The variables are read when the library is loaded, so this program runs once more with them.
TEST(PathElementCheckUp, ListsWhatIsStillAlive)
{
    if (const char* const role = std::getenv("TestPathElementRole")) {
        auto* const kept = new ZelPathElement;
        ZelPathElement().AddRef();
        EXPECT_EQ(ZelPathElementGC::AddComment(kept, "forgotten"), 1);
        if (*role == 't') kept->Release();
        return;
    }
    const auto run = [](const char* role) {
        char file[4096] = "";
        [[maybe_unused]] const ssize_t length = readlink("/proc/self/exe", file, sizeof file - 1);
        const std::string command =
            std::string("ASAN_OPTIONS=detect_leaks=0 HVL_WKT_IN=1 ZelPathElementMlkAction= ZelPathElementToTrack=2 ") +
            "TestPathElementRole=" + role + " '" + file + "' --gtest_filter=PathElementCheckUp.* 2>&1";
        std::string output;
        FILE* const pipe = popen(command.c_str(), "r");
        for (char part[256]; fgets(part, sizeof part, pipe);) output += part;
        return std::pair(WEXITSTATUS(pclose(pipe)), output);
    };
    const auto [code, output] = run("leak");
    EXPECT_EQ(code, 72) << output;
    EXPECT_NE(output.find("pe #1 ["), std::string::npos) << output;
    EXPECT_NE(output.find("not released (forgotten)"), std::string::npos);
    EXPECT_NE(output.find("cref = 2"), std::string::npos);
    EXPECT_EQ(output.find("pe #2"), std::string::npos);
    EXPECT_EQ(run("tidy").first, 0);
}

} // namespace
