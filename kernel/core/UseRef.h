#pragma once

#include <utility>

namespace zel {
// Owning pointer to a material, texture image or mapping operator, which count their owners from 0.
template<class T> class UseRef {
public:
    UseRef() = default;
    static UseRef Take(T* object) // takes over one use
    {
        UseRef r;
        r.m_object = object;
        return r;
    }
    static UseRef Share(T* object)
    {
        if (object) object->AddReference();
        return Take(object);
    }
    UseRef(const UseRef& other) : UseRef(Share(other.m_object)) {}
    UseRef(UseRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    UseRef& operator=(UseRef other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~UseRef()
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
}
