/*
 * Ties one counted reference to the lifetime of a handle: copying adds a reference, moving hands
 * it on and leaves null, destruction gives it back. Take is for a pointer whose reference the
 * caller already owns, Share for one that it merely borrows.
 */
#pragma once

#include <utility>

// Owning pointer to a reference-counted object; the ..._var handles of interfaces are names for it.
template<class T> class ZelRef {
public:
    ZelRef() = default;
    static ZelRef Take(T* object) // takes over one reference
    {
        ZelRef r;
        r.m_object = object;
        return r;
    }
    static ZelRef Share(T* object)
    {
        if (object) object->AddRef();
        return Take(object);
    }
    ZelRef(const ZelRef& other) : ZelRef(Share(other.m_object)) {}
    ZelRef(ZelRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    // The by-value argument leaves with the former object and releases it, also when a handle is
    // assigned to itself.
    ZelRef& operator=(ZelRef other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~ZelRef()
    {
        if (m_object) m_object->Release();
    }
    T* Get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }
    T* Detach() { return std::exchange(m_object, nullptr); }

private:
    T* m_object = nullptr;
};
