#include "kernel/refinement/ZelRefinementEngine.h"

#include "kernel/refinement/ZelKVRefinementEngine.h"

#include <memory>
#include <mutex>
#include <vector>

namespace {
std::atomic<ZelRefinementEngine*> hrvEngine = nullptr;
}

void ZelRefinementEngine::SetHRVEngine(ZelRefinementEngine* engine) { hrvEngine = engine; }

ZelRefinementEngine* ZelRefinementEngine::GetEngine(ZelEngineType type, ZelEngineSafety safety)
{
    if (ZelRefinementEngine* const engine = hrvEngine) {
        engine->AddRef();
        return engine;
    }
    if (type != ZelBuiltInEngine) return nullptr;
    if (safety == ZelPrivateEngine) return new ZelKVRefinementEngine;
    if (safety != ZelSharedEngine) return nullptr;
    static ZelKVRefinementEngine shared;
    shared.AddRef();
    return &shared;
}

void ZelRefinementEngine::Release()
{
    if (--m_references == 0) delete this;
}

void ZelEnginesLifeCycle::RegisterEngine(ZelRefinementEngine* engine)
{
    struct Engines {
        std::mutex mutex;
        std::vector<std::unique_ptr<ZelRefinementEngine>> items;
        ~Engines()
        {
            while (!items.empty()) items.pop_back();
        }
    };
    static Engines engines;
    const std::lock_guard lock(engines.mutex);
    engines.items.emplace_back(engine);
}
