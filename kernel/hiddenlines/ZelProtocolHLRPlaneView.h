#pragma once

#include "kernel/core/ZelVizBaseCodeExtension.h"
#include "kernel/core/ZelVizBaseCodeExtensionID.h"

class ZelHLRPlaneView;

inline constexpr IID IID_ZelIHLRPlaneView = ZelNameId("ZelIHLRPlaneView");
inline constexpr IID IID_ZelIHLRExact = ZelNameId("ZelIHLRExact");

// An engine that removes hidden lines, brought by the library of a rep class.
class ZelProtocolHLRPlaneView : public ZelVizBaseCodeExtension {
    ZEL_CLASS(ZelProtocolHLRPlaneView, ZelVizBaseCodeExtension)
    inline static ZelVizBaseCodeExtensionID _ZelProtocolHLRPlaneViewID{nullptr, nullptr, "ZelProtocolHLRPlaneView",
                                                                       nullptr};
    ZelVizBaseCodeExtensionID* GetID() override { return GetIDFor(_ZelProtocolHLRPlaneViewID); }

    virtual ZelHLRPlaneView* CreateHLRPlaneView() = 0; // for the caller to delete; null: not for this rep
};

class ZelIHLRPlaneView : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIHLRPlaneView, IID_ZelIHLRPlaneView)
};

// Of the model objects behind reps whose exact geometry an engine can read.
class ZelIHLRExact : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIHLRExact, IID_ZelIHLRExact)
};
