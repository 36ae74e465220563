#include "kernel/reps/ZelVizVoxelRep.h"

#include "kernel/primitives/ZelPrimitivePtr.h"

using namespace zel;

ZelVizVoxelRep::ZelVizVoxelRep(const ZelMathPointf& origin, int size, std::vector<VizVoxelLevel> levels)
    : ZelVizVoxelRep()
{
    SetVoxels(new ZelVizVoxelGP(origin, float(size), std::move(levels)));
}

void ZelVizVoxelRep::SetVoxels(ZelVizVoxelGP* voxels)
{
    AddGP(voxels, {});
    ColorVoxels();
    SetBoundingElement(Zel3DBoundingSphere(voxels->GetOrigin(), std::sqrt(3.0f) * voxels->GetSize(), 0));
}

void ZelVizVoxelRep::ColorVoxels()
{
    if (!GetVoxels()) return;
    const ZelGraphicAttributeSet& own = GetGraphicAttributes();
    ZelGraphicAttributeSet look;
    look.SetColor(unsigned(own.GetColor()));
    look.rgba = own.rgba;
    look.SetGeometryKind(own.GetGeometryKind());
    if (own.IsTransparent()) look.attributes |= look.Transparent;
    *GetAttribut(0) = look;
}

void ZelVizVoxelRep::SetGraphicAttributes(const ZelGraphicAttributeSet& set)
{
    Zel3DCustomRep::SetGraphicAttributes(set);
    ColorVoxels();
}
void ZelVizVoxelRep::SetColor(unsigned int index)
{
    Zel3DCustomRep::SetColor(index);
    ColorVoxels();
}
void ZelVizVoxelRep::SetColorRGBA(unsigned int r, unsigned int g, unsigned int b, unsigned int a)
{
    Zel3DCustomRep::SetColorRGBA(r, g, b, a);
    ColorVoxels();
}
void ZelVizVoxelRep::SetTransparentMode(unsigned int mode)
{
    Zel3DCustomRep::SetTransparentMode(mode);
    ColorVoxels();
}

int ZelVizVoxelRep::Intersection(const ZelVizVoxelRep* a, const ZelVizVoxelRep* b, float tolerance,
                                 const Zel4x4Matrix* placeA, const Zel4x4Matrix* placeB)
{
    return a && b ? ZelVizVoxelGP::Intersection(a->GetVoxels(), b->GetVoxels(), tolerance, placeA, placeB) : -1;
}

int ZelVizVoxelRep::Intersection(const ZelVizVoxelRep* a, const float* plane, float tolerance,
                                 const Zel4x4Matrix* place)
{
    return a ? ZelVizVoxelGP::Intersection(a->GetVoxels(), plane, tolerance, place) : -1;
}

void ZelVizVoxelRep::Stream(ZelStreamer& streamer, int)
{
    Zel3DRep::Stream(streamer, 0);
    if (GetVoxels()) GetVoxels()->Stream(streamer);
}

void ZelVizVoxelRep::UnStream(ZelStreamer& streamer)
{
    Zel3DRep::UnStream(streamer);
    ZelPrimitivePtr<ZelVizVoxelGP> voxels(new ZelVizVoxelGP);
    voxels->UnStream(streamer);
    SetVoxels(voxels.release());
}

void ZelVizVoxelRep::StreamProxy(ZelStreamer& streamer)
{
    Zel3DRep::Stream(streamer, 0);
    if (GetVoxels()) GetVoxels()->StreamProxy(streamer);
}

void ZelVizVoxelRep::UnStreamProxy(ZelStreamer& streamer)
{
    Zel3DRep::UnStream(streamer);
    ZelPrimitivePtr<ZelVizVoxelGP> voxels(new ZelVizVoxelGP);
    voxels->UnStreamProxy(streamer);
    SetVoxels(voxels.release());
}
