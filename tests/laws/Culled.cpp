// Several culling threads record what one records, each element as often in each of its places and looks. Only the
// order may differ, which pictures of parts in one plane would show.
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/passes/ZelPassCullingMT.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

#include <map>

using namespace zel;

namespace {
class Counter : public ZelDrawRender {
public:
    using ZelDrawRender::ZelDrawRender;
    std::map<std::string, int> drawn;

    using ZelDrawRender::PushMatrix, ZelDrawRender::DrawPrimitiveSet, ZelDrawRender::DrawZelVizUV3DLine,
        ZelDrawRender::DrawZelVizUV3DEdge, ZelDrawRender::DrawZelVizUV3DFace, ZelDrawRender::Draw3DFace,
        ZelDrawRender::Draw3DPlanarFace, ZelDrawRender::Draw3DCurvedPipe, ZelDrawRender::DrawZelViz3DFace,
        ZelDrawRender::DrawDynamicGP, ZelDrawRender::DrawZelVizDynamicPrimitive;
    int IsClippingPlanesPass2Activated() override { return 0; }
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override
    {
        m_places.push_back(m_places.back() + Bytes(matrix.Data(), 16));
        return this;
    }
    ZelRender* PushMatrix(Zel3x3Matrix&) override
    {
        m_places.push_back(m_places.back() + '2');
        return this;
    }
    void PopMatrix(ZelRender*) override { m_places.pop_back(); }
#define ELEMENT(operation, argument, ...)                                                                              \
    void operation(argument element) override { Note(element); }
#define FACE ELEMENT
#define VIEWED ELEMENT
#define VIEWED_IN_3D ELEMENT
#include "kernel/render/ZelElementTable.inl"
    void Draw3DCylinder(Zel3DCylinderGP& cylinder, int) override { Note(cylinder); }
    void Draw3DBufferedFace(Zel3DFaceGP& face, int) override { Note(face); }
    void Draw3DFaces(Zel3DFaceGP** faces, int count, int*) override
    {
        for (int i = 0; i < count; ++i) Note(*faces[i]);
    }
    void DrawPlacedFaces(std::span<const PlacedFace> faces) override
    {
        for (const PlacedFace& placed : faces) {
            PushMatrix(*placed.matrix);
            m_currentAttribute = placed.attributes;
            Note(*placed.face);
            PopMatrix(this);
        }
    }

private:
    static std::string Bytes(const float* values, int count)
    {
        return {reinterpret_cast<const char*>(values), size_t(count) * 4};
    }
    void Note(const std::string& element)
    {
        ++drawn[element + std::to_string(m_currentAttribute.attributes) + ' ' +
                std::to_string(m_currentAttribute.rgba) + m_places.back()];
    }
    template<class T> void Note(T* element) { Note(std::to_string(uintptr_t(element)) + ' '); }
    template<class T> void Note(T& element) { Note(&element); }
    void Note(Zel3DLineGP& line)
    {
        Note(Bytes(line.GetPoints(), 3 * line.GetNumberOfPoints()));
    } // some are made by walks

    std::vector<std::string> m_places{""};
};

std::map<std::string, int> Record(Stage& stage, int threads)
{
    ZelSupport& support = stage.GetSupport();
    support.SetMultiThreadCullingMode(-1);
    support.SetMultiThreadCullingMode(threads);
    const auto pass = ZelRef<ZelPassCullingMT>::Take(new ZelPassCullingMT(&support, "Culling"));
    const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
    frame->SetMainViewpointList(support.GetViewpoints());
    pass->Run(frame.Get());
    Counter driver(support);
    support.DrawWithRender(driver, frame->GetMainViewpointList());
    support.SwitchBackLeft(); // pictures for two eyes end with the right one
    support.ResetDL(frame->GetMainViewpointList());
    support.SetMultiThreadCullingMode(-1);
    return driver.drawn;
}
}

static Found HoldCulled(Scene& scene, Desktop&)
{
    const std::unique_ptr<Stage> stage = Stage::Make(scene);
    const Changed changed(scene, *stage, stage->GetSupport());
    stage->Draw();                                       // brings bounds and filters up to date
    ZelVisualizationScheduler::LockCachedDestructions(); // the lists name what they draw
    const auto expected = Record(*stage, -1);
    Found breach;
    for (const int threads : {2, 4, 8})
        if (!breach && Record(*stage, threads) != expected) breach = {std::to_string(threads) + " threads"};
    ZelVisualizationScheduler::UnlockCachedDestructions();
    return breach;
}

static const Law law("culled", Scenes, HoldCulled);
