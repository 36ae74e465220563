#include "kernel/frames/ZelCacheOfDestroyedElements.h"

ZelCacheOfDestroyedElements::~ZelCacheOfDestroyedElements()
{
    // Their ends may destroy others, which go to the cache that is current by then, never to this one.
    for (const std::vector<Element>& elements : m_elements)
        for (const Element& element : elements) element.end(element.object);
}
