// What each object pays for its base class: a reference, a question for its kind, an interface, an event.
#include "platform/framework/ZelCallbackManager.h"
#include "platform/framework/ZelTie.h"

#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

namespace {
class First : public ZelBaseUnknown {
    ZEL_CLASS(First, ZelBaseUnknown)
};
class Second : public First {
    ZEL_CLASS(Second, First)
};
class Third : public Second {
    ZEL_CLASS(Third, Second)
    int Answer() { return 1; }
};

constexpr IID IID_IAnswer = ZelNameId("BenchmarkIAnswer");
class IAnswer : public ZelBaseUnknown {
    ZEL_INTERFACE(IAnswer, IID_IAnswer)
    virtual int Answer() = 0;
};
class TieAnswer final : public ZelTie<IAnswer, Third> {
public:
    using ZelTie::ZelTie;
    int Answer() override { return m_target->Answer(); }
};
ZelFillDictionary s_answer(Third::MetaObject(), IAnswer::MetaObject(), ZelMakeTie<TieAnswer>);

void Reference(benchmark::State& state)
{
    auto object = ZelRef<ZelBaseUnknown>::Take(new Third);
    for (auto _ : state) {
        benchmark::DoNotOptimize(object.Get());
        object->AddRef();
        object->Release();
    }
}
BENCHMARK(Reference);

void KindByRecord(benchmark::State& state)
{
    auto object = ZelRef<ZelBaseUnknown>::Take(new Third);
    for (auto _ : state) {
        benchmark::DoNotOptimize(object.Get());
        benchmark::DoNotOptimize(object->IsAKindOf(First::MetaObject()));
    }
}
BENCHMARK(KindByRecord);

void KindByName(benchmark::State& state)
{
    auto object = ZelRef<ZelBaseUnknown>::Take(new Third);
    for (auto _ : state) {
        benchmark::DoNotOptimize(object.Get());
        benchmark::DoNotOptimize(object->IsAKindOf("First"));
    }
}
BENCHMARK(KindByName);

void Interface(benchmark::State& state) // asked for anew each time, then while somebody holds it
{
    auto object = ZelRef<ZelBaseUnknown>::Take(new Third);
    const auto held = state.range(0) ? ZelQuery<IAnswer>(object.Get()) : ZelRef<IAnswer>();
    for (auto _ : state) benchmark::DoNotOptimize(ZelQuery<IAnswer>(object.Get())->Answer());
}
BENCHMARK(Interface)->Arg(0)->Arg(1);

void Event(benchmark::State& state) // by the number of listeners
{
    ZelEventSubscriber publisher;
    std::vector<ZelBaseUnknown> listeners(state.range(0));
    for (ZelBaseUnknown& listener : listeners)
        ZelSubscribe(
            &listener, &publisher, "Changed", [](auto...) {}, nullptr);
    ZelNotification notification;
    for (auto _ : state) publisher.GetCallbackManager()->DispatchCallbacks("Changed", &notification);
}
BENCHMARK(Event)->Arg(0)->Arg(1)->Arg(100)->Arg(100000);

void SubscribeAndEnd(benchmark::State& state) // as a material does on its image, among many others
{
    ZelEventSubscriber publisher;
    std::vector<ZelBaseUnknown> others(state.range(0));
    for (ZelBaseUnknown& other : others)
        ZelSubscribe(
            &other, &publisher, "Changed", [](auto...) {}, nullptr);
    for (auto _ : state) {
        ZelBaseUnknown passing;
        ZelSubscribe(
            &passing, &publisher, "Changed", [](auto...) {}, nullptr);
    }
}
BENCHMARK(SubscribeAndEnd)->Arg(0)->Arg(100000);
}
