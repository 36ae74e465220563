/*
 * Defines an integer that each thread has for itself, initially zero.
 */
#include "kernel/hiddenlines/ZelVolatileGP.h"

thread_local int sVolatilGP = 0;
