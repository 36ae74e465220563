// Stands for the reader of old scene files: it knows those that begin with "OLD".
#include "kernel/reps/Zel3DLineRep.h"

#include <fstream>
#include <string>

extern "C" ZelRep* ReadOldWqs(const char* name)
{
    std::string start(3, 0);
    std::ifstream(name).read(start.data(), 3);
    return start == "OLD" ? new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3)) : nullptr;
}
