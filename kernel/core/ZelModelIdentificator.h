#pragma once

#include "platform/framework/ZelBaseUnknown.h"

// What a rep shows, in the application's terms: an integer, an address or an object, whichever was stored last. Copy it
// whole; the integer form cuts addresses.
class ZelModelIdentificator : public ZelBaseUnknown {
    ZEL_CLASS(ZelModelIdentificator, ZelBaseUnknown)
    ZelModelIdentificator() = default;
    ZelModelIdentificator(int id) { SetModelId(id); }
    ZelModelIdentificator(void* id) { SetModelId(id); }
    ZelModelIdentificator(ZelBaseUnknown* object) { SetModelId(object); }

    void SetModelId(int id) { m_id = id, m_isObject = false; }
    void SetModelId(void* id) { m_id = reinterpret_cast<intptr_t>(id), m_isObject = false; }
    void SetModelId(ZelBaseUnknown* object) // its implementation object; null changes nothing
    {
        if (object) m_id = reinterpret_cast<intptr_t>(object->GetImpl(0)), m_isObject = true;
    }

    int GetIntId() const { return int(m_id); }
    void* GetVoidId() const { return reinterpret_cast<void*>(m_id); }
    ZelBaseUnknown* GetId() const { return reinterpret_cast<ZelBaseUnknown*>(m_id); }
    ZelBaseUnknown* GetObject() const { return m_isObject ? GetId() : nullptr; } // safe to ask whatever was stored

private:
    intptr_t m_id = 0;
    bool m_isObject = false;
};
