#include "kernel/primitives/Zel3DLineGPWithCrvParams.h"

void Zel3DLineGPWithCrvParams::Get(float** points, int* count, int* lineType, float** parameters)
{
    *points = const_cast<float*>(GetPoints());
    *count = GetNumberOfPoints();
    *lineType = GetLineType();
    *parameters = m_curve.GetParameters(GetNumberOfPoints());
}

HRESULT Zel3DLineGPWithCrvParams::GetCrvParams(float** parameters)
{
    *parameters = m_curve.GetParameters(GetNumberOfPoints());
    return S_OK;
}

HRESULT Zel3DLineGPWithCrvParams::GetTangents(float** tangents)
{
    *tangents = m_curve.GetTangents(GetNumberOfPoints());
    return S_OK;
}

HRESULT Zel3DLineGPWithCrvParams::SetTangents(float* tangents, int copy)
{
    if (copy)
        m_curve.CopyTangents(tangents, GetNumberOfPoints());
    else
        m_curve.SetTangents(tangents, GetNumberOfPoints());
    return S_OK;
}
