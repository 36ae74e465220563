// What a seed makes: a scene as plain values, any of which can be taken away without a change to the others.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

#include <cstdint>
#include <random>
#include <string>
#include <vector>

class ZelRep;

// One bit for each look of a part, and for each setting of the view.
constexpr unsigned Colored = 1, Transparent = 2, Thick = 4, Dashed = 8, Highlighted = 0x10, Lowlit = 0x20,
                   WithMaterial = 0x40, WithOrder = WithMaterial, OnlyWires = 0x80, OwnColor = 0x100,
                   ColorFromAbove = 0x200, GlassFromAbove = 0x400, ThickFromAbove = 0x800, Turned = 0x1000,
                   Stretched = 0x2000, Twice = 0x4000, Cut = 0x8000, Mirrored = 0x10000, Hidden = 0x20000,
                   Wild = 0x40000, LookCount = 19;
constexpr unsigned InPerspective = 1, FromAnywhere = 2, CutByPlane = 4, WithSamples = 8, WithShadows = 0x10,
                   WithMirrors = 0x20, InSurroundings = 0x40, Slanted = 0x80, OfHidden = 0x100, SettingCount = 9;

struct Part {
    unsigned seed;
    int kind;
    unsigned looks;
    int number; // by which other parts lie inside, if it is a bag; and where it stands when parts stand apart
    int inside; // of that number; of the whole scene, if there is no such bag
    std::string name;
};

struct Scene {
    unsigned seed;
    bool isDrawing; // else it lies in space
    unsigned viewMode = 3, settings = 0;
    std::vector<Part> parts = {};
    unsigned changes = 0; // a bit for each that is on from the start (Changes.h)
    bool standsApart = false;
    bool isColored = false;  // each part in a colour of its own, without light
    bool isAssembly = false; // solids that touch, and notes on them

    std::mt19937 GetRandom(unsigned purpose) const { return std::mt19937(seed * 64 + purpose); }
    bool HasLook(unsigned look) const; // some part
    void RemoveLooks(unsigned looks);
    void RemoveGlass();
    void RemoveParts(std::string_view names);   // those whose names stand there
    void RemoveWild(std::string_view names);    // of those that the monkey makes
    size_t TakeAway(size_t from, size_t count); // so many things from there on; answers how many there were
};
enum Subject { Scenes, Spaces, Drawings, Assemblies }; // the first one: some spaces, some drawings
Scene MakeScene(unsigned seed, Subject subject);
std::string Describe(const Scene& scene);

ZelRep* MakeRep(const Part& part);
bool IsBag(const Part& part);  // made for others to lie inside
bool IsWild(const Part& part); // as the monkey makes them, ten times as large

// Values that belong to a seed and a purpose: taking one away leaves all others as they are.
class Values {
public:
    Values(unsigned seed, unsigned purpose) : m_random(seed * 64 + purpose) {}
    unsigned OneOf(unsigned count) { return unsigned(m_random() % count); }
    float Between(float from, float to) { return from + (to - from) * float(m_random() % 10000) / 10000; }
    int Color(); // its index
    ZelMathVectorf Vector(float size)
    {
        const float x = Between(-size, size), y = Between(-size, size), z = Between(-size, size);
        return {x, y, z};
    }

private:
    std::mt19937 m_random;
};
