#include "kernel/frames/ZelCacheOfDestroyedElements.h"

ZelCacheOfDestroyedElements::~ZelCacheOfDestroyedElements()
{
    // Their ends may destroy others, which go to the cache that is current by then, never to this one.
    for (int kind = 0; kind < KindCount; ++kind)
        for (const Element& element : m_elements)
            if (element.kind == kind) element.end(element.object);
}
