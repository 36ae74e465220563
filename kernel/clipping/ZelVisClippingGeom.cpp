/*
 * Passes each question on to the letter, on which the handle holds one counted reference until the
 * letter is replaced or the handle is destroyed.
 */
#include "kernel/clipping/ZelVisClippingGeom.h"

ZelVisClippingGeom::~ZelVisClippingGeom()
{
    if (m_letter) m_letter->Release();
}

void ZelVisClippingGeom::SetLetter(l_ZelVisClippingGeom* letter)
{
    // Setting the same letter again changes no count. For a new one, its reference is taken before
    // the old one is given up, so a letter that the old one keeps alive survives the exchange.
    if (letter == m_letter) return;
    if (letter) letter->AddRef();
    if (m_letter) m_letter->Release();
    m_letter = letter;
}

HRESULT ZelVisClippingGeom::GetSectionCount(int& count) const
{
    // Without a letter the count stays as it was, so callers start it at 0, as
    // ComputeTetrahedronList does.
    return m_letter ? m_letter->GetSectionCount(count) : E_FAIL;
}

HRESULT ZelVisClippingGeom::GetSectionPlane(int section, ZelMathPlane& plane, ZelMathVector& clipVector) const
{
    return m_letter ? m_letter->GetSectionPlane(section, plane, clipVector) : E_FAIL;
}

int ZelVisClippingGeom::IsTetrahedronIntersectingSection(int section, const ZelVisTetrahedron* tetrahedron, double& d0,
                                                         double& d1, double& d2, double& d3) const
{
    return m_letter ? m_letter->IsTetrahedronIntersectingSection(section, tetrahedron, d0, d1, d2, d3) : 0;
}

int ZelVisClippingGeom::AreIntersectionPointsInsideSection(int section, const ZelVisPolyhedronVertex** points) const
{
    return m_letter ? m_letter->AreIntersectionPointsInsideSection(section, points) : 0;
}

int ZelVisClippingGeom::IsTriangleInsideSection(int geometry, int section, const ZelVisPolyhedronVertex* a,
                                                const ZelVisPolyhedronVertex* b, const ZelVisPolyhedronVertex* c) const
{
    return m_letter ? m_letter->IsTriangleInsideSection(geometry, section, a, b, c) : 0;
}

unsigned int ZelVisClippingGeom::GetBiggestCoordinate() const
{
    return m_letter ? m_letter->GetBiggestCoordinate() : 0;
}
