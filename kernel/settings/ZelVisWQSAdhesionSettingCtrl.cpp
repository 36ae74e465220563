#include "kernel/settings/ZelVisWQSAdhesionSettingCtrl.h"

#include "kernel/settings/ZelIVisWQSAdhesionSettingAtt.h"
#include "kernel/settings/ZelSettingControllerTies.h"

HRESULT ZelVisWQSAdhesionSettingCtrl::GetTheController(const IID& id, ZelBaseUnknown** out)
{
    return ZelGetOneController<ZelVisWQSAdhesionSettingCtrl>(id, out);
}

HRESULT ZelVisWQSAdhesionSettingCtrl::Get(const char* key, unsigned char& value)
{
    unsigned int stored = 0;
    ReadAttr(key, &stored, 1);
    value = stored == 1;
    return S_OK;
}

HRESULT ZelVisWQSAdhesionSettingCtrl::Set(const char* key, bool on)
{
    const unsigned int value = on;
    return WriteAttr(key, &value, 1) > 0 ? S_OK : E_FAIL;
}

// ---- The object model's way here

namespace {
class ZelVisWQSAdhesionSettingCtrlExt : public ZelBaseUnknown {
    ZEL_EXTENSION(ZelVisWQSAdhesionSettingCtrlExt, "ZelVisWQSAdhesionSettingCtrl")
};

class TIEZelIVisWQSAdhesionSettingAttZelVisWQSAdhesionSettingCtrl final
    : public ZelTie<ZelIVisWQSAdhesionSettingAtt, ZelVisWQSAdhesionSettingCtrl> {
public:
    using ZelTie::ZelTie;
#define ADHESION(name)                                                                                                 \
    HRESULT Get##name(unsigned char& value) override { return m_target->Get##name(value); }                            \
    HRESULT Set##name(unsigned char value) override { return m_target->Set##name(value); }                             \
    HRESULT Get##name##Info(ZelSettingInfo* info) override { return m_target->Get##name##Info(info); }                 \
    HRESULT Set##name##Lock(unsigned char on) override { return m_target->Set##name##Lock(on); }
    ADHESION(Yx_Model_CommentPage)
    ADHESION(Yx_Model_Qzv)
    ADHESION(Kq_MBQ)
    ADHESION(YxKq_RWK)
    ADHESION(Voxels)
#undef ADHESION
};

using Controller = ZelVisWQSAdhesionSettingCtrl;
const ZelFillDictionary s_factory(ZelVisWQSAdhesionSettingCtrlExt::MetaObject(), ZelICreateInstance::MetaObject(),
                                  ZelMakeTie<TIEZelICreateInstance<ZelVisWQSAdhesionSettingCtrlExt, Controller>>);
const ZelFillDictionary s_controller(Controller::MetaObject(), ZelISysSettingController::MetaObject(),
                                     ZelMakeTie<TIEZelISysSettingController<Controller>>);
const ZelFillDictionary s_settings(Controller::MetaObject(), ZelIVisWQSAdhesionSettingAtt::MetaObject(),
                                   ZelMakeTie<TIEZelIVisWQSAdhesionSettingAttZelVisWQSAdhesionSettingCtrl>);
}
