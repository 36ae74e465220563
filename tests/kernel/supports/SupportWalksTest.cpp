#include "kernel/render/ZelRender.h"
#include "kernel/supports/ZelSupport.h"

#include <gtest/gtest.h>

#include <string>
#include <tuple>

namespace {
// Notes the walks that a support asks for, and when it saves its picture.
std::string s_walks;
class Walks : public ZelRender {
public:
    explicit Walks(const ZelSupport& support, int drawing) : ZelRender(support) { m_drawingRender = drawing; }
    void Draw(list<ZelViewpoint>&, int mode, float value) override { Note("main", mode, value); }
    void DrawFurtive(list<ZelViewpoint>&, int mode, float value) override { Note("furtive", mode, value); }
    void DrawDialog(list<ZelViewpoint>&, int mode, float value) override { Note("dialog", mode, value); }

private:
    static void Note(const char* walk, int mode, float value)
    {
        s_walks += walk + std::to_string(mode) + (value == 0.25f ? " " : "? ");
    }
};

TEST(SupportWalks, ThePictureIsSavedBetweenTheSceneAndWhatChangesOverIt)
{
    class SavingSupport : public ZelSupport {
    public:
        SavingSupport() : ZelSupport(100, 100, reinterpret_cast<void*>(-1)) {}
        void SaveRenderBuffer() override { s_walks += "save "; }
    } support;
    support.SetStereoMode(1, 0.25f);
    for (const auto& [drawing, path, walks] : {std::tuple{0, 0, "main1 furtive1 dialog0 "},
                                               {1, 0, "main1 save furtive1 dialog0 "},
                                               {1, 1, "main1 furtive1 dialog0 "}}) {
        s_walks.clear();
        Walks render(support, drawing);
        support.SetDrawingRepPath(path);
        support.DrawWithRender(render, support.GetViewpoints());
        EXPECT_EQ(s_walks, walks);
    }
}
}
