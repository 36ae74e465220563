#include "kernel/core/ZelVizBaseIUnknown.h"

uint32_t ZelVizBaseIUnknown::Release()
{
    const uint32_t left = --m_references;
    if (left == 0) delete this;
    return left;
}
