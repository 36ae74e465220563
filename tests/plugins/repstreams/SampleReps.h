#pragma once

#include <functional>
#include <string>
#include <vector>

class Zel3DBagRep;
class ZelRep;
class ZelSurfacicRep;

// One rep of each class that files carry, with all that it can have.
struct SampleRep {
    const char* className;
    std::function<ZelRep*()> make;
};
const std::vector<SampleRep>& GetSampleReps();
ZelSurfacicRep* MakeSampleSolid(bool isStripped);

Zel3DBagRep* MakeSampleScene();                           // all of them, drawings in a plane
std::string GetDrawing(ZelRep& rep);                      // what renders are told
std::string GetBytes(ZelRep& rep, int* result = nullptr); // what files have of it
