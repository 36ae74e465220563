// Laws that hold for every scene and every user, tried on random ones. Nothing is expected beforehand: each law
// compares two ways to the same result.
//
//   laws [--law NAME] [--seed FIRST] [--count COUNT] [--folder FOLDER] [--with FAULT] [--faults] [--before WITNESS]
//
// What breaks a law is made as small as possible and described; its pictures go into the folder. --with lets a known
// fault in again; --faults lets in one after the other, and tells which ones their laws don't find.
// --before holds none of them, but compares scenes with another state (scripts/compare).
#include "tests/support/Desktop.h"

#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Scene.h"
#include "tests/laws/Story.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>

namespace {
std::string_view letIn; // of the known faults

// Takes things away as long as the law stays broken in the same way.
template<class Case> Case Shrink(Case whole, const std::string& how, const auto& hold)
{
    for (size_t size = std::max<size_t>(whole.TakeAway(0, 0) / 2, 1); size > 0; size /= 2)
        for (size_t i = 0;;) {
            Case less = whole;
            if (less.TakeAway(i, size) <= i) break;
            const Found breach = hold(less);
            if (breach && breach->how == how && less.TakeAway(0, 0) < whole.TakeAway(0, 0)) // laws may put things back
                whole = less;
            else
                i += size;
        }
    return whole;
}

struct Options {
    std::string law, folder;
    bool onlyFaults = false;
    unsigned seed = 1, count = 30;
};

template<class Case> bool IsBroken(const Law& law, Case whole, const auto& hold, const Options& options)
{
    const Found breach = hold(whole);
    if (!breach || options.onlyFaults) return breach.has_value();
    Case smallest = Shrink(whole, breach->how, hold);
    const Found again = hold(smallest);
    const Breach& shown = again ? *again : *breach;
    std::cout << law.name << ", seed " << whole.seed << ": " << shown.how << ' ' << shown.where
              << (again ? "\n" : ", not always\n") << Describe(smallest) << std::flush;
    const std::string file = options.folder + "/" + std::string(law.name) + "-" + std::to_string(whole.seed);
    if (!options.folder.empty() && shown.expected.width) {
        shown.expected.Save(file + "-expected.png");
        shown.found.Save(file + "-found.png");
    }
    return true;
}

bool IsBroken(const Law& law, Desktop& desktop, unsigned seed, const Options& options)
{
    if (law.ofUsers)
        return IsBroken(
            law, MakeStory(seed), [&](Story& story) { return law.ofUsers(story, desktop); }, options);
    return IsBroken(
        law, MakeScene(seed, law.subject), [&](Scene& scene) { return law.ofScenes(scene, desktop); }, options);
}

int Refuse(const char* what, std::string_view name, const std::vector<std::string_view>& known)
{
    std::cerr << "There is no " << what << " \"" << name << "\". There are:\n";
    for (const std::string_view each : known) std::cerr << "  " << each << '\n';
    return 2;
}
}

bool IsKnown(std::string_view fault)
{
    return fault != letIn && std::ranges::any_of(Law::GetAll(), [&](const Law* law) {
               return std::ranges::find(law->faults, fault) != law->faults.end();
           });
}

int main(int count, char** arguments)
{
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string_view name = arguments[i];
        if (name == "--faults") {
            options.onlyFaults = true;
            continue;
        }
        const char* const value = i + 1 < count ? arguments[++i] : "";
        if (name == "--law")
            options.law = value;
        else if (name == "--folder")
            options.folder = value;
        else if (name == "--before")
            CompareWith(value);
        else if (name == "--with")
            letIn = value;
        else if (name == "--seed")
            options.seed = unsigned(std::atoi(value));
        else if (name == "--count")
            options.count = unsigned(std::atoi(value));
        else
            return Refuse("option", name, {"--law", "--seed", "--count", "--folder", "--with", "--faults", "--before"});
    }
    std::vector<std::string_view> names;
    for (const Law* const law : Law::GetAll()) names.push_back(law->name);
    if (!options.law.empty() && std::ranges::find(names, options.law) == names.end())
        return Refuse("law", options.law, names);
    setenv("ZelSortRep", "1", 1); // or there are no culling threads
    setenv("ZelVisuNbThread", "3", 1);

    Desktop desktop;
    int broken = 0;
    for (const Law* const law : Law::GetAll()) {
        if (!options.law.empty() && options.law != law->name) continue;
        InstallEffects(!law->ofUsers); // those see what windows have by themselves
        const unsigned end =
            options.seed + (law->ofUsers ? (options.count + 5) / 6 : options.count); // users take longer
        for (unsigned seed = options.seed; seed < end && !options.onlyFaults; ++seed)
            broken += IsBroken(*law, desktop, seed, options);
        for (size_t i = 0; i < law->faults.size() && options.onlyFaults; ++i) {
            letIn = law->faults[i];
            unsigned seed = options.seed;
            while (seed < end && !IsBroken(*law, desktop, seed, options)) ++seed;
            std::cout << law->name << ": " << letIn
                      << (seed < end ? ", found by seed " + std::to_string(seed) : ", not found") << std::endl;
        }
    }
    if (!options.onlyFaults) std::cout << broken << " breaches\n";
    return broken != 0;
}
