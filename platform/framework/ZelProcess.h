// The running process: timers, memory, its end.
#pragma once

#include "platform/framework/ZelResult.h"

int ZelResetTimes(int id); // -1: a new timer, its number from 1; 0: this thread's own
HRESULT ZelGetTimes(int id, unsigned long& cpu, unsigned long& elapsed); // milliseconds since then
void ZelReleaseTimes(int id);

// 1: the heap taken from the system, 4: what is free in it, so 1 less 4 is used; the others are 0.
HRESULT ZelGetMemoryInfo(uint64_t (&bytes)[7]);

HRESULT ZelMakeStartPoint(void* object, const char* name, int); // S_OK
HRESULT ZelMakeStopPoint(void* object, const char* name, int);  // S_OK
int MorvaDR6();                                                 // 0

void ZelCallOnExit(int (*callback)(int), int); // once, at process exit
// 0 and the code while the process ends. A static destructor is told when this was first called, with null, after its
// object was made.
int ZelGetExitCode(int* code);
[[noreturn]] void ZelExit(int code); // flushes and leaves at once, runs no exit handlers
