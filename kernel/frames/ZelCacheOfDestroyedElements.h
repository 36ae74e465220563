#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"

#include <vector>

// Objects that were destroyed while frames may still draw them. They really end with the cache, when the last frame
// that could see them has ended. Filled under the scheduler's lock.
class ZelCacheOfDestroyedElements : public ZelVizBaseIUnknown {
public:
    // In the order in which they end: what refers to others goes first.
    enum Kind {
        Reps,
        Primitives,
        Materials,
        VizPrimitives,
        PrimitiveSets,
        VertexBuffers,
        FloatArrays,
        Filters,
        KindCount
    };
    using End = void (*)(void* object);

    // There is room from the start, since much ends where memory is short.
    ZelCacheOfDestroyedElements() { m_elements.reserve(64); }
    ~ZelCacheOfDestroyedElements() override;
    void Add(Kind kind, void* object, End end) { m_elements.push_back({kind, object, end}); }

private:
    struct Element {
        Kind kind;
        void* object;
        End end;
    };
    std::vector<Element> m_elements;
};
