#include "kernel/drawing2d/Zel2DImagePixelRep.h"

#include "kernel/drawing2d/Zel2DImagePixelGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/render/ZelCullingRender.h"

#include <algorithm>
#include <cstdlib>

Zel2DImagePixelRep::Zel2DImagePixelRep(const float* position, const ZelPixelImage* image, int zoomQuality, int offsetX,
                                       int offsetY, int offsetUnit)
{
    SetImage(new Zel2DImagePixelGP(position, image, zoomQuality, offsetX, offsetY, offsetUnit)); // copies it
}

void Zel2DImagePixelRep::SetImage(Zel2DImagePixelGP* image)
{
    ReplacePrimitive(image);
    Zel2DBoundingBox box = GetImageBox();
    if (box.IsFinite()) {
        // On planes in space it is as deep as its point, and reaches out of the box where they are turned.
        box += Zel2DBoundingBox(image->GetPosition()[0], image->GetPosition()[1], 0);
        box.SetState(ZelBoundingElement::Finite | ZelBoundingElement::Unbounded);
    }
    SetBoundingElement(box);
}

Zel2DBoundingBox Zel2DImagePixelRep::GetImageBox() const
{
    Zel2DBoundingBox box; // of what keeps its size on the screen: it is drawn wherever it is
    box.SetState(ZelBoundingElement::Unbounded);
    const Zel2DImagePixelGP* const image = GetImage();
    const ZelPixelImage* const own = GetPixelImage();
    if (!own || image->GetZoomQuality() == 0) return box;

    int width, height;
    own->GetSize(width, height);
    const float* const position = image->GetPosition();
    const int* const offset = image->GetOffset();
    const int unit = image->GetOffsetUnit();
    const float xSize = own->GetXPixelSize(), ySize = own->GetYPixelSize();
    const float x = position[0] + (unit ? float(offset[0]) * xSize : 0);
    const float y = position[1] + (unit ? float(offset[1]) * ySize : 0);
    box = Zel2DBoundingBox(x, x + float(width) * xSize, y, y + float(height) * ySize);
    if (!unit) box.pixelSize = float(std::max(std::abs(offset[0]), std::abs(offset[1]))); // or less
    return box;
}

Zel2DImagePixelGP* Zel2DImagePixelRep::GetImage() const { return static_cast<Zel2DImagePixelGP*>(GetPrimitive()); }

ZelPixelImage* Zel2DImagePixelRep::GetPixelImage() const { return GetImage() ? GetImage()->GetImage() : nullptr; }

void Zel2DImagePixelRep::SetAlphaMode(int mode)
{
    if (GetImage()) GetImage()->SetAlphaMode(mode);
}

void Zel2DImagePixelRep::Modify(const float* position)
{
    const Zel2DImagePixelGP* const former = GetImage();
    if (!former) return;
    const int* const offset = former->GetOffset();
    auto* moved = new Zel2DImagePixelGP(position, former->GetImage(), former->GetZoomQuality(), offset[0], offset[1],
                                        former->GetOffsetUnit());
    moved->SetAlphaMode(former->GetAlphaMode());
    SetImage(moved);
}

void Zel2DImagePixelRep::DrawPath(ZelRender& render, int, ZelRepPath&)
{
    const Zel2DImagePixelGP* const image = GetImage();
    if (!IsVisitedBy(render) || !image || image->GetZoomQuality() != 0) return;
    int width = 0, height = 0;
    if (image->GetImage()) image->GetImage()->GetSize(width, height);
    const float* const position = image->GetPosition();
    const int* const offset = image->GetOffset();
    const float ratio = render.GetPixelFromModelRatio();
    const float x0 = position[0] + float(offset[0]) * ratio, y0 = position[1] + float(offset[1]) * ratio;
    const float x1 = x0 + float(width) * ratio, y1 = y0 + float(height) * ratio;
    const float corners[] = {x0, y0, x0, y1, x1, y1, x1, y0};
    auto* const outline = new Zel2DLineGP(corners, 4, 1, 2);
    outline->Draw(render);
    ZelCullingRender::Dispose(render, outline);
}
