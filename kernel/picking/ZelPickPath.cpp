#include "kernel/picking/ZelPickPath.h"

#include "kernel/reps/ZelRep.h"

void ZelPickPath::Pop()
{
    if (m_depth >= 0 && m_depth < Size()) m_reps.erase(m_reps.begin() + m_depth);
    --m_depth;
}

void ZelPickPath::Load(const ZelRep* rep)
{
    if (!rep) return;
    if (m_depth == -1)
        m_depth = 0;
    else if (m_depth < Size())
        m_reps.erase(m_reps.begin() + m_depth);
    // The walk along a given path visits its leaf twice; the step back makes both visits count as one.
    if (Locate(rep) >= 0)
        --m_depth;
    else
        AddRep(const_cast<ZelRep*>(rep), 1);
}

void ZelPickPath::Load(const int subElement)
{
    FreeSubElements();
    if (subElement != -1) AddSubElement(subElement);
}

void ZelPickPath::Load(const list<int>& subElements)
{
    if (&subElements == &m_subElements) return;
    FreeSubElements();
    for (int i = 0; i < subElements.Count(); ++i) AddSubElement(*subElements[i]);
}

bool ZelPickPath::Is2D() const { return !m_2DMatrix.IsIdentity() && m_matrix.IsIdentity(); }

ZelMathPointf ZelPickPath::GetGlobalIntersection() const
{
    if (!Is2D()) return m_matrix * m_intersection;
    const ZelMathPoint2Df point = m_2DMatrix * ZelMathPoint2Df(m_intersection.x, m_intersection.y);
    return {point.x, point.y, 0};
}

ZelMathDirectionf ZelPickPath::GetGlobalNormal() const
{
    if (!Is2D()) {
        constexpr float face = 2;
        if (m_dimension != face) return m_matrix * m_normal;
        Zel4x4Matrix back; // a normal stays upright on its face, however that is stretched
        m_matrix.GetInvertedMatrix(back);
        const ZelMathVectorf normal(m_normal);
        return ZelMathDirectionf(normal * (back * ZelMathVectorf(1, 0, 0)), normal * (back * ZelMathVectorf(0, 1, 0)),
                                 normal * (back * ZelMathVectorf(0, 0, 1)));
    }
    const ZelMathDirection2Df normal = m_2DMatrix * ZelMathDirection2Df::Raw(m_normal.x, m_normal.y);
    return ZelMathDirectionf(normal.x, normal.y, 0);
}
