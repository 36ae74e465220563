#pragma once

#include <epoxy/gl.h>

namespace zel {
// Whether GL refuses something, for want of memory as a rule.
template<class Operation> bool IsRefusedByGL(Operation&& operation)
{
    while (glGetError() != GL_NO_ERROR) {} // of what came before
    operation();
    return glGetError() != GL_NO_ERROR;
}
}
