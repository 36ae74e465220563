#include "kernel/reps/Zel3DAxisRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRepRender.h"

#include <algorithm>

namespace {
constexpr int defaultSize = 10;

struct Frame {
    explicit Frame(const Zel4x4Matrix& matrix) { matrix.GetComponents(x, y, z, origin); }
    ZelMathDirectionf x, y, z;
    ZelMathPointf origin;
};
}

Zel3DAxisRep::Zel3DAxisRep(Zel4x4Matrix& matrix, int size, int head)
    : m_matrix(ZelRef<Zel4x4Matrix>::Take(new Zel4x4Matrix(matrix)))
{
    if (size < 0) size = defaultSize;
    const Frame frame(matrix);
    const auto arrow = [&](const ZelMathDirectionf& direction) {
        return new Zel3DFixedArrowGP(frame.origin, direction, size, head, 0);
    };
    constexpr const char* texts[] = {"x", "y", "z"};
    SetArrows(arrow(frame.x), arrow(frame.y), arrow(frame.z), texts);
    AddBoundingElement(Zel3DBoundingSphere(frame.origin, 0, float(size)));
}

Zel3DAxisRep::Zel3DAxisRep(Zel4x4Matrix& matrix, int sizeX, const char* textX, int sizeY, const char* textY, int sizeZ,
                           const char* textZ)
    : m_matrix(ZelRef<Zel4x4Matrix>::Take(new Zel4x4Matrix(matrix)))
{
    if (sizeX <= 0 || sizeY <= 0 || sizeZ <= 0) sizeX = sizeY = sizeZ = defaultSize;
    const Frame frame(matrix);
    const char* const texts[] = {textX, textY, textZ};
    SetArrows(new Zel3DFixedArrowGP(frame.origin, frame.x, frame.y, sizeX),
              new Zel3DFixedArrowGP(frame.origin, frame.y, frame.z, sizeY),
              new Zel3DFixedArrowGP(frame.origin, frame.z, frame.x, sizeZ), texts);
    AddBoundingElement(Zel3DBoundingSphere(frame.origin, 0, float(std::max({sizeX, sizeY, sizeZ}))));
}

void Zel3DAxisRep::SetArrows(Zel3DFixedArrowGP* x, Zel3DFixedArrowGP* y, Zel3DFixedArrowGP* z, const char* const* texts)
{
    m_arrows[0].reset(x);
    m_arrows[1].reset(y);
    m_arrows[2].reset(z);
    for (int i = 0; i < 3; ++i) m_arrows[i]->AssociateText(texts[i]);
}

void Zel3DAxisRep::Restore(const Zel4x4Matrix* frame, ZelPrimitivePtr<Zel3DFixedArrowGP> (&arrows)[3])
{
    m_matrix = ZelRef<Zel4x4Matrix>::Take(frame ? new Zel4x4Matrix(*frame) : nullptr);
    std::move(std::begin(arrows), std::end(arrows), m_arrows);
}

void Zel3DAxisRep::Get(Zel3DFixedArrowGP** arrows, Zel3DAnnotationTextGP** texts)
{
    for (int i = 0; i < 3; ++i) arrows[i] = m_arrows[i].get();
    std::fill_n(texts, 3, nullptr);
}

void Zel3DAxisRep::DrawShading(ZelRender& render, int)
{
    if (!(render.GetViewModeWord() & ZelViewContextFilter2)) DrawArrows(render);
}

void Zel3DAxisRepWithOutFilter::DrawShading(ZelRender& render, int) { DrawArrows(render); }

void Zel3DAxisRep::DrawArrows(ZelRender& render)
{
    if (!IsDrawableIn(render)) return;
    const bool culls = ZelRepRender::GetBoxRender(&render) && !render.IsInside(GetBoundingElement());
    for (const auto& arrow : m_arrows)
        if (arrow && (!culls || arrow->DetailCulling(&render))) arrow->Draw(render);
}
