#pragma once

#include "platform/framework/ZelString.h"

#include <functional>
#include <initializer_list>

// A program of the graphics driver that passes and surroundings draw with, in place of a material's own colours and
// texture; solids don't. Effects are known by their names and live as long as the process, so nobody counts references.
class ZelShaderEffect {
public:
    static const ZelShaderEffect* Find(const ZelString& name); // null: neither the driver's nor declared
    // Made from the source of a fragment shader; the first one of a name stays. "in vec3 place",
    // "in vec4 color", "in vec2 coordinates" and "out vec4 result" stand before the source, which declares its
    // parameters as uniforms.
    static const ZelShaderEffect* Declare(const ZelString& name, const ZelString& source);

    // Takes a parameter by its name, one to four numbers.
    using Setter = std::function<void(const char* name, std::initializer_list<float> values)>;

    const ZelString& GetName() const { return m_name; }
    const ZelString& GetSource() const { return m_source; } // empty: the driver's own

private:
    ZelShaderEffect(const ZelString& name, const ZelString& source) : m_name(name), m_source(source) {}

    ZelString m_name, m_source;
};
