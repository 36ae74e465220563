// Surfacic reps keep merged copies for a driver that draws from storages. What a driver can do holds for the life of a
// process.
#include "kernel/core/ZelViewMode.h"
#include "kernel/gpu/ZelDriverCapabilities.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {
constexpr uint32_t red = 0xFF0000FF, blue = 0x0000FFFF;

// Draws like a driver, and notes what it had to load for that.
class BufferingRender : public RecordingRender {
public:
    BufferingRender(const ZelSupport& support, ZelVisGPUStorageManager& manager)
        : RecordingRender(support, Primitives, ZelViewDefault), m_manager(manager)
    {
        SetGPUStorageManager(&manager);
    }
    void Draw3DBufferedFace(Zel3DFaceGP& face, int) override
    {
        ZelVizVertexBuffer& buffer = *face.GetVertexBuffer();
        bool loaded = false;
        face.SetStorageId(Load(face.GetStorageId(), ZelPrimitiveSpace, loaded));
        buffer.SetStorageId(Load(buffer.GetStorageId(), ZelVertexBufferSpace, loaded));
        NoteDrawing(loaded, buffer.GetVertices(), buffer.GetNumberOfVertices());
        unsigned int dropped = 0;
        buffer.EmptyVBO(dropped);
    }
    void Draw3DBufferedIndexedLine(Zel3DIndexedLineGPVBO& line) override
    {
        bool loaded = false;
        line.SetIndicesStorageId(Load(line.GetIndicesStorageId(), ZelPrimitiveSpace, loaded));
        line.SetVerticesStorageId(Load(line.GetVerticesStorageId(), ZelVertexBufferSpace, loaded));
        float* vertices = nullptr;
        unsigned int count = 0;
        line.GetVertices(vertices, count);
        NoteDrawing(loaded, vertices, count);
        line.EmptyVertices();
    }

private:
    void NoteDrawing(bool loaded, const float* vertices, unsigned int count)
    {
        Note((!loaded ? "draw" : vertices ? "load" : "lost") + std::to_string(count));
    }
    unsigned int Load(unsigned int id, unsigned int space, bool& loaded)
    {
        if (!StorageIDisValid(id)) id = m_manager.CreateStorage(0, space);
        ZelVisGPUStorage* storage = m_manager.GetStorage(id, space);
        loaded = loaded || storage->frame == 0 || storage->renderData == 0;
        storage->renderData = 1;
        storage->frame = m_manager.GetFrame();
        return id;
    }
    ZelVisGPUStorageManager& m_manager;
};

class SurfacicBuffers : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        setenv("ZelDetectGraphicNeeded", "", 1);
        while (GetDriverCapability(0) != 1) {}
        ZelVisGPUStorageManager::SetNumberOfMemorySpaceToManage(2);
    }
    SurfacicBuffers() { rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 5, 0)); }

    Zel3DFaceGP* AddFace(uint32_t rgba)
    {
        const float vertices[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
        const int triangle[] = {0, 3, 6};
        auto* face = new Zel3DFaceGP(vertices, 9, normals, 9, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                     nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
        auto* set = new ZelGraphicAttributeSet;
        set->SetTrueColor(rgba);
        rep.AddGeomFace(face, set);
        return face;
    }
    void AddEdge(Zel3DFaceGP* face)
    {
        const int offsets[] = {0, 3, 6};
        rep.AddGeomEdge(new Zel3DEdgeGP(face, nullptr, offsets, 3));
    }
    std::string Draw(unsigned int viewMode = ZelViewDefault)
    {
        render.SetViewModeWord(viewMode);
        rep.Draw(render, 1);
        return render.Take();
    }

    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    ZelVisGPUStorageManager manager{nullptr};
    BufferingRender render{support, manager};
    ZelSurfacicRep rep;
};

// First: nothing in this process has changed before.
TEST_F(SurfacicBuffers, TheVeryFirstChangeInPlaceIsSeen)
{
    Zel3DFaceGP* const face = AddFace(red);
    AddFace(red);
    EXPECT_EQ(Draw(), "load6");
    face->GetVertexBuffer()->ResetStorage();
    EXPECT_EQ(Draw(), "load6");
    EXPECT_EQ(Draw(), "draw6");
}

TEST_F(SurfacicBuffers, FacesOfOneLookAreDrawnAsOneUntilTheyChange)
{
    AddFace(red);
    AddFace(blue);
    AddFace(red);
    EXPECT_EQ(Draw(), "load6 load3");
    EXPECT_EQ(Draw(), "draw6 draw3");

    ZelGraphicAttributeSet set;
    set.SetTrueColor(blue);
    rep.SetGeomFaceAttribut(0, set);
    EXPECT_EQ(Draw(), "load6 load3");
    AddFace(red);
    EXPECT_EQ(Draw(), "load6 load6");
    EXPECT_EQ(Draw(), "draw6 draw6");

    manager.DestroyAllStorages(); // nobody else had the merged vertices: they are made again
    EXPECT_EQ(Draw(), "load6 load6");

    const char* oneByOne = "Zel3DFaceGP Zel3DFaceGP Zel3DFaceGP Zel3DFaceGP";
    EXPECT_EQ(Draw(ZelViewFaces | ZelViewLineDisplay), oneByOne);
    render.SetGPUStorageManager(nullptr);
    EXPECT_EQ(Draw(), oneByOne);
}

TEST_F(SurfacicBuffers, ASingleFaceIsItsOwnBuffer)
{
    AddFace(red);
    EXPECT_EQ(Draw(), "load3");
    EXPECT_EQ(Draw(), "draw3");
}

TEST_F(SurfacicBuffers, EdgesAndLinesAreDrawnAsOneUntilTheyChange)
{
    Zel3DFaceGP* face = AddFace(red);
    AddEdge(face);
    AddEdge(face);
    const float points[] = {0, 0, 0, 1, 1, 1};
    const auto addLine = [&] { rep.AddGeomElt(ZelGeomInnerEdges, new Zel3DLineGP(points, 2, 1, 0), nullptr); };
    for (int i = 0; i < 3; ++i) addLine();
    EXPECT_EQ(Draw(ZelViewEdges), "load6 load6");
    EXPECT_EQ(Draw(ZelViewEdges | ZelViewHiddenEdges), "draw6 draw6 draw6 draw6");

    AddEdge(face);
    addLine();
    EXPECT_EQ(Draw(ZelViewEdges), "load9 load8");
    manager.DestroyAllStorages();
    EXPECT_EQ(Draw(ZelViewEdges), "load9 load8");
    EXPECT_EQ(Draw(ZelViewEdges | ZelViewEdgesInFaceColors), "Zel3DEdgeGP Zel3DEdgeGP Zel3DEdgeGP Zel3DLineGP "
                                                             "Zel3DLineGP Zel3DLineGP Zel3DLineGP");
}
}
