/*
 * Holds one use of a shared object while it lives: Take adopts a use that the caller already has,
 * Share and copying add one, and moving passes the use on and leaves null behind.
 */
#pragma once

#include <utility>

// Owning pointer to a material, texture image or mapping operator, which count their owners from 0.
template<class T> class ZelUseRef {
public:
    ZelUseRef() = default;
    static ZelUseRef Take(T* object) // takes over one use
    {
        ZelUseRef r;
        r.m_object = object;
        return r;
    }
    static ZelUseRef Share(T* object)
    {
        if (object) object->AddReference();
        return Take(object);
    }
    ZelUseRef(const ZelUseRef& other) : ZelUseRef(Share(other.m_object)) {}
    ZelUseRef(ZelUseRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    // The argument holds a use of its own, so assigning a reference to itself is harmless, and the
    // old object is released when the argument goes.
    ZelUseRef& operator=(ZelUseRef other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~ZelUseRef()
    {
        if (!m_object) return;
        m_object->SubReference();
        m_object->Destroy();
    }
    T* Get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }

private:
    T* m_object = nullptr;
};
