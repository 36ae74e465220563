#include "kernel/hiddenlines/VisibilityComputation.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelImageCodecs.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/refinement/ZelRefinementEngine.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string>

#include <unistd.h>

using namespace zel;

namespace {
constexpr int depthFloats = 6;

class RefinementBy {
public:
    explicit RefinementBy(ZelRefinementEngine* engine) : m_isSet(engine != nullptr)
    {
        if (m_isSet) ZelRefinementEngine::SetHRVEngine(engine);
    }
    ~RefinementBy()
    {
        if (m_isSet) ZelRefinementEngine::ResetHRVEngine();
    }
    RefinementBy(const RefinementBy&) = delete;
    RefinementBy& operator=(const RefinementBy&) = delete;

private:
    const bool m_isSet;
};

// Draws beside the picture of a window, which shows that again whenever it is exposed.
class BesidePicture {
public:
    explicit BesidePicture(ZelSupport& support) : m_support(support), m_samples(support.GetNbJitteringSamples())
    {
        support.SetNbJitteringSamples(1); // mixed colours name nothing
        int width = int(support.GetWidth()), height = int(support.GetHeight());
        if (support.GivePBuffer(width, height) == S_OK) // where memory is short, over the picture
            ZelFailWhenMemoryIsShort(false, [&] { return support.RendertoPixelBuffer(1), true; });
    }
    ~BesidePicture()
    {
        m_support.RendertoPixelBuffer(0);
        m_support.SetNbJitteringSamples(m_samples);
    }
    BesidePicture(const BesidePicture&) = delete;
    BesidePicture& operator=(const BesidePicture&) = delete;

private:
    ZelSupport& m_support;
    const int m_samples;
};
}

VisibilityComputation::VisibilityComputation(Zel3DViewpoint* viewpoint, void* data, ZelGraphicAttributeSet* attributes)
    : m_viewpoint(viewpoint), m_data(data), m_attributes(attributes)
{
    ZelVisualizationScheduler::LockCachedDestructions();
}

VisibilityComputation::~VisibilityComputation() { ZelVisualizationScheduler::UnlockCachedDestructions(); }

void VisibilityComputation::Compute(ZelSupport& support, int record, int outlines, const Callback& callback,
                                    const VizCallback& vizCallback, unsigned int options, bool keepsPicture)
{
    if (!m_viewpoint || !callback) return;
    if (record) { // whatever comes of it, the picture before isn't the answer
        m_lines = m_others = {};
        m_depths.reset();
        m_colors = {};
    }
    const RefinementBy refinement(m_refinementEngine);
    list<ZelViewpoint> viewpoints;
    viewpoints.Append(m_viewpoint);
    const unsigned int viewMode = ZelViewDefault | (outlines ? unsigned(ZelViewOutlines) : 0);

    ZelHardHLRCullingRender culling(support, callback, vizCallback, m_data, record, m_attributes, options);
    culling.SetTransparencyMode(m_transparencyMode);
    culling.SetViewModeWord(viewMode);
    culling.ActivateSprites(0); // what they keep is the scene in its own colours
    culling.Draw(viewpoints, 0, 0);
    if (record && support.SetContext()) {
        m_lines = Copy(*m_viewpoint, ZelVizElementTypes::LineicElements);
        m_others = Copy(*m_viewpoint, ZelVizElementTypes::Default);
        BeforeDrawing(support, *m_viewpoint);
        std::optional<BesidePicture> beside; // not before: callbacks may look at the picture, or have another one drawn
        if (keepsPicture) beside.emplace(support);
        support.Clear(ZelSupport::ClearColorsAndDepths, ZelVisColorf(0, 0, 0, 0));
        if (const std::unique_ptr<ZelDrawRender> drawing{support.CreateDrawingRender()}) {
            drawing->SetViewModeWord(viewMode);
            drawing->DisableLighting(1);
            if (m_refinementEngine) drawing->ActivateRefinement(1);
            drawing->Draw(viewpoints, 0, 0);
            m_depths.reset(static_cast<float*>(support.ReadZBuffer(depthFloats)));
            m_colors = ZelRef<ZelPixelImage>::Take(
                new ZelPixelImage(int(support.GetWidth()), int(support.GetHeight()), ZelPixelImageRGBA));
            if (!support.ReadPixelImage(0, 0, int(support.GetWidth()), int(support.GetHeight()), m_colors.Get(), 1))
                m_colors = {};
            if (m_writesImages) WriteImages(int(support.GetWidth()), int(support.GetHeight()));
        }
        support.UnsetContext();
    }
    support.ResetDL(viewpoints);
}

void VisibilityComputation::WriteImages(int width, int height) const
{
    const char* const folder = ZelGetEnv("HVL_WKT_TMP");
    // Under a new name first: others may have left links in the folder, which must not be followed.
    const auto write = [&](const ZelPixelImage& image, const char* name) {
        const std::string target = std::string(folder ? folder : "/tmp") + name;
        std::string made = target + "XXXXXX";
        const int file = mkstemp(made.data());
        if (file < 0) return;
        close(file);
        if (WriteTIFFPixelImage(&image, made.c_str(), ZelCodingPlain) != 0 ||
            std::rename(made.c_str(), target.c_str()) != 0)
            unlink(made.c_str());
    };
    if (m_colors) write(*m_colors, "/cbuffer.tif");
    ZelPixelImage depths(width, height, ZelPixelImageGrey);
    unsigned char* const pixels = m_depths ? depths.GetPixelsToModify() : nullptr;
    if (!pixels) return;
    std::transform(m_depths.get(), m_depths.get() + size_t(width) * size_t(height), pixels,
                   [](float depth) { return static_cast<unsigned char>(255 * depth); });
    write(depths, "/zbuffer.tif");
}

// --- Results ---

VisibilityComputation::Elements VisibilityComputation::Copy(const Zel3DViewpoint& viewpoint, int list)
{
    const ZelDisplayList* const filled = viewpoint.GetFilledDisplayList()[0];
    if (!filled) return {};
    const int count = filled->GetCount(list);
    return {{filled->GetValues(list), filled->GetValues(list) + count},
            {filled->GetOpcodes(list), filled->GetOpcodes(list) + count}};
}

void VisibilityComputation::Give(Elements& elements, void*** entries, int** opcodes, int* count)
{
    *entries = elements.entries.data();
    *opcodes = elements.opcodes.data();
    *count = int(elements.entries.size());
}

void VisibilityComputation::GetResult(float** depths, unsigned char** colors, void*** entries, int** opcodes,
                                      int* count)
{
    *depths = m_depths.get();
    *colors = m_colors ? m_colors->GetPixelsToModify() : nullptr;
    Give(m_lines, entries, opcodes, count);
}

void VisibilityComputation::GetResult(float** depths, unsigned char** colors, ZelGraphicPrimitive*** entries,
                                      int** opcodes, int* count)
{
    GetResult(depths, colors, reinterpret_cast<void***>(entries), opcodes, count);
}

void VisibilityComputation::GetResultForOther3D(void*** entries, int** opcodes, int* count)
{
    Give(m_others, entries, opcodes, count);
}

void VisibilityComputation::GetResultForOther3D(ZelGraphicPrimitive*** entries, int** opcodes, int* count)
{
    Give(m_others, reinterpret_cast<void***>(entries), opcodes, count);
}

void VisibilityComputation::GetColorSize(unsigned int* red, unsigned int* green, unsigned int* blue,
                                         unsigned int* alpha)
{
    GetRGBASize(red, green, blue, alpha);
}
