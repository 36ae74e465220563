#include "kernel/environment/ZelGroundRep.h"

#include "kernel/render/ZelRender.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {
constexpr ZelGraphicAttributeSet s_volumeLook(0xFC040430, 0xFF), s_faceLook(0xFC040420, 0xFF),
    s_belowLook(0xFF0404A1, 0x42665580), s_axesLook(0xFD041411, 0xFF);

void GetGridLooks(int colors, ZelGraphicAttributeSet (&looks)[2])
{
    constexpr uint32_t red = 0x786464FF, green = 0x647864FF, blue = 0x646478FF;
    constexpr uint32_t pairs[][2] = {{red, red},    {green, green}, {blue, blue},
                                     {green, blue}, {blue, red},    {red, green}};
    for (int i = 0; i < 2; ++i) {
        looks[i] = {0xFD041410, 0xFF};
        if (colors == 0) looks[i].SetColor(ZelColorWhite);
        if (colors >= 1 && colors <= 6) looks[i].SetTrueColor(pairs[colors - 1][i]);
    }
}

using Points = std::vector<ZelMathPointf>;

Zel3DLineGP* MakeLines(const Points& ends) { return new Zel3DLineGP(ends[0].Data(), int(ends.size()), 1, 0); }
}

ZelGroundRep::ZelGroundRep(const ZelMathPointf& origin, const ZelMathDirectionf& vertical, const float size,
                           const int withFace, const int onGround, const int colors, const int withAxes,
                           const int seenFromBelow)
    : m_shape{withFace != 0, withAxes != 0, seenFromBelow != 0, size, origin, origin, origin, vertical, {}}
{
    GetGridLooks(colors, m_shape.gridLooks);
    if (!onGround) m_shape.currentOrigin = origin - vertical * size;
    Translate(0);
}

void ZelGroundRep::Translate(const float distance)
{
    m_shape.newOrigin = m_shape.currentOrigin + m_shape.vertical * distance;
    Build();
}

void ZelGroundRep::SetOrigin(const ZelMathPointf& origin)
{
    m_shape.currentOrigin = origin;
    Translate(0);
}

void ZelGroundRep::SetVertical(const ZelMathDirectionf& vertical)
{
    if (vertical == m_shape.vertical) return;
    m_shape.vertical = vertical;
    SetOrigin(m_shape.origin);
}

void ZelGroundRep::Build()
{
    SetBoundingElement(Zel3DBoundingSphere(m_shape.newOrigin, 3 * m_shape.size, 0));

    // The sides run between two axes that any vertical has.
    const ZelMathDirectionf diagonal(1, 1, 1);
    const ZelMathVectorf helper =
        m_shape.vertical.IsParallel(diagonal) ? ZelMathVectorf(1, 0, 0) : ZelMathVectorf(diagonal);
    const ZelMathDirectionf first((m_shape.vertical ^ helper) ^ m_shape.vertical), second(m_shape.vertical ^ first);
    const ZelMathVectorf sides[] = {ZelMathDirectionf(first - second) * m_shape.size,
                                    ZelMathDirectionf(first + second) * m_shape.size};

    const Points corners = {m_shape.newOrigin - sides[0] - sides[1], m_shape.newOrigin - sides[0] + sides[1],
                            m_shape.newOrigin + sides[0] + sides[1], m_shape.newOrigin + sides[0] - sides[1]};
    constexpr int fan[] = {0, 3, 6, 9}, fanSize = 4;
    constexpr char ownsCopies = 0x15;
    m_face.reset(new Zel3DPlanarFaceGP(corners[0].Data(), 12, m_shape.vertical.Data(), nullptr, 0, nullptr, 0, nullptr,
                                       fan, 1, &fanSize, nullptr, 3, ownsCopies));

    // The axes begin where the model's origin stands above the ground. Lines of the grid leave out what lies below
    // them: of two lines in one place, chance would choose.
    constexpr float axisLength = 0.6f; // of a side
    const ZelMathPointf foot = ZelMathOf + m_shape.vertical * (m_shape.vertical * m_shape.newOrigin);
    const ZelMathVectorf toFoot = foot - m_shape.newOrigin;
    const float area = m_shape.size * m_shape.size, at[] = {toFoot * sides[0] / area, toFoot * sides[1] / area};
    for (int i = 0; i < 2; ++i) {
        Points ends;
        for (int k = 0; k <= 10; ++k) {
            const float across = float(k) / 5 - 1;
            const auto add = [&](float from, float to) {
                const ZelMathPointf middle = m_shape.newOrigin + sides[1 - i] * across;
                if (from < to) ends.insert(ends.end(), {middle + sides[i] * from, middle + sides[i] * to});
            };
            const bool hasAxis = m_shape.withAxes && std::abs(across - at[1 - i]) < 1e-4f;
            add(-1, hasAxis ? std::min(at[i], 1.f) : 1);
            if (hasAxis) add(std::max(at[i] + axisLength, -1.f), 1);
        }
        m_grid[i].reset(MakeLines(ends));
    }
    if (m_shape.withAxes)
        m_axes.reset(MakeLines({foot, foot + sides[0] * axisLength, foot, foot + sides[1] * axisLength}));
}

void ZelGroundRep::DrawShading(ZelRender& render, int)
{
    render.IsDrawable(s_volumeLook); // only faces of volumes can look away
    const bool fromAbove = render.IsSeen(m_shape.newOrigin.Data(), m_shape.vertical.Data());
    if (!fromAbove && !m_shape.seenFromBelow) return;

    render.SetClippingMode(0); // planes cut the scene, not its ground
    if (m_shape.withFace && render.ViewMode(1) &&
        render.IsDrawable(fromAbove ? s_faceLook : s_belowLook, GetBoundingElement(), *this, nullptr))
        m_face->Draw(render);
    for (int i = 0; i < 2; ++i)
        if (render.IsDrawable(m_shape.gridLooks[i], *this, nullptr)) m_grid[i]->Draw(render);
    if (m_axes && render.IsDrawable(s_axesLook, *this, nullptr)) m_axes->Draw(render);
    render.SetClippingMode(1);
}
