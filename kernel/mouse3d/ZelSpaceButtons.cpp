// What the buttons of a 3D mouse do.
#include "kernel/mouse3d/ZelSpaceCalibration.h"
#include "kernel/mouse3d/ZelSpaceListenerBase.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewers/ZelVizCameraToolkit.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelViz3DCamera.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelMsgCatalog.h"

#include <algorithm>
#include <iterator>

namespace {

enum Function : int {
    TranslationSwitch = 2,
    RotationSwitch = 3,
    FitAll = 4,
    DominantSwitch = 5,
    MoreSensitive = 6,
    LessSensitive = 7,
    UsualSensitivity = 8,
    TopView = 9,
    LeftView,
    RightView,
    FrontView,
    IsoView,
    BottomView,
    BackView,
    OtherIsoView, // from the opposite side
    RollLeft = 17,
    RollRight = 18,
    FitAllToo = 31,
    NextViewMode = 101,
    NextNavigationStyle = 102,
    PreviousView = 103,
    NextView = 104
};

const struct {
    int code;
    const char *catalogue, *key, *title;
} s_titles[] = {{TranslationSwitch, "ZelSpaceCalibration", "TranslationToggle", "Translation On/Off"},
                {RotationSwitch, "ZelSpaceCalibration", "RotationToggle", "Rotation On/Off"},
                {FitAll, "ZelSpaceCalibration", "Reframe", "Fit All In"},
                {DominantSwitch, "ZelSpaceCalibration", "DominantToggle", "Dominant On/Off"},
                {MoreSensitive, "ZelSpaceCalibration", "SensitivityIncrease", "Sensitivity Increase"},
                {LessSensitive, "ZelSpaceCalibration", "SensitivityDecrease", "Sensitivity Decrease"},
                {UsualSensitivity, "ZelSpaceCalibration", "SensitivityReset", "Sensitivity Reset"},
                {TopView, "ZelVizCameraToolkit", "View3D.Top", "* top"},
                {LeftView, "ZelVizCameraToolkit", "View3D.Left", "* left"},
                {RightView, "ZelVizCameraToolkit", "View3D.Right", "* right"},
                {FrontView, "ZelVizCameraToolkit", "View3D.Front", "* front"},
                {IsoView, "ZelVizCameraToolkit", "View3D.Iso", "* iso"},
                {BottomView, "ZelVizCameraToolkit", "View3D.Bottom", "* bottom"},
                {BackView, "ZelVizCameraToolkit", "View3D.Back", "* back"},
                {NextViewMode, "ZelSpaceCalibration", "ViewMode", "View Mode"},
                {NextNavigationStyle, "ZelSpaceCalibration", "NavigationStyle", "Examine/Walk/Fly"},
                {PreviousView, "ZelSpaceCalibration", "PreviousView", "Previous View"},
                {NextView, "ZelSpaceCalibration", "NextView", "Next View"}};

ZelViz3DViewer* As3D(ZelVizViewer* viewer)
{
    const bool is3D = viewer && viewer->IsAKindOf(ZelViz3DViewer::MetaObject());
    return is3D ? static_cast<ZelViz3DViewer*>(viewer) : nullptr;
}

// The present view, turned about the line of sight or to other directions, about its target.
void Turn(ZelVizViewer& viewer, int code)
{
    Zel3DViewpoint& main = *viewer.GetMain3DViewpoint();
    if (viewer.GetMainViewpoint() != &main) return;
    const auto turned = ZelRef<Zel3DViewpoint>::Take(main.CloneAtGoal());
    if (code == OtherIsoView) {
        ZelRawCollPV standard;
        ZelVizCreateStandardCameraList3DViewer(standard);
        auto& iso = *static_cast<ZelViz3DCamera*>(standard[1]);
        const auto halfTurn = [](const ZelMathDirection& d) {
            return ZelMathDirectionf(float(-d.x), float(-d.y), float(d.z));
        };
        const ZelMathDirectionf sight = halfTurn(iso.GetDirection());
        turned->Set(turned->GetTarget() - turned->GetFocus() * sight, sight, halfTurn(iso.GetZenith()));
        for (int i = 1; i <= standard.Size(); ++i) static_cast<ZelVizCamera*>(standard[i])->Release();
    } else {
        const ZelMathDirectionf right = turned->GetRightDirection();
        turned->SetUpDirection(code == RollLeft ? -right : right);
    }
    viewer.AnimateViewpoint(*turned);
}

} // namespace

// --- Which button does what ---

int ZelSpaceCalibration::RemapButton(int button) const
{
    constexpr int small[] = {
        0,        NextViewMode, NextNavigationStyle, PreviousView, NextView,  IsoView, TranslationSwitch, TopView,
        LeftView, RightView,    FrontView,           RightView,    FrontView, IsoView, BottomView,        FitAll};
    constexpr int large[] = {0,
                             0,
                             FitAll,
                             TopView,
                             LeftView,
                             RightView,
                             FrontView,
                             BottomView,
                             BackView,
                             RollLeft,
                             RollRight,
                             IsoView,
                             OtherIsoView,
                             NextViewMode,
                             NextNavigationStyle,
                             PreviousView,
                             NextView,
                             UsualSensitivity,
                             0,
                             0,
                             0,
                             0,
                             0,
                             0,
                             0,
                             0,
                             0,
                             RotationSwitch,
                             TranslationSwitch,
                             DominantSwitch,
                             MoreSensitive,
                             LessSensitive};
    if (m_device[0] == 32 || m_device[0] == 50729)
        return button > 0 && button < int(std::size(large)) ? large[button] : 0;
    if (m_device[0] == 29 && button > 0 && button < int(std::size(small))) return small[button];
    return button == FitAllToo ? FitAll : button;
}

void ZelSpaceCalibration::GetTitle(int code, ZelUnicodeString& title) const
{
    title = {};
    for (const auto& t : s_titles)
        if (t.code == code) title = ZelMsgCatalog::BuildMessage(t.catalogue, t.key, nullptr, t.title);
}

void ZelSpaceCalibration::SendTitles()
{
    for (int button = 1; button <= ButtonCount; ++button) {
        ZelUnicodeString title;
        GetTitle(RemapButton(button), title);
        SetDriverButtonText(button, title);
    }
}

int ZelSpaceCalibration::InitBase()
{
    m_initialised = true;
    SendTitles();
    SetDriverInfoLineText("Default");
    return 0;
}

// --- What they do ---

void ZelSpaceCalibration::OnButton(int code, ZelVizViewer* viewer)
{
    switch (code) {
    case TranslationSwitch: return Toggle(m_translationOff, m_rotationOff);
    case RotationSwitch: return Toggle(m_rotationOff, m_translationOff);
    case DominantSwitch:
        m_dominant = !m_dominant;
        if (m_listener) m_listener->SetDriverDominant(m_dominant);
        return;
    case MoreSensitive: return ScaleSensitivity(2);
    case LessSensitive: return ScaleSensitivity(0.5f);
    case UsualSensitivity:
        if (IsDriverSensitive() && m_listener) m_listener->SetDriverSensitivity(1);
        m_sensitivity = 1;
        return;
    default: break;
    }

    if (!viewer) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(viewer);
    ZelUnicodeString title;
    switch (code) {
    case FitAll:
    case FitAllToo: viewer->Reframe(); break;
    case TopView:
    case LeftView:
    case RightView:
    case FrontView:
    case IsoView:
    case BottomView:
    case BackView:
        GetTitle(code, title);
        ZelVizApplyStandardCamera(viewer, title);
        break;
    case OtherIsoView:
    case RollLeft:
    case RollRight:
        if (As3D(viewer)) Turn(*viewer, code);
        break;
    case NextViewMode: ToggleViewMode(viewer); break;
    case NextNavigationStyle: ToggleNavigationStyle(viewer); break;
    case PreviousView:
        if (As3D(viewer)) viewer->DisplayPreviousViewpoint();
        break;
    case NextView:
        if (As3D(viewer)) viewer->DisplayNextViewpoint();
        break;
    default: break;
    }
}

// One of both always stays on.
void ZelSpaceCalibration::Toggle(unsigned char& off, unsigned char& other)
{
    off = !off;
    if (off) other = 0;
    if (!m_listener) return;
    m_listener->SetDriverTranslation(!m_translationOff);
    m_listener->SetDriverRotation(!m_rotationOff);
}

// Doubles or halves it, unless it has reached the end that lies that way.
void ZelSpaceCalibration::ScaleSensitivity(float factor)
{
    const auto isAtEnd = [factor](float value, float most) { return factor > 1 ? value >= most : value <= 1 / most; };
    if (!IsDriverSensitive()) {
        if (!isAtEnd(m_sensitivity, 256)) m_sensitivity *= factor;
        return;
    }
    constexpr float least = 0.015f; // from which a driver is brought up
    if (factor > 1) m_syncSensitivity = std::max(m_syncSensitivity, least);
    if (m_listener && !isAtEnd(m_syncSensitivity, 64)) m_listener->SetDriverSensitivity(m_syncSensitivity * factor);
}

int ZelSpaceCalibration::ToggleViewMode(ZelVizViewer* viewer)
{
    if (!viewer) return -1;
    if (!As3D(viewer)) return 0;
    constexpr int modes[] = {2, 1, 3, 67, 9, 11};
    int mode = 0;
    for (const int bit : {1, 2, 8, 64})
        if (viewer->ViewMode(bit)) mode |= bit;
    const auto* const present = std::find(std::begin(modes), std::end(modes), mode);
    const int next = present == std::end(modes) || present + 1 == std::end(modes) ? modes[0] : present[1];
    viewer->SetViewMode(0xFFFF, 0);
    viewer->SetViewMode(next, 1);
    viewer->Draw();
    return 0;
}

int ZelSpaceCalibration::ToggleNavigationStyle(ZelVizViewer* viewer)
{
    if (!viewer) return -1;
    ZelViz3DViewer* const viewer3D = As3D(viewer);
    if (!viewer3D) return 0;
    const int style = (viewer3D->GetNavigationStyle() + 1) % 3;
    if (style != ZelViz3DViewer::TurnAround) viewer3D->GetMain3DViewpoint()->SetProjectionType(ZelPerspective);
    viewer3D->SetNavigationStyle(style);
    return 0;
}
