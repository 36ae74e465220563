#include "kernel/filters/ZelVisFiltersStack.h"

#include "kernel/filters/l_ZelVisFilter.h"

#include <algorithm>

ZelVisFiltersStack::~ZelVisFiltersStack()
{
    while (HasLetters()) Pop();
}

// --- Letters ---

void ZelVisFiltersStack::Push(l_ZelVisFilter* letter)
{
    if (letter) m_letters.push_back(ZelRef<l_ZelVisFilter>::Share(letter));
}

void ZelVisFiltersStack::Pop()
{
    if (HasLetters()) m_letters.pop_back();
}

bool ZelVisFiltersStack::IsFiltered(ZelRep& rep, ZelRender& render)
{
    return std::any_of(m_letters.rbegin(), m_letters.rend(),
                       [&](const auto& letter) { return letter->IsFiltered(rep, render); });
}

void ZelVisFiltersStack::FilterRepresentation(ZelRep& rep, ZelRender& render)
{
    for (auto letter = m_letters.rbegin(); letter != m_letters.rend(); ++letter)
        (*letter)->FilterRepresentation(rep, render);
}

void ZelVisFiltersStack::EndFilterRepresentation(ZelRep& rep, ZelRender& render)
{
    for (const auto& letter : m_letters) letter->EndFilterRepresentation(rep, render);
}

// --- Cuts ---

bool ZelVisFiltersStack::EndCut(const l_ZelVisFilter& filter)
{
    if (m_cuts.empty() || m_cuts.back() != &filter) return false;
    m_cuts.pop_back();
    return true;
}

// --- Layer masks ---

void ZelVisFiltersStack::PushLayersFilter(const unsigned char* mask, ZelVisFilterMergeMode mode)
{
    LayerMask next;
    std::copy_n(mask, LayerCount, next.begin());
    if (mode == ZelVisFilterUnite && !m_masks.empty())
        std::transform(next.begin(), next.end(), m_masks.back().begin(), next.begin(),
                       [](unsigned char a, unsigned char b) { return a || b; });
    m_masks.push_back(next);
}

void ZelVisFiltersStack::PopLayersFilter()
{
    if (!m_masks.empty()) m_masks.pop_back();
}

void ZelVisFiltersStack::GetLayersFilter(unsigned char* mask) const
{
    if (m_masks.empty())
        std::fill_n(mask, LayerCount, 0);
    else
        std::copy_n(m_masks.back().begin(), LayerCount, mask);
}
