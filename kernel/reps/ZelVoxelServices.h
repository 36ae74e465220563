#pragma once

#include "platform/framework/ZelList.h"

class Zel4x4Matrix;
class ZelRep;
class ZelRepPath;
class ZelVizVoxelRep;

// The voxels that another module has put beside the scene of a file. The reps are the caller's.
ZelVizVoxelRep* ZelReadVoxel(const char* fileName);                // the first one; null when there is none
ZelVizPtrList<ZelVizVoxelRep> ZelReadVoxels(const char* fileName); // of damaged data those in front of the damage

// 1 when they meet, 0 when they don't, -1 without voxels. As ZelVizVoxelRep::Intersection.
int Intersect(ZelVizVoxelRep* a, ZelVizVoxelRep* b, float tolerance, const Zel4x4Matrix* placeA,
              const Zel4x4Matrix* placeB);
int Intersect(ZelVizVoxelRep* a, float* plane, float tolerance, const Zel4x4Matrix* place);
int Intersect(ZelRepPath& path, float* plane, float tolerance); // the voxels of the file at the end of the path

// The paths to the files below a rep, or below the end of a path: nothing is brought in. The paths are the caller's.
void GetWQSReps(ZelRep& rep, const ZelRepPath& path, ZelVizPtrList<ZelRepPath>& result); // path: to what is above rep
ZelVizPtrList<ZelRepPath> GetWQSReps(ZelRepPath& path);
