// The user's choices for display, selection, navigation and speed, each through functions of its own. The first call
// reads them from the repository; from then on a getter costs a load from memory and suits every frame.
//
// Viewers take colours, anti-aliasing, transparency, static LOD and culling when they are made: open ones keep theirs.
// Stereo, halos, occlusion culling, two-sided and ambient light, the default coefficients of materials, the light
// viewer, preselection with its look, selection by boxes, its limits of time and motion, the undo mode and drilling are
// for applications to act upon. The offset of anti-aliasing, outlines, the compass and isoparametric lines are only
// kept.
#pragma once

class ZelSettingRepository;

unsigned int ZelGetSettingsStamp(); // changes whenever one of them does

// Colours
int ZelGetColorBackgroundMode();
void ZelGetBackgroundRGB(unsigned int* red, unsigned int* green, unsigned int* blue);
void ZelGetNoShowBackgroundRGB(unsigned int* red, unsigned int* green, unsigned int* blue);
void ZelGetSelectedElementRGB(unsigned int* red, unsigned int* green, unsigned int* blue);
void ZelGetSelectedEdgeRGB(unsigned int* red, unsigned int* green, unsigned int* blue);
void ZelGetPreselectedElementRGB(unsigned int* red, unsigned int* green, unsigned int* blue);
int ZelGetPreselectedElement(); // the line type, 1 to 7
void ZelGetUnderIntensifiedRGB(unsigned int* red, unsigned int* green, unsigned int* blue);
void ZelGetUpdateNeededRGB(unsigned int* red, unsigned int* green, unsigned int* blue);
void ZelGetHandlesRGB(unsigned int* red, unsigned int* green, unsigned int* blue);

// Drawing of faces and edges
int ZelGetBorderEdgesMode();
void ZelGetBorderEdgesRGB(unsigned int* red, unsigned int* green, unsigned int* blue);
int ZelGetBorderEdgesThickness();
int ZelGetAllZBufferElementMode();
int ZelGetAntiAliasingMode();
float ZelGetAntiAliasingOffset();
int ZelGetFullSceneAntiAliasingMode(); // 0, 2, 3, 4 or 5
int ZelGetStereoMode();
int ZelGetDisplayCurrentScale();

// Selection
int ZelGetPreSelectionMode();
int ZelGetOtherSelectionTimeoutActivity();
float ZelGetOtherSelectionTimeout(); // seconds
int ZelGetNoZBufferSelectionMode();
int ZelGetBoundingBoxSelectionMode();
int ZelGetMaxSelectionMove();
int ZelGetDisplayDrillList();
int ZelGetAuxiliaryDrillViewer();
int ZelGetFaceHLDrill();
int ZelGetDisplayImmersiveDrillViewer();

// Navigation
int ZelGetGravity();     // 2 for on, else 0
int ZelGetGravityAxis(); // 0 z, 1 x, 2 y
int ZelGetFollowGroundMode();
float ZelGetFollowGroundAltitude();
int ZelGetViewpointAnimationMode();
int ZelGetRotationSphereMode();
int ZelGetFlyCollisionMode();
int ZelGetFlyCollisionType(); // 0 or 1
float ZelGetFlyCollisionShereRadius();
int ZelGetFlySensitivity();
int ZelGetFlySpeedMode(); // 0 by the distance, right in any unit, or 1 by ZelGetFlySpeed
int ZelGetFlySpeed();     // units of the model for each step
int ZelGetMouseSpeedValue();
int ZelGetKeyboardRotationAngleValue();

// Performance and accuracy
int ZelGetOcclusionCullingMode();
int ZelGet3DAccuracyMode();            // 0 proportional, 1 fixed
float ZelGet3DProportionnalAccuracy(); // in percent of the size of each curve, right in any unit
float ZelGet3DFixedAccuracy();         // in units of the model, at least 0.01: too coarse for models in metres
float ZelGet3DCurveAccuracy();         // a ratio, 0.1 to 1
float ZelGetRealYx3DCurveAccuracy();   // the same ratio, stretched to 0.3 to 1
int ZelGet2DAccuracyMode();            // 0 proportional, 1 fixed
float ZelGet2DProportionnalAccuracy(); // these two as in 3D
float ZelGet2DFixedAccuracy();
float ZelGetStaticLOD();
float ZelGetDynamicLOD(); // read with the first viewer; then ZelVizViewer::SetSessionDynamicQuality counts
int ZelGetStaticCull();
int ZelGetDynamicCull();
int ZelGetTransparencyMode();
int ZelGetMinimumFPSMode(); // the one for space devices while one is active
int ZelGetNumberOfMinimumFPS();
int ZelGetMinimumSpaceFPSMode();
int ZelGetNumberOfMinimumSpaceFPS();
int ZelGetIsoparGeneration();        // as it was when the session began
int ZelGetInstantIsoparGeneration(); // as it is now
int ZelGetNbIsopars();
int ZelGetTwoSideLightingMode();
int ZelGetBackFaceCullingMode(); // 0 to 3
int ZelGetLightViewerMode();
int ZelGetLineicWqsMode(); // 1: scene files get axes and custom reps, whatever they were asked for
int ZelGetShaderMode();    // always 0: shaders are off, whatever is stored
int ZelGetHaloMode();

// Picking and mouse
// Pixels, 1 to 100: clicks find edges so far beside the pointer, of small parts side by side often the neighbour's.
int ZelGetPickingWindowSize();
int ZelGetAccuratePickingMode(); // 1: looks closely first; one pixel of motion, not four, looks anew or drags
// So closely, at most the size above. Clicks beside the middle of a thick line or a symbol find what lies behind it,
// unless this is half its size.
int ZelGetAccuratePickingWindowSize();
int ZelGetMouseDoubleClicDelay(); // milliseconds

// Materials
int ZelGetAmbientActivation();
float ZelGetDefaultDiffuseAmbientCoefficient();
float ZelGetDefaultSpecularCoefficient();
float ZelGetDefaultShininess();
int ZelGetOpaqueFaces();

// Without a place in the settings dialogs
int ZelGetOutline();
int ZelGetCompassConfiguration();
int ZelGetAnimationEdgeMode();
int ZelGetHiddenEdgeMode();
int ZelGetUndoMode();
int ZelGetSharpeSmoothEdgesRatio();
int ZelGetAxisSystemLength();

// Never stored: they last as long as the process. In views of edges, the new mode finds the faces beside a clicked
// edge; those of light scenes don't know their edges, so that others behind them come along.
enum ZelVizFacesSelectionModeInWireframe : int { ZelVizFacesSelectedAsBefore = 0, ZelVizFacesSelectedByNewMode = 2 };
enum ZelVizUsePickingWindowSizeForFaces : int { ZelVizNoPickingWindowForFaces = 0, ZelVizPickingWindowForFaces = 2 };
ZelVizFacesSelectionModeInWireframe ZelGetNewFacesSelectionForWireframeMode();
void ZelSetNewFacesSelectionForWireframeMode(ZelVizFacesSelectionModeInWireframe mode);
ZelVizUsePickingWindowSizeForFaces ZelGetUsePickingWindowSizeForFaces(); // only kept
void ZelSetUsePickingWindowSizeForFaces(ZelVizUsePickingWindowSizeForFaces mode);
float ZelGetTargetSagForMesh0();
void ZelSetTargetSagForMesh0(float sag);
int ZelGetExternalDiscretizationMode();
void ZelSetExternalDiscretizationMode(int mode);
int ZelGetUVMesh0Mode();
void ZelSetUVMesh0Mode(int mode);
int ZelGetWysiwygMode(); // 0 to 2
void ZelSetWysiwygMode(int mode);
void SetSpaceDeviceActive(int on);

// Setters change nothing when the value is out of its range or the setting is locked.
void ZelSetColorBackgroundMode(int on);
void ZelSetBackgroundRGB(unsigned int red, unsigned int green, unsigned int blue);
void ZelSetNoShowBackgroundRGB(unsigned int red, unsigned int green, unsigned int blue);
void ZelSetSelectedElementRGB(unsigned int red, unsigned int green, unsigned int blue);
void ZelSetSelectedEdgeRGB(unsigned int red, unsigned int green, unsigned int blue);
void ZelSetPreselectedElementRGB(unsigned int red, unsigned int green, unsigned int blue);
void ZelSetPreselectedElement(int value);
void ZelSetUnderIntensifiedRGB(unsigned int red, unsigned int green, unsigned int blue);
void ZelSetUpdateNeededRGB(unsigned int red, unsigned int green, unsigned int blue);
void ZelSetHandlesRGB(unsigned int red, unsigned int green, unsigned int blue);
void ZelSetBorderEdgesMode(int on);
void ZelSetBorderEdgesRGB(unsigned int red, unsigned int green, unsigned int blue);
void ZelSetBorderEdgesThickness(int value);
void ZelSetAllZBufferElementMode(int on);
void ZelSetAntiAliasingMode(int on);
void ZelSetAntiAliasingOffset(float value);
void ZelSetFullSceneAntiAliasingMode(int value);
void ZelSetStereoMode(int on);
void ZelSetDisplayCurrentScale(int on);
void ZelSetPreSelectionMode(int on);
void ZelSetOtherSelectionTimeoutActivity(int on);
void ZelSetOtherSelectionTimeout(float value);
void ZelSetNoZBufferSelectionMode(int on);
void ZelSetBoundingBoxSelectionMode(int on);
void ZelSetMaxSelectionMove(int value);
void ZelSetDisplayDrillList(int on);
void ZelSetAuxiliaryDrillViewer(int on);
void ZelSetFaceHLDrill(int on);
void ZelSetDisplayImmersiveDrillViewer(int on);
void ZelSetGravity(int on);
void ZelSetGravityAxis(int value);
void ZelSetFollowGroundMode(int on);
void ZelSetFollowGroundAltitude(float value);
void ZelSetViewpointAnimationMode(int on);
void ZelSetRotationSphereMode(int on);
void ZelSetFlyCollisionMode(int on);
void ZelSetFlyCollisionType(int value);
void ZelSetFlyCollisionSphereRadius(float value);
void ZelSetFlySensitivity(int value);
void ZelSetFlySpeedMode(int value);
void ZelSetFlySpeed(int value);
void ZelSetMouseSpeedValue(int value);
void ZelSetKeyboardRotationAngleValue(int value);
void ZelSetOcclusionCullingMode(int on);
void ZelSet3DAccuracyMode(int on);
void ZelSet3DProportionnalAccuracy(float value);
void ZelSet3DFixedAccuracy(float value);
void ZelSet3DCurveAccuracy(float value);
void ZelSet2DAccuracyMode(int on);
void ZelSet2DProportionnalAccuracy(float value);
void ZelSet2DFixedAccuracy(float value);
void ZelSetStaticLOD(float value);
void ZelSetDynamicLOD(float value);
void ZelSetStaticCull(int value);
void ZelSetDynamicCull(int value);
void ZelSetTransparencyMode(int on);
void ZelSetMinimumFPSMode(int on);
void ZelSetNumberOfMinimumFPS(int value);
void ZelSetMinimumSpaceFPSMode(int on);
void ZelSetNumberOfMinimumSpaceFPS(int value);
void ZelSetIsoparGeneration(int on);
void ZelSetNbIsopars(int value);
void ZelSetTwoSideLightingMode(int on);
void ZelSetBackFaceCullingMode(int value);
void ZelSetLightViewerMode(int on);
void ZelSetLineicWqsMode(int on);
void ZelSetShaderMode(int on);
void ZelSetHaloMode(int on);
void ZelSetPickingWindowSize(int value);
void ZelSetAccuratePickingMode(int on);
void ZelSetAccuratePickingWindowSize(int value);
void ZelSetMouseDoubleClicDelay(int value);
void ZelSetAmbientActivation(int value);
void ZelSetDefaultDiffuseAmbientCoefficient(float value);
void ZelSetDefaultSpecularCoefficient(float value);
void ZelSetDefaultShininess(float value);
void ZelSetOpaqueFaces(int on);
void ZelSetOutline(int value);
void ZelSetCompassConfiguration(int value);
void ZelSetAnimationEdgeMode(int value);
void ZelSetHiddenEdgeMode(int value);
void ZelSetUndoMode(int value);
void ZelSetSharpeSmoothEdgesRatio(int value);
void ZelSetAxisSystemLength(int value);

// The lock of a setting: 'V' free, 'L' locked by the user, 'A' by the administrator. Locking answers 0 when done.
int ZelGetLockColorBackgroundMode();
int ZelSetLockColorBackgroundMode(int on);
int ZelGetLockBackgroundRGB();
int ZelSetLockBackgroundRGB(int on);
int ZelGetLockNoShowBackgroundRGB();
int ZelSetLockNoShowBackgroundRGB(int on);
int ZelGetLockSelectedElementRGB();
int ZelSetLockSelectedElementRGB(int on);
int ZelGetLockSelectedEdgeRGB();
int ZelSetLockSelectedEdgeRGB(int on);
int ZelGetLockPreselectedElementRGB();
int ZelSetLockPreselectedElementRGB(int on);
int ZelGetLockPreselectedElement();
int ZelSetLockPreselectedElement(int on);
int ZelGetLockUnderIntensifiedRGB();
int ZelSetLockUnderIntensifiedRGB(int on);
int ZelGetLockUpdateNeededRGB();
int ZelSetLockUpdateNeededRGB(int on);
int ZelGetLockHandlesRGB();
int ZelSetLockHandlesRGB(int on);
int ZelGetLockBorderEdgesMode();
int ZelSetLockBorderEdgesMode(int on);
int ZelGetLockBorderEdgesRGB();
int ZelSetLockBorderEdgesRGB(int on);
int ZelGetLockBorderEdgesThickness();
int ZelSetLockBorderEdgesThickness(int on);
int ZelGetLockAllZBufferElementMode();
int ZelSetLockAllZBufferElementMode(int on);
int ZelGetLockAntiAliasingMode();
int ZelSetLockAntiAliasingMode(int on);
int ZelGetLockAntiAliasingOffset();
int ZelSetLockAntiAliasingOffset(int on);
int ZelGetLockFullSceneAntiAliasingMode();
int ZelSetLockFullSceneAntiAliasingMode(int on);
int ZelGetLockStereoMode();
int ZelSetLockStereoMode(int on);
int ZelGetLockDisplayCurrentScale();
int ZelSetLockDisplayCurrentScale(int on);
int ZelGetLockPreSelectionMode();
int ZelSetLockPreSelectionMode(int on);
int ZelGetLockOtherSelectionTimeoutActivity();
int ZelSetLockOtherSelectionTimeoutActivity(int on);
int ZelGetLockOtherSelectionTimeout();
int ZelSetLockOtherSelectionTimeout(int on);
int ZelGetLockNoZBufferSelectionMode();
int ZelSetLockNoZBufferSelectionMode(int on);
int ZelGetLockBoundingBoxSelectionMode();
int ZelSetLockBoundingBoxSelectionMode(int on);
int ZelGetLockMaxSelectionMove();
int ZelSetLockMaxSelectionMove(int on);
int ZelGetLockDisplayDrillList();
int ZelSetLockDisplayDrillList(int on);
int ZelGetLockAuxiliaryDrillViewer();
int ZelSetLockAuxiliaryDrillViewer(int on);
int ZelGetLockFaceHLDrill();
int ZelSetLockFaceHLDrill(int on);
int ZelGetLockDisplayImmersiveDrillViewer();
int ZelSetLockDisplayImmersiveDrillViewer(int on);
int ZelGetLockGravity();
int ZelSetLockGravity(int on);
int ZelGetLockGravityAxis();
int ZelSetLockGravityAxis(int on);
int ZelGetLockFollowGroundMode();
int ZelSetLockFollowGroundMode(int on);
int ZelGetLockFollowGroundAltitutde();
int ZelSetLockFollowGroundAltitude(int on);
int ZelGetLockViewpointAnimationMode();
int ZelSetLockViewpointAnimationMode(int on);
int ZelGetLockRotationSphereMode();
int ZelSetLockRotationSphereMode(int on);
int ZelGetLockFlyCollisionMode();
int ZelSetLockFlyCollisionMode(int on);
int ZelGetLockFlyCollisionType();
int ZelSetLockFlyCollisionType(int on);
int ZelGetLockFlyCollisionSphereRadius();
int ZelSetLockFlyCollisionSphereRadius(int on);
int ZelGetLockFlySensitivity();
int ZelSetLockFlySensitivity(int on);
int ZelGetLockFlySpeedMode();
int ZelSetLockFlySpeedMode(int on);
int ZelGetLockFlySpeed();
int ZelSetLockFlySpeed(int on);
int ZelGetLockMouseSpeedValue();
int ZelSetLockMouseSpeedValue(int on);
int ZelGetLockKeyboardRotationAngleValue();
int ZelSetLockKeyboardRotationAngleValue(int on);
int ZelGetLockOcclusionCullingMode();
int ZelSetLockOcclusionCullingMode(int on);
int ZelGetLock3DAccuracyMode();
int ZelSetLock3DAccuracyMode(int on);
int ZelGetLock3DProportionnalAccuracy();
int ZelSetLock3DProportionnalAccuracy(int on);
int ZelGetLock3DFixedAccuracy();
int ZelSetLock3DFixedAccuracy(int on);
int ZelGetLock3DCurveAccuracy();
int ZelSetLock3DCurveAccuracy(int on);
int ZelGetLock2DAccuracyMode();
int ZelSetLock2DAccuracyMode(int on);
int ZelGetLock2DProportionnalAccuracy();
int ZelSetLock2DProportionnalAccuracy(int on);
int ZelGetLock2DFixedAccuracy();
int ZelSetLock2DFixedAccuracy(int on);
int ZelGetLockStaticLOD();
int ZelSetLockStaticLOD(int on);
int ZelGetLockDynamicLOD();
int ZelSetLockDynamicLOD(int on);
int ZelGetLockStaticCull();
int ZelSetLockStaticCull(int on);
int ZelGetLockDynamicCull();
int ZelSetLockDynamicCull(int on);
int ZelGetLockTransparencyMode();
int ZelSetLockTransparencyMode(int on);
int ZelGetLockMinimumFPSMode();
int ZelSetLockMinimumFPSMode(int on);
int ZelGetLockNumberOfMinimumFPS();
int ZelSetLockNumberOfMinimumFPS(int on);
int ZelGetLockMinimumSpaceFPSMode();
int ZelSetLockMinimumSpaceFPSMode(int on);
int ZelGetLockNumberOfMinimumSpaceFPS();
int ZelSetLockNumberOfMinimumSpaceFPS(int on);
int ZelGetLockIsoparGeneration();
int ZelSetLockIsoparGeneration(int on);
int ZelGetLockNbIsopars();
int ZelSetLockNbIsopars(int on);
int ZelGetLockTwoSideLightingMode();
int ZelSetLockTwoSideLightingMode(int on);
int ZelGetLockBackFaceCullingMode();
int ZelSetLockBackFaceCullingMode(int on);
int ZelGetLockLightViewerMode();
int ZelSetLockLightViewerMode(int on);
int ZelGetLockLineicWqsMode();
int ZelSetLockLineicWqsMode(int on);
int ZelGetLockShaderMode();
int ZelSetLockShaderMode(int on);
int ZelGetLockHaloMode();
int ZelSetLockHaloMode(int on);
int ZelGetLockPickingWindowSize();
int ZelSetLockPickingWindowSize(int on);
int ZelGetLockAccuratePickingMode();
int ZelSetLockAccuratePickingMode(int on);
int ZelGetLockAccuratePickingWindowSize();
int ZelSetLockAccuratePickingWindowSize(int on);
int ZelGetLockMouseDoubleClicDelay();
int ZelSetLockMouseDoubleClicDelay(int on);
int ZelGetLockAmbientActivation();
int ZelSetLockAmbientActivation(int on);
int ZelGetLockDefaultDiffuseAmbientCoefficient();
int ZelSetLockDefaultDiffuseAmbientCoefficient(int on);
int ZelGetLockDefaultSpecularCoefficient();
int ZelSetLockDefaultSpecularCoefficient(int on);
int ZelGetLockDefaultShininess();
int ZelSetLockDefaultShininess(int on);
int ZelGetLockOpaqueFaces();
int ZelSetLockOpaqueFaces(int on);
int ZelGetLockOutline();
int ZelSetLockOutline(int on);
int ZelGetLockCompassConfiguration();
int ZelSetLockCompassConfiguration(int on);
int ZelGetLockAnimationEdgeMode();
int ZelSetLockAnimationEdgeMode(int on);
int ZelGetLockHiddenEdgeMode();
int ZelSetLockHiddenEdgeMode(int on);
int ZelGetLockUndoMode();
int ZelSetLockUndoMode(int on);
int ZelGetLockSharpeSmoothEdgesMode();
int ZelSetLockSharpeSmoothEdgesMode(int on);
int ZelGetLockAxisSystemLength();
int ZelSetLockAxisSystemLength(int on);

// Mode 0 reads the repository again; 1 writes the built-in values to it; 2 gives a group its administrator's values:
// 0 all, 1 performance, 2 selection and navigation, 3 colours and drawing, 4 the length of axis systems, 5 materials.
void ZelInitializeVisualizationRepository(int mode, int group);
ZelSettingRepository* ZelGetVisualizationRepository();
void ZelSaveVisualizationRepository();   // to disk: without it, changes end with the process
void ZelCommitVisualizationRepository(); // what Rollback goes back to
void ZelRollbackVisualizationRepository();
