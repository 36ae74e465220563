// Lines of drawings whose type is a pattern of the line-type font: the strokes of the pattern are recorded in their
// place.
#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/drawing2d/Vis2DLineTypeServices.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/settings/ZelLinetypes.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/framework/ZelEnvironment.h"

#include <algorithm>
#include <cmath>

using namespace zel;

using Opcode = DisplayListOpcode;

bool ZelCullingRender::HasLinePattern(unsigned short& pattern) const
{
    constexpr unsigned short fromFont = 2;
    unsigned short ratio = 0, kind = 0;
    ZelGetLinetype(m_currentAttribute.GetLineType(), &pattern, &ratio, &kind, m_displayContext.Get());
    return kind == fromFont;
}

void ZelCullingRender::Draw2DLine(Zel2DLineGP& line)
{
    if (!Records(Lines)) return;
    const AmongLines scope(*this, Lines);
    unsigned short pattern = 0;
    if (!HasLinePattern(pattern)) return Record(ZelDisplayList::FromElement<Zel2DLineGP&>(line), Opcode::Draw2DLine);

    const auto lock = ZelFont::Lock();
    ZelFont* const font = InitLineFont(m_displayContext.Get());
    float height = GetPatternHeight();
    Zel2DLineGP* strokes = nullptr;
    if (font && line.GetTessStatus(m_toleranceScale) == ZelTessEndless) {
        float length = 0, side = 0, ends[4];
        Vis2DLineTypeServices::GetPatternSize(pattern, height, *font, length, side);
        if (!GetFiniteLineByClipping(line, length, side, ends)) return; // outside the view
        const auto visible = ZelRef<Zel2DLineGP>::Take(new Zel2DLineGP(ends, 2, 1, 1));
        Vis2DLineTypeServices::Apply2DLineType(*visible, pattern, height, font, strokes, m_toleranceScale);
    } else {
        Vis2DLineTypeServices::Apply2DLineType(line, pattern, height, font, strokes, m_toleranceScale);
    }
    if (ZelGetEnv("Stream_Vis2DLineType_Input")) Vis2DLineTypeServices::StreamGPWith2DLineTypeToFile(*m_support);
    if (strokes) m_displayList->Adopt(strokes);
    Record(ZelDisplayList::FromElement<Zel2DLineGP&>(strokes ? *strokes : line), Opcode::Draw2DLine);
}

void ZelCullingRender::Draw2DArc(Zel2DArcEllipseGP& arc, Opcode opcode)
{
    const Switch leftOutBy = arc.IsFilled() ? Nothing : Lines;
    if (!Records(leftOutBy)) return;
    const AmongLines scope(*this, leftOutBy);
    unsigned short pattern = 0;
    Zel2DLineGP* line = nullptr;
    if (arc.IsFilled() || !HasLinePattern(pattern) ||
        Vis2DLineTypeServices::GetPolylineFromEllipse(&arc, line, m_toleranceScale) != S_OK)
        return RecordViewed(ZelDisplayList::FromElement<ZelDynamicGP&>(arc), opcode);
    m_displayList->Adopt(line);
    Draw2DLine(*line);
}
void ZelCullingRender::Draw2DArcCircle(Zel2DArcCircleGP& arc) { Draw2DArc(arc, Opcode::Draw2DArcCircle); }
void ZelCullingRender::Draw2DArcEllipse(Zel2DArcEllipseGP& arc) { Draw2DArc(arc, Opcode::Draw2DArcEllipse); }

float ZelCullingRender::Get2DScaling() const
{
    double scaling = 1;
    for (const Level& level : m_levels) {
        if (level.matrix) {
            scaling = level.scaling; // with those above it
            continue;
        }
        ZelMathVector2Df u, v;
        ZelMathPoint2Df origin;
        level.matrix2D->GetComponents(u, v, origin);
        scaling *= std::hypot(u.x, u.y);
    }
    return scaling > 0 ? float(scaling) : 1;
}

// The part of an endless line that the view shows, in whole periods from the line's first point.
bool ZelCullingRender::GetFiniteLineByClipping(const Zel2DLineGP& line, double period, double side, float* ends)
{
    constexpr double shortest = 1e-6;
    if (line.GetNumberOfPoints() < 2) return false; // files may call any line endless
    const float* const p = line.GetPoints();
    const double dx = double(p[2]) - p[0], dy = double(p[3]) - p[1], length = std::hypot(dx, dy);
    if (!(length > 0)) return false;
    const double u = dx / length, v = dy / length;
    double from = 0, to = length;
    const auto cut = [&](double a, double b, double d) { // keeps a x + b y + d <= 0, and what reaches in from beside
        const double slope = a * u + b * v, distance = a * p[0] + b * p[1] + d - side * std::hypot(a, b);
        if (std::abs(slope) < shortest)
            to = distance > 0 ? -1 : to;
        else if (slope > 0)
            to = std::min(to, -distance / slope);
        else
            from = std::max(from, -distance / slope);
    };
    UpdateViews();
    if (m_2DViewport) {
        cut(-1, 0, m_2DViewport->xmin);
        cut(1, 0, -m_2DViewport->xmax);
        cut(0, -1, m_2DViewport->ymin);
        cut(0, 1, -m_2DViewport->ymax);
    }
    for (int i = 0; m_3DViewport && i < m_3DViewport->GetPlaneCount(); ++i) {
        const ZelMathVectorf normal = m_3DViewport->GetNormal(i);
        cut(normal.x, normal.y, m_3DViewport->GetConstant(i));
    }
    if (!(from < to)) return false;
    if (period > shortest) {
        from = std::floor(from / period) * period;
        to = from + std::ceil((to - from) / period) * period;
    }
    const double result[] = {p[0] + from * u, p[1] + from * v, p[0] + to * u, p[1] + to * v};
    std::copy_n(result, 4, ends);
    return true;
}
