#include "kernel/vertexbuffers/ZelVolatileGP.h"

thread_local int sVolatilGP = 0;
