/*
 * Defines the pure virtual destructor, which derived destructors still call.
 */
#include "kernel/core/ZelVisAspect.h"

ZelVisAspect::~ZelVisAspect() = default;
