#include "kernel/clipping/ZelVisTriangle2D.h"

#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>

ZelVisTriangle2D::ZelVisTriangle2D(const ZelVisTriangle2DVertex* a, const ZelVisTriangle2DVertex* b,
                                   const ZelVisTriangle2DVertex* c)
    : m_corners{a, b, c}
{
    for (const auto* corner : m_corners)
        if (corner) corner->AddRef();
}

ZelVisTriangle2D::~ZelVisTriangle2D()
{
    for (const auto* corner : m_corners)
        if (corner) corner->Release();
}

double ZelVisTriangle2D::GetArea() const
{
    if (!m_corners[0] || !m_corners[1] || !m_corners[2]) return 0;
    return std::abs(ZelVisTurn(m_corners[0]->point, m_corners[1]->point, m_corners[2]->point)) / 2;
}

int ZelVisTriangle2D::IsValid()
{
    if (m_validity >= 0) return m_validity;
    m_validity = 0;
    const auto [a, b, c] = m_corners;
    if (!a || !b || !c || a == b || b == c || a == c) return 0;

    const ZelMathVector2D edges[] = {b->point - a->point, c->point - b->point, a->point - c->point};
    const double squares[] = {edges[0] * edges[0], edges[1] * edges[1], edges[2] * edges[2]};
    const auto [shortest, longest] = std::minmax({squares[0], squares[1], squares[2]});
    const ZelMathTolerance& tolerance = ZelGetDefaultTolerance();
    if (!(shortest > tolerance.squared) || shortest < tolerance.squared * longest) return 0;
    for (int i = 0; i < 3; ++i) {
        const int j = (i + 2) % 3;
        const double along = edges[i] * edges[j];
        if (along * along >= squares[i] * squares[j] * (1 - 2 * tolerance.sliver)) return 0;
    }
    return m_validity = 1;
}

HRESULT ZelVisTriangle2D::IsVertexInside(const ZelVisTriangle2DVertex* vertex, int& inside) const
{
    inside = 0;
    if (!vertex || !m_corners[0] || !m_corners[1] || !m_corners[2]) return E_FAIL;
    const ZelMathPoint2D &p = vertex->point, &a = m_corners[0]->point, &b = m_corners[1]->point,
                         &c = m_corners[2]->point;
    if (p.x < std::min({a.x, b.x, c.x}) || p.x > std::max({a.x, b.x, c.x}) || p.y < std::min({a.y, b.y, c.y}) ||
        p.y > std::max({a.y, b.y, c.y}))
        return S_OK;
    const double turn = ZelVisTurn(a, b, c), sides[] = {ZelVisTurn(a, b, p), ZelVisTurn(b, c, p), ZelVisTurn(c, a, p)};
    inside = p == a || p == b || p == c || std::ranges::none_of(sides, [turn](double side) {
                 return (side > 0 && turn < 0) || (side < 0 && turn > 0);
             });
    return S_OK;
}

HRESULT ZelVisTriangle2D::GetFrontClippingAtt(int& attribute) const
{
    attribute = m_frontClipping;
    return S_OK;
}

void ZelVisTriangle2D::SetFrontClippingAtt(int attribute)
{
    m_frontClipping = static_cast<signed char>(attribute);
    m_sections.clear();
}

// Sections

HRESULT ZelVisTriangle2D::GetGeomAndSectionNumCount(int& count) const
{
    count = int(m_sections.size());
    return S_OK;
}

HRESULT ZelVisTriangle2D::GetGeomAndSectionNum(ZelRawCollint& geometries, ZelRawCollint& sections,
                                               ZelRawCollint& facings) const
{
    for (ZelRawCollint* numbers : {&geometries, &sections, &facings}) numbers->RemoveAll();
    for (const Section& section : m_sections) {
        geometries.Append(section.geometry);
        sections.Append(section.number);
        facings.Append(section.facing);
    }
    return S_OK;
}

HRESULT ZelVisTriangle2D::SetGeomAndSectionNum(int geometry, int section, int facing)
{
    m_sections = {{geometry, section, facing}};
    return S_OK;
}

HRESULT ZelVisTriangle2D::SetGeomAndSectionNum(const ZelRawCollint& geometries, const ZelRawCollint& sections,
                                               const ZelRawCollint& facings)
{
    if (geometries.Size() != sections.Size() || geometries.Size() != facings.Size()) return E_FAIL;
    m_sections.clear();
    for (int i = 1; i <= geometries.Size(); ++i) m_sections.push_back({geometries[i], sections[i], facings[i]});
    return S_OK;
}

HRESULT ZelVisTriangle2D::SetGeomAndSectionNum(const ZelVisTriangle2D* other)
{
    if (!other) return E_FAIL;
    m_sections = other->m_sections;
    return S_OK;
}

HRESULT ZelVisTriangle2D::AddGeomAndSectionNum(const ZelVisTriangle2D* other)
{
    if (!other) return E_FAIL;
    const std::vector<Section> added = other->m_sections; // perhaps this one
    m_sections.insert(m_sections.end(), added.begin(), added.end());
    return S_OK;
}

HRESULT ZelVisTriangle2D::AddFirstGeomAndSectionNum(const ZelVisTriangle2D* other)
{
    if (!other) return E_FAIL;
    if (!other->m_sections.empty()) m_sections.push_back(Section(other->m_sections.front()));
    return S_OK;
}

bool ZelVisTriangle2D::IsGeomAndSectionNumIdentical(const ZelVisTriangle2D* other) const
{
    return other && std::ranges::equal(m_sections, other->m_sections,
                                       [](const Section& a, const Section& b) { return a.IsSame(b); });
}

bool ZelVisTriangle2D::IsCoveredByFirstOf(const ZelVisTriangle2D& other) const
{
    return !other.m_sections.empty() && std::ranges::any_of(m_sections, [&](const Section& section) {
        return section.IsSame(other.m_sections.front());
    });
}
