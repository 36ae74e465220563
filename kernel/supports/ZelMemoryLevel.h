#pragma once

// How short the machine's memory is: 0 more than half of it is free, 1 more than a quarter, 2 more than an eighth,
// 3 less. The shorter it is, the sooner the next measurement comes.
int CheckMemSUN(const int size); // for an allocation of that many bytes; large ones are always measured
int CheckMem();                  // the level last measured
int CheckMemAvail();             // 0

// Nobody keeps these: 0.
int GetProcSize();
int GetMaxProcSize();
