// Which reps a context filter hides, keeps from picks and dims, whatever becomes of them.
#include "kernel/core/ZelViewMode.h"
#include "kernel/filters/ZelVisBeforeDrawDataManager.h"
#include "kernel/filters/ZelVisContextFilter.h"
#include "kernel/filters/ZelVisContextFilterStrategy.h"
#include "kernel/filters/ZelVisPublisher.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/selection/ZelPathElement.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <string>

#include <gtest/gtest.h>

namespace {
// Notes the names of the reps that it comes to: capital letters in a weak colour.
class Visitor : public ZelRepRender {
public:
    Visitor(const ZelSupport& support, bool picks) : ZelRepRender(support) { m_picking = picks; }
    using ZelRepRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix&) override { return this; }
    void PopMatrix(ZelRender*) override {}
    void DrawLightSource(Zel3DLightSourceGP&) override { seen += '*'; }
    std::string seen;
};

class Leaf : public Zel3DRep {
public:
    explicit Leaf(char name) : m_name(name) { m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1, 0); }
    void DrawShading(ZelRender& render, int) override
    {
        auto& visitor = static_cast<Visitor&>(render);
        visitor.seen += char(render.IsColorForced() ? m_name - 32 : m_name);
        viewMode = render.GetViewModeWord();
    }
    unsigned int viewMode = 0;

private:
    char m_name;
};

// Each rep stands for an object of the model.
class OneRepAnObject : public ZelVisContextFilterStrategy {
public:
    void ComputeRepPath(ZelRepPath& reps, ZelPathElement* path) override
    {
        ++calls;
        path->InitToTopElement();
        while (const ZelBaseUnknown* const object = path->NextChildElement())
            if (const auto rep = shown.find(object); rep != shown.end()) reps.AddRep(rep->second, 0);
    }
    std::map<const ZelBaseUnknown*, ZelRep*> shown;
    int calls = 0;
};

struct ContextFilter : testing::Test {
    // a bag 'r' with the bags 'p' (leaves a, b) and 'q' (leaves c, d)
    ContextFilter()
    {
        m_viewpoint->SetMainViewpoint(1);
        for (const char name : {'r', 'p', 'q'}) Add(name, new Zel3DBagRep);
        for (const char name : {'a', 'b', 'c', 'd'}) Add(name, new Leaf(name));
        m_viewpoint->AddRep(m_reps['r']);
        for (const char* const link : {"rp", "rq", "pa", "pb", "qc", "qd"}) m_reps[link[0]]->AddChild(*m_reps[link[1]]);
    }
    ~ContextFilter() override
    {
        m_filter = {};
        for (const auto& [name, rep] : m_reps) rep->Empty(); // or bags would end what they hold
        for (const auto& [name, rep] : m_reps) rep->Destroy();
        m_viewpoint->Release();
    }
    void Add(char name, Zel3DRep* rep)
    {
        m_reps[name] = rep;
        m_strategy->shown[&m_objects[name]] = rep;
    }
    void Start(int negative)
    {
        m_filter = ZelRef<ZelVisContextFilter>::Take(ZelVisContextFilter::Create(m_strategy.Get(), negative));
    }
    ZelRef<ZelPathElement> PathOf(const std::string& names)
    {
        auto path = ZelRef<ZelPathElement>::Take(new ZelPathElement);
        for (const char name : names) path->AddChildElement(&m_objects[name]);
        return path;
    }
    HRESULT AddPath(const std::string& names, const ZelVisContextFilterValue& value)
    {
        return m_filter->AddPath(PathOf(names).Get(), value);
    }
    HRESULT RemovePath(const std::string& names) { return m_filter->RemovePath(PathOf(names).Get()); }
    void PrepareFrame() { ZelVisBeforeDrawDataManager::GetManager()->Run(); }
    std::string Walk(bool picks = false) { return Walk(m_viewpoint, picks); }
    std::string Walk(Zel3DViewpoint* viewpoint, bool picks)
    {
        Visitor visitor(m_support, picks);
        visitor.AddFilterForMainViewpoints(m_filter.Get());
        visitor.DrawViewpoint(viewpoint);
        return visitor.seen;
    }
    std::string WalkAsFramesDo()
    {
        const auto copy = ZelRef<Zel3DViewpoint>::Take(m_viewpoint->FullClone());
        return Walk(copy.Get(), false);
    }

    static inline const ZelVisContextFilterValue plain{0, 0, 0}, hidden{1, 0, 0}, unpickable{0, 1, 0}, weak{0, 0, 1};
    ZelSupport m_support{10, 10, reinterpret_cast<void*>(-1)};
    Zel3DViewpoint* m_viewpoint = new Zel3DViewpoint;
    std::map<char, ZelBaseUnknown> m_objects;
    std::map<char, Zel3DRep*> m_reps;
    ZelRef<OneRepAnObject> m_strategy = ZelRef<OneRepAnObject>::Take(new OneRepAnObject);
    ZelRef<ZelVisContextFilter> m_filter;
};

TEST_F(ContextFilter, TreatsEachPathAsItsValueSays)
{
    EXPECT_EQ(ZelVisContextFilter::Create(nullptr, 0), nullptr);
    m_filter = ZelRef<ZelVisContextFilter>::Take(new ZelVisContextFilter(nullptr, 0));
    EXPECT_EQ(AddPath("rp", hidden), E_FAIL);
    EXPECT_EQ(Walk(), "abcd");
    Start(0);
    AddPath("rp", weak);
    AddPath("rqc", hidden);
    AddPath("rqd", unpickable);
    EXPECT_EQ(Walk(), "abcd"); // from the next frame on
    PrepareFrame();
    EXPECT_EQ(Walk(), "ABd");
    EXPECT_EQ(Walk(true), "AB");
    EXPECT_EQ(m_filter->IsPathVisible(PathOf("rqc").Get()), E_FAIL);
    EXPECT_EQ(m_filter->IsPathVisible(PathOf("rq").Get()), S_OK);

    // New values and what goes need no frame between.
    AddPath("rqc", weak);
    EXPECT_EQ(RemovePath("rp"), S_OK);
    EXPECT_EQ(Walk(), "abCd");
    EXPECT_EQ(RemovePath("rpb"), E_FAIL);
    EXPECT_EQ(RemovePath("rq"), S_OK); // only leads to others
    EXPECT_EQ(Walk(), "abCd");
    EXPECT_EQ(m_strategy->calls, 3);
    m_filter->Empty();
    EXPECT_EQ(Walk(), "abcd");
}

TEST_F(ContextFilter, InNegativeModeShowsOnlyItsPaths)
{
    Start(1);
    EXPECT_EQ(Walk(), "");
    AddPath("rpb", hidden); // which it can't be here
    AddPath("rq", weak);
    PrepareFrame();
    EXPECT_EQ(Walk(), "bCD");
    Zel3DLightSourceRep light(ZelDirectionalLight, {}, {0, 0, 0}, {0, 0, 1}, 0);
    m_viewpoint->AddRep(&light);
    EXPECT_EQ(WalkAsFramesDo(), "bCD*");
    m_viewpoint->RemoveRep(&light);
    for (const auto& [path, isVisible] :
         {std::pair("rp", true), {"rpb", true}, {"rpa", false}, {"rqd", true}, {"", true}})
        EXPECT_EQ(m_filter->IsPathVisible(PathOf(path).Get()), isVisible ? S_OK : E_FAIL) << path;
}

TEST_F(ContextFilter, ViewModesOfAPathEndWithIt)
{
    Start(0);
    ZelVisContextFilterValue wires = plain;
    wires.overrides[0] = {true, false};
    wires.overrides[2] = {true, true};
    wires.overrides[3] = {true, false};
    AddPath("rp", wires);
    PrepareFrame();
    m_support.SetViewMode(ZelViewContextFilter1, 1);
    Walk();
    const unsigned int around = static_cast<Leaf*>(m_reps['c'])->viewMode;
    EXPECT_EQ(around, ZelViewFaces | ZelViewEdges | ZelViewContextFilter1);
    EXPECT_EQ(static_cast<Leaf*>(m_reps['a'])->viewMode, ZelViewEdges | ZelViewContextFilter2);
}

TEST_F(ContextFilter, FollowsRepsThatMoveOrEnd)
{
    Start(0);
    AddPath("rpa", weak);
    AddPath("rqd", weak);
    PrepareFrame();
    EXPECT_EQ(Walk(), "AbcD");

    // a moves into q: only the strategy knows where it is now.
    m_reps['p']->RemoveChild(*m_reps['a']);
    m_reps['q']->AddChild(*m_reps['a']);
    EXPECT_EQ(Walk(), "bcDa");
    m_strategy->shown[&m_objects['p']] = m_reps['q'];
    m_filter->Update();
    EXPECT_EQ(Walk(), "bcDA");

    m_reps['d']->Destroy();
    m_reps['d'] = new Leaf('d'); // perhaps at the same address
    m_reps['q']->AddChild(*m_reps['d']);
    m_strategy->shown[&m_objects['d']] = m_reps['d'];
    m_filter->Update();
    EXPECT_EQ(Walk(), "bcAD");
}

TEST_F(ContextFilter, OfTwoPathsToOneRepTheLaterCounts)
{
    Start(0);
    m_strategy->shown[&m_objects['x']] = m_reps['a'];
    AddPath("rpa", weak);
    AddPath("rpx", hidden);
    PrepareFrame();
    EXPECT_EQ(Walk(), "bcd");
    RemovePath("rpx");
    EXPECT_EQ(Walk(), "Abcd");
    RemovePath("rpa");
    EXPECT_EQ(Walk(), "abcd");
}

TEST_F(ContextFilter, AWalkGoesOnWithWhatItHasStartedWith)
{
    Start(0);
    AddPath("rqc", weak);
    PrepareFrame();
    // The filter ends in the middle of the walk.
    struct Ending : Leaf {
        Ending(std::function<void()> end) : Leaf('e'), end(std::move(end)) {}
        void DrawShading(ZelRender&, int) override { end(); }
        std::function<void()> end;
    };
    Add('e', new Ending([this] {
            RemovePath("rqc");
            m_filter->Empty();
            m_filter = {};
        }));
    m_reps['p']->AddChild(*m_reps['e']);
    EXPECT_EQ(Walk(), "abCd");
}

TEST_F(ContextFilter, ReportsItsPathsAsTrees)
{
    struct Writer : ZelVisPublisher {
        explicit Writer(const ContextFilter& test) : test(test) {}
        HRESULT BeginElement(const char* name) override { return text += std::string(name + 3) + "(", S_OK; }
        HRESULT EndElement(const char*) override { return text += ")", S_OK; }
        void AddIntAttribute(const char* name, int value) override { text += name[0] + std::to_string(value); }
        void AddBytesAttribute(const char*, const unsigned char*, int) override {}
        void AddObjectAttribute(const char*, const void* object) override
        {
            for (const auto& [name, known] : test.m_objects)
                if (&known == object) text += name;
            for (const auto& [name, known] : test.m_reps)
                if (known == object) text += name;
        }
        const ContextFilter& test;
        std::string text;
    } writer(*this);
    Start(0);
    AddPath("r", plain);
    AddPath("rpa", {1, 0, 1});
    PrepareFrame();
    EXPECT_EQ(m_filter->Publish(writer), S_OK);
    EXPECT_EQ(writer.text, "VisContextFilter(n0"
                           "VisContextFilterData(v0VisContextFilterData(rv0VisContextFilterPath(l0n0i0)"
                           "VisContextFilterData(pv0VisContextFilterData(av0VisContextFilterPath(l1n0i1)))))"
                           "VisContextFilterModelData(VisContextFilterModelData(rVisContextFilterModelData(p"
                           "VisContextFilterModelData(a)))))");

    // Before the next frame it tells what has ended.
    m_reps['a']->Destroy();
    m_reps.erase('a');
    writer.text.clear();
    EXPECT_EQ(m_filter->Publish(writer), S_OK);
    EXPECT_NE(writer.text.find("(pv0VisContextFilterData(v1VisContextFilterPath"), std::string::npos) << writer.text;
}

// Any tree and any paths, against the rules said plainly.
TEST_F(ContextFilter, FollowsItsRulesInAnyTree)
{
    std::mt19937 random(11);
    const std::string bags = "rpqstu", leaves = "abcdefgh";
    for (const char name : std::string("stu")) Add(name, new Zel3DBagRep);
    for (const char name : std::string("efgh")) Add(name, new Leaf(name));
    for (int round = 0; round < 200; ++round) {
        // Bags hold some of the later bags and of the leaves, so reps may be shared.
        std::map<char, std::string> children;
        for (size_t i = 0; i < bags.size(); ++i) {
            m_reps[bags[i]]->Empty();
            for (const char name : bags.substr(i + 1) + leaves)
                if (random() % 3 == 0) children[bags[i]] += name;
            for (const char name : children[bags[i]]) m_reps[bags[i]]->AddChild(*m_reps[name]);
        }
        std::vector<std::string> chains;
        const std::function<void(std::string)> descend = [&](const std::string& chain) {
            chains.push_back(chain);
            for (const char name : children[chain.back()]) descend(chain + name);
        };
        descend("r");

        const bool negative = round % 2;
        Start(negative);
        std::map<std::string, ZelVisContextFilterValue> values;
        for (int i = 0; i < 4; ++i) {
            const ZelVisContextFilterValue value(random() % 3 == 0, random() % 3 == 0, random() % 2);
            const std::string& chain = chains[random() % chains.size()];
            values.insert_or_assign(chain, value);
            AddPath(chain, value);
        }
        PrepareFrame();

        const auto startsWith = [](const std::string& a, const std::string& b) {
            return a.compare(0, b.size(), b) == 0;
        };
        for (const bool picks : {false, true}) {
            std::string expected;
            for (const std::string& chain : chains) {
                if (leaves.find(chain.back()) == std::string::npos) continue;
                // What isn't on the way to any path changes nothing, but in negative mode it is hidden outside of them.
                std::string way;
                bool isWeak = false, isHidden = false, isInside = !negative;
                for (const char name : chain) {
                    const auto leadsOn = [&](const auto& entry) { return startsWith(entry.first, way + name); };
                    if (!std::any_of(values.begin(), values.end(), leadsOn)) {
                        isHidden |= !isInside;
                        continue;
                    }
                    way += name;
                    const auto path = values.find(way);
                    if (path == values.end()) continue;
                    isInside = true;
                    isWeak |= path->second.lowint;
                    isHidden |= (path->second.invisible && !negative) || (path->second.nopick && picks);
                }
                if (!isHidden) expected += char(isWeak ? chain.back() - 32 : chain.back());
            }
            EXPECT_EQ(Walk(picks), expected) << round;
        }
    }
}
}
