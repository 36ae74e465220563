#pragma once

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
    if (copy) std::memcpy(copy, source, count * sizeof(T));
    return copy;
}
