// Walks that repeat what reps have recorded, while the driver keeps their faces and lines in its storages.
#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/passes/ZelPassCullingMT.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/ChildIndex.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/support/Surroundings.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <random>
#include <vector>

using namespace zel;

namespace {
Zel3DFaceGP* MakeFace(float z, float size = 1)
{
    const float points[] = {0, 0, z, size, 0, z, 0, size, z}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
    const int triangle[] = {0, 3, 6};
    return new Zel3DFaceGP(points, 9, normals, 9, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                           ZelCopyVertices | ZelCopyNormals, nullptr);
}

class StoredWalks : public testing::Test {
protected:
    StoredWalks()
    {
        m_support = CreatePictureSupport(64, 64);
        m_support->AddViewpoint(m_viewpoint, 1);
        m_viewpoint->SetMainViewpoint(1);
        for (int i = 0; i < 8; ++i) { // of one face, and of several that are merged
            auto* const rep = m_reps.emplace_back(new ZelSurfacicRep);
            for (int face = 0; face <= i % 3; ++face)
                rep->AddGeomFace(MakeFace(float(face)), new ZelGraphicAttributeSet);
            const float line[] = {0, 0, 0, 1, 1, 1};
            for (int k = 0; k < i % 2 * 3; ++k)
                rep->AddGeomElt(ZelGeomInnerEdges, new Zel3DLineGP(line, 2, 1, 0), new ZelGraphicAttributeSet);
            rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 4, 0));
            m_bag->AddChild(*rep);
        }
        m_viewpoint->AddRep(m_bag);
    }
    ~StoredWalks() override
    {
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->RemoveRep(m_bag);
        m_viewpoint->Release();
        m_bag->Destroy();
    }
    ZelVisGPUStorageManager& GetStorages() { return *m_support->GetVisuContext()->GetGPUStorageManager(); }

    static void Cull(ZelSupport& support)
    {
        support.GetViewpoints()[0]->ResetFilledDisplayLists();
        const std::unique_ptr<ZelCullingRender> culling(support.CreateCullingRender());
        culling->SetGPUStorageManager(support.GetVisuContext()->GetGPUStorageManager());
        support.DrawWithRender(*culling, support.GetViewpoints());
    }

    // With all that frames keep in storages, merged faces and lines as well.
    static std::vector<unsigned char> Show(ZelSupport& support)
    {
        Cull(support);
        support.Clear();
        const std::unique_ptr<ZelDrawRender> drawing(support.CreateDrawingRender());
        support.DrawWithRender(*drawing, support.GetViewpoints());
        const auto image = ZelRef<ZelPixelImage>::Take(support.GrabPixelImage(0, 0, 64, 64, nullptr, 0));
        return {image->GetPixelsToRead(), image->GetPixelsToRead() + 64 * 64 * 4};
    }

    using Entries = std::vector<std::pair<int, void*>>;
    Entries Record(bool withIndex)
    {
        ChildIndex::s_isSwitchedOff = !withIndex;
        Cull(*m_support);
        ChildIndex::s_isSwitchedOff = false;
        const ZelDisplayList& list = *m_viewpoint->GetFilledDisplayList()[0];
        Entries entries;
        for (int l = 0; l < ZelVizElementTypes::NoList; ++l)
            for (int i = 0; i < list.GetCount(l); ++i)
                entries.emplace_back(list.GetOpcodes(l)[i], list.GetValues(l)[i]);
        return entries;
    }
    void DrawFrames(const char* what)
    {
        for (int frame = 0; frame < 5; ++frame) {
            GetStorages().IncreaseFrameCounter();
            const Entries without = Record(false), with = Record(true);
            EXPECT_FALSE(with.empty());
            EXPECT_EQ(with, without) << what << ", frame " << frame;
            const std::unique_ptr<ZelDrawRender> drawing(m_support->CreateDrawingRender());
            m_support->DrawWithRender(*drawing, m_support->GetViewpoints());
        }
    }

    ZelRef<ZelSupport> m_support;
    Zel3DViewpoint* m_viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                                     ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    Zel3DBagRep* m_bag = new Zel3DBagRep;
    std::vector<ZelSurfacicRep*> m_reps;
};

TEST_F(StoredWalks, TellTheDriverWhatItHasLost)
{
    DrawFrames("at first");
    m_reps[0]->GeomFace(0)->GetVertexBuffer()->ResetStorage();
    DrawFrames("after a change of vertices");
    GetStorages().DestroyAllStorages();
    DrawFrames("after a loss of everything");
    m_reps[2]->SetGeomFaceAttribut(0, ZelGraphicAttributeSet(0xFF014410, 255));
    DrawFrames("after a new colour");
    m_support->SetViewMode(ZelViewEdges, 0);
    DrawFrames("in another mode");
}

TEST_F(StoredWalks, RepeatPartsWithMaterials)
{
    m_support->SetViewMode(ZelViewMaterials, 1);
    m_support->SetViewMode(ZelViewEdges, 0);
    ZelGraphicMaterial* const materials[] = {new ZelGraphicMaterial, new ZelGraphicMaterial, new ZelGraphicMaterial};
    for (ZelGraphicMaterial* material : materials) {
        material->AddReference();
        material->SetMaterialPropertiesActivation(1);
    }
    materials[1]->SetCoefficient(ZelCoefficientTransparency, 0.5f);
    for (size_t i = 0; i < m_reps.size(); ++i) {
        m_reps[i]->SetGraphicMaterial(i % 4 == 3 ? nullptr : materials[i % 3]);
        m_reps[i]->SetMaterialInheritance(1 + i % 2);
    }
    DrawFrames("at first");
    m_bag->SetGraphicMaterial(materials[2]);
    for (const int inheritance : {1, 2}) {
        m_bag->SetMaterialInheritance(inheritance);
        DrawFrames("below another one");
    }
    materials[0]->SetCoefficient(ZelCoefficientTransparency, 0.5f);
    DrawFrames("as glass");
    m_reps[0]->SetGraphicMaterial(materials[1]);
    DrawFrames("with another one");
    for (ZelRep* rep : std::initializer_list<ZelRep*>{m_bag, m_reps[0], m_reps[1]}) rep->SetGraphicMaterial(nullptr);
    DrawFrames("without");
    for (ZelSurfacicRep* rep : m_reps) rep->SetGraphicMaterial(nullptr);
    for (ZelGraphicMaterial* material : materials) {
        material->SubReference();
        material->Destroy();
    }
}

TEST_F(StoredWalks, ShowFacesWithTheVerticesThatTheyHaveNow)
{
    const auto draw = [this] { return Show(*m_support); };
    for (const bool isMerged : {false, true}) { // with other faces and edges
        ZelSurfacicRep& rep = *new ZelSurfacicRep;
        Zel3DFaceGP& face = *MakeFace(0, 10);
        rep.AddGeomFace(&face, new ZelGraphicAttributeSet);
        constexpr int side[] = {3, 6}, otherSide[] = {0, 3};
        auto* const edge = new Zel3DEdgeGP(&face, nullptr, side, 2);
        if (isMerged) rep.AddGeomFace(MakeFace(-1, 3), new ZelGraphicAttributeSet);
        rep.AddGeomEdge(edge);
        rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 50, 0));
        m_bag->AddChild(rep);
        const std::unique_ptr<Zel3DFaceGP> far(MakeFace(-40, 10)), small(MakeFace(0, 5));
        const std::function<void()> changes[] = {
            [&] { face.SetVertexBuffer(far->GetVertexBuffer()); },
            [&] {
                for (int i = 0; i < 9; ++i) face.GetVertexBuffer()->GetVertices()[i] *= -1;
                face.GetVertexBuffer()->ResetStorage();
            },
            [&] { face.SetVertexBuffer(small->GetVertexBuffer()); },
            [&] {
                edge->GetVizEdge()->ChangeIndices(otherSide, 2, ZelIntIndices);
                face.ResetStorage();
            },
            [&] { face.SetVizPrimitive(new ZelViz3DFace, 0); },
        };
        for (const auto& change : changes) {
            const auto before = draw();
            EXPECT_TRUE(draw() == before);
            change();
            rep.Changed();
            const auto after = draw();
            EXPECT_TRUE(after != before) << isMerged << &change - changes;
            GetStorages().DestroyAllStorages();
            EXPECT_TRUE(draw() == after) << isMerged << &change - changes;
            GetStorages().SetStatus(1); // all is merged anew
            EXPECT_TRUE(draw() == after) << isMerged << &change - changes;
            GetStorages().SetStatus(0);
        }
        m_viewpoint->ResetFilledDisplayLists(); // they lead to it
        rep.Destroy();
    }
}

TEST_F(StoredWalks, OfTwoWindowsShowWhatAThirdOneShowsThatKeepsNothing)
{
    const ZelRef<ZelSupport> others[] = {CreatePictureSupport(64, 64), CreatePictureSupport(64, 64)};
    for (const auto& other : others) other->AddViewpoint(m_viewpoint, 1);
    ZelSupport* const windows[] = {m_support.Get(), others[0].Get(), others[1].Get()};
    for (ZelSupport* const window : windows) window->SetGlobalAmbientLight(1, 1, 1);
    const auto storagesOf = [](ZelSupport& window) -> ZelVisGPUStorageManager& {
        return *window.GetVisuContext()->GetGPUStorageManager();
    };

    std::mt19937 random(1);
    const auto oneOf = [&random](size_t count) { return random() % count; };
    for (int step = 0; step < 300; ++step) {
        ZelSurfacicRep*& rep = m_reps[oneOf(m_reps.size())];
        ZelSupport& window = *windows[oneOf(2)];
        const size_t change = oneOf(7);
        if (change == 0) {
            rep->Destroy();
            rep = new ZelSurfacicRep;
            Zel3DFaceGP* const face = MakeFace(float(oneOf(9)), float(oneOf(20)));
            rep->AddGeomFace(face, new ZelGraphicAttributeSet);
            constexpr int sides[] = {0, 3, 6};
            if (oneOf(2)) rep->AddGeomEdge(new Zel3DEdgeGP(face, nullptr, sides, 3));
            const float line[] = {0, 0, 9, float(oneOf(20)), float(oneOf(20)), 9};
            if (oneOf(2)) rep->AddGeomElt(ZelGeomInnerEdges, new Zel3DLineGP(line, 2, 1, 0), nullptr);
            rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 30, 0));
            rep->SetColorRGBA(unsigned(oneOf(256)), unsigned(oneOf(256)), 0, 255);
            m_bag->AddChild(*rep);
        } else if (change == 1) {
            rep->GeomFace(0)->SetVertexBuffer(m_reps[oneOf(m_reps.size())]->GeomFace(0)->GetVertexBuffer());
        } else if (change == 2) {
            ZelVizVertexBuffer& buffer = *rep->GeomFace(0)->GetVertexBuffer();
            for (int i = 0; i < 9; ++i) buffer.GetVertices()[i] *= -1;
            buffer.ResetStorage();
        } else if (change == 3) {
            storagesOf(window).DestroyAllStorages();
        } else if (change == 4) {
            for (int frame = 0; frame < 100; ++frame) storagesOf(window).IncreaseFrameCounter();
        } else if (change == 5) { // what indices were made for comes to another place
            for (ZelSupport* const each : windows)
                for (unsigned id = 1; id < 1000; ++id) storagesOf(*each).DestroyStorage(id, ZelVertexBufferSpace);
        } else {
            window.SetContext();
            ZelVisGPUStorageManager::sFreeStorageInAllManagers();
            window.UnsetContext();
        }
        storagesOf(*windows[2]).DestroyAllStorages();
        storagesOf(*windows[2]).SetFreeMemory(0);
        const auto expected = Show(*windows[2]);
        ASSERT_TRUE(Show(window) == expected) << "step " << step << ", change " << change;
    }
    for (const auto& other : others) other->RemoveViewpoint(m_viewpoint);
}

TEST_F(StoredWalks, OfSeveralThreadsGiveTheDriverWhatOneThreadGives)
{
    const EnvironmentVariable sorted("ZelSortRep", "1");
    std::deque<Zel3DBagRep> places(20);
    for (size_t i = 0; i < places.size(); ++i) {
        places[i].SetMatrix(Zel4x4Matrix(ZelMathVectorf(float(i) / 10, 0, 0)));
        places[i].AddChild(*m_bag);
        m_viewpoint->AddRep(&places[i]);
    }
    const auto draw = [&](int threads) { // answers how often each element of the storages was recorded
        m_support->SetMultiThreadCullingMode(-1);
        m_support->SetMultiThreadCullingMode(threads);
        const auto pass = ZelRef<ZelPassCullingMT>::Take(new ZelPassCullingMT(m_support.Get(), "Culling"));
        const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
        frame->SetMainViewpointList(m_support->GetViewpoints());
        pass->Run(frame.Get());
        EXPECT_EQ(frame->GetGPUStorageManager(), &GetStorages());

        list<ZelViewpoint>& viewpoints = frame->GetMainViewpointList();
        std::map<void*, int> stored;
        const list<ZelPooledDisplayList>& lists = viewpoints[0]->GetFilledDisplayList();
        for (int i = 0; i < lists.Count(); ++i)
            for (int l = 0; l < ZelVizElementTypes::NoList; ++l)
                for (int k = 0; k < lists[i]->GetCount(l); ++k) {
                    const auto opcode = DisplayListOpcode(lists[i]->GetOpcodes(l)[k]);
                    if (opcode == DisplayListOpcode::Draw3DBufferedFace ||
                        opcode == DisplayListOpcode::Draw3DBufferedIndexedLine)
                        ++stored[lists[i]->GetValues(l)[k]];
                }
        const std::unique_ptr<ZelDrawRender> drawing(m_support->CreateDrawingRender());
        m_support->DrawWithRender(*drawing, viewpoints);
        return stored;
    };
    draw(0);
    const auto expected = draw(0);
    EXPECT_GE(expected.size(), m_reps.size());
    for (int repetition = 0; repetition < 5; ++repetition)
        for (const int threads : {2, 8}) EXPECT_EQ(draw(threads), expected) << threads << " threads";
    for (Zel3DBagRep& place : places) m_viewpoint->RemoveRep(&place);
}

// A second window stores nothing anew, and doesn't miss the first one when that closes.
TEST_F(StoredWalks, ShareWhatTheDriverStoresBetweenWindows)
{
    const auto getHandle = [this](ZelSupport& support) {
        const ZelVisGPUStorage* const storage = support.GetVisuContext()->GetGPUStorageManager()->GetStorage(
            m_reps[0]->GeomFace(0)->GetVertexBuffer()->GetStorageId(), ZelVertexBufferSpace);
        return storage ? storage->renderData : 0;
    };
    const auto isSame = [](const ZelPixelImage& a, const ZelPixelImage& b) {
        return std::equal(a.GetPixelsToRead(), a.GetPixelsToRead() + 64 * 64 * 4, b.GetPixelsToRead());
    };
    const ZelRef<ZelPixelImage> expected = DrawPicture(*m_support);
    {
        const ZelRef<ZelSupport> second = CreatePictureSupport(64, 64);
        second->AddViewpoint(m_viewpoint, 1);
        EXPECT_TRUE(isSame(*DrawPicture(*second), *expected));
        EXPECT_GT(getHandle(*m_support), 1u);
        EXPECT_EQ(getHandle(*second), getHandle(*m_support));
        second->RemoveViewpoint(m_viewpoint);
    }
    std::deque<ZelSurfacicRep*> others; // would take the place of what was given back
    for (int i = 0; i < 20; ++i) {
        others.emplace_back(new ZelSurfacicRep)->AddGeomFace(MakeFace(-100), new ZelGraphicAttributeSet);
        m_viewpoint->AddRep(others.back());
    }
    DrawPicture(*m_support);
    for (ZelSurfacicRep* other : others) {
        m_viewpoint->RemoveRep(other);
        other->Destroy();
    }
    EXPECT_TRUE(isSame(*DrawPicture(*m_support), *expected));
}

// Else windows that show the same lines would take them from each other, frame by frame.
TEST_F(StoredWalks, LeaveLinesMergedThatTheDriverHasLost)
{
    DrawFrames("at first");
    const Entries before = Record(true);
    GetStorages().DestroyAllStorages(); // as after a long look elsewhere
    DrawFrames("later");
    EXPECT_EQ(Record(true), before);
}

// Stands for a thread that comes in the middle of a walk.
class Interruption : public Zel3DRep {
public:
    std::function<void()> happens;

private:
    void DrawShading(ZelRender&, int) override
    {
        if (happens) std::exchange(happens, {})();
    }
};

TEST_F(StoredWalks, DrawWhatAnotherWindowMergesAnewMeanwhile)
{
    const ZelRef<ZelSupport> second = CreatePictureSupport(64, 64);
    auto* const viewpoint = new Zel3DViewpoint(*m_viewpoint);
    second->AddViewpoint(viewpoint, 1);
    viewpoint->AddRep(m_bag);
    auto* const interruption = new Interruption;
    interruption->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 4, 0));
    m_bag->AddChild(*interruption);
    for (ZelSurfacicRep* rep : m_reps) { // they come after it
        m_bag->RemoveChild(*rep);
        m_bag->AddChild(*rep);
    }
    DrawFrames("before");

    bool hasHappened = false;
    interruption->happens = [&] {
        second->GetVisuContext()->GetGPUStorageManager()->SetStatus(1);
        Cull(*second);
        hasHappened = true;
    };
    ZelVisualizationScheduler::LockCachedDestructions(); // as in a frame
    Cull(*m_support);
    EXPECT_TRUE(hasHappened);
    const std::unique_ptr<ZelDrawRender> drawing(m_support->CreateDrawingRender());
    m_support->DrawWithRender(*drawing, m_support->GetViewpoints());
    m_viewpoint->ResetFilledDisplayLists();
    ZelVisualizationScheduler::UnlockCachedDestructions();
    DrawFrames("after");

    second->RemoveViewpoint(viewpoint);
    viewpoint->RemoveRep(m_bag);
    viewpoint->Release();
}
}
