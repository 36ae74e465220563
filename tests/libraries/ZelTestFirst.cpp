// Brings a component, and asks for its sibling while it is being loaded, as libraries with extensions of each other's
// classes do.
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelTie.h"

class ZelTestComponent : public ZelBaseUnknown {
    ZEL_CLASS(ZelTestComponent, ZelBaseUnknown)
};

class ZelTestComponentFactory : public ZelBaseUnknown {
    ZEL_EXTENSION(ZelTestComponentFactory, "ZelTestComponent")
    HRESULT CreateInstance(void** out)
    {
        *out = static_cast<ZelBaseUnknown*>(new ZelTestComponent);
        return S_OK;
    }
};

namespace {
class Tie final : public ZelTie<ZelICreateInstance, ZelTestComponentFactory> {
public:
    using ZelTie::ZelTie;
    HRESULT CreateInstance(void** out) override { return m_target->CreateInstance(out); }
};
const ZelFillDictionary factory(ZelTestComponentFactory::MetaObject(), ZelICreateInstance::MetaObject(),
                                ZelMakeTie<Tie>);

const bool hasSibling = ZelGetEntryPoint("ZelTestSecond") != nullptr;
}

extern "C" int FirstHasSibling() { return hasSibling; }
