// A law holds for every scene, or for whatever a user does. Each one stands in a file of its own, with the faults that
// it is known to find: scenes and users keep away from those, so that the next ones show up. Whoever mends one takes
// its line out, and runs the law for some minutes.
#pragma once

#include "tests/laws/Picture.h"
#include "tests/laws/Scene.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class Desktop;
struct Story;

struct Breach {
    std::string how; // the same whenever a law is broken in the same way
    std::string where = {};
    Picture expected = {}, found = {};
};
using Found = std::optional<Breach>; // the first breach

struct Law {
    using Faults = std::initializer_list<std::string_view>;
    using OfScenes = Found (*)(Scene&, Desktop&); // it takes away from the scene what it can't stand
    using OfUsers = Found (*)(const Story&, Desktop&);
    Law(std::string_view name, Subject subject, OfScenes hold, Faults faults = {})
        : name(name), subject(subject), ofScenes(hold), faults(faults)
    {
        GetAll().push_back(this);
    }
    Law(std::string_view name, OfUsers hold, Faults faults = {}) : name(name), ofUsers(hold), faults(faults)
    {
        GetAll().push_back(this);
    }
    static std::vector<const Law*>& GetAll()
    {
        static std::vector<const Law*> all;
        return all;
    }

    const std::string_view name;
    const Subject subject = Scenes;
    const OfScenes ofScenes = nullptr; // else it is one of users
    const OfUsers ofUsers = nullptr;
    const std::vector<std::string_view> faults;
};

bool IsKnown(std::string_view fault);         // and not let in
void CompareWith(const std::string& witness); // of another state, in place of all laws

// Ways to the same picture.
struct Comparison {
    const Picture expected;
    const bool isRounded = false;
    Found breach = {};
    void With(const std::string& how, const Picture& found, int allowed = 0)
    {
        const int count = CountDifferent(expected, found, isRounded);
        if (!breach && count > std::max(allowed, isRounded ? 40 : 12))
            breach = {how, std::to_string(count) + " pixels", expected, found};
    }
};
