// What users switch on and off while a scene is shown: filters, cuts, surroundings, effects and the like.
#pragma once

#include <functional>
#include <random>
#include <string_view>
#include <vector>

class Space;
class Stage;
class ZelSupport;
class ZelVisFilter;
struct Scene;

enum FilterKind { PlaneFilter, SectionFilter, PolygonFilter, CircleFilter, LayerFilter, PlaneModeFilter, FilterCount };
enum FilterPlace { Anywhere, BesideAll, LeftHalf }; // what it takes away
ZelVisFilter* MakeFilter(FilterKind kind, FilterPlace place, Space& stage, std::mt19937& random);

using Undo = std::function<void()>;
Undo FilterContext(Space& stage, ZelSupport& support, const std::vector<size_t>& parts, int invisible, int dimmed);

struct Change {
    struct Scope {
        Space& stage;
        ZelSupport& support;
        std::mt19937& random;
    };
    std::string_view name;
    bool isIdle;    // nobody can see it
    bool isOfScene; // else of one support
    std::function<Undo(Scope)> make;
    enum Cut : unsigned { Section = 1, Plane = 2, Outline = 4, Only = 8 };
    unsigned cut = 0; // bits; there is only one context filter at a time
    static bool CanMeet(unsigned cut, unsigned others);
    bool IsFree() const; // neither a cut nor something that follows whole parts: automatic grounds, planes' modes
};
const std::vector<Change>& GetChanges();
void KeepChanges(Scene& scene, const std::function<bool(const Change&)>& isWanted);
void InstallEffects(bool on); // in the frames of all supports

// Those that a scene has from the start; drawings have none.
class Changed {
public:
    Changed(const Scene& scene, Stage& stage, ZelSupport& support, bool withScene = true);
    ~Changed();
    Changed(const Changed&) = delete;
    unsigned cuts = 0; // of all kinds

private:
    std::vector<Undo> m_undo;
};
