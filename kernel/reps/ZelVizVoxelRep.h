#pragma once

#include "kernel/primitives/ZelVizVoxelGP.h"
#include "kernel/reps/Zel3DCustomRep.h"

// Shows a voxel tree, and takes part in tests between solids.
class ZelVizVoxelRep : public Zel3DCustomRep {
    ZEL_CLASS(ZelVizVoxelRep, Zel3DCustomRep)
    ZelVizVoxelRep() { EditAttributes().SetGeometryKind(ZelKindVolume); } // without a tree, until it reads one
    ZelVizVoxelRep(const ZelMathPointf& origin, int size, std::vector<zel::VizVoxelLevel> levels);
    ZelVizVoxelGP* GetVoxels() const { return static_cast<ZelVizVoxelGP*>(GetGP(0)); }

    // The tree has the colour of the rep. When that is transparent, the sides between cubes show, too, and soon hide
    // what lies behind.
    void SetGraphicAttributes(const ZelGraphicAttributeSet& set) override;
    void SetColor(unsigned int index) override;
    void SetColorRGBA(unsigned int r, unsigned int g, unsigned int b, unsigned int a) override;
    void SetTransparentMode(unsigned int mode) override;

    // As ZelVizVoxelGP; -1 without a rep.
    static int Intersection(const ZelVizVoxelRep* a, const ZelVizVoxelRep* b, float tolerance,
                            const Zel4x4Matrix* placeA, const Zel4x4Matrix* placeB);
    static int Intersection(const ZelVizVoxelRep* a, const float* plane, float tolerance, const Zel4x4Matrix* place);

    // The record of 3D reps and the tree, in the two forms of ZelVizVoxelGP. They are read into a rep without a tree.
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;
    void StreamProxy(ZelStreamer& streamer);
    void UnStreamProxy(ZelStreamer& streamer);

private:
    void SetVoxels(ZelVizVoxelGP* voxels);
    void ColorVoxels();
};
