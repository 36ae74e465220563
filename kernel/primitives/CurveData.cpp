#include "kernel/primitives/CurveData.h"

#include "kernel/vertexbuffers/ZelCopyArray.h"

using namespace zel;

CurveData::CurveData(const float* parameters, int count)
    : m_parameters(count > 0 ? ZelCopyArray(parameters, size_t(count)) : nullptr),
      m_parameterCount(m_parameters ? count : 0)
{
}

CurveData::CurveData(const CurveData& other) : CurveData(other.m_parameters, other.m_parameterCount)
{
    if (other.m_tangentCount > 0) CopyTangents(other.m_tangents, other.m_tangentCount);
}

CurveData::~CurveData()
{
    ::operator delete(m_parameters);
    ::operator delete(m_tangents);
}

void CurveData::SetTangents(float* tangents, int count)
{
    if (tangents != m_tangents) ::operator delete(m_tangents);
    m_tangents = tangents;
    m_tangentCount = tangents ? count : 0;
}

void CurveData::CopyTangents(const float* tangents, int count)
{
    SetTangents(ZelCopyArray(tangents, 3 * size_t(count)), count);
}
