#include "kernel/drawing2d/Zel2DImagePixelRep.h"

#include "kernel/drawing2d/Zel2DImagePixelGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/render/ZelRender.h"

#include <algorithm>
#include <cstdlib>

Zel2DImagePixelRep::Zel2DImagePixelRep(const float* position, const ZelPixelImage* image, int zoomQuality, int offsetX,
                                       int offsetY, int offsetUnit)
    : m_zoomQuality(zoomQuality), m_offset{offsetX, offsetY}, m_offsetUnit(offsetUnit)
{
    SetImage(position, image);
}

void Zel2DImagePixelRep::SetImage(const float* position, const ZelPixelImage* image)
{
    m_position[0] = position[0];
    m_position[1] = position[1];
    const int alphaMode = GetImage() ? GetImage()->GetAlphaMode() : 0;
    SetPrimitive(
        new Zel2DImagePixelGP(position, image, m_zoomQuality, m_offset[0], m_offset[1], m_offsetUnit)); // copies it
    SetAlphaMode(alphaMode);

    Zel2DBoundingBox box; // of what keeps its size on the screen: it is drawn wherever it is
    box.SetState(ZelBoundingElement::Unbounded);
    if (const ZelPixelImage* const own = GetPixelImage(); own && m_zoomQuality != 0) {
        int width, height;
        own->GetSize(width, height);
        const float xSize = own->GetXPixelSize(), ySize = own->GetYPixelSize();
        const float x = position[0] + (m_offsetUnit ? float(m_offset[0]) * xSize : 0);
        const float y = position[1] + (m_offsetUnit ? float(m_offset[1]) * ySize : 0);
        box = Zel2DBoundingBox(x, x + float(width) * xSize, y, y + float(height) * ySize);
        if (!m_offsetUnit) box.pixelSize = float(std::max(std::abs(m_offset[0]), std::abs(m_offset[1]))); // or less
    }
    SetBoundingElement(box);
}

Zel2DImagePixelGP* Zel2DImagePixelRep::GetImage() const { return static_cast<Zel2DImagePixelGP*>(GetPrimitive()); }

ZelPixelImage* Zel2DImagePixelRep::GetPixelImage() const { return GetImage() ? GetImage()->GetImage() : nullptr; }

void Zel2DImagePixelRep::SetAlphaMode(int mode)
{
    if (GetImage()) GetImage()->SetAlphaMode(mode);
}

void Zel2DImagePixelRep::Modify(const float* position)
{
    const auto image = ZelRef<ZelPixelImage>::Share(GetPixelImage()); // the primitive that holds it ends
    SetImage(position, image.Get());
}

void Zel2DImagePixelRep::DrawPath(ZelRender& render, int, ZelRepPath&)
{
    if (!IsVisitedBy(render) || m_zoomQuality != 0) return;
    int width = 0, height = 0;
    if (GetPixelImage()) GetPixelImage()->GetSize(width, height);
    const float ratio = render.GetPixelFromModelRatio();
    const float x0 = m_position[0] + float(m_offset[0]) * ratio, y0 = m_position[1] + float(m_offset[1]) * ratio;
    const float x1 = x0 + float(width) * ratio, y1 = y0 + float(height) * ratio;
    const float corners[] = {x0, y0, x0, y1, x1, y1, x1, y0};
    auto* const outline = new Zel2DLineGP(corners, 4, 1, 2);
    outline->Draw(render);
    ZelGraphicPrimitive::Destroy(outline);
}
