#include "kernel/environment/VisEnvironmentSource.h"

#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"

using namespace zel;

void VisEnvironmentSource::Attach(ZelVisInfiniteEnvironmentStack* stack)
{
    if (stack && std::find(m_stacks.begin(), m_stacks.end(), stack) == m_stacks.end()) m_stacks.push_back(stack);
}

int VisEnvironmentSource::SetModify()
{
    for (ZelVisInfiniteEnvironmentStack* stack : m_stacks) stack->SetModify();
    return int(m_stacks.size());
}
