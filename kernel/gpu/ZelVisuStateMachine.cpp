#include "kernel/gpu/ZelVisuStateMachine.h"

#include <algorithm>
#include <span>

std::atomic<int> ZelVisuStateMachine::_maxClippingPlane{-1};

namespace {
constexpr unsigned int lentStencilBits = 0xFF; // the others don't exist in a stencil buffer

template<class Value, size_t count> int TakeOver(std::span<Value, count> values)
{
    if (std::all_of(values.begin(), values.end(), [](const Value& v) { return v.wanted == v.applied; })) return 1;
    for (Value& value : values) value.applied = value.wanted;
    return 0;
}
}

// --- Applying ---

int ZelVisuStateMachine::ApplyModification(int index) { return TakeOver(std::span(&m_values[index], 1)); }
int ZelVisuStateMachine::ApplyModification2(int index) { return TakeOver(std::span(m_doubles[index])); }
int ZelVisuStateMachine::ApplyModification3(int index) { return TakeOver(std::span(m_triples[index])); }
int ZelVisuStateMachine::ApplyModification4(int index) { return TakeOver(std::span(m_quadruples[index])); }

void ZelVisuStateMachine::Flush()
{
    for (int i = 0; i < ZelStateCount; ++i) ApplyModification(i);
    for (int i = 0; i < ZelDoubleStateCount; ++i) ApplyModification2(i);
    for (int i = 0; i < ZelTripleStateCount; ++i) ApplyModification3(i);
    for (int i = 0; i < ZelQuadrupleStateCount; ++i) ApplyModification4(i);
    for (int i = 0; i < ClippingPlaneCount; ++i) ApplyModificationClipping(i);
}

void ZelVisuStateMachine::ResetParameters()
{
    std::fill(std::begin(m_values), std::end(m_values), Value());
    for (auto& state : m_doubles) std::fill(std::begin(state), std::end(state), Value());
    for (auto& state : m_triples) std::fill(std::begin(state), std::end(state), Value());
    for (auto& state : m_quadruples) std::fill(std::begin(state), std::end(state), Value());
}

// --- Values ---

unsigned int ZelVisuStateMachine::Get(int index)
{
    unsigned int value = m_values[index].wanted;
    if (value == Unset) GetParameter(index, &(value = 0));
    return value;
}

unsigned int ZelVisuStateMachine::Exchange(int index, unsigned int value)
{
    const unsigned int previous = Get(index);
    SetParameter(index, value);
    return previous;
}

unsigned int ZelVisuStateMachine::FrontFace(unsigned int order)
{
    return order ? Exchange(ZelStateFrontFace, order) : Get(ZelStateFrontFace);
}

void ZelVisuStateMachine::SetParameter(int index, unsigned int value)
{
    m_values[index].wanted = value;
    if (m_autoFlush) ApplyModification(index);
}

void ZelVisuStateMachine::SetParameter2(int index, unsigned int first, unsigned int second)
{
    m_doubles[index][0].wanted = first;
    m_doubles[index][1].wanted = second;
    if (m_autoFlush) ApplyModification2(index);
}

void ZelVisuStateMachine::SetParameter3(int index, unsigned int first, unsigned int second, unsigned int third)
{
    m_triples[index][0].wanted = first;
    m_triples[index][1].wanted = second;
    m_triples[index][2].wanted = third;
    if (m_autoFlush) ApplyModification3(index);
}

void ZelVisuStateMachine::SetParameter4(int index, unsigned int first, unsigned int second, unsigned int third,
                                        unsigned int fourth)
{
    m_quadruples[index][0].wanted = first;
    m_quadruples[index][1].wanted = second;
    m_quadruples[index][2].wanted = third;
    m_quadruples[index][3].wanted = fourth;
    if (m_autoFlush) ApplyModification4(index);
}

void ZelVisuStateMachine::GetBlendFunc(unsigned int* source, unsigned int* target)
{
    unsigned int values[2] = {m_doubles[ZelStateBlendFunc][0].wanted, m_doubles[ZelStateBlendFunc][1].wanted};
    if (values[0] == Unset) GetParameter2(ZelStateBlendFunc, values);
    *source = values[0];
    *target = values[1];
}

void ZelVisuStateMachine::GetColorMask(unsigned int* values)
{
    for (int i = 0; i < 4; ++i) values[i] = m_quadruples[ZelStateColorMask][i].wanted;
    if (values[0] == Unset) GetParameter4(ZelStateColorMask, values);
}

// --- What is lent ---

int ZelVisuStateMachine::GetStencilMaskBit(unsigned int& bit)
{
    const unsigned int free = m_freeStencilBits & lentStencilBits;
    if (!free) return 0;
    bit = free & (~free + 1); // the lowest
    m_freeStencilBits &= ~bit;
    return 1;
}

int ZelVisuStateMachine::ReleaseStencilMaskBit(unsigned int bits)
{
    if (bits & m_freeStencilBits) return 0;
    m_freeStencilBits |= bits;
    return 1;
}

int ZelVisuStateMachine::GetClippingID(int& id)
{
    if (_maxClippingPlane < 0) ComputeMaxClippingPlane();
    if (_maxClippingPlane > ClippingPlaneCount) _maxClippingPlane = ClippingPlaneCount; // GL may serve more
    for (id = 0; id < _maxClippingPlane; ++id) {
        if (m_clippingPlanes[id].flags & ClippingPlane::Lent) continue;
        m_clippingPlanes[id].flags |= ClippingPlane::Lent;
        return 1;
    }
    id = -1;
    return 0;
}

int ZelVisuStateMachine::ReleaseClippingID(int id)
{
    if (id < 0 || id >= _maxClippingPlane) return 0;
    SetClippingTest(id, 0);
    m_clippingPlanes[id].flags &= ~ClippingPlane::Lent;
    return 1;
}

void ZelVisuStateMachine::SetClippingTest(int id, unsigned int on)
{
    if (id < 0 || id >= _maxClippingPlane) return;
    ClippingPlane& plane = m_clippingPlanes[id];
    if (bool(plane.flags & ClippingPlane::Enabled) != bool(on))
        plane.flags = (plane.flags ^ ClippingPlane::Enabled) | ClippingPlane::EnableChanged;
    if (m_autoFlush) ApplyModificationClipping(id);
}

void ZelVisuStateMachine::SetClippingPlane(int id, double* equation)
{
    if (id < 0 || id >= _maxClippingPlane) return;
    ClippingPlane& plane = m_clippingPlanes[id];
    std::copy_n(equation, 4, plane.equation);
    plane.flags |= ClippingPlane::EquationChanged;
    if (m_autoFlush) ApplyModificationClipping(id);
}
