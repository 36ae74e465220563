#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelColorMap.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"
#include "kernel/supports/SupportEffects.h"
#include "kernel/supports/ZelSupport.h"

#include <string_view>

using Stack = ZelVisInfiniteEnvironmentStack;

Stack* ZelSupport::GetEnvironments() const { return m_effects ? m_effects->GetEnvironments() : nullptr; }

void ZelSupport::UpdateInfiniteEnvironment() { m_effects->UpdateEnvironment(); }

void ZelSupport::SetInfiniteEnvironment(ZelVisInfiniteEnvironment* environment)
{
    m_effects->UseEnvironments().SetRoot(environment);
    UpdateInfiniteEnvironment();
}

void ZelSupport::SetInfiniteEnvironment(const ZelString& name)
{
    m_effects->UseEnvironments().SetRoot(name);
    UpdateInfiniteEnvironment();
}

ZelString ZelSupport::GetInfiniteEnvironmentRootName() const
{
    return GetEnvironments() ? GetEnvironments()->GetRootName() : ZelString();
}

void ZelSupport::PushInfiniteEnvironment(const ZelString& name)
{
    m_effects->UseEnvironments().Push(name);
    UpdateInfiniteEnvironment();
}

void ZelSupport::PopInfiniteEnvironment()
{
    m_effects->UseEnvironments().Pop();
    UpdateInfiniteEnvironment();
}

void ZelSupport::PushOverloadInfiniteEnvironment(ZelVisInfiniteEnvironmentOverload* overload)
{
    m_effects->UseEnvironments().PushOverload(overload);
    UpdateInfiniteEnvironment();
}

void ZelSupport::PopOverloadInfiniteEnvironment(ZelVisInfiniteEnvironmentOverload* overload)
{
    m_effects->UseEnvironments().PopOverload(overload);
    UpdateInfiniteEnvironment();
}

// --- Ground ---

void ZelSupport::ActivateGridPlane(int on, const ZelMathDirectionf& normal, const ZelMathDirectionf& direction)
{
    m_effects->UseEnvironments().ActivateDefaultGrid(on, normal, direction);
    UpdateInfiniteEnvironment();
}

void ZelSupport::ModifyGridPlane(int automatic, ZelMathPointf origin, float radius)
{
    m_effects->UseEnvironments().ModifyDefaultGrid(automatic, origin, radius);
    UpdateInfiniteEnvironment();
}

int ZelSupport::IsGridPlaneActivated() const
{
    return GetEnvironments() ? GetEnvironments()->IsDefaultGridActivated() : 0;
}

void ZelSupport::LockInfiniteEnvGroundUpdate(int lock) { m_effects->UseEnvironments().LockAutoGroundUpdate(lock); }

void ZelSupport::UpdateInfiniteEnvGround()
{
    if (GetEnvironments()) GetEnvironments()->InvalidPosition();
}

// --- The whole ---

void ZelSupport::InvalidInfiniteEnv()
{
    if (GetEnvironments()) GetEnvironments()->SetModify();
}

void ZelSupport::CloneInfiniteEnvironment(const ZelSupport& other)
{
    if (&other == this) return;
    const Stack none(*this);
    m_effects->UseEnvironments().TakeOver(other.GetEnvironments() ? *other.GetEnvironments() : none);
    UpdateInfiniteEnvironment();
}

ZelVisInfiniteEnvironment* ZelSupport::GetCloneOfInfiniteEnvironment()
{
    return GetEnvironments() ? GetEnvironments()->CloneCurrentEnvironment() : nullptr;
}

int ZelSupport::IsEnvironmentActivated(const char* property) const
{
    const std::string_view name = property ? property : "";
    Stack* const stack = GetEnvironments();
    if (name == "Update") return stack && !stack->IsUpdated();

    constexpr std::string_view names[] = {
        "", "PushEnv", "DefaultBackground", "DefaultLights", "DefaultProjection", "DefaultGravity"};
    int wanted = 5;
    while (wanted > 0 && name != names[wanted]) --wanted;
    return stack ? stack->IsActivated(Stack::ZelVisInfEnvProperty(wanted)) : wanted >= Stack::ZelVisDefaultBackground;
}

int ZelSupport::IsGlowingActivated() const
{
    return GetEnvironments() ? GetEnvironments()->IsActivated(Stack::ZelVisGlow) : 0;
}

int ZelSupport::IsSSAOActivated() const
{
    return GetEnvironments() ? GetEnvironments()->IsActivated(Stack::ZelVisSSAO) : 0;
}

void ZelSupport::ImposeLook(const std::optional<ZelVisColorf>& background, const std::optional<ZelVisColorf>& light,
                            bool hidesMaterial)
{
    m_imposedLight = light;
    m_hidesMaterial = hidesMaterial;
    const auto show = [this](const ZelVisColorf& color) {
        m_colorMap->SetColor(ZelColorBackground, color.red, color.green, color.blue);
    };
    if (m_ownBackground) show(*m_ownBackground);
    m_ownBackground = {};
    if (!background) return;
    ZelVisColorf& own = m_ownBackground.emplace(0, 0, 0, 1);
    GetBackgroundColor(&own.red, &own.green, &own.blue);
    show(*background);
}

ZelVisColorf ZelSupport::GetOwnAmbientLight() const
{
    return m_ambientActivation ? ZelVisColorf(m_ambientLight[0], m_ambientLight[1], m_ambientLight[2], 1)
                               : ZelVisColorf(0, 0, 0, 1);
}
