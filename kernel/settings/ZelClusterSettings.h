// How a display wall draws. 0 stands for "not set": the cluster engine then chooses itself.
#pragma once

enum ZelClusterPixelCullingMode : int { ZelClusterPixelCullingNotSet = 0 }; // others are the engine's own numbers
enum ZelClusterLODMode : int { ZelClusterLODNotSet = 0 };

// 1 on, 2 off
int ZelGetClusterFrustumCulling();
int ZelGetClusterMasterRendering();
int ZelGetClusterStartupMouseMode();
int ZelGetClusterStartupOverlayMode();
void ZelSetClusterFrustumCulling(int value);
void ZelSetClusterMasterRendering(int value);
void ZelSetClusterStartupMouseMode(int value);
void ZelSetClusterStartupOverlayMode(int value);

ZelClusterPixelCullingMode ZelGetClusterPixelCulling();
ZelClusterLODMode ZelGetClusterLODMode();
void ZelSetClusterPixelCulling(ZelClusterPixelCullingMode mode);
void ZelSetClusterLODMode(ZelClusterLODMode mode);

void ZelInitializeClusterRepository(int mode); // 1: nothing set, and saved; 2: the administrator's values; else reads
void ZelSaveClusterRepository();
void ZelCommitClusterRepository();
void ZelRollbackClusterRepository();
