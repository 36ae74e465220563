#pragma once

#include "platform/settings/ZelSysSettingController.h"

// The settings controller of "WQSFormat": the operations of ZelIVisWQSAdhesionSettingAtt, straight on the repository.
class ZelVisWQSAdhesionSettingCtrl : public ZelSysSettingController {
    ZEL_CLASS(ZelVisWQSAdhesionSettingCtrl, ZelSysSettingController)
    explicit ZelVisWQSAdhesionSettingCtrl(const char* repositoryName = "WQSFormat")
        : ZelSysSettingController(repositoryName)
    {
    }
    static HRESULT GetTheController(const IID& id, ZelBaseUnknown** out); // the one of the process, never released

#define ZEL_ADHESION(name)                                                                                             \
    HRESULT Get##name(unsigned char& value) { return Get(#name, value); }                                              \
    HRESULT Set##name(unsigned char value) { return Set(#name, value != 0); }                                          \
    HRESULT Get##name##Info(ZelSettingInfo* info)                                                                      \
    {                                                                                                                  \
        const HRESULT result = GetInfo(#name, info);                                                                   \
        if (result < 0 || !info) return result;                                                                        \
        info->SetFunc(&ZelVisWQSAdhesionSettingCtrl::Get##name##Info, &ZelVisWQSAdhesionSettingCtrl::Set##name##Lock,  \
                      this, #name);                                                                                    \
        return result;                                                                                                 \
    }                                                                                                                  \
    HRESULT Set##name##Lock(unsigned char on) { return on ? Lock(#name) : Unlock(#name); }

    ZEL_ADHESION(Yx_Model_CommentPage)
    ZEL_ADHESION(Yx_Model_Qzv)
    ZEL_ADHESION(Kq_MBQ)
    ZEL_ADHESION(YxKq_RWK)
    ZEL_ADHESION(Voxels)
#undef ZEL_ADHESION

private:
    HRESULT Get(const char* key, unsigned char& value);
    HRESULT Set(const char* key, bool on);
};
