#pragma once

#include "platform/framework/ZelEventSubscriber.h"
#include "platform/settings/ZelSettingRepository.h"

class ZelSysSettingController;

// Load-time static: a setting's name and the repository key that holds it.
class ZelSysParamMap {
public:
    ZelSysParamMap(const char* const* nameAndKey, ZelSysParamMap*& head)
        : m_name(nameAndKey[0]), m_key(nameAndKey[1]), m_next(head)
    {
        head = this;
    }
    const char* const m_name;
    const char* const m_key;
    ZelSysParamMap* const m_next;
};

// What a settings dialog learns about one setting, and the way back to it.
class ZelSettingInfo {
public:
    using InfoFunction = HRESULT (ZelSysSettingController::*)(ZelSettingInfo*);
    using LockFunction = HRESULT (ZelSysSettingController::*)(unsigned char);

    void GetLock(char& lock) const; // untouched when GetInfo found none

    // What Refresh and SetLock call.
    void SetFunc(InfoFunction, LockFunction, ZelSysSettingController*, const char* /*settingName*/);
    template<class C> void SetFunc(HRESULT (C::*info)(ZelSettingInfo*), HRESULT (C::*lock)(unsigned char),
                                   ZelSysSettingController* controller, const char* settingName)
    {
        SetFunc(static_cast<InfoFunction>(info), static_cast<LockFunction>(lock), controller, settingName);
    }
    HRESULT Refresh();
    HRESULT SetLock(unsigned char on);

private:
    friend class ZelSysSettingController;
    char m_lock = 0; // 0: none
    InfoFunction m_info = nullptr;
    LockFunction m_setLock = nullptr;
    ZelSysSettingController* m_controller = nullptr;
};

inline constexpr IID IID_ZelISysSettingController = ZelNameId("ZelISysSettingController");
class ZelISysSettingController : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelISysSettingController, IID_ZelISysSettingController)
    virtual HRESULT Commit(int) = 0;
    virtual HRESULT ResetToAdminValues(char** names, int count) = 0;
    virtual HRESULT Rollback() = 0;
    virtual HRESULT SaveRepository(const char*) = 0;
};

// Base of the controllers: works on the repository of the given name.
class ZelSysSettingController : public ZelEventSubscriber {
    ZEL_CLASS(ZelSysSettingController, ZelBaseUnknown)
    explicit ZelSysSettingController(const char* repositoryName);

    virtual HRESULT Commit(int = 0);
    virtual HRESULT Rollback();
    virtual HRESULT ResetToAdminValues(char** names, int count); // (null, 0): all
    virtual HRESULT SaveRepository(const char* = nullptr);
    virtual HRESULT Initialize() { return S_OK; }
    virtual HRESULT Dump(char**, unsigned int) { return E_NOTIMPL; }

    HRESULT GetInfo(const char* key, ZelSettingInfo* info, int = 0); // null info: E_INVALIDARG, nothing touched
    HRESULT Lock(const char* key);
    HRESULT Unlock(const char* key);

    template<class T> long ReadAttr(const char* key, T* values, long count) // as ReadSetting
    {
        return m_repository->ReadSetting(key, values, count);
    }
    template<class T> long WriteAttr(const char* key, const T* values, long count) // the count; 0 when refused
    {
        const long written = m_repository->WriteSetting(key, values, count);
        return written < 0 ? 0 : written;
    }
    void SetParamMaps(const ZelSysParamMap* head) { m_maps = head; }

private:
    ZelSettingRepository* const m_repository;
    const ZelSysParamMap* m_maps = nullptr;
};
