// Filters, the stack on which they act, the layer filter, and the jobs that run before a frame.
#include "kernel/filters/ZelVisBeforeDrawData.h"
#include "kernel/filters/ZelVisBeforeDrawDataManager.h"
#include "kernel/filters/ZelVisFilterBeforeDrawData.h"
#include "kernel/filters/ZelVisFilterWeakRef.h"
#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/filters/ZelVisPublisher.h"
#include "kernel/filters/l_ZelVisFilter.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"

#include <functional>
#include <memory>
#include <set>
#include <string>

#include <gtest/gtest.h>

namespace {
std::string s_log;
std::string TakeLog() { return std::exchange(s_log, {}); }

class Letter : public l_ZelVisFilter {
public:
    explicit Letter(char name, bool hides = false) : m_name(name), m_hides(hides) {}
    ~Letter() override { Log('~'); }
    bool IsFiltered(ZelRep&, ZelRender&) override { return Log('?'), m_hides; }
    void FilterRepresentation(ZelRep&, ZelRender&) override { Log('+'); }
    void EndFilterRepresentation(ZelRep&, ZelRender&) override { Log('-'); }
    bool Update() override { return Log('!'), false; }

private:
    void Log(char what) { (s_log += what) += m_name; }
    char m_name;
    bool m_hides;
};

class Filter : public ZelVisFilter {
public:
    explicit Filter(l_ZelVisFilter* letter)
    {
        SetLetter(letter);
        if (letter) letter->Release();
    }
};

// The letters of these tests never look at the render.
ZelRender& NoRender()
{
    alignas(std::max_align_t) static char nothing[16];
    return reinterpret_cast<ZelRender&>(nothing);
}

using Stack = ZelRef<ZelVisFiltersStack>;
using LayerMask = ZelVisFiltersStack::LayerMask;

std::set<int> Hidden(const LayerMask& mask)
{
    std::set<int> layers;
    for (int i = 0; i < ZelVisFiltersStack::LayerCount; ++i)
        if (mask[size_t(i)]) layers.insert(i);
    return layers;
}

std::set<int> Hidden(const ZelVisFiltersStack& stack)
{
    LayerMask mask;
    stack.GetLayersFilter(mask.data());
    return Hidden(mask);
}

LayerMask AllBut(std::initializer_list<int> layers)
{
    LayerMask mask;
    mask.fill(1);
    for (const int layer : layers) mask[size_t(layer)] = 0;
    return mask;
}

TEST(FiltersStack, AsksFromTheLastToTheFirstAndStopsAtTheOneThatHides)
{
    Zel3DRep rep;
    const auto stack = Stack::Take(ZelVisFiltersStack::Create());
    auto* const a = new Letter('a');
    auto* const b = new Letter('b');
    auto* const c = new Letter('c', true);
    for (Letter* letter : {a, b}) {
        stack->Push(letter);
        letter->Release(); // the stack keeps it
    }
    stack->Push(nullptr);
    EXPECT_FALSE(stack->IsFiltered(rep, NoRender()));
    stack->FilterRepresentation(rep, NoRender());
    stack->EndFilterRepresentation(rep, NoRender());
    EXPECT_EQ(TakeLog(), "?b?a+b+a-a-b");

    stack->Push(c);
    c->Release();
    EXPECT_TRUE(stack->IsFiltered(rep, NoRender()));
    EXPECT_EQ(TakeLog(), "?c");
    stack->Pop();
    stack->Pop();
    EXPECT_EQ(TakeLog(), "~c~b");
    EXPECT_TRUE(stack->HasLetters());
    stack->Pop();
    stack->Pop();
    EXPECT_FALSE(stack->HasLetters());
    TakeLog();
}

TEST(FiltersStack, JoinsAndReplacesLayerMasks)
{
    const auto stack = Stack::Take(ZelVisFiltersStack::Create());
    LayerMask three{}, five{};
    three[3] = 7;
    five[5] = 1;
    stack->PushLayersFilter(three.data(), ZelVisFilterUnite);
    stack->PushLayersFilter(five.data(), ZelVisFilterUnite);
    EXPECT_EQ(Hidden(*stack), std::set({3, 5}));
    stack->PushLayersFilter(five.data(), ZelVisFilterReplace);
    EXPECT_EQ(Hidden(*stack), std::set({5}));
    stack->PopLayersFilter();
    stack->PopLayersFilter();
    EXPECT_EQ(Hidden(*stack), std::set({3}));
    stack->PopLayersFilter();
    stack->PopLayersFilter();
    EXPECT_EQ(Hidden(*stack), std::set<int>());
}

TEST(Filter, ItsLetterOutlivesItOnStacksAndInFrames)
{
    auto* const filter = new Filter(new Letter('a'));
    const auto weak = ZelRef<ZelVisFilterWeakRef>::Take(filter->GetWeakRef());
    const auto stack = Stack::Take(ZelVisFiltersStack::Create());
    filter->Push(reinterpret_cast<ZelRepRender&>(NoRender()), *stack);
    EXPECT_EQ(weak->GiveFilter(), filter);
    filter->Release();
    EXPECT_EQ(weak->GiveFilter(), nullptr);
    EXPECT_EQ(TakeLog(), "");

    ZelVisualizationScheduler::LockCachedDestructions();
    stack->Pop();
    EXPECT_EQ(TakeLog(), "");
    ZelVisualizationScheduler::UnlockCachedDestructions();
    EXPECT_EQ(TakeLog(), "~a");
}

TEST(Filter, WithoutALetterItRefusesAndDoesNothing)
{
    struct Publisher : ZelVisPublisher {
        HRESULT BeginElement(const char*) override { return E_FAIL; }
        HRESULT EndElement(const char*) override { return S_OK; }
        void AddIntAttribute(const char*, int) override {}
        void AddBytesAttribute(const char*, const unsigned char*, int) override { ADD_FAILURE(); }
        void AddObjectAttribute(const char*, const void*) override {}
    } publisher;
    ZelStreamer streamer;
    const auto empty = ZelRef<ZelVisFilter>::Take(new Filter(nullptr));
    empty->Update();
    EXPECT_EQ(empty->Publish(publisher), E_FAIL);
    EXPECT_EQ(empty->Stream(streamer, 1), E_FAIL);

    const auto layers =
        ZelRef<ZelVisLayerFilter>::Take(ZelVisLayerFilter::Create(AllBut({}).data(), ZelVisFilterReplace));
    EXPECT_EQ(layers->Publish(publisher), S_OK);
    layers->DesactivateStreaming();
    EXPECT_EQ(layers->Stream(streamer, 1), E_FAIL);
    EXPECT_EQ(streamer.GetSize(), 0);
}

// --- Layers ---

std::set<int> Hidden(ZelVisLayerFilter& filter, int mode)
{
    LayerMask mask{};
    ZelVisFilterMergeMode got;
    filter.GetLayerFilter(mask.data(), got);
    EXPECT_EQ(got, mode);
    return Hidden(mask);
}

TEST(LayerFilter, FollowsUpdatesAsItsModeSays)
{
    const struct {
        ZelVisFilterMergeMode mode;
        std::set<int> first, second; // on the render, after an update that hides 3 and one that hides 4
        std::set<int> table;
    } cases[] = {{ZelVisFilterReplace, {1, 2}, {1, 2}, {1, 2}},
                 {ZelVisFilterUnite, {1, 2, 9}, {1, 2, 9}, {1, 2}},
                 {ZelVisFilterUniteUpdated, {3, 9}, {4, 9}, {4}},
                 {ZelVisFilterReplaceUpdated, {1, 2, 3}, {1, 2, 4}, {1, 2}}};
    const ZelSupport support(10, 10, reinterpret_cast<void*>(-1));
    ZelRepRender render(support);
    for (const auto& [mode, first, second, table] : cases) {
        SCOPED_TRACE(mode);
        const auto filter = ZelRef<ZelVisLayerFilter>::Take(ZelVisLayerFilter::Create(AllBut({1, 2}).data(), mode));
        const auto stack = Stack::Take(ZelVisFiltersStack::Create());
        LayerMask below{};
        below[9] = 1;
        stack->PushLayersFilter(below.data(), ZelVisFilterReplace);
        for (const int layer : {3, 4}) {
            filter->UpdateLayerFilter(AllBut({layer}).data());
            filter->Push(render, *stack);
            EXPECT_EQ(Hidden(*stack), layer == 3 ? first : second);
            filter->Pop(render, *stack);
            EXPECT_EQ(Hidden(*stack), std::set({9}));
        }
        EXPECT_EQ(Hidden(*filter, mode), table);

        ZelStreamer written;
        EXPECT_EQ(filter->Stream(written, 1), S_OK);
        ZelStreamer data(written.GetBuffer(), written.GetSize());
        unsigned char tag = 0;
        data.ReadUChar(tag);
        EXPECT_EQ(tag, 155);
        const auto read =
            ZelRef<ZelVisLayerFilter>::Take(ZelVisLayerFilter::Create(AllBut({}).data(), ZelVisFilterReplace));
        read->UnStream(data);
        EXPECT_EQ(Hidden(*read, mode), table);
    }
}

// --- Before a frame ---

struct Job : ZelVisBeforeDrawData {
    explicit Job(std::function<void()> work) : work(std::move(work)) {}
    void Update() override { work(); }
    std::function<void()> work;
};

TEST(BeforeDrawJobs, RunOnceAndWaitForTheNextRunWhenQueuedMeanwhile)
{
    EXPECT_EQ(ZelVisBeforeDrawDataManager::GetManager(), nullptr);
    ZelVisBeforeDrawDataManager::AddRef();
    auto* const manager = ZelVisBeforeDrawDataManager::GetManager();
    int runs = 0;
    ZelRef<Job> job;
    job = ZelRef<Job>::Take(new Job([&] {
        ++runs;
        manager->AddData(job.Get());
    }));
    for (int time = 0; time < 3; ++time) manager->AddData(job.Get());
    manager->AddData(nullptr);
    manager->Run();
    EXPECT_EQ(runs, 1);
    manager->Run();
    EXPECT_EQ(runs, 2);
    ZelVisBeforeDrawDataManager::Release(); // with the job in its queue
    EXPECT_EQ(ZelVisBeforeDrawDataManager::GetManager(), nullptr);
    EXPECT_EQ(runs, 2);
}

TEST(FilterBag, HasItsFiltersUpdatedWhenItsContentChanges)
{
    Zel3DFilterBagRep bag, other;
    Zel3DRep child;
    auto* const updated = new Filter(new Letter('a'));
    auto* const idle = new Filter(new Letter('b'));
    const auto layers =
        ZelRef<ZelVisLayerFilter>::Take(ZelVisLayerFilter::Create(AllBut({7}).data(), ZelVisFilterUniteUpdated));
    updated->ActivateAutomaticUpdate();
    EXPECT_EQ(bag.AddFilter(updated), S_OK);
    EXPECT_EQ(bag.AddFilter(updated), E_FAIL);
    EXPECT_EQ(bag.AddFilter(idle), S_OK);
    EXPECT_EQ(bag.AddFilter(nullptr), E_FAIL);
    updated->Release();
    idle->Release();

    bag.AddChild(child);
    bag.SetInvalid();
    bag.GetBoundingElement();
    ZelVisBeforeDrawDataManager::GetManager()->Run();
    EXPECT_EQ(TakeLog(), "!a");

    LayerMask mask{};
    EXPECT_EQ(bag.GetLayerFilter(mask.data()), E_FAIL);
    EXPECT_EQ(bag.AddFilter(layers.Get()), S_OK);
    EXPECT_EQ(bag.GetFilterNumber(0), 0);
    EXPECT_EQ(bag.GetFilterNumber(ZelVisLayerFilter::_sZelVisLayerFilterType), 1);
    bag.UpdateLayerFilter(AllBut({8}).data());
    EXPECT_EQ(bag.GetLayerFilter(mask.data()), S_OK);
    EXPECT_EQ(Hidden(mask), std::set({8}));

    other = bag;
    EXPECT_EQ(other.GetChildren()->Count(), 0);
    bag.EmptyFilters();
    EXPECT_EQ(other.RemoveFilter(idle), S_OK);
    EXPECT_EQ(TakeLog(), "~b");
    EXPECT_EQ(other.RemoveFilter(idle), E_FAIL);
    other.EmptyFilters();
    EXPECT_EQ(TakeLog(), "~a");
    bag.RemoveChild(child);
}
}
