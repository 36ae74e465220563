// What reps and primitives ask before they draw.
#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/gpu/ZelDriverCapabilities.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>

// --- Sizes ---

namespace {
// In the frame of the view, which a render may have moved below a matrix that scales.
float GetParallelDepth(const Zel3DViewpoint& view)
{
    return std::abs(view.GetFocus() * view.GetEyeToModelMatrix().scaling);
}
}

float ZelRender::GetPixelSizeAt(const ZelMathPointf& point) const
{
    if (!m_3DViewpoint) return 1;
    const float depth = m_3DViewpoint->IsPerspective()
                            ? (point - m_3DViewpoint->GetOrigin()) * m_3DViewpoint->GetSightDirection()
                            : GetParallelDepth(*m_3DViewpoint);
    return depth != 0 ? std::abs(depth) * m_scaleFactor : 1;
}

float ZelRender::GetPixelFromModelRatio(const ZelMathPointf& point) const
{
    const_cast<ZelRender*>(this)->UpdateViews(); // only its own copies move
    return GetPixelSizeAt(point) * m_pixelScale;
}

float ZelRender::GetMMFromModelRatio(const ZelMathPointf& point) const
{
    return GetPixelFromModelRatio(point) * m_pixelsPerMillimeter / m_pixelScale;
}

float ZelRender::GetPixelFromModelRatio() const
{
    const_cast<ZelRender*>(this)->UpdateViews();
    return m_2DViewpoint ? m_scaleFactor * m_2DViewpoint->GetMatrix().scaling * m_pixelScale : 1;
}

float ZelRender::GetMMFromModelRatio() const { return GetPixelFromModelRatio() * m_pixelsPerMillimeter / m_pixelScale; }

// The part of the radius that keeps its size on the screen.
float ZelRender::GetScreenPart(const Zel3DBoundingSphere& sphere) const
{
    return sphere.pixelSize != 0 ? sphere.pixelSize * GetPixelSizeAt(sphere.center) * m_pixelsPerMillimeter : 0;
}

// --- Visibility ---

bool ZelRender::IsOutside(const float* center, float radius) const
{
    for (int i = std::min(m_3DViewport->GetPlaneCount(), 6); --i >= 0;)
        if (m_3DViewport->DistanceTo(i, center) > radius) return true;
    return false;
}

bool ZelRender::TestsFaces()
{
    return GetDriverCapability(ZelDriverIsFull) != 1 ||
           (GetDriverCapability(ZelDriverCullsFaces) == 0 && GetDriverCapability(ZelDriverWantsCulledFaces) != 0);
}

int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep&,
                          ZelGraphicMaterial*)
{
    if (!m_3DViewport || sphere.GetState() == ZelBoundingElement::Empty) return 0;
    if (!sphere.IsUnbounded() && IsOutside(sphere.center.Data(), sphere.radius + GetScreenPart(sphere))) return 0;
    SetCurrentAttribute(set);
    return 1;
}

int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, int flag)
{
    return IsDrawable(set, sphere.center.Data(), sphere.radius + GetScreenPart(sphere), flag);
}

int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int)
{
    UpdateViews();
    if (TestsFaces() && (!m_3DViewport || IsOutside(center, radius))) return 0;
    SetCurrentAttribute(set);
    return 1;
}

// A drawing in space is asked for as solids are: the views of the scene serve all its planes.
int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, const ZelRep& rep)
{
    return m_2DViewport ? IsDrawable(set, box, 0) : IsDrawable(set, Zel3DBoundingSphere(box), rep, nullptr);
}

int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, int)
{
    UpdateViews();
    if (m_2DViewport) {
        if (m_2DViewport->IsOutside(box, GetMMFromModelRatio())) return 0;
    } else { // a drawing seen in space
        const Zel3DBoundingSphere sphere(box);
        if (!m_3DViewport || sphere.GetState() == ZelBoundingElement::Empty) return 0;
        if (!sphere.IsUnbounded() && IsOutside(sphere.center.Data(), sphere.radius + GetScreenPart(sphere))) return 0;
    }
    SetCurrentAttribute(set);
    return 1;
}

int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, int element, int) { return IsDrawable(set, element); }
int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements, int)
{
    return IsDrawable(set, elements);
}
int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, int) { return IsDrawable(set); }
int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, const list<int>&) { return IsDrawable(set); }
int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep&, ZelGraphicMaterial*)
{
    return IsDrawable(set);
}
int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set, ZelGraphicMaterial*) { return IsDrawable(set); }
int ZelRender::IsDrawable(const ZelGraphicAttributeSet& set)
{
    SetCurrentAttribute(set);
    return 1;
}
int ZelRender::IsDrawable(int) { return 1; }
int ZelRender::IsDrawable(const list<int>&) { return 1; }

bool ZelRender::HidesBacks() const
{
    const bool mayBeSkipped = m_currentAttribute.GetGeometryKind() == ZelKindVolume && m_support &&
                              !m_support->GetTransparencyMode() && !m_lineDisplay && m_3DViewpoint &&
                              m_backFaceCullingMode < 2 && !m_support->GetSeeThruMode() &&
                              m_3DViewpoint->GetClippingMode() % 2 == 0 && // else one looks into it
                              !m_support->GetStereoMode();                 // one of the eyes may see it
    if (!mayBeSkipped) return false;
    const ZelTexturePixelImage* const image = m_currentMaterial ? m_currentMaterial->GetTextureImage() : nullptr;
    return !image || !image->IsTransparent(); // else one sees into the solid
}

int ZelRender::IsSeen(const float* point, const float* normal)
{
    UpdateViews();
    if (!normal || !HidesBacks()) return 1;
    const ZelMathVectorf n(normal[0], normal[1], normal[2]);
    const ZelMathVectorf toPoint = m_3DViewpoint->IsPerspective()
                                       ? ZelMathPointf(point[0], point[1], point[2]) - m_3DViewpoint->GetOrigin()
                                       : ZelMathVectorf(m_3DViewpoint->GetSightDirection());
    return !(toPoint * n > 0) || IsCut();
}

int ZelRender::IsInside(const Zel3DBoundingSphere& sphere)
{
    if (!m_3DViewport) return 0;
    return m_3DViewport->IsInside(sphere,
                                  sphere.pixelSize != 0 ? GetPixelSizeAt(sphere.center) * m_pixelsPerMillimeter : 1);
}

int ZelRender::IsInside(const Zel2DBoundingBox& box)
{
    if (!m_2DViewport) return IsInside(Zel3DBoundingSphere(box));
    UpdateViews();
    return m_2DViewport->IsInside(box, GetMMFromModelRatio());
}

// --- Too small ---

int ZelRender::IsToSmall(const Zel3DBoundingSphere& sphere)
{
    if (!sphere.IsFinite() || sphere.IsUnbounded()) return 0;
    const float radius = sphere.radius + GetScreenPart(sphere);
    return radius != 0 && radius < GetCullingSizeAt(sphere);
}

int ZelRender::IsToSmall(const Zel2DBoundingBox& box)
{
    if (!m_2DViewport) return IsToSmall(Zel3DBoundingSphere(box));
    UpdateViews();
    if (!box.IsFinite() || box.IsUnbounded()) return 0;
    const float size = std::max(box.xmax - box.xmin, box.ymax - box.ymin) + box.pixelSize * GetMMFromModelRatio();
    return size != 0 && size < Get2DModelCulling();
}

float ZelRender::Get2DModelCulling()
{
    UpdateViews();
    return m_2DViewpoint ? m_cullingModelSize * m_2DViewpoint->GetMatrix().scaling : 0.1f;
}

float ZelRender::Get3DModelCulling(const Zel3DBoundingSphere& sphere)
{
    UpdateViews();
    return GetCullingSizeAt(sphere);
}

float ZelRender::GetCullingSizeAt(const Zel3DBoundingSphere& sphere) const
{
    if (!m_3DViewpoint) return m_cullingModelSize;
    if (!m_3DViewpoint->IsPerspective()) return m_cullingModelSize * GetParallelDepth(*m_3DViewpoint);
    if (!m_3DViewport || m_3DViewport->GetPlaneCount() == 0) return m_cullingModelSize;
    // Negative behind the eye, where nothing is too small.
    return m_cullingModelSize * ((m_3DViewpoint->GetOrigin() - sphere.center) * m_3DViewport->GetNormal(0));
}

// --- Levels of detail ---

float ZelRender::Get3DModelSag(const Zel3DBoundingSphere& sphere)
{
    UpdateViews();
    if (!m_3DViewpoint || !m_3DViewport || m_3DViewport->GetPlaneCount() == 0) return 0.1f;
    float depth = (m_3DViewpoint->GetOrigin() - sphere.center) * m_3DViewport->GetNormal(0);
    if (!m_3DViewpoint->IsPerspective()) // nothing gets smaller behind what one looks at
        depth = std::min(depth, GetParallelDepth(*m_3DViewpoint));
    return m_sagModelSize * (depth + sphere.radius * (m_sagPixelSize * 0.5f - 1));
}

float ZelRender::Get2DModelSag() { return m_sagModelSize; }

int ZelRender::Get3DLODNumber(const Zel3DBoundingSphere& sphere, int count, const float* sags)
{
    constexpr unsigned int forced = 0x80000000;
    const unsigned int word = m_support ? m_support->GetLevelOfDetailWord() : 0;
    if (word & forced) return std::min(int(word >> 11 & 0x1FF), count - 1);

    const float sag = Get3DModelSag(sphere);
    if (!(sag > 0)) return 0;
    for (int i = 1; i < count; ++i)
        if (sag < sags[i]) return i - 1;
    return count - 1;
}

int ZelRender::IntersectionFrustum(ZelMathPointf p, ZelMathPointf a, ZelMathPointf b, ZelMathPointf c)
{
    const double tolerance = ZelGetDefaultTolerance().small;
    for (const ZelMathPointf& end : {b, c}) {
        const ZelMathVectorf side = end - a;
        const float length = side.SquareNorm();
        const float t = length != 0 ? side * (p - a) / length : 0;
        if (t < -tolerance || t > 1 + tolerance) return 0;
    }
    return 1;
}
