#include "kernel/gpu/ZelShaderEffect.h"

#include "kernel/gpu/ZelDriverGateway.h"

#include <list>
#include <mutex>

namespace {
struct Effects {
    std::mutex mutex;
    std::list<ZelShaderEffect> known;
};

Effects& getEffects()
{
    static Effects& effects = *new Effects; // materials of static objects may still name one at the end
    return effects;
}

const ZelShaderEffect* findKnown(const Effects& effects, const ZelString& name)
{
    for (const ZelShaderEffect& effect : effects.known)
        if (effect.GetName() == name) return &effect;
    return nullptr;
}
}

const ZelShaderEffect* ZelShaderEffect::Find(const ZelString& name)
{
    Effects& effects = getEffects();
    const std::scoped_lock lock(effects.mutex);
    if (const ZelShaderEffect* const known = findKnown(effects, name)) return known;
    return HasShaderEffect(name) ? &effects.known.emplace_back(ZelShaderEffect(name, "")) : nullptr;
}

const ZelShaderEffect* ZelShaderEffect::Declare(const ZelString& name, const ZelString& source)
{
    if (name.IsEmpty() || source.IsEmpty()) return nullptr;
    Effects& effects = getEffects();
    const std::scoped_lock lock(effects.mutex);
    if (const ZelShaderEffect* const known = findKnown(effects, name)) return known;
    return &effects.known.emplace_back(ZelShaderEffect(name, source));
}
