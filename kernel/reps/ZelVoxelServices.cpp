#include "kernel/reps/ZelVoxelServices.h"

#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizVoxelRep.h"
#include "kernel/reps/ZelWQSRep.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/ZelStorage.h"

#include <algorithm>
#include <climits>

// --- Files ---

namespace {
ZelVizPtrList<ZelVizVoxelRep> ReadVoxels(const char* fileName, int most)
{
    ZelVizPtrList<ZelVizVoxelRep> found;
    ZelStorage* storage = nullptr;
    if (!fileName || ZelStorage::OpenRootStg(ZelUnicodeString(fileName).ConvertToUCChar(), 0, storage, 3) < 0 ||
        !storage)
        return found;
    ZelWQSContainer main(ZelWqsMain, storage, ZelWQSContainer::Read | ZelWQSContainer::Memory);
    ZelWQSContainer* const others = main.GetChildContainer(ZelWqsApplicative);
    ZelWQSContainer* const voxels = others ? others->GetChildContainer("Voxels") : nullptr;
    ZelStreamer* const data = voxels ? voxels->GetDataStreamer() : nullptr;
    if (!data) return found;

    int count = 1;
    if (voxels->containerVersion != 0) data->ReadInt(count);
    for (count = std::min(count, most); count > 0; --count) {
        auto* rep = new ZelVizVoxelRep;
        rep->UnStream(*data);
        if (data->IsCorrupted()) {
            rep->Destroy();
            break;
        }
        found.Append(rep);
    }
    return found;
}
}

ZelVizVoxelRep* ZelReadVoxel(const char* fileName)
{
    const ZelVizPtrList<ZelVizVoxelRep> found = ReadVoxels(fileName, 1);
    return found.Count() ? found[0] : nullptr;
}

ZelVizPtrList<ZelVizVoxelRep> ZelReadVoxels(const char* fileName) { return ReadVoxels(fileName, INT_MAX); }

// --- Tests between solids ---

int Intersect(ZelVizVoxelRep* a, ZelVizVoxelRep* b, float tolerance, const Zel4x4Matrix* placeA,
              const Zel4x4Matrix* placeB)
{
    return ZelVizVoxelRep::Intersection(a, b, tolerance, placeA, placeB);
}

int Intersect(ZelVizVoxelRep* a, float* plane, float tolerance, const Zel4x4Matrix* place)
{
    return ZelVizVoxelRep::Intersection(a, plane, tolerance, place);
}

int Intersect(ZelRepPath& path, float* plane, float tolerance)
{
    ZelRep* const leaf = path[path.Size() - 1];
    if (!leaf || !leaf->IsAKindOf(ZelWQSRep::MetaObject())) return -1;
    ZelRep* const voxels = static_cast<ZelWQSRep*>(leaf)->GetCullingRep();
    if (!voxels || !voxels->IsAKindOf(ZelVizVoxelRep::MetaObject())) return -1;

    Zel4x4Matrix placement;
    for (int i = path.Size() - 1; i >= 0; --i) {
        const auto* bag =
            path[i] && path[i]->IsAKindOf(Zel3DBagRep::MetaObject()) ? static_cast<Zel3DBagRep*>(path[i]) : nullptr;
        if (bag && bag->GetMatrix()) placement *= *bag->GetMatrix();
    }
    return Intersect(static_cast<ZelVizVoxelRep*>(voxels), plane, tolerance, &placement);
}

// --- Files in a scene ---

namespace {
// The rep is the end of the path already.
void CollectFiles(ZelRep& rep, const ZelRepPath& path, ZelVizPtrList<ZelRepPath>& result)
{
    if (rep.IsAKindOf(ZelWQSRep::MetaObject())) return result.Append(new ZelRepPath(path));
    const list<ZelRep>* const children = rep.GetChildren();
    for (int i = 0; children && i < children->Count(); ++i)
        if (ZelRep* const child = (*children)[i]) GetWQSReps(*child, path, result);
}
}

void GetWQSReps(ZelRep& rep, const ZelRepPath& path, ZelVizPtrList<ZelRepPath>& result)
{
    ZelRepPath own(path);
    own.AddRep(&rep, 0);
    CollectFiles(rep, own, result);
}

ZelVizPtrList<ZelRepPath> GetWQSReps(ZelRepPath& path)
{
    ZelVizPtrList<ZelRepPath> result;
    if (ZelRep* const leaf = path[path.Size() - 1]) CollectFiles(*leaf, path, result);
    return result;
}
