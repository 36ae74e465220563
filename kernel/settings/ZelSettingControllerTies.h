// What every settings controller needs to be reached by the object model: the one object of its class, the interface
// that all controllers share, and creation by the component's name.
#pragma once

#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelTie.h"
#include "platform/settings/ZelSysSettingController.h"

#include <mutex>

template<class C> HRESULT ZelGetOneController(const IID& id, ZelBaseUnknown** out) // the body of GetTheController
{
    if (!out) return E_FAIL;
    static std::mutex mutex;
    static C* _TheCtrl = nullptr; // lives as long as the process
    {
        const std::lock_guard lock(mutex);
        if (!_TheCtrl) {
            _TheCtrl = ZelFailWhenMemoryIsShort<C*>(nullptr, [] { return new C; });
            if (!_TheCtrl) return E_OUTOFMEMORY;
            _TheCtrl->Commit(0);
        }
    }
    void* found = nullptr;
    const HRESULT result = _TheCtrl->QueryInterface(id, &found);
    *out = static_cast<ZelBaseUnknown*>(found);
    return result;
}

template<class C> class TIEZelISysSettingController final : public ZelTie<ZelISysSettingController, C> {
public:
    using ZelTie<ZelISysSettingController, C>::ZelTie;
    HRESULT Commit(int mode) override { return this->m_target->Commit(mode); }
    HRESULT ResetToAdminValues(char** names, int count) override
    {
        return this->m_target->ResetToAdminValues(names, count);
    }
    HRESULT Rollback() override { return this->m_target->Rollback(); }
    HRESULT SaveRepository(const char* name) override { return this->m_target->SaveRepository(name); }
};

template<class Extension, class C> class TIEZelICreateInstance final : public ZelTie<ZelICreateInstance, Extension> {
public:
    using ZelTie<ZelICreateInstance, Extension>::ZelTie;
    HRESULT CreateInstance(void** out) override
    {
        if (!out) return E_FAIL;
        ZelBaseUnknown* controller = nullptr;
        C::GetTheController(IID_ZelISysSettingController, &controller);
        if (!controller) return E_FAIL;
        *out = controller;
        return S_OK;
    }
};
