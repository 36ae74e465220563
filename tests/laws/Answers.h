// What a scene looks like in one state of the system and what is found in it, and how both travel between processes.
#pragma once

#include "tests/laws/Picture.h"
#include "tests/laws/Scene.h"

#include <iosfwd>

struct Answer {
    std::string name;
    Picture picture = {};
    std::string text = {}; // lines
};
using Answers = std::vector<Answer>;

std::ostream& operator<<(std::ostream& out, const Scene& scene);
std::istream& operator>>(std::istream& in, Scene& scene);
std::ostream& operator<<(std::ostream& out, const Answers& answers);
std::istream& operator>>(std::istream& in, Answers& answers);
