// The base of all counted objects, and how to ask one for an interface.
#pragma once

#include "platform/framework/ZelMetaClass.h"
#include "platform/framework/ZelRef.h"

#include <atomic>
#include <cstddef>

class ZelBaseUnknown {
    ZEL_ROOT_CLASS(ZelBaseUnknown)
    ZelBaseUnknown() = default;
    ZelBaseUnknown(const ZelBaseUnknown&) {}                           // a copy starts with a count of its own, 1
    ZelBaseUnknown& operator=(const ZelBaseUnknown&) { return *this; } // the count stays
    virtual ~ZelBaseUnknown();                                         // also ends its subscriptions

    virtual HRESULT QueryInterface(const IID& id, void** out);     // IID_IUnknown: the object itself
    virtual ZelBaseUnknown* QueryInterface(const char* className); // a class or interface; null, or with a reference
    static HRESULT QueryInterface(const char* className, const IID& id,
                                  void** out); // an extension's, without an object

    virtual uint32_t AddRef() // the new count
    {
        return uint32_t(m_references.fetch_add(1, std::memory_order_relaxed) + 1);
    }
    virtual uint32_t Release(); // at 0 deletes, once, through the virtual destructor

    // What stands behind an interface: one address through all of them, no reference.
    virtual ZelBaseUnknown* GetImpl(int = 0) { return this; }
    virtual int IsNull() const { return 0; }
    virtual int IsEqual(const ZelBaseUnknown* other) const; // the same implementation object

    static void* operator new(size_t size);                             // throws std::bad_alloc when memory is short
    static void* operator new(size_t size, void*, void*, int) noexcept; // null then; the extras are ignored
    static void* operator new(size_t, void* place) noexcept { return place; }
    static void operator delete(void* block);

protected:
    std::atomic<int32_t> m_references{1};

private:
    bool m_hasEvents = false;
    friend class ZelCallbackManager;
};

template<class I> ZelRef<I> ZelQuery(ZelBaseUnknown* object) // the interface I of an object, or empty
{
    void* found = nullptr;
    if (object) object->QueryInterface(I::ClassId(), &found);
    return ZelRef<I>::Take(static_cast<I*>(static_cast<ZelBaseUnknown*>(found)));
}
