#include "kernel/hiddenlines/ZelHLROcclusionMap.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>

std::unique_ptr<ZelHLROcclusionMap> ZelHLROcclusionMap::Create(const ZelSupport* support, const ZelViewpoint* viewpoint,
                                                               unsigned int size)
{
    const auto* const viewpoint3D = dynamic_cast<const Zel3DViewpoint*>(viewpoint);
    if (!support || !viewpoint3D || support->GetWidth() < 1 || support->GetHeight() < 1) return nullptr;
    return std::unique_ptr<ZelHLROcclusionMap>(new ZelHLROcclusionMap(*support, *viewpoint3D, size));
}

ZelHLROcclusionMap::ZelHLROcclusionMap(const ZelSupport& support, const Zel3DViewpoint& viewpoint, unsigned int size)
    : m_support(support), m_viewpoint(ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(viewpoint)))
{
    const zel::Screen screen = viewpoint.GetScreen(support.GetScreen());
    m_viewpoint->SetStretchRectangle({}); // the view fills the picture
    m_width = size ? std::max(1, int(float(size) * screen.width / screen.height)) : int(screen.width);
    m_height = size ? int(size) : int(screen.height);
}

ZelHLROcclusionMap::~ZelHLROcclusionMap()
{
    for (Zel3DBagRep* place : m_places) {
        m_viewpoint->RemoveRep(place);
        place->Empty(); // the reps are the application's
        place->Destroy();
    }
}

// --- Colours ---

void ZelHLROcclusionMap::ComputeColor(unsigned int index, unsigned char& red, unsigned char& green, unsigned char& blue)
{
    const unsigned int value = index + 1;
    red = static_cast<unsigned char>(value);
    green = static_cast<unsigned char>(value >> 8);
    blue = static_cast<unsigned char>(value >> 16);
}

unsigned int ZelHLROcclusionMap::ComputeIndex(unsigned char red, unsigned char green, unsigned char blue)
{
    return (red | unsigned(green) << 8 | unsigned(blue) << 16) - 1;
}

// --- Counting ---

HRESULT ZelHLROcclusionMap::PushRep(Zel3DRep& rep, const Zel4x4Matrix* matrix)
{
    constexpr size_t mostColors = 0xFFFFFF;
    if (m_places.size() >= mostColors) return E_FAIL;
    auto* const place = new Zel3DBagRep;
    if (matrix) place->SetMatrix(*matrix);
    place->AddChild(rep);
    m_viewpoint->AddRep(place);
    unsigned char red, green, blue;
    ComputeColor(unsigned(m_places.size()), red, green, blue);
    place->SetColorRGBA(red, green, blue, 255);
    m_places.push_back(place);
    return S_OK;
}

// What shows small, or wholly within the view, is made to fill the picture; the eye stays, or moves across the sight.
void ZelHLROcclusionMap::Reframe()
{
    const Zel3DBoundingSphere sphere = m_viewpoint->GetBoundingSphere();
    const float width = float(m_width), height = float(m_height), density = m_support.GetPixelDensity(),
                aspect = m_support.GetPixelAspect();
    ZelMathPoint2Df center, side;
    m_viewpoint->ComputePixelFromModel(sphere.center, center, width, height, density, aspect);
    m_viewpoint->ComputePixelFromModel(sphere.center + m_viewpoint->GetRightDirection() * sphere.radius, side, width,
                                       height, density, aspect);
    const float radius = std::abs(side.x - center.x);
    constexpr float smallPart = 0.05f;
    const bool isInside =
        center.x >= radius && center.y >= radius && center.x + radius <= width && center.y + radius <= height;
    if (!isInside && radius * radius >= smallPart * width * height) return;

    if (!m_viewpoint->IsPerspective()) {
        m_viewpoint->Reframe(width, height, density, aspect, sphere);
        return;
    }
    const ZelMathVectorf sight(m_viewpoint->GetOrigin(), sphere.center);
    const float distance = sight.Norm();
    if (!(distance > sphere.radius)) return;
    const float tangent = std::tan(std::asin(sphere.radius / distance)) * std::max(1.f, height / width);
    m_viewpoint->SetSightDirection(ZelMathDirectionf(sight));
    m_viewpoint->SetAngle(std::atan(tangent) * float(180 / ZelPI));
}

HRESULT ZelHLROcclusionMap::Run()
{
    if (m_places.empty()) return E_FAIL;
    if (m_hits.size() < m_places.size()) m_hits.assign(m_places.size(), 0);
    Reframe();
    m_viewpoint->SetNearFar(float(m_width), float(m_height), m_support.GetPixelDensity());

    int maxWidth = 0, maxHeight = 0;
    GetMaxPBufferSize(maxWidth, maxHeight);
    constexpr int always = 512; // is possible
    if (maxWidth <= 0 || maxHeight <= 0) maxWidth = maxHeight = always;
    const int columns = (m_width + maxWidth - 1) / maxWidth, rows = (m_height + maxHeight - 1) / maxHeight;
    float left, right, bottom, top, nearDistance, farDistance;
    m_viewpoint->GetFrustum(float(m_width), float(m_height), m_support.GetPixelDensity(), m_support.GetPixelAspect(),
                            &left, &right, &bottom, &top, &nearDistance, &farDistance);
    const float width = (right - left) / float(columns), height = (top - bottom) / float(rows);

    const int tileWidth = m_width / columns, tileHeight = m_height / rows;
    ZelSupport reference(tileWidth, tileHeight, m_support.GetDisplay());
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(tileWidth, tileHeight, ZelPixelImageRGBA));
    const auto support = ZelRef<ZelSupport>::Take(createSupport(&reference, image.Get(), reference.GetDisplay(), 1));
    if (!support) return E_FAIL;
    support->SetAntiAliasingMode(0);
    support->SetNbJitteringSamples(1); // mixed colours name nothing
    for (Zel3DBagRep* const place : m_places)
        place->SetInheritanceMode(ZelInheritColor | (m_keepsTransparency ? 0 : unsigned(ZelInheritTransparency)));
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            const float x = left + float(column) * width, y = bottom + float(row) * height;
            if (rows * columns > 1) m_viewpoint->SetFrustum(x, x + width, y, y + height, nearDistance, farDistance);
            if (CountTile(*support, *image) != S_OK) return E_FAIL;
        }
    return S_OK;
}

// Everything is drawn as in any picture, in the colours that the places force on it.
HRESULT ZelHLROcclusionMap::CountTile(ZelSupport& support, ZelPixelImage& image)
{
    const unsigned int viewMode = ZelViewFaces | (m_withEdges ? unsigned(ZelViewEdges) : 0);
    list<ZelViewpoint> viewpoints;
    viewpoints.Append(m_viewpoint.Get());
    if (!support.SetContext()) return E_FAIL;
    ZelVisualizationScheduler::LockCachedDestructions(); // the lists name what they draw
    const std::unique_ptr<ZelCullingRender> culling{support.CreateCullingRender()};
    const std::unique_ptr<ZelDrawRender> drawing{support.CreateDrawingRender()};
    bool isDrawn = culling && drawing;
    if (isDrawn) {
        support.Clear(ZelSupport::ClearColorsAndDepths, ZelVisColorf(0, 0, 0, 0));
        culling->SetViewModeWord(viewMode);
        culling->Draw(viewpoints, 0, 0);
        drawing->SetViewModeWord(m_withEdges ? ZelViewEdges : ZelViewFaces); // edges over faces would be black
        drawing->DisableLighting(1);
        drawing->LockMaterialChg(1);
        drawing->SetAllElementInZMode(1);
        drawing->Draw(viewpoints, 0, 0);
        isDrawn = support.ReadPixelImage(0, 0, int(support.GetWidth()), int(support.GetHeight()), &image, 1) != nullptr;
    }
    support.ResetDL(viewpoints);
    ZelVisualizationScheduler::UnlockCachedDestructions();
    support.UnsetContext();
    if (!isDrawn) return E_FAIL;
    const unsigned char* const pixels = image.GetPixelsToRead();
    for (const unsigned char* pixel = pixels;
         pixel != pixels + 4 * size_t(support.GetWidth()) * size_t(support.GetHeight()); pixel += 4)
        if (const unsigned int index = ComputeIndex(pixel[0], pixel[1], pixel[2]); index < m_hits.size())
            ++m_hits[index];
    return S_OK;
}

HRESULT ZelHLROcclusionMap::GetPixelHits(unsigned int index, unsigned int& count) const
{
    if (index >= m_hits.size()) return E_FAIL;
    count = m_hits[index];
    return S_OK;
}
