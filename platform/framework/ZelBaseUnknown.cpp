#include "platform/framework/ZelBaseUnknown.h"

#include "platform/framework/ZelCallbackManager.h"

#include <new>

ZelBaseUnknown::~ZelBaseUnknown()
{
    if (m_hasEvents) ZelCallbackManager::Forget(this);
}

uint32_t ZelBaseUnknown::Release()
{
    const int32_t left = m_references.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left != 0) return uint32_t(left);

    // A destructor that sends events takes and gives back references on itself; they must not end it a second time.
    m_references.store(1 << 30, std::memory_order_relaxed);
    delete this;
    return 0;
}

int ZelBaseUnknown::IsEqual(const ZelBaseUnknown* other) const
{
    const auto implementation = [](const ZelBaseUnknown* object) {
        return const_cast<ZelBaseUnknown*>(object)->GetImpl();
    };
    return other && implementation(this) == implementation(other);
}

void* ZelBaseUnknown::operator new(size_t size) { return ::operator new(size); }
void* ZelBaseUnknown::operator new(size_t size, void*, void*, int) noexcept
{
    return ::operator new(size, std::nothrow);
}
void ZelBaseUnknown::operator delete(void* block) { ::operator delete(block); }
