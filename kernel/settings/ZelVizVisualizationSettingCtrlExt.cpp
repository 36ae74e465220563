// How the object model reaches the one controller: by the component's name and through its interfaces.
#include "kernel/settings/ZelSettingControllerTies.h"
#include "kernel/settings/ZelVizVisualizationSettingCtrl.h"

namespace {
// Has no data or methods of its own beyond the macro. It gives the component a name to which the
// factory below is attached, apart from the controller class that does the work.
class ZelVizVisualizationSettingCtrlExt : public ZelBaseUnknown {
    ZEL_EXTENSION(ZelVizVisualizationSettingCtrlExt, "ZelVizVisualizationSettingCtrl")
};

// Forwards the interface to the controller in m_target and keeps no state. Its methods come from
// the same table as the controller's, so a new row of a kind that is handled here gives both sides
// their methods; the interface needs matching declarations, or the overrides don't compile.
class TIEZelIVizVisualizationSettingAttZelVizVisualizationSettingCtrl final
    : public ZelTie<ZelIVizVisualizationSettingAtt, ZelVizVisualizationSettingCtrl> {
public:
    using ZelTie::ZelTie;

#define COMMON(setting)                                                                                                \
    HRESULT Get##setting##Info(ZelSettingInfo* info) override { return m_target->Get##setting##Info(info); }           \
    HRESULT Set##setting##Lock(unsigned char on) override { return m_target->Set##setting##Lock(on); }
// Serves the kinds that differ only in the type of their single value. COLOUR has three values and
// is written out.
#define VALUE(setting, Type)                                                                                           \
    HRESULT Get##setting(Type& value) override { return m_target->Get##setting(value); }                               \
    HRESULT Set##setting(Type value) override { return m_target->Set##setting(value); }
#define SWITCH(setting, ...) COMMON(setting) VALUE(setting, unsigned char)
#define INTEGER(setting, ...) COMMON(setting) VALUE(setting, unsigned int)
#define REAL(setting, ...) COMMON(setting) VALUE(setting, float)
#define ENUMERATION(setting, ...) COMMON(setting) VALUE(setting, Zel##setting)
#define COLOUR(setting, ...)                                                                                           \
    COMMON(setting)                                                                                                    \
    HRESULT Get##setting(unsigned int* red, unsigned int* green, unsigned int* blue) override                          \
    {                                                                                                                  \
        return m_target->Get##setting(red, green, blue);                                                               \
    }                                                                                                                  \
    HRESULT Set##setting(unsigned int red, unsigned int green, unsigned int blue) override                             \
    {                                                                                                                  \
        return m_target->Set##setting(red, green, blue);                                                               \
    }
// The interface has no methods for these rows, so an override generated for them would not
// compile.
#define RECORD(...)
#define STORED(...)
#include "kernel/settings/ZelSettingTable.inl"
    // Only the on/off overload is added: the Info and Lock methods belong to the setting, and a
    // second COMMON would define them twice.
    VALUE(BackFaceCullingMode, unsigned char)
#undef COMMON
#undef VALUE
};

using Controller = ZelVizVisualizationSettingCtrl;
// Registered for the extension class, while the two entries below are for the controller: creation
// is asked of the named component, and the other interfaces of the object. All three register
// during static initialisation.
const ZelFillDictionary s_factory(ZelVizVisualizationSettingCtrlExt::MetaObject(), ZelICreateInstance::MetaObject(),
                                  ZelMakeTie<TIEZelICreateInstance<ZelVizVisualizationSettingCtrlExt, Controller>>);
const ZelFillDictionary s_controller(Controller::MetaObject(), ZelISysSettingController::MetaObject(),
                                     ZelMakeTie<TIEZelISysSettingController<Controller>>);
const ZelFillDictionary s_settings(Controller::MetaObject(), ZelIVizVisualizationSettingAtt::MetaObject(),
                                   ZelMakeTie<TIEZelIVizVisualizationSettingAttZelVizVisualizationSettingCtrl>);
}
