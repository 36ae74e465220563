#pragma once

#include "platform/framework/ZelError.h"

#include <new>
#include <utility>

// Arrays that stay empty for want of memory tell it. Who makes a whole of many, such as a scene, watches out for that:
// nobody may take a part for the whole.
void ZelTellShortMemory();

// When memory is short, an operation answers with a failure: nothing is thrown across an interface, and the application
// can still save what it has, or go on with less.
template<class Answer, class Operation> Answer ZelFailWhenMemoryIsShort(Answer failure, Operation&& operation)
{
    try {
        return std::forward<Operation>(operation)();
    } catch (const std::bad_alloc&) {
    } catch (const ZelResourceError&) {
    }
    ZelTellShortMemory();
    return failure;
}

namespace zel {
class ShortMemoryWatch { // of the calling thread, as long as it lives
public:
    ShortMemoryWatch();
    ~ShortMemoryWatch();
    ShortMemoryWatch(const ShortMemoryWatch&) = delete;
    ShortMemoryWatch& operator=(const ShortMemoryWatch&) = delete;
    bool HasSeenAny() const;

private:
    const bool m_former;
};
}
