/*
 * Declares the abstract interface by which a dialog reads, writes, describes and locks
 * visualization settings one at a time. Each setting has a Get, a Set, an Info and a Lock method,
 * and back-face culling alone has a second Get and Set. Values come back through parameters while
 * the HRESULT reports success, so a caller should test it before using them. The class holds no
 * data and fixes only the shape of the calls; ranges, storage and locks are the business of the
 * class that implements it.
 */
#pragma once

#include "platform/framework/ZelBaseUnknown.h"

// Info methods take only a pointer, so the name suffices and this header stays light to include. A
// caller that creates a ZelSettingInfo must include its definition.
class ZelSettingInfo;

// What settings dialogs use: for each setting its value, what is known about it, and its lock. Values out of range and
// locked settings are refused with E_FAIL.
inline constexpr IID IID_ZelIVizVisualizationSettingAtt = {
    0x66AE8229, 0xA3EA, 0x4C08, {0x8F, 0x66, 0x96, 0xA8, 0xDB, 0xF3, 0xC8, 0xA4}};
// Callers reach these methods through the virtual table, whose slots follow the order of
// declaration. Inserting, removing or moving a method shifts the ones after it, so callers and
// implementers built against the old order would no longer agree. A changed method list therefore
// calls for rebuilding both sides, or for a new interface with its own IID.
class ZelIVizVisualizationSettingAtt : public ZelBaseUnknown {
    // Both arguments belong to this interface; one copied from it needs its own class name here
    // and its own IID.
    ZEL_INTERFACE(ZelIVizVisualizationSettingAtt, IID_ZelIVizVisualizationSettingAtt)

    enum ZelFullSceneAntiAliasingMode : unsigned int {
        // The enumerators are numbered by hand and skip 1, so they cannot serve as consecutive
        // indices. A list box with five rows, for example, has to map row 1 to the value 2 and row
        // 4 to the value 5.
        ZelFullSceneAntiAliasingOff = 0,
        ZelFullSceneAntiAliasing2 = 2,
        ZelFullSceneAntiAliasing3 = 3,
        ZelFullSceneAntiAliasing4 = 4,
        ZelFullSceneAntiAliasing5 = 5
    };
    // 0 and 1, 2 and 3 belong together; the switch goes on and off inside its pair.
    enum ZelBackFaceCullingMode : unsigned int { ZelBackFaces0Off, ZelBackFaces1On, ZelBackFaces2On, ZelBackFaces3Off };

    // A switch travels as unsigned char, and the reference binds only to a variable of just that
    // type: passing a bool or an int variable does not compile. The same holds for the other
    // switches below.
    virtual HRESULT GetColorBackgroundMode(unsigned char& value) = 0;
    // The argument is converted before the call, so the implementer's range check sees only what
    // is left of it: 256 arrives as 0 and 257 as 1. Callers holding a wider number should reduce
    // it to 0 or 1 themselves.
    virtual HRESULT SetColorBackgroundMode(unsigned char value) = 0;
    // Reports about the setting, not its value, and so has the same signature for switches,
    // numbers and colours. One dialog helper can use it for any row.
    virtual HRESULT GetColorBackgroundModeInfo(ZelSettingInfo* info) = 0;
    // Since a locked setting refuses its Set with E_FAIL, a dialog that wants to change and lock a
    // value has to call Set first and Lock second.
    virtual HRESULT SetColorBackgroundModeLock(unsigned char on) = 0;

    // A colour comes back in one call through three pointers, unlike the references used for
    // single values. The pointers should go to three different variables: with one address given
    // three times, only the component written last would remain.
    virtual HRESULT GetBackgroundRGB(unsigned int* red, unsigned int* green, unsigned int* blue) = 0;
    // The three parameters have the same type, so swapped components compile without a warning.
    // Keep to red, green, blue, the order used by every colour method here.
    virtual HRESULT SetBackgroundRGB(unsigned int red, unsigned int green, unsigned int blue) = 0;
    virtual HRESULT GetBackgroundRGBInfo(ZelSettingInfo* info) = 0;
    // One lock covers the whole colour; a single component cannot be locked or written alone. To
    // change just the green, read all three, replace one and write all three back.
    virtual HRESULT SetBackgroundRGBLock(unsigned char on) = 0;

    // Separate from the background colour above, with its own value and lock. Writing both takes
    // two calls, and either can be refused while the other goes through.
    virtual HRESULT GetNoShowBackgroundRGB(unsigned int* red, unsigned int* green, unsigned int* blue) = 0;
    virtual HRESULT SetNoShowBackgroundRGB(unsigned int red, unsigned int green, unsigned int blue) = 0;
    virtual HRESULT GetNoShowBackgroundRGBInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetNoShowBackgroundRGBLock(unsigned char on) = 0;

    // The nine colour settings share their four signatures, so a dialog can drive them from one
    // table of member function pointers instead of nine copies of the same code.
    virtual HRESULT GetSelectedElementRGB(unsigned int* red, unsigned int* green, unsigned int* blue) = 0;
    virtual HRESULT SetSelectedElementRGB(unsigned int red, unsigned int green, unsigned int blue) = 0;
    virtual HRESULT GetSelectedElementRGBInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetSelectedElementRGBLock(unsigned char on) = 0;

    // Edges have a colour apart from the one for selected elements, so a dialog that shows them as
    // one choice must write both.
    virtual HRESULT GetSelectedEdgeRGB(unsigned int* red, unsigned int* green, unsigned int* blue) = 0;
    virtual HRESULT SetSelectedEdgeRGB(unsigned int red, unsigned int green, unsigned int blue) = 0;
    virtual HRESULT GetSelectedEdgeRGBInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetSelectedEdgeRGBLock(unsigned char on) = 0;

    virtual HRESULT GetPreselectedElementRGB(unsigned int* red, unsigned int* green, unsigned int* blue) = 0;
    virtual HRESULT SetPreselectedElementRGB(unsigned int red, unsigned int green, unsigned int blue) = 0;
    virtual HRESULT GetPreselectedElementRGBInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetPreselectedElementRGBLock(unsigned char on) = 0;

    // Whole numbers use unsigned int references, so an int variable cannot be passed here
    // directly. Read into an unsigned int and convert afterwards.
    virtual HRESULT GetPreselectedElementLinetype(unsigned int& value) = 0;
    // A negative int converts silently: -1 arrives as 4294967295 where unsigned int has 32 bits.
    // The implementer can then only judge it as a very large number.
    virtual HRESULT SetPreselectedElementLinetype(unsigned int value) = 0;
    virtual HRESULT GetPreselectedElementLinetypeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetPreselectedElementLinetypeLock(unsigned char on) = 0;

    // Colours, unlike the line type above, go back to the pointer form; the two kinds of Get
    // cannot share one function pointer type.
    virtual HRESULT GetUnderIntensifiedRGB(unsigned int* red, unsigned int* green, unsigned int* blue) = 0;
    virtual HRESULT SetUnderIntensifiedRGB(unsigned int red, unsigned int green, unsigned int blue) = 0;
    virtual HRESULT GetUnderIntensifiedRGBInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetUnderIntensifiedRGBLock(unsigned char on) = 0;

    virtual HRESULT GetUpdateNeededRGB(unsigned int* red, unsigned int* green, unsigned int* blue) = 0;
    virtual HRESULT SetUpdateNeededRGB(unsigned int red, unsigned int green, unsigned int blue) = 0;
    virtual HRESULT GetUpdateNeededRGBInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetUpdateNeededRGBLock(unsigned char on) = 0;

    virtual HRESULT GetHandlesRGB(unsigned int* red, unsigned int* green, unsigned int* blue) = 0;
    virtual HRESULT SetHandlesRGB(unsigned int red, unsigned int green, unsigned int blue) = 0;
    virtual HRESULT GetHandlesRGBInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetHandlesRGBLock(unsigned char on) = 0;

    // Border edges are spread over three settings: this switch, a colour and a thickness. Applying
    // all three gives three results, and no method declared here takes them back together, so a
    // dialog should check each and may have to restore the earlier values itself.
    virtual HRESULT GetBorderEdgesMode(unsigned char& value) = 0;
    virtual HRESULT SetBorderEdgesMode(unsigned char value) = 0;
    virtual HRESULT GetBorderEdgesModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetBorderEdgesModeLock(unsigned char on) = 0;

    virtual HRESULT GetBorderEdgesRGB(unsigned int* red, unsigned int* green, unsigned int* blue) = 0;
    virtual HRESULT SetBorderEdgesRGB(unsigned int red, unsigned int green, unsigned int blue) = 0;
    virtual HRESULT GetBorderEdgesRGBInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetBorderEdgesRGBLock(unsigned char on) = 0;

    virtual HRESULT GetBorderEdgesThickness(unsigned int& value) = 0;
    // The thickness is a whole number, so a fraction is cut off before the call: 0.7 would arrive
    // as 0. The millimetre values in LinetypeTable's thicknesses are floats and cannot be passed
    // here as they are.
    virtual HRESULT SetBorderEdgesThickness(unsigned int value) = 0;
    virtual HRESULT GetBorderEdgesThicknessInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetBorderEdgesThicknessLock(unsigned char on) = 0;

    virtual HRESULT GetAllZBufferElementMode(unsigned char& value) = 0;
    virtual HRESULT SetAllZBufferElementMode(unsigned char value) = 0;
    virtual HRESULT GetAllZBufferElementModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetAllZBufferElementModeLock(unsigned char on) = 0;

    // Independent of the full-scene mode further down, which is an enumeration with its own lock;
    // this one is a plain switch.
    virtual HRESULT GetAntiAliasingMode(unsigned char& value) = 0;
    virtual HRESULT SetAntiAliasingMode(unsigned char value) = 0;
    virtual HRESULT GetAntiAliasingModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetAntiAliasingModeLock(unsigned char on) = 0;

    // The value is a float, and a double variable cannot bind to the reference. Compare results
    // with float constants, because 0.1f and the double 0.1 are different numbers.
    virtual HRESULT GetAntiAliasingOffset(float& value) = 0;
    virtual HRESULT SetAntiAliasingOffset(float value) = 0;
    virtual HRESULT GetAntiAliasingOffsetInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetAntiAliasingOffsetLock(unsigned char on) = 0;

    // Needs a variable of the enumeration type; an unsigned int does not bind, although the
    // enumeration is stored as one.
    virtual HRESULT GetFullSceneAntiAliasingMode(ZelFullSceneAntiAliasingMode& value) = 0;
    // A number from a file or a list needs a cast to get here, and the cast checks nothing: 1 can
    // be cast although no enumerator has that value. The result of the call must therefore be
    // looked at.
    virtual HRESULT SetFullSceneAntiAliasingMode(ZelFullSceneAntiAliasingMode value) = 0;
    virtual HRESULT GetFullSceneAntiAliasingModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFullSceneAntiAliasingModeLock(unsigned char on) = 0;

    virtual HRESULT GetStereoMode(unsigned char& value) = 0;
    virtual HRESULT SetStereoMode(unsigned char value) = 0;
    virtual HRESULT GetStereoModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetStereoModeLock(unsigned char on) = 0;

    virtual HRESULT GetDisplayCurrentScale(unsigned char& value) = 0;
    virtual HRESULT SetDisplayCurrentScale(unsigned char value) = 0;
    virtual HRESULT GetDisplayCurrentScaleInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetDisplayCurrentScaleLock(unsigned char on) = 0;

    virtual HRESULT GetPreSelectionMode(unsigned char& value) = 0;
    virtual HRESULT SetPreSelectionMode(unsigned char value) = 0;
    virtual HRESULT GetPreSelectionModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetPreSelectionModeLock(unsigned char on) = 0;

    // The name differs from the next setting's only by its ending, but this is the switch and the
    // next is the float. A time passed here by mistake still compiles and is cut to a whole
    // number: 0.5 becomes 0.
    virtual HRESULT GetOtherSelectionTimeoutActivity(unsigned char& value) = 0;
    virtual HRESULT SetOtherSelectionTimeoutActivity(unsigned char value) = 0;
    virtual HRESULT GetOtherSelectionTimeoutActivityInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetOtherSelectionTimeoutActivityLock(unsigned char on) = 0;

    virtual HRESULT GetOtherSelectionTimeout(float& value) = 0;
    virtual HRESULT SetOtherSelectionTimeout(float value) = 0;
    virtual HRESULT GetOtherSelectionTimeoutInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetOtherSelectionTimeoutLock(unsigned char on) = 0;

    virtual HRESULT GetNoZBufferSelectionMode(unsigned char& value) = 0;
    virtual HRESULT SetNoZBufferSelectionMode(unsigned char value) = 0;
    virtual HRESULT GetNoZBufferSelectionModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetNoZBufferSelectionModeLock(unsigned char on) = 0;

    virtual HRESULT GetBoundingBoxSelectionMode(unsigned char& value) = 0;
    virtual HRESULT SetBoundingBoxSelectionMode(unsigned char value) = 0;
    virtual HRESULT GetBoundingBoxSelectionModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetBoundingBoxSelectionModeLock(unsigned char on) = 0;

    // A whole number among switches: the selection settings before it and the drill settings after
    // it use unsigned char, except for the timeout, which is a float.
    virtual HRESULT GetMaxSelectionMove(unsigned int& value) = 0;
    virtual HRESULT SetMaxSelectionMove(unsigned int value) = 0;
    virtual HRESULT GetMaxSelectionMoveInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetMaxSelectionMoveLock(unsigned char on) = 0;

    virtual HRESULT GetDisplayDrillList(unsigned char& value) = 0;
    virtual HRESULT SetDisplayDrillList(unsigned char value) = 0;
    virtual HRESULT GetDisplayDrillListInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetDisplayDrillListLock(unsigned char on) = 0;

    virtual HRESULT GetAuxiliaryDrillViewer(unsigned char& value) = 0;
    virtual HRESULT SetAuxiliaryDrillViewer(unsigned char value) = 0;
    virtual HRESULT GetAuxiliaryDrillViewerInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetAuxiliaryDrillViewerLock(unsigned char on) = 0;

    virtual HRESULT GetFaceHLDrill(unsigned char& value) = 0;
    virtual HRESULT SetFaceHLDrill(unsigned char value) = 0;
    virtual HRESULT GetFaceHLDrillInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFaceHLDrillLock(unsigned char on) = 0;

    virtual HRESULT GetDisplayImmersiveDrillViewer(unsigned char& value) = 0;
    virtual HRESULT SetDisplayImmersiveDrillViewer(unsigned char value) = 0;
    virtual HRESULT GetDisplayImmersiveDrillViewerInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetDisplayImmersiveDrillViewerLock(unsigned char on) = 0;

    virtual HRESULT GetGravity(unsigned char& value) = 0;
    virtual HRESULT SetGravity(unsigned char value) = 0;
    virtual HRESULT GetGravityInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetGravityLock(unsigned char on) = 0;

    // The axis is passed as a number and not as a direction vector, and it is separate from the
    // Gravity switch. Changing the axis does not call for a write to the switch, and each has its
    // own lock.
    virtual HRESULT GetGravityAxis(unsigned int& value) = 0;
    virtual HRESULT SetGravityAxis(unsigned int value) = 0;
    virtual HRESULT GetGravityAxisInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetGravityAxisLock(unsigned char on) = 0;

    virtual HRESULT GetFollowGroundMode(unsigned char& value) = 0;
    virtual HRESULT SetFollowGroundMode(unsigned char value) = 0;
    virtual HRESULT GetFollowGroundModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFollowGroundModeLock(unsigned char on) = 0;

    // Being a float, a negative altitude reaches the implementer with its sign, unlike a negative
    // number given to the unsigned settings.
    virtual HRESULT GetFollowGroundAltitude(float& value) = 0;
    virtual HRESULT SetFollowGroundAltitude(float value) = 0;
    virtual HRESULT GetFollowGroundAltitudeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFollowGroundAltitudeLock(unsigned char on) = 0;

    virtual HRESULT GetViewpointAnimationMode(unsigned char& value) = 0;
    virtual HRESULT SetViewpointAnimationMode(unsigned char value) = 0;
    virtual HRESULT GetViewpointAnimationModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetViewpointAnimationModeLock(unsigned char on) = 0;

    virtual HRESULT GetRotationSphereMode(unsigned char& value) = 0;
    virtual HRESULT SetRotationSphereMode(unsigned char value) = 0;
    virtual HRESULT GetRotationSphereModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetRotationSphereModeLock(unsigned char on) = 0;

    virtual HRESULT GetFlyCollisionMode(unsigned char& value) = 0;
    virtual HRESULT SetFlyCollisionMode(unsigned char value) = 0;
    virtual HRESULT GetFlyCollisionModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFlyCollisionModeLock(unsigned char on) = 0;

    // No enumeration goes with this number, so the compiler accepts any unsigned int. Only the
    // returned HRESULT tells whether the value was taken.
    virtual HRESULT GetFlyCollisionType(unsigned int& value) = 0;
    virtual HRESULT SetFlyCollisionType(unsigned int value) = 0;
    virtual HRESULT GetFlyCollisionTypeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFlyCollisionTypeLock(unsigned char on) = 0;

    // The fly collision group mixes three types: unsigned char for the mode, unsigned int for the
    // type and float for this radius. Generic dialog code has to pick the variable by setting, not
    // by group.
    virtual HRESULT GetFlyCollisionSphereRadius(float& value) = 0;
    virtual HRESULT SetFlyCollisionSphereRadius(float value) = 0;
    virtual HRESULT GetFlyCollisionSphereRadiusInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFlyCollisionSphereRadiusLock(unsigned char on) = 0;

    virtual HRESULT GetFlySensitivity(unsigned int& value) = 0;
    virtual HRESULT SetFlySensitivity(unsigned int value) = 0;
    virtual HRESULT GetFlySensitivityInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFlySensitivityLock(unsigned char on) = 0;

    // This mode is an unsigned int, whereas FlyCollisionMode and MinimumFPSMode are unsigned char.
    // Code written for those does not compile for this Get without another variable type.
    virtual HRESULT GetFlySpeedMode(unsigned int& value) = 0;
    virtual HRESULT SetFlySpeedMode(unsigned int value) = 0;
    virtual HRESULT GetFlySpeedModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFlySpeedModeLock(unsigned char on) = 0;

    // FlySpeed and FlySpeedMode are two settings that both take an unsigned int, so the compiler
    // does not notice if they are mixed up.
    virtual HRESULT GetFlySpeed(unsigned int& value) = 0;
    virtual HRESULT SetFlySpeed(unsigned int value) = 0;
    virtual HRESULT GetFlySpeedInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetFlySpeedLock(unsigned char on) = 0;

    virtual HRESULT GetMouseSpeedValue(unsigned int& value) = 0;
    virtual HRESULT SetMouseSpeedValue(unsigned int value) = 0;
    virtual HRESULT GetMouseSpeedValueInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetMouseSpeedValueLock(unsigned char on) = 0;

    // Only whole numbers fit, so 22.5 would arrive as 22.
    virtual HRESULT GetKeyboardRotationAngleValue(unsigned int& value) = 0;
    virtual HRESULT SetKeyboardRotationAngleValue(unsigned int value) = 0;
    virtual HRESULT GetKeyboardRotationAngleValueInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetKeyboardRotationAngleValueLock(unsigned char on) = 0;

    virtual HRESULT GetOcclusionCullingMode(unsigned char& value) = 0;
    virtual HRESULT SetOcclusionCullingMode(unsigned char value) = 0;
    virtual HRESULT GetOcclusionCullingModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetOcclusionCullingModeLock(unsigned char on) = 0;

    // The 3D accuracy is held in four settings: this switch and three floats, for proportional,
    // fixed and curve accuracy. All three floats can be read and written whatever the switch says,
    // as far as these signatures go, so a dialog can keep showing the one not in use.
    virtual HRESULT GetViz3DAccuracyMode(unsigned char& value) = 0;
    virtual HRESULT SetViz3DAccuracyMode(unsigned char value) = 0;
    virtual HRESULT GetViz3DAccuracyModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetViz3DAccuracyModeLock(unsigned char on) = 0;

    virtual HRESULT GetViz3DProportionnalAccuracy(float& value) = 0;
    virtual HRESULT SetViz3DProportionnalAccuracy(float value) = 0;
    virtual HRESULT GetViz3DProportionnalAccuracyInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetViz3DProportionnalAccuracyLock(unsigned char on) = 0;

    virtual HRESULT GetViz3DFixedAccuracy(float& value) = 0;
    virtual HRESULT SetViz3DFixedAccuracy(float value) = 0;
    virtual HRESULT GetViz3DFixedAccuracyInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetViz3DFixedAccuracyLock(unsigned char on) = 0;

    virtual HRESULT GetViz3DCurveAccuracy(float& value) = 0;
    virtual HRESULT SetViz3DCurveAccuracy(float value) = 0;
    virtual HRESULT GetViz3DCurveAccuracyInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetViz3DCurveAccuracyLock(unsigned char on) = 0;

    // The 2D group has no curve accuracy, so it has three settings where 3D has four. Code that
    // handles both groups in one loop must leave that one out for 2D.
    virtual HRESULT GetViz2DAccuracyMode(unsigned char& value) = 0;
    virtual HRESULT SetViz2DAccuracyMode(unsigned char value) = 0;
    virtual HRESULT GetViz2DAccuracyModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetViz2DAccuracyModeLock(unsigned char on) = 0;

    virtual HRESULT GetViz2DProportionnalAccuracy(float& value) = 0;
    virtual HRESULT SetViz2DProportionnalAccuracy(float value) = 0;
    virtual HRESULT GetViz2DProportionnalAccuracyInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetViz2DProportionnalAccuracyLock(unsigned char on) = 0;

    virtual HRESULT GetViz2DFixedAccuracy(float& value) = 0;
    virtual HRESULT SetViz2DFixedAccuracy(float value) = 0;
    virtual HRESULT GetViz2DFixedAccuracyInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetViz2DFixedAccuracyLock(unsigned char on) = 0;

    // Static and dynamic values are separate settings here and in the culling pair below, so
    // copying one to the other takes a Get and a Set.
    virtual HRESULT GetStaticLOD(float& value) = 0;
    virtual HRESULT SetStaticLOD(float value) = 0;
    virtual HRESULT GetStaticLODInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetStaticLODLock(unsigned char on) = 0;

    virtual HRESULT GetDynamicLOD(float& value) = 0;
    virtual HRESULT SetDynamicLOD(float value) = 0;
    virtual HRESULT GetDynamicLODInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetDynamicLODLock(unsigned char on) = 0;

    // Unlike the LOD pair, which uses floats, culling takes whole numbers: 2.9 given to this Set
    // would arrive as 2.
    virtual HRESULT GetStaticCull(unsigned int& value) = 0;
    virtual HRESULT SetStaticCull(unsigned int value) = 0;
    virtual HRESULT GetStaticCullInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetStaticCullLock(unsigned char on) = 0;

    virtual HRESULT GetDynamicCull(unsigned int& value) = 0;
    virtual HRESULT SetDynamicCull(unsigned int value) = 0;
    virtual HRESULT GetDynamicCullInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetDynamicCullLock(unsigned char on) = 0;

    virtual HRESULT GetTransparencyMode(unsigned char& value) = 0;
    virtual HRESULT SetTransparencyMode(unsigned char value) = 0;
    virtual HRESULT GetTransparencyModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetTransparencyModeLock(unsigned char on) = 0;

    // Whether a minimum rate applies and how high it is are two settings, so the number can be
    // kept while the switch is off. A dialog that changes both should check both results, since a
    // lock on one does not show in the other's answer.
    virtual HRESULT GetMinimumFPSMode(unsigned char& value) = 0;
    virtual HRESULT SetMinimumFPSMode(unsigned char value) = 0;
    virtual HRESULT GetMinimumFPSModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetMinimumFPSModeLock(unsigned char on) = 0;

    virtual HRESULT GetNumberOfMinimumFPS(unsigned int& value) = 0;
    virtual HRESULT SetNumberOfMinimumFPS(unsigned int value) = 0;
    virtual HRESULT GetNumberOfMinimumFPSInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetNumberOfMinimumFPSLock(unsigned char on) = 0;

    virtual HRESULT GetMinimumSpaceFPSMode(unsigned char& value) = 0;
    virtual HRESULT SetMinimumSpaceFPSMode(unsigned char value) = 0;
    virtual HRESULT GetMinimumSpaceFPSModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetMinimumSpaceFPSModeLock(unsigned char on) = 0;

    // Has the same signatures as NumberOfMinimumFPS, so confusing the two compiles. Each number
    // goes with the switch declared just before it.
    virtual HRESULT GetNumberOfMinimumSpaceFPS(unsigned int& value) = 0;
    virtual HRESULT SetNumberOfMinimumSpaceFPS(unsigned int value) = 0;
    virtual HRESULT GetNumberOfMinimumSpaceFPSInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetNumberOfMinimumSpaceFPSLock(unsigned char on) = 0;

    virtual HRESULT GetIsoparGenerationMode(unsigned char& value) = 0;
    virtual HRESULT SetIsoparGenerationMode(unsigned char value) = 0;
    virtual HRESULT GetIsoparGenerationModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetIsoparGenerationModeLock(unsigned char on) = 0;

    // The count is separate from the generation switch; writing a number here does not pass
    // through SetIsoparGenerationMode.
    virtual HRESULT GetNbIsopars(unsigned int& value) = 0;
    virtual HRESULT SetNbIsopars(unsigned int value) = 0;
    virtual HRESULT GetNbIsoparsInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetNbIsoparsLock(unsigned char on) = 0;

    virtual HRESULT GetTwoSideLightingMode(unsigned char& value) = 0;
    virtual HRESULT SetTwoSideLightingMode(unsigned char value) = 0;
    virtual HRESULT GetTwoSideLightingModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetTwoSideLightingModeLock(unsigned char on) = 0;

    // Two overloads share this name, and the type of the variable chooses between them: an
    // unsigned char gets the plain switch, a ZelBackFaceCullingMode the full mode with its pair.
    // Taking the method's address needs a cast to say which one is meant.
    virtual HRESULT GetBackFaceCullingMode(unsigned char& value) = 0;
    // Changes on or off but stays in the pair: from mode 0 switching on gives 1, and from mode 3
    // it gives 2. A plain number such as 1 lands here, because an int does not convert to an
    // enumeration by itself.
    virtual HRESULT SetBackFaceCullingMode(unsigned char value) = 0;
    // Do not derive on or off from the lowest bit or from being non-zero: modes 1 and 2 are on, 0
    // and 3 are off.
    virtual HRESULT GetBackFaceCullingMode(ZelBackFaceCullingMode& value) = 0;
    // This is the form that can move from one pair to the other, for example from 1 to 2, since
    // the switch above stays inside its pair.
    virtual HRESULT SetBackFaceCullingMode(ZelBackFaceCullingMode value) = 0;
    virtual HRESULT GetBackFaceCullingModeInfo(ZelSettingInfo* info) = 0;
    // There is one Info and one Lock for both forms, so a lock refuses the switch and the full
    // mode alike.
    virtual HRESULT SetBackFaceCullingModeLock(unsigned char on) = 0;

    virtual HRESULT GetLightViewerMode(unsigned char& value) = 0;
    virtual HRESULT SetLightViewerMode(unsigned char value) = 0;
    virtual HRESULT GetLightViewerModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetLightViewerModeLock(unsigned char on) = 0;

    virtual HRESULT GetLineicWqsMode(unsigned char& value) = 0;
    virtual HRESULT SetLineicWqsMode(unsigned char value) = 0;
    virtual HRESULT GetLineicWqsModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetLineicWqsModeLock(unsigned char on) = 0;

    virtual HRESULT GetShaderMode(unsigned char& value) = 0;
    virtual HRESULT SetShaderMode(unsigned char value) = 0;
    virtual HRESULT GetShaderModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetShaderModeLock(unsigned char on) = 0;

    virtual HRESULT GetHaloMode(unsigned char& value) = 0;
    virtual HRESULT SetHaloMode(unsigned char value) = 0;
    virtual HRESULT GetHaloModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetHaloModeLock(unsigned char on) = 0;

    // The accurate picking window further down has its own size and lock, with the same signatures
    // as this one; writing one does not write the other.
    virtual HRESULT GetPickingWindowSize(unsigned int& value) = 0;
    virtual HRESULT SetPickingWindowSize(unsigned int value) = 0;
    virtual HRESULT GetPickingWindowSizeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetPickingWindowSizeLock(unsigned char on) = 0;

    virtual HRESULT GetAccuratePickingMode(unsigned char& value) = 0;
    virtual HRESULT SetAccuratePickingMode(unsigned char value) = 0;
    virtual HRESULT GetAccuratePickingModeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetAccuratePickingModeLock(unsigned char on) = 0;

    virtual HRESULT GetAccuratePickingWindowSize(unsigned int& value) = 0;
    virtual HRESULT SetAccuratePickingWindowSize(unsigned int value) = 0;
    virtual HRESULT GetAccuratePickingWindowSizeInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetAccuratePickingWindowSizeLock(unsigned char on) = 0;

    // Implementers must match this spelling exactly. A method named differently would not override
    // this one, and the class would stay abstract and could not be created.
    virtual HRESULT GetMouseDoubleClicDelay(unsigned int& value) = 0;
    virtual HRESULT SetMouseDoubleClicDelay(unsigned int value) = 0;
    virtual HRESULT GetMouseDoubleClicDelayInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetMouseDoubleClicDelayLock(unsigned char on) = 0;

    // Takes an unsigned int, although many on/off settings here use unsigned char, so a dialog
    // needs a different variable for it.
    virtual HRESULT GetAmbientActivation(unsigned int& value) = 0;
    virtual HRESULT SetAmbientActivation(unsigned int value) = 0;
    virtual HRESULT GetAmbientActivationInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetAmbientActivationLock(unsigned char on) = 0;

    // The three lighting defaults, this one, the specular coefficient and the shininess, are
    // separate floats with separate locks. A dialog that offers them as one preset needs three
    // writes and may see some of them refused.
    virtual HRESULT GetDefaultDiffuseAmbientCoefficient(float& value) = 0;
    virtual HRESULT SetDefaultDiffuseAmbientCoefficient(float value) = 0;
    virtual HRESULT GetDefaultDiffuseAmbientCoefficientInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetDefaultDiffuseAmbientCoefficientLock(unsigned char on) = 0;

    virtual HRESULT GetDefaultSpecularCoefficient(float& value) = 0;
    virtual HRESULT SetDefaultSpecularCoefficient(float value) = 0;
    virtual HRESULT GetDefaultSpecularCoefficientInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetDefaultSpecularCoefficientLock(unsigned char on) = 0;

    virtual HRESULT GetDefaultShininess(float& value) = 0;
    virtual HRESULT SetDefaultShininess(float value) = 0;
    virtual HRESULT GetDefaultShininessInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetDefaultShininessLock(unsigned char on) = 0;

    virtual HRESULT GetOpaqueFaces(unsigned char& value) = 0;
    virtual HRESULT SetOpaqueFaces(unsigned char value) = 0;
    virtual HRESULT GetOpaqueFacesInfo(ZelSettingInfo* info) = 0;
    // Methods added after this one leave the slots before them where they are. They still break
    // implementers at build time if they are pure, because each class then has to define them
    // before it can be created.
    virtual HRESULT SetOpaqueFacesLock(unsigned char on) = 0;
};
