// What the monkey plays with: reps of all classes, made and changed at random.
#pragma once

#include "kernel/reps/ZelRepWeakRef.h"
#include "tests/monkey/Choices.h"

#include <utility>
#include <vector>

class Zel2DBagRep;
class Zel2DRep;
class Zel3DBagRep;
class Zel3DCylinderRep;
class Zel3DFilterBagRep;
class Zel3DLightSourceRep;
class Zel3DLineRep;
class Zel3DMirrorRep;
class Zel3DRep;
class ZelGraphicMaterial;
class ZelGraphicPrimitive;
class ZelSurfacicRep;

// Reps that still live. They end in any operation, so nobody holds them.
template<class T> struct Pool {
    std::vector<std::pair<ZelRep_WR, T*>> all;
    T* Add(T* rep)
    {
        all.emplace_back(ZelRep_WR(rep), rep);
        return rep;
    }
    T* Any()
    {
        for (int tries = 0; tries < 8 && !all.empty(); ++tries) {
            const size_t i = size_t(OneOf(int(all.size())));
            if (all[i].first.GiveRep()) return all[i].second;
            all[i] = all.back();
            all.pop_back();
        }
        return nullptr;
    }
    void Clean()
    {
        std::erase_if(all, [](const auto& e) { return !e.first.GiveRep(); });
    }
};
inline Pool<Zel3DRep> reps; // all in 3D, bags too
inline Pool<Zel3DBagRep> bags;
inline Pool<Zel2DRep> drawings;
inline Pool<Zel2DBagRep> bags2D;
inline Pool<ZelSurfacicRep> solids;
inline Pool<Zel3DCylinderRep> cylinders;
inline Pool<Zel3DLineRep> lines;
inline Pool<Zel3DLightSourceRep> lights;
inline Pool<Zel3DMirrorRep> mirrors;
inline Pool<Zel3DFilterBagRep> filterBags;

ZelGraphicMaterial* MakeMaterial();
Zel3DRep* MakeRep();
Zel2DRep* MakeDrawing();
ZelSurfacicRep* MakeBox();
ZelGraphicPrimitive* MakePrimitive();
Zel3DRep* MakeRepWithLevels();
Zel2DRep* MakeDetail(); // of a drawing
void ChangeAttributes(ZelRep& rep);
void Adopt(ZelRep& rep);               // takes it and all below it into the pools
int CountReps(ZelRep& rep, int limit); // with all below it; at most up to the limit
