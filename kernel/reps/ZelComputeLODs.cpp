#include "kernel/reps/ZelComputeLODs.h"

#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/refinement/lodData.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <new>
#include <vector>

using namespace zel;

namespace {
constexpr int mostLevels = 8; // with more of them solids are always drawn in full

void AddLevel(ZelSurfacicRep& rep, Zel3DFaceGP* made, double sag)
{
    auto face = ZelRef<Zel3DFaceGP>::Take(made);
    const ZelGraphicAttributeSet* const dominant = rep.DominantAttribute();
    auto* const look = dominant ? new ZelGraphicAttributeSet(*dominant) : new ZelGraphicAttributeSet;
    rep.AddLOD(face.Detach(), look, float(sag));
}

// --- By a library that knows more about solids, where there is one ---

using Generate = Zel3DFaceGP** (*)(ZelSurfacicRep* rep, int count, double* ratios, double* sags);

Generate FindGenerator()
{
    static const Generate generate =
        ZelGetEnv("ZelVizNewLODs") ? nullptr
                                   : reinterpret_cast<Generate>(ZelGetEntryPoint("libZelVizLOD.so", "GenerateLOD"));
    return generate;
}

int AddGeneratedLevels(ZelSurfacicRep& rep, Generate generate, int count, double* ratios)
{
    std::vector<double> sags(static_cast<size_t>(count));
    Zel3DFaceGP** const faces = generate(&rep, count, ratios, sags.data());
    if (!faces) return 0;
    for (int i = 0; i < count && faces[i]; ++i) AddLevel(rep, faces[i], sags[size_t(i)]);
    std::free(faces);
    return 1;
}

// --- By decimation ---

// All faces of a solid as one mesh.
struct GroupedFaces : lodData {
    GroupedFaces(ZelSurfacicRep& rep, bool hasTextures)
    {
        rep.GroupFaces(&positions, &positionCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                       &stripCount, &stripLengths, &fans, &fanCount, &fanLengths, hasTextures ? &textures : nullptr);
    }
    GroupedFaces(const GroupedFaces&) = delete;
    ~GroupedFaces()
    {
        for (float* array : {positions, normals, textures}) ::operator delete(array);
        for (int* array : {triangles, strips, stripLengths, fans, fanLengths}) ::operator delete(array);
    }
};

int AddDecimatedLevels(ZelSurfacicRep& rep, int count, double* ratios)
{
    static const bool hasTextures = !ZelGetEnv("DISABLE_LOD_TEXTURE");
    const bool isSagKnown = rep.GetGeomSag() >= 0;
    double sag = isSagKnown ? rep.GetGeomSag() : 0.2;
    double* sags = nullptr;
    lodData** levels = nullptr;
    struct End { // comes even when memory is short
        lodData**& levels;
        double*& sags;
        int& count;
        ~End() { ClearLods(&levels, &sags, count); }
    };
    const End end{levels, sags, count};
    GroupedFaces faces(rep, hasTextures);
    const int result = MakeLods(&faces, &count, ratios, &sag, !isSagKnown, &sags, &levels);
    if (!result) return 0;
    for (int i = 0; i < count; ++i) {
        const lodData* const level = levels[i];
        if (!level) continue;
        auto* const face = new Zel3DFaceGP(
            level->positions, level->positionCount, level->normals, level->normalCount, level->triangles,
            level->triangleCount, level->strips, level->stripCount, level->stripLengths, level->fans, level->fanCount,
            level->fanLengths, level->textures, 3, ZelCopyVertices | ZelCopyNormals | ZelCopyTextures, nullptr);
        AddLevel(rep, face, sags[i]);
    }
    return result;
}

int AddLevels(ZelSurfacicRep& rep, int count, double* ratios)
{
    if (rep.NumberOfLODs() > 0) return 1;
    const bool isStripped = rep.GetVertexBuffer() != nullptr;
    if (isStripped) rep.SetEditMode(1);
    const ShortMemoryWatch watch;
    int result = ZelFailWhenMemoryIsShort(0, [&] {
        const Generate generate = FindGenerator();
        return generate ? AddGeneratedLevels(rep, generate, count, ratios) : AddDecimatedLevels(rep, count, ratios);
    });
    if (watch.HasSeenAny()) { // parts of the levels may be missing
        rep.CleanLODs();
        result = 0;
    }
    if (isStripped) rep.SetEditMode(0);
    return result;
}
}

int ZelComputeLODs(ZelRep* rep)
{
    double ratios[] = {0.5, 0.75, 0.875, 0.937, 0.968, 0.984, 0.992};
    return ZelComputeLODs(rep, int(std::size(ratios)), ratios);
}

int ZelComputeLODs(ZelRep* rep, int count, double* ratios)
{
    if (!rep || !ratios || count < 1) return 0;
    if (rep->IsAKindOf(ZelSurfacicRep::MetaObject()))
        return AddLevels(static_cast<ZelSurfacicRep&>(*rep), std::min(count, mostLevels), ratios);
    int result = 1;
    const list<ZelRep>* const children = rep->GetChildren();
    for (int i = 0; children && i < children->Count(); ++i)
        if (!ZelComputeLODs((*children)[i], count, ratios)) result = 0;
    return result;
}
