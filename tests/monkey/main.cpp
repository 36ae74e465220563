// A monkey in an application with several windows over one changing scene: random operations, from outside and from
// inside callbacks, until something breaks. Run it for some minutes before a release, with the sanitizers:
//
//   monkey SEED OPERATIONS [--threads] [--log FILE]
//
// The same seed makes the same choices; the timing of the X server may still differ. --threads: frames on threads, and
// several culling threads. The last line of the log is the operation that failed.
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "platform/commands/ZelCleaner.h"
#include "tests/monkey/Operations.h"
#include "tests/monkey/Scene.h"
#include "tests/monkey/Views.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <set>
#include <string_view>

namespace {
std::vector<Operation> operations;
int totalWeight;
FILE* logFile;
bool mayMeddle = true;

const Operation& Choose()
{
    int at = OneOf(totalWeight);
    for (const Operation& operation : operations)
        if ((at -= operation.weight) < 0) return operation;
    return operations.back();
}

void Run(const Operation& operation, const char* place)
{
    if (logFile) {
        std::fprintf(logFile, "%s%s\n", place, operation.name);
        std::fflush(logFile);
    }
    operation.run();
}

// Something to work with is always there.
void Replenish(Desktop& desktop)
{
    if (views.empty()) OpenView(desktop);
    if (!bags.Any()) {
        Zel3DBagRep* const bag = bags.Add(new Zel3DBagRep);
        reps.Add(bag);
        if (View* view = AnyView()) view->viewer->AddRep(bag);
    }
    if (!bags2D.Any()) {
        Zel2DBagRep* const bag = bags2D.Add(new Zel2DBagRep);
        drawings.Add(bag);
        if (View* view = AnyView()) view->viewer->AddRep(bag);
    }
}

template<class T> void EndAll(const Pool<T>& pool)
{
    for (const auto& [weak, rep] : pool.all)
        if (weak.GiveRep()) rep->Destroy();
}
}

void Meddle()
{
    static const std::set<std::string_view> allowed = {
        "add",      "destroy",   "destroy2d", "remove",       "attributes", "matrix",      "close",  "open",
        "viewmode", "viewerrep", "camera",    "viewpoint",    "support",    "manipulator", "solid",  "cylinder",
        "light",    "filter",    "material",  "surroundings", "effects",    "filters",     "context"};
    if (!mayMeddle) return;
    mayMeddle = false;
    ++counts.meddlings;
    const Operation* operation = &Choose();
    while (!allowed.count(operation->name)) operation = &Choose();
    Run(*operation, "    inside a callback: ");
    mayMeddle = true;
}

int main(int count, char** arguments)
{
    if (count < 3) return std::fputs("monkey SEED OPERATIONS [--threads] [--log FILE]\n", stderr), 2;
    const int total = std::atoi(arguments[2]);
    for (int i = 3; i < count; ++i) {
        if (!std::strcmp(arguments[i], "--threads"))
            for (const auto& [name, value] : {std::pair("ZelVisuNoThread", "0"),
                                              {"ZelVisuNbThread", "3"},
                                              {"MulProcModOn", ""},
                                              {"ZelSortRep", "1"},
                                              {"ZelMPCulling", "1"}})
                setenv(name, value, 1);
        else if (!std::strcmp(arguments[i], "--log") && i + 1 < count)
            logFile = std::fopen(arguments[++i], "w");
    }
    choices.seed(unsigned(std::atoi(arguments[1])));

    Desktop desktop;
    operations = MakeOperations(desktop);
    for (const auto& more : {MakeLookOperations(), MakeDocumentOperations(), MakeNavigationOperations(),
                             MakeAnalysisOperations(), MakeSheetOperations(desktop)})
        operations.insert(operations.end(), more.begin(), more.end());
    for (const Operation& operation : operations) totalWeight += operation.weight;
    Replenish(desktop);
    for (int step = 0; step < total; ++step) {
        Run(Choose(), "");
        if (step % 4 == 0) desktop.RunFor(1);
        Replenish(desktop);
        if (step % 50 == 0) {
            reps.Clean();
            drawings.Clean();
        }
    }

    CloseSheet();
    while (!views.empty()) CloseView(views.back().Get(), Maybe(50));
    mayMeddle = false; // nothing new from here on
    EndManipulators();
    EndAll(reps);
    EndAll(drawings);
    EndAll(bags2D);
    ZelCleaner::Flush();
    desktop.RunFor(20);
    std::printf("%d operations, %d inside callbacks, %d windows, %d frames, %d picks (%d hit), %d notifications, "
                "%d scenes opened\n",
                total, counts.meddlings, counts.windows, counts.frames, counts.picks, counts.hits, counts.notifications,
                counts.opened);
    return 0;
}
