// What a seed makes: a scene as plain values, which can be taken away one by one, and the same scene in the kernel.
#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "platform/framework/ZelRef.h"
#include "tests/laws/Picture.h"

#include <random>
#include <string>
#include <vector>

class Zel3DBagRep;
class Zel3DFilterBagRep;
class Zel3DLightSourceRep;
class Zel3DRep;
class Zel3DViewpoint;
class ZelSupport;
class ZelVisFilter;

// One bit for each look of a part, and for each setting of the view. Their names are in Scene.cpp.
constexpr unsigned Colored = 1, Transparent = 2, Thick = 4, Dashed = 8, Highlighted = 0x10, Lowlit = 0x20,
                   WithMaterial = 0x40, OnlyWires = 0x80, OwnColor = 0x100, ColorFromAbove = 0x200,
                   GlassFromAbove = 0x400, ThickFromAbove = 0x800, Turned = 0x1000, Stretched = 0x2000, Twice = 0x4000,
                   Cut = 0x8000, LookCount = 16;
constexpr unsigned InPerspective = 1, FromAnywhere = 2, CutByPlane = 4, WithSamples = 8, WithShadows = 0x10,
                   WithMirrors = 0x20, InSurroundings = 0x40, SettingCount = 7;

struct Part {
    unsigned seed;
    int kind;
    unsigned looks;
    int cell; // where it stands when parts stand apart
};
struct Scene {
    unsigned seed, viewMode, settings;
    std::vector<Part> parts;
    bool standApart = false;
    unsigned changes = 0; // a bit for each that is on from the start (Changes.h)

    std::mt19937 GetRandom(unsigned purpose) const { return std::mt19937(seed * 64 + purpose); }
    void RemoveLooks(unsigned looks);
    // Takes things away, counted from the first one; answers how many there are.
    size_t TakeAway(size_t from, size_t count);
};
Scene MakeScene(unsigned seed);
std::string GetKindName(int kind);
std::string Describe(const Scene& scene);

// A scene in the kernel, with its view. The world may stand elsewhere; the view goes with it.
class Stage {
public:
    static constexpr int Width = 240, Height = 180;

    explicit Stage(const Scene& scene, const Zel4x4Matrix& world = Zel4x4Matrix(), float scale = 1);
    ~Stage();
    Stage(const Stage&) = delete;

    void Show(ZelSupport& support); // elsewhere than on the stage's own support
    void Leave(ZelSupport& support);
    ZelSupport& GetSupport() { return *m_support; }
    Picture Draw() { return ::Draw(*m_support); }
    Picture DrawWith(ZelVisFilter& filter, Zel3DFilterBagRep& bag);

    Zel3DFilterBagRep* root;
    Zel3DViewpoint* viewpoint;
    std::vector<Zel3DRep*> reps;            // one a part
    std::vector<Zel3DFilterBagRep*> places; // around them, in the root

private:
    void AddPlace(const Part& part, Zel3DRep& rep, unsigned purpose);

    const Scene m_scene;
    const Zel4x4Matrix m_world;
    Zel3DLightSourceRep* m_light;
    ZelRef<ZelSupport> m_support;
};
