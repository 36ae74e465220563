#pragma once

#include <memory>

namespace zel {
struct Destroyer {
    template<class T> void operator()(T* object) const { object->Destroy(); }
};
}

// Holds what has one owner and ends with Destroy, such as a rep. Frames that may still draw it keep it until they have
// ended.
template<class T> using ZelOwned = std::unique_ptr<T, zel::Destroyer>;
