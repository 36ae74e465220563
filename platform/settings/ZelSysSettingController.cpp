#include "platform/settings/ZelSysSettingController.h"

#include <cstring>

void ZelSettingInfo::GetLock(char& lock) const
{
    if (m_lock) lock = m_lock;
}

void ZelSettingInfo::SetFunc(InfoFunction info, LockFunction lock, ZelSysSettingController* controller, const char*)
{
    m_info = info;
    m_setLock = lock;
    m_controller = controller;
}

HRESULT ZelSettingInfo::Refresh() { return m_controller && m_info ? (m_controller->*m_info)(this) : E_FAIL; }

HRESULT ZelSettingInfo::SetLock(unsigned char on)
{
    return m_controller && m_setLock ? (m_controller->*m_setLock)(on) : E_FAIL;
}

ZelSysSettingController::ZelSysSettingController(const char* repositoryName)
    : m_repository(ZelSettingRepository::GetRepository(repositoryName))
{
}

HRESULT ZelSysSettingController::Commit(int)
{
    m_repository->Commit();
    return S_OK;
}

HRESULT ZelSysSettingController::Rollback()
{
    m_repository->Rollback();
    return S_OK;
}

HRESULT ZelSysSettingController::ResetToAdminValues(char** names, int count)
{
    if (!names) {
        if (count != 0) return E_INVALIDARG;
        m_repository->ResetToAdminValues();
        return S_OK;
    }
    for (int i = 0; i < count; ++i) {
        if (!names[i]) continue;
        const char* key = names[i]; // settings without a map are named by their keys
        for (const ZelSysParamMap* map = m_maps; map; map = map->m_next)
            if (std::strcmp(map->m_name, names[i]) == 0) key = map->m_key;
        m_repository->ResetToAdminValues(&key, 1);
    }
    return S_OK;
}

HRESULT ZelSysSettingController::SaveRepository(const char*)
{
    return m_repository->SaveRepository() == 0 ? S_OK : E_FAIL;
}

HRESULT ZelSysSettingController::GetInfo(const char* key, ZelSettingInfo* info, int)
{
    if (!info) return E_INVALIDARG;
    info->m_lock = 0;
    m_repository->GetLock(key, info->m_lock);
    return S_OK;
}

HRESULT ZelSysSettingController::Lock(const char* key) { return m_repository->Lock(key); }
HRESULT ZelSysSettingController::Unlock(const char* key) { return m_repository->Unlock(key); }
