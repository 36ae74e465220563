#include "kernel/environment/ZelVisEnvironmentSource.h"

#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"

void ZelVisEnvironmentSource::Attach(ZelVisInfiniteEnvironmentStack* stack)
{
    if (stack && std::find(m_stacks.begin(), m_stacks.end(), stack) == m_stacks.end()) m_stacks.push_back(stack);
}

int ZelVisEnvironmentSource::SetModify()
{
    for (ZelVisInfiniteEnvironmentStack* stack : m_stacks) stack->SetModify();
    return int(m_stacks.size());
}
