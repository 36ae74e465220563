#include "kernel/reps/ZelGeomGPSet.h"

#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "platform/framework/ZelShortMemory.h"

#include <new>

namespace {
template<class T> bool Holds(const std::vector<T>& slots, int index)
{
    return index >= 0 && size_t(index) < slots.size();
}

template<class T> HRESULT Grow(std::vector<T>& slots, int count)
{
    if (count < 0 || size_t(count) < slots.size()) return E_FAIL;
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { return slots.resize(count), S_OK; });
}
}

ZelGeomGPSet* ZelGeomGPSet::Allocate(int count, ZelGeomType type)
{
    return ZelFailWhenMemoryIsShort<ZelGeomGPSet*>(nullptr, [&]() -> ZelGeomGPSet* {
        if (type >= ZelGeomSinglePoints && type <= ZelGeomOthers) return new ZelGeomGPSetWithGAS(count, type);
        return new ZelGeomGPSetWithoutGAS(count, type);
    });
}

ZelGeomGPSet::ZelGeomGPSet(int count, ZelGeomType type) : m_gps(count), m_type(type) {}

ZelGeomGPSet::~ZelGeomGPSet() = default;

void ZelGeomGPSet::SetNext(ZelGeomGPSet* next)
{
    m_next.release();
    m_next.reset(next);
}

void ZelGeomGPSet::Replace(ZelGeomGPSet& other, ZelGeomGPSet* previous)
{
    m_gps.swap(other.m_gps);
    m_next.swap(other.m_next);
    m_regroupedLine = std::move(other.m_regroupedLine);
    if (previous) previous->SetNext(this);
}

HRESULT ZelGeomGPSet::Reallocate(int count) { return Grow(m_gps, count); }

ZelGraphicPrimitive* ZelGeomGPSet::GetGP(int index) const { return Holds(m_gps, index) ? m_gps[index].Get() : nullptr; }

HRESULT ZelGeomGPSet::SetGP(int index, ZelGraphicPrimitive* gp)
{
    if (!Holds(m_gps, index)) return E_FAIL;
    m_gps[index] = ZelRef<ZelGraphicPrimitive>::Take(gp);
    m_regroupedLine = {};
    return S_OK;
}

void ZelGeomGPSet::SetRegroupedLine(Zel3DIndexedLineGPVBO* line)
{
    m_regroupedLine = ZelRef<Zel3DIndexedLineGPVBO>::Take(line);
}

// --- Attributes for each primitive ---

ZelGeomGPSetWithGAS::ZelGeomGPSetWithGAS(int count, ZelGeomType type) : ZelGeomGPSet(count, type), m_sets(count) {}

HRESULT ZelGeomGPSetWithGAS::Reallocate(int count)
{
    const HRESULT result = Grow(m_sets, count);
    return result < 0 ? result : ZelGeomGPSet::Reallocate(count);
}

ZelGraphicAttributeSet* ZelGeomGPSetWithGAS::GetGAS(int index) const
{
    return Holds(m_sets, index) ? m_sets[index].get() : nullptr;
}

HRESULT ZelGeomGPSetWithGAS::SetGAS(int index, ZelGraphicAttributeSet* set)
{
    if (!Holds(m_sets, index)) return E_FAIL;
    if (set != m_sets[index].get()) m_sets[index].reset(set);
    return S_OK;
}

// --- Attributes for all ---

ZelGeomGPSetWithoutGAS::ZelGeomGPSetWithoutGAS(ZelGeomGPSetWithNotStreamedGAS& other, ZelGeomGPSet* previous)
    : ZelGeomGPSet(0, other.GetType()), m_set(std::move(other.m_set))
{
    Replace(other, previous);
    delete &other;
}

HRESULT ZelGeomGPSetWithoutGAS::SetGAS(ZelGraphicAttributeSet* set)
{
    if (set != m_set.get()) m_set.reset(set);
    return S_OK;
}

// --- Computed attributes ---

ZelGeomGPSetWithNotStreamedGAS::ZelGeomGPSetWithNotStreamedGAS(ZelGeomGPSetWithoutGAS& other, ZelGeomGPSet* previous)
    : ZelGeomGPSetWithoutGAS(0, other.GetType()), m_values(other.GetCount())
{
    m_set = std::move(other.m_set);
    Replace(other, previous);
    delete &other;
}

HRESULT ZelGeomGPSetWithNotStreamedGAS::Reallocate(int count)
{
    const HRESULT result = Grow(m_values, count);
    return result < 0 ? result : ZelGeomGPSet::Reallocate(count);
}

ZelGraphicAttributeSet* ZelGeomGPSetWithNotStreamedGAS::GetGAS(int index) const
{
    return Holds(m_values, index) ? &m_values[index] : nullptr;
}

HRESULT ZelGeomGPSetWithNotStreamedGAS::SetGAS(int index, ZelGraphicAttributeSet* set)
{
    if (!set || !Holds(m_values, index)) return E_FAIL;
    m_values[index] = *set;
    return S_OK;
}
