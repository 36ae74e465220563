// Scenes look the same as in another state of the system, and the same is found in them. Each state answers in a
// process of its own, the witness, which may crash.
#include "tests/laws/Answers.h"
#include "tests/laws/Law.h"
#include "tests/support/ChildProcess.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <list>
#include <sstream>

namespace {
class Witness {
public:
    explicit Witness(const std::string& program) : m_program(program) {}
    ~Witness()
    {
        if (m_process) KillChild(m_process);
    }
    void Ask(const Scene& scene)
    {
        if (!m_process) Start();
        m_to << scene << std::flush;
    }
    Answers GetAnswers() // none: it has crashed
    {
        Answers answers;
        if (m_from >> answers) return answers;
        KillChild(std::exchange(m_process, 0));
        return {};
    }

private:
    void Start()
    {
        int to[2], from[2];
        if (pipe(to) || pipe(from)) std::abort();
        m_process = StartChild([&] {
            dup2(to[0], STDIN_FILENO);
            dup2(from[1], STDOUT_FILENO);
            for (const int end : {to[0], to[1], from[0], from[1]}) close(end);
            return execl(m_program.c_str(), m_program.c_str(), nullptr);
        });
        m_to = std::ofstream("/dev/fd/" + std::to_string(to[1]));
        m_from = std::ifstream("/dev/fd/" + std::to_string(from[0]));
        for (const int end : {to[0], to[1], from[0], from[1]}) close(end);
    }
    const std::string m_program;
    pid_t m_process = 0;
    std::ofstream m_to;
    std::ifstream m_from;
};
std::list<Witness> witnesses; // before, now

// Some picks lie on borders, which are where rounding has them.
std::string FindDifferentLine(const std::string& before, const std::string& now)
{
    std::istringstream lines(before), others(now);
    std::string first;
    int count = 0, different = 0;
    for (std::string line, other; std::getline(lines, line) && std::getline(others, other); ++count)
        if (line != other && different++ == 0) first = "\n    before " + line + "\n    now    " + other;
    return different > count / 40 ? first : "";
}

Found HoldAsBefore(Scene& scene, Desktop&)
{
    scene.RemoveParts("Zel3DFilterBagRep Zel3DFilterBagRepWithToleranceScale"); // their outlines have no area
    for (Witness& witness : witnesses) witness.Ask(scene);
    const Answers before = witnesses.front().GetAnswers(), now = witnesses.back().GetAnswers();
    if (now.empty()) return Breach{before.empty() ? "crashes, as before" : "crashes"};
    if (before.empty()) return Breach{"crashed before"};
    for (const Answer& old : before) {
        const auto other = std::ranges::find(now, old.name, &Answer::name);
        if (other == now.end()) continue; // nothing was found to highlight
        const int pixels = CountDifferent(old.picture, other->picture, true);
        if (pixels > 30) return Breach{old.name, std::to_string(pixels) + " pixels", old.picture, other->picture};
        const std::string line = FindDifferentLine(old.text, other->text);
        if (!line.empty()) return Breach{old.name, line, before[0].picture, now[0].picture};
    }
    return {};
}
}

void CompareWith(const std::string& witness)
{
    signal(SIGPIPE, SIG_IGN); // of one that has crashed
    witnesses.emplace_back(witness);
    witnesses.emplace_back(std::filesystem::read_symlink("/proc/self/exe").replace_filename("witness"));
    Law::GetAll().clear();
    static const Law scenes("scenes", Scenes, HoldAsBefore), assemblies("assemblies", Assemblies, HoldAsBefore);
}
