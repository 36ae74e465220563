#include "kernel/mouse3d/ZelSpaceDriverBase.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/mouse3d/ZelISpaceDriver.h"
#include "kernel/mouse3d/ZelSpaceListenerBase.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "platform/framework/ZelTie.h"

ZelSpaceDriverBase::ZelSpaceDriverBase()
    : m_listener(ZelRef<ZelSpaceListenerBase>::Take(ZelSpaceListenerBase::GetInstance()))
{
    m_events = AddCallback(m_listener.Get(), ZelSpaceListenerBase::DEVICE_EVENT(), &ZelSpaceDriverBase::OnDeviceEvent);
    m_listener->InitBase();
}

ZelSpaceDriverBase::~ZelSpaceDriverBase() = default;

HRESULT ZelSpaceDriverBase::RegisterWindow(ZelGraphicWindow* window)
{
    m_window = window;
    m_listener->RegisterWindow(window);
    m_listener->ForceActiveWindow(1);
    return S_OK;
}

HRESULT ZelSpaceDriverBase::UnregisterWindow(ZelGraphicWindow* window)
{
    if (window == m_window) m_window = nullptr;
    return S_OK;
}

HRESULT ZelSpaceDriverBase::ForceActiveWindow(int announce)
{
    return m_listener->ForceActiveWindow(announce) == 0 ? S_OK : E_FAIL;
}

void ZelSpaceDriverBase::OnDeviceEvent(const char*, void*, ZelNotification* event, void*, ZelCallback)
{
    if (!event || !event->IsAKindOf(ZelSpaceNotification::MetaObject()) || !m_window) return;
    const ZelTypeSpaceEvent_s& record = static_cast<ZelSpaceNotification*>(event)->_event;
    const auto row = [&](int i) {
        const double* const r = record.matrix + 4 * i;
        return ZelMathVectorf(float(r[0]), float(r[1]), float(r[2]));
    };
    Zel4x4Matrix motion(row(0), row(1), row(2), row(3));
    m_window->HandleSpaceEvent(motion, record.button, record.pressed, record.type);
}

// --- The component ---

namespace {

class TIEZelISpaceDriverZelSpaceDriverBase final : public ZelTie<ZelISpaceDriver, ZelSpaceDriverBase> {
public:
    using ZelTie::ZelTie;
    HRESULT RegisterWindow(ZelGraphicWindow* window) override { return m_target->RegisterWindow(window); }
    HRESULT UnregisterWindow(ZelGraphicWindow* window) override { return m_target->UnregisterWindow(window); }
    HRESULT ForceActiveWindow(int announce) override { return m_target->ForceActiveWindow(announce); }
};
const ZelFillDictionary s_driver(ZelSpaceDriverBase::MetaObject(), ZelISpaceDriver::MetaObject(),
                                 ZelMakeTie<TIEZelISpaceDriverZelSpaceDriverBase>);

class ZelSpaceDriverBase_CreateExt : public ZelBaseUnknown {
    ZEL_EXTENSION(ZelSpaceDriverBase_CreateExt, "ZelSpaceDriverBase")
    HRESULT CreateInstance(void** out)
    {
        *out = new ZelSpaceDriverBase;
        return S_OK;
    }
};

class TIEZelICreateInstanceZelSpaceDriverBase_CreateExt final
    : public ZelTie<ZelICreateInstance, ZelSpaceDriverBase_CreateExt> {
public:
    using ZelTie::ZelTie;
    HRESULT CreateInstance(void** out) override { return m_target->CreateInstance(out); }
};
const ZelFillDictionary s_factory(ZelSpaceDriverBase_CreateExt::MetaObject(), ZelICreateInstance::MetaObject(),
                                  ZelMakeTie<TIEZelICreateInstanceZelSpaceDriverBase_CreateExt>);

} // namespace
