#pragma once

#include "platform/framework/ZelShortMemory.h"

#include <cstddef>
#include <cstring>
#include <new>
#include <type_traits>

// A copy for operator delete; null when there is nothing to copy, or no memory.
template<class T> T* ZelCopyArray(const T* source, size_t count)
{
    static_assert(std::is_trivially_copyable_v<T>);
    if (!source || count == 0) return nullptr;
    auto* copy = static_cast<T*>(::operator new(count * sizeof(T), std::nothrow));
    if (copy)
        std::memcpy(copy, source, count * sizeof(T));
    else
        ZelTellShortMemory();
    return copy;
}

// Texture coordinates always have three components, so that one stride serves everybody.
inline void ZelWidenTextures(float* target, const float* source, size_t vertices, int dimension)
{
    for (size_t v = 0; v < vertices; ++v)
        for (int c = 0; c < 3; ++c) target[3 * v + c] = c < dimension ? source[dimension * v + c] : 0;
}
