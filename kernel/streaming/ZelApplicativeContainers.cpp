#include "kernel/streaming/ZelApplicativeContainers.h"

#include "kernel/reps/ZelRep.h"
#include "kernel/settings/ZelIVisWQSAdhesionSettingAtt.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelIWQSErrorReporter.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWQSTestContainer.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelTie.h"
#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

// The components are empty classes that other modules extend with the two interfaces.
#define COMPONENT(Name)                                                                                                \
    class Name : public ZelBaseUnknown {                                                                               \
        ZEL_CLASS(Name, ZelBaseUnknown)                                                                                \
    };                                                                                                                 \
    ZEL_COMPONENT(Name, Name)
COMPONENT(Yx_Model_CommentPage)
COMPONENT(Yx_Model_Qzv)
COMPONENT(Kq_MBQ)
COMPONENT(YxKq_RWK)
COMPONENT(Voxels)
COMPONENT(TSTForVisuContainer)
#undef COMPONENT

namespace {
constexpr const char *testComponent = "TSTForVisuContainer", *settingsComponent = "ZelVisWQSAdhesionSettingCtrl";
constexpr unsigned int lowByte = 0xFF;

// A switch that was never stored is on.
bool IsEnabled(int index)
{
    if (index == ZelGetWQSAdhesionCount()) return (ZelGetWQS_TSTForVisuContainer() & lowByte) != 0;
    const int stored = ZelGetWQSRepositoryValue(ZelGetWQSAdhesionName(index), 1);
    return (unsigned(stored) & lowByte) != 0; // also when nobody can read it
}

bool NeedsModel(std::string_view component) { return component != "Voxels" && component != testComponent; }

template<class Interface> ZelRef<Interface> Instantiate(const char* component)
{
    void* found = nullptr;
    if (ZelInstantiateComponent(component, Interface::ClassId(), &found) < 0) return {};
    return ZelRef<Interface>::Take(static_cast<Interface*>(static_cast<ZelBaseUnknown*>(found)));
}
}

// --- Switches ---

#define SWITCH(Name)                                                                                                   \
    unsigned int ZelGetWQS_##Name()                                                                                    \
    {                                                                                                                  \
        const auto settings = Instantiate<ZelIVisWQSAdhesionSettingAtt>(settingsComponent);                            \
        unsigned char on = 0;                                                                                          \
        if (settings) settings->Get##Name(on);                                                                         \
        return on;                                                                                                     \
    }                                                                                                                  \
    HRESULT ZelSetWQS_##Name(const unsigned int on)                                                                    \
    {                                                                                                                  \
        const auto settings = Instantiate<ZelIVisWQSAdhesionSettingAtt>(settingsComponent);                            \
        return settings ? settings->Set##Name(static_cast<unsigned char>(on)) : E_FAIL;                                \
    }
SWITCH(Yx_Model_CommentPage)
SWITCH(Yx_Model_Qzv)
SWITCH(Kq_MBQ)
SWITCH(YxKq_RWK)
SWITCH(Voxels)
#undef SWITCH

// --- Writing and reading ---

HRESULT ZelFetchApplicativeContainers(ZelRep* rep, ZelWQSContainer* container, ZelBaseUnknown* model)
{
    if (!container) return E_INVALIDARG;
    if (!ZelGetWQSAdhesionActivated()) return S_FALSE;
    if (!model && rep && rep->GetIdentificator()) model = rep->GetIdentificator()->GetId();

    ZelWQSContainer* all = nullptr;
    std::vector<std::string> written;
    for (int i = 0; i <= ZelGetWQSAdhesionCount(); ++i) {
        const char* name = i < ZelGetWQSAdhesionCount() ? ZelGetWQSAdhesionName(i) : testComponent;
        if (!IsEnabled(i) || (!model && NeedsModel(name))) continue;
        const ZelRef<ZelIWQSContainer> component = Instantiate<ZelIWQSContainer>(name);
        if (!component) continue; // its module isn't there
        if (!all) all = container->CreateChildContainer(ZelWqsApplicative);
        if (!all) return E_FAIL;
        ZelWQSContainer* own = all->CreateChildContainer(name);
        if (component->Stream(own, model, rep) >= 0) {
            written.emplace_back(name);
        } else {
            std::fprintf(stderr, "The data of %s couldn't be written into the scene's file\n", name);
            ZelReportWqsError(name);
            delete own;
        }
    }
    if (!all) return S_OK;
    ZelStreamer* names = all->GetDataStreamer();
    if (!names) return E_FAIL;
    names->WriteInt(int(written.size()), 1);
    for (const std::string& name : written) names->WriteString(name.c_str());
    return S_OK;
}

HRESULT ZelLoadApplicativeContainers(ZelRep* rep, ZelBaseUnknown* model, ZelWQSContainer* container,
                                     const ZelListValZelUnicodeString* names)
{
    if (!container) return E_INVALIDARG;
    ZelWQSContainer* all = container->GetChildContainer(ZelWqsApplicative);
    ZelStreamer* listed = all ? all->GetDataStreamer() : nullptr;
    if (!listed) return S_FALSE;
    int stored = 0;
    listed->ReadInt(stored);
    const int count = listed->CheckCount(stored, 1);
    for (int i = 0; i < count; ++i) {
        std::string name;
        listed->ReadString(name);
        if (listed->IsCorrupted()) return E_FAIL;
        // The name comes from a file: only these are ever made.
        bool isOurs = name == testComponent;
        for (const char* known : ZelVizWQSAdhesions) isOurs |= name == known;
        if (!isOurs || (names && !names->Locate(ZelUnicodeString(name.c_str())))) continue;
        ZelWQSContainer* own = all->GetChildContainer(name.c_str());
        const ZelRef<ZelIUVRContainerUnstream> component =
            own ? Instantiate<ZelIUVRContainerUnstream>(name.c_str()) : ZelRef<ZelIUVRContainerUnstream>();
        if (component) component->UnStream(own, model, rep);
    }
    return S_OK;
}
