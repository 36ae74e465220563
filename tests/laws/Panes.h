// Windows on one scene with a drawing, as examples/viewer sets them up, and what a user has in hand there.
#pragma once

#include "kernel/interaction/ZelManipulator.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <functional>
#include <string>

class ZelViz3DViewer;

#include "tests/laws/Picture.h"
#include "tests/support/User.h" // X after the others: it defines common words

// The parts of the scene and of the drawing: the one under a pointer lights up, a click selects it, a drag moves it.
class Parts : public ZelCommand {
public:
    Parts();
    ~Parts() override;
    void AnalyseNotification(ZelCommand* part, ZelNotification* step) override;
    std::string GetLit() const; // the numbers of the parts that are lit, but for the selected one
    void Redraw() const;        // in all windows
    void HangMirror();          // beside the scene, once

    Zel3DBagRep* const scene;
    Zel2DBagRep* const drawing;
    ZelManipulator* selected = nullptr;
    std::vector<ZelManipulator*> all;
    ZelMathVectorf moved; // by all drags together

private:
    void Light(ZelManipulator& part, bool on) const;
    bool m_hasMirror = false;
};

class Pane : public ZelVizCursor, public ZelVizStatusBarHandler {
public:
    using Setting = std::function<void(Pane&)>; // of the application; later ones may go over earlier ones
    Pane(Desktop& desktop, Parts& parts, bool is3D);
    ~Pane() override;
    void Set(const Setting& setting);
    void SetSize(int newWidth, int newHeight);
    void SetShadows(bool on);
    ZelViz3DViewer* Get3D() const; // null: the viewer is one for drawings
    Picture Grab() const;
    bool IsAtRest() const;
    std::unique_ptr<Pane> MakeAnew() const; // the same settings and the same view, without a past

    ZelVizStyle ChangeCursor(ZelVizStyle style) override { return std::exchange(cursor, style); }
    void ShowTemporaryText(ZelUnicodeString text) override { hint = text.ConvertToChar(); }

    static constexpr int Width = 320, Height = 240;
    int width = Width, height = Height;
    ZelRef<ZelVizViewer> viewer;
    std::unique_ptr<User> user;
    ZelVizStyle cursor = Default;
    std::string hint;

private:
    Desktop& m_desktop;
    Parts& m_parts;
    const bool m_is3D;
    Widget m_shell, m_area;
    std::vector<Setting> m_settings;
};
