#include "kernel/reps/Zel3DPLMBagRep.h"

#include "kernel/render/ZelVisPLMRenderingStyleManager.h"

Zel3DPLMBagRep::Zel3DPLMBagRep() { ZelVisPLMRenderingStyleManager::GetManager(); }
Zel3DPLMBagRep::~Zel3DPLMBagRep() { ZelVisPLMRenderingStyleManager::Destroy(); }

void Zel3DPLMBagRep::SetPLMRenderingStyle(unsigned int set, unsigned int style)
{
    if (set < SetCount) m_styles[set] = style;
}

unsigned int Zel3DPLMBagRep::GetPLMRenderingStyle(unsigned int set) { return set < SetCount ? m_styles[set] : 0; }
