// Paths of model objects: building, walking, comparing, and who keeps whom alive.
#include "kernel/selection/ZelPathElement.h"

#include <gtest/gtest.h>

#include <string>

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

} // namespace
