// Cameras for viewers: the standard ones, captured ones, and how they are applied. All answer S_OK or E_FAIL. Cameras
// that callers get are theirs to release.
#pragma once

#include "platform/framework/ZelResult.h"

class ZelRawCollPV;
class ZelUnicodeString;
class ZelViewpoint;
class ZelVizCamera;
class ZelVizViewer;

// --- Standard cameras, into an empty list: seven for 3D viewers, five for 2D viewers, one for 3D viewers that show a
//     graph, which is a main viewpoint in 2D. The user's settings say where front, right and up are ---
HRESULT ZelVizCreateStandardCameraList(ZelVizViewer* viewer, ZelRawCollPV& list);
HRESULT ZelVizCreateStandardCameraList3DViewer(ZelRawCollPV& list);
HRESULT ZelVizCreateStandardCameraList2DViewer(ZelRawCollPV& list);
HRESULT ZelVizCreateStandardCameraListGraphViewer(ZelRawCollPV& list);

// --- The present view as a camera; null after a failure. Of a viewer whose view is on its way to another one it is
//     that one ---
HRESULT ZelVizCreateCameraFromViewer(ZelVizViewer* viewer, ZelVizCamera*& camera);
HRESULT ZelVizCreateCameraFromViewpoint(ZelViewpoint* viewpoint, ZelVizCamera*& camera);

// --- Applying them; 2D cameras fit 2D viewpoints only, and 3D ones 3D ones ---
HRESULT ZelVizApplyCameraToViewpoint(ZelViewpoint* viewpoint, ZelVizCamera* camera, unsigned char reframe);
// As a motion, when the user wants it. A camera that asks for it also frames the scene.
HRESULT ZelVizApplyCameraToViewer(ZelVizViewer* viewer, ZelVizCamera* camera);
// A standard camera by its name, such as "* front", "* top" or "* iso"; unknown names change nothing. In 3D the view
// turns about its target and stays as near.
HRESULT ZelVizApplyStandardCamera(ZelVizViewer* viewer, ZelUnicodeString& name);
