#pragma once

#include "kernel/hiddenlines/ZelHardHLRCullingRender.h"
#include "platform/framework/ZelRef.h"

#include <cstdlib>
#include <memory>
#include <vector>

class Zel3DViewpoint;
class ZelPixelImage;
class ZelRefinementEngine;

namespace zel {
// Draws what a viewpoint shows in identifying colours and reads the picture back: its pixels tell which primitives are
// seen, and how far away. What was recorded stays allocated as long as the computation lives.
class VisibilityComputation {
public:
    VisibilityComputation(const VisibilityComputation&) = delete;
    VisibilityComputation& operator=(const VisibilityComputation&) = delete;
    virtual ~VisibilityComputation();

    // All stay the computation's, and change with the next one. Depths and colours (four bytes a pixel, red first) have
    // their rows in one order; null without a picture. The entries are lines and edges, each behind its state, with an
    // opcode (DisplayListOpcode) for each.
    void GetResult(float** depths, unsigned char** colors, ZelGraphicPrimitive*** entries, int** opcodes, int* count);
    void GetResult(float** depths, unsigned char** colors, void*** entries, int** opcodes, int* count);
    void GetResultForOther3D(ZelGraphicPrimitive*** entries, int** opcodes, int* count); // what stands above the scene
    void GetResultForOther3D(void*** entries, int** opcodes, int* count);
    static void GetColorSize(unsigned int* red, unsigned int* green, unsigned int* blue,
                             unsigned int* alpha);                    // in bits
    void SetTransparencyMode(int mode) { m_transparencyMode = mode; } // 1: transparent faces hide nothing
    void SetRefinementEngine(ZelRefinementEngine* engine) { m_refinementEngine = engine; } // not owned; null: the usual
    // Each picture also goes to "zbuffer.tif" and "cbuffer.tif" in the folder that HVL_WKT_TMP names, or /tmp.
    void EnableTifImagesForDebug(int on) { m_writesImages = on != 0; }

protected:
    using Callback = ZelHardHLRCullingRender::Callback;
    using VizCallback = ZelHardHLRCullingRender::VizCallback;
    // The attributes give lines their thickness and type; like the viewpoint they aren't owned and may be null.
    VisibilityComputation(Zel3DViewpoint* viewpoint, void* data, ZelGraphicAttributeSet* attributes);
    void Compute(ZelSupport& support, int record, int outlines, const Callback& callback,
                 const VizCallback& vizCallback, unsigned int options, bool keepsPicture = false); // of the support
    virtual void BeforeDrawing(ZelSupport&, Zel3DViewpoint&) {} // of what was recorded

private:
    void WriteImages(int width, int height) const;
    struct Elements {
        std::vector<void*> entries;
        std::vector<int> opcodes;
    };
    static Elements Copy(const Zel3DViewpoint& viewpoint, int list);
    static void Give(Elements& elements, void*** entries, int** opcodes, int* count);

    Zel3DViewpoint* const m_viewpoint;
    void* const m_data;
    ZelGraphicAttributeSet* const m_attributes;
    int m_transparencyMode = 1;
    ZelRefinementEngine* m_refinementEngine = nullptr;
    bool m_writesImages = false;

    ZelRef<ZelPixelImage> m_colors;
    std::unique_ptr<float, decltype(&std::free)> m_depths{nullptr, &std::free};
    Elements m_lines, m_others;
};
}
