#pragma once

#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelResult.h"

#include <memory>
#include <vector>

class Zel3DBagRep;
class Zel3DRep;
class Zel3DViewpoint;
class Zel4x4Matrix;
class ZelPixelImage;
class ZelSupport;
class ZelViewpoint;

// Counts the pixels that each of some reps shows to a viewpoint, with all of them in the picture.
class ZelHLROcclusionMap {
public:
    // Null for anything but a 3D viewpoint and a support. The size is the picture's height; 0: that of the support.
    static std::unique_ptr<ZelHLROcclusionMap> Create(const ZelSupport* support, const ZelViewpoint* viewpoint,
                                                      unsigned int size);
    ~ZelHLROcclusionMap();
    ZelHLROcclusionMap(const ZelHLROcclusionMap&) = delete;
    ZelHLROcclusionMap& operator=(const ZelHLROcclusionMap&) = delete;

    void SetKeepTransparency(bool keep) { m_keepsTransparency = keep; } // else transparent faces hide, too
    void SetEdgeMode(bool edges) { m_withEdges = edges; }               // edges and lines count, too
    HRESULT PushRep(Zel3DRep& rep, const Zel4x4Matrix* matrix);         // under the next index; it stays the caller's
    HRESULT Run();                                                      // counts add up until another rep is pushed
    HRESULT GetPixelHits(unsigned int index, unsigned int& count) const;

    static void ComputeColor(unsigned int index, unsigned char& red, unsigned char& green, unsigned char& blue);
    static unsigned int ComputeIndex(unsigned char red, unsigned char green, unsigned char blue); // black: 0xFFFFFFFF

private:
    ZelHLROcclusionMap(const ZelSupport& support, const Zel3DViewpoint& viewpoint, unsigned int size);
    void Reframe();
    HRESULT CountTile(ZelSupport& support, ZelPixelImage& image);

    const ZelSupport& m_support;
    const ZelRef<Zel3DViewpoint> m_viewpoint;
    int m_width, m_height;
    bool m_keepsTransparency = true, m_withEdges = false;
    std::vector<Zel3DBagRep*> m_places; // of the reps
    std::vector<unsigned int> m_hits;
};
