// What is written into Wqs files beside the scene graph, and how they are read: the repository "WQSFormat".
#pragma once

#include "platform/framework/ZelResult.h"

int ZelGetWQSRepositoryValue(const char* key, int absent = 0); // -1 on failure
HRESULT ZelSetWQSRepositoryValue(const char* key, int value);
int ZelSaveWQSRepository(); // 0, or -1

// Adhesions: containers that optional components add to a file. Their names are their keys; 1 requests one.
inline constexpr int ZelVizWQSAdhesionCount = 5;
inline constexpr const char* ZelVizWQSAdhesions[ZelVizWQSAdhesionCount] = {"Yx_Model_CommentPage", "Yx_Model_Qzv",
                                                                           "Kq_MBQ", "YxKq_RWK", "Voxels"};
inline int ZelGetWQSAdhesionCount() { return ZelVizWQSAdhesionCount; }
const char* ZelGetWQSAdhesionName(int index); // null outside
int ZelGetWQSAdhesionCurrentlyRequested();    // how many
void ZelSetWQSAdhesionActivated(int on);      // for this process only
int ZelGetWQSAdhesionActivated();

void ZelSetLightSceneGraph(int value);
int ZelGetLightSceneGraph(); // the variable "ZelLightSceneGraph" wins over the repository
