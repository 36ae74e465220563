// The standard cameras, with what the settings change in them.
#include "kernel/viewers/ZelViz2DViewer.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewers/ZelVizCameraToolkit.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/ZelViz2DCamera.h"
#include "kernel/viewpoints/ZelViz3DCamera.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelMsgCatalog.h"
#include "platform/mathematics/ZelMathAxis.h"
#include "platform/mathematics/ZelMathTransformation.h"
#include "platform/settings/ZelSettingRepository.h"

#include <algorithm>

namespace {

ZelUnicodeString GetName(const char* key, const char* builtIn)
{
    const ZelUnicodeString name = ZelMsgCatalog::BuildMessage("ZelVizCameraToolkit", key);
    return name.IsEmpty() ? ZelUnicodeString(builtIn) : name;
}

// --- Settings. They name directions by their place in this table ---

const ZelMathDirection s_directions[] = {{1, 0, 0},   {-1, 0, 0},   {0, 1, 0},   {0, -1, 0}, {0, 0, 1},
                                         {0, 0, -1},  {-1, -1, -1}, {1, -1, -1}, {1, -1, 1}, {-1, -1, 1},
                                         {-1, 1, -1}, {1, 1, -1},   {1, 1, 1},   {-1, 1, 1}};

template<class T> T ReadValue(ZelSettingRepository& settings, const char* key, T otherwise)
{
    settings.ReadSetting(key, &otherwise, 1);
    return otherwise;
}

ZelMathDirection ReadDirection(ZelSettingRepository& settings, const char* key, int otherwise)
{
    const int index = ReadValue(settings, key, otherwise);
    return s_directions[index >= 0 && index < int(std::size(s_directions)) ? index : otherwise];
}

void ReadStandardViews(ZelSettingRepository& settings, const ZelRawCollPV& cameras)
{
    const ZelMathDirection iso = ReadDirection(settings, "Iso_Sight", 6);
    const ZelMathDirection isoUp(ReadValue(settings, "Iso_Up_X", 0.0), ReadValue(settings, "Iso_Up_Y", 0.0),
                                 ReadValue(settings, "Iso_Up_Z", 1.0));
    auto& isoCamera = *static_cast<ZelViz3DCamera*>(cameras[1]);
    isoCamera.SetZenith(isoCamera.VerifyDirection(iso, isoUp));
    isoCamera.SetDirection(iso);

    const struct {
        const char *sight, *up;
        int sightIndex, upIndex;
    } others[] = {{"Front_Sight", "Front_Up", 1, 4}, {"Rear_Sight", "Rear_Up", 0, 4},
                  {"Left_Sight", "Left_Up", 2, 4},   {"Right_Sight", "Right_Up", 3, 4},
                  {"Top_Sight", "Top_Up", 5, 1},     {"Bottom_Sight", "Bottom_Up", 4, 0}};
    for (int i = 0; i < int(std::size(others)); ++i) {
        auto& camera = *static_cast<ZelViz3DCamera*>(cameras[i + 2]);
        camera.SetZenith(ReadDirection(settings, others[i].up, others[i].upIndex));
        camera.SetDirection(ReadDirection(settings, others[i].sight, others[i].sightIndex));
    }
}

bool ReadLocalAxis(ZelSettingRepository& namedViews, ZelSettingRepository& standardViews, ZelMathAxis& axis)
{
    bool isUsed = ReadValue(namedViews, "UseLocalAxis", 0) == 1;
    if (standardViews.IsPresent("UseLocalAxis", "int") > 0)
        isUsed = ReadValue(standardViews, "UseLocalAxis", 1) == 0; // there, 0 switches it on
    if (!isUsed) return false;

    ZelMathVector first(ReadValue(namedViews, "X_FirstAxis", 1.0), ReadValue(namedViews, "Y_FirstAxis", 0.0),
                        ReadValue(namedViews, "Z_FirstAxis", 0.0));
    ZelMathVector second(ReadValue(namedViews, "X_SecondAxis", 0.0), ReadValue(namedViews, "Y_SecondAxis", 1.0),
                         ReadValue(namedViews, "Z_SecondAxis", 0.0));
    if (standardViews.IsPresent("FirstAxis", "double") > 0) {
        first = ZelMathI;
        second = ZelMathJ;
        standardViews.ReadSetting("FirstAxis", first.Data(), 3);
        standardViews.ReadSetting("SecondAxis", second.Data(), 3);
    }
    axis.SetDirections(first, second, first ^ second);
    return true;
}

HRESULT AppendDrawingCameras(ZelRawCollPV& list, int count)
{
    if (list.Size() != 0) return E_FAIL;
    const struct {
        const char *key, *name;
        float box[4];
    } cameras[] = {{"View2D.Center", "* center", {0, 1, 0, 1}},
                   {"View2D.TopLeft", "* top-left", {0, 0.5f, 0.5f, 1}},
                   {"View2D.TopRight", "* top-right", {0.5f, 1, 0.5f, 1}},
                   {"View2D.BottomLeft", "* bottom-left", {0, 0.5f, 0, 0.5f}},
                   {"View2D.BottomRight", "* bottom-right", {0.5f, 1, 0, 0.5f}}};
    for (int i = 0; i < count; ++i) {
        const auto& c = cameras[i];
        auto* const camera = new ZelViz2DCamera(GetName(c.key, c.name));
        camera->SetReframe(1);
        camera->Set2DBoundingBox(c.box[0], c.box[1], c.box[2], c.box[3]);
        list.Append(camera);
    }
    return S_OK;
}

} // namespace

HRESULT ZelVizCreateStandardCameraList(ZelVizViewer* viewer, ZelRawCollPV& list)
{
    if (list.Size() != 0 || !viewer) return E_FAIL;
    if (viewer->IsAKindOf(ZelViz2DViewer::MetaObject())) return ZelVizCreateStandardCameraList2DViewer(list);
    if (!viewer->IsAKindOf(ZelViz3DViewer::MetaObject())) return E_FAIL;
    if (viewer->GetMainViewpoint()->IsAKindOf(Zel2DViewpoint::MetaObject()))
        return ZelVizCreateStandardCameraListGraphViewer(list);
    return ZelVizCreateStandardCameraList3DViewer(list);
}

HRESULT ZelVizCreateStandardCameraListGraphViewer(ZelRawCollPV& list) { return AppendDrawingCameras(list, 1); }
HRESULT ZelVizCreateStandardCameraList2DViewer(ZelRawCollPV& list) { return AppendDrawingCameras(list, 5); }

HRESULT ZelVizCreateStandardCameraList3DViewer(ZelRawCollPV& list)
{
    if (list.Size() != 0) return E_FAIL;
    ZelSettingRepository& namedViews = *ZelSettingRepository::GetRepository("NamedViews");
    const ZelMathDirection front = ReadDirection(namedViews, "FrontView_Sight", 0);
    const ZelMathDirection right = ReadDirection(namedViews, "FrontView_Right", 2);
    const ZelMathDirection up = ReadDirection(namedViews, "FrontView_Up", 4);
    const struct {
        const char *key, *name;
        ZelMathDirection direction, zenith;
    } cameras[] = {{"View3D.Iso", "* iso", ZelMathDirection(-(front + right + up)), up},
                   {"View3D.Front", "* front", -front, up},
                   {"View3D.Back", "* back", front, up},
                   {"View3D.Left", "* left", right, up},
                   {"View3D.Right", "* right", -right, up},
                   {"View3D.Top", "* top", -up, -front},
                   {"View3D.Bottom", "* bottom", up, front}};
    for (const auto& c : cameras) {
        auto* const camera = new ZelViz3DCamera(GetName(c.key, c.name), ZelMathPoint(), c.direction, c.zenith);
        camera->SetReframe(1);
        list.Append(camera);
    }

    ZelSettingRepository& standardViews = *ZelSettingRepository::GetRepository("ZelStandardViewSetting");
    if (standardViews.IsPresent("Iso_Sight", "int") > 0) ReadStandardViews(standardViews, list);

    ZelMathAxis axis;
    if (!ReadLocalAxis(namedViews, standardViews, axis)) return S_OK;
    const ZelMathTransformation toLocal(ZelMathOIJK, axis);
    for (int i = 1; i <= list.Size(); ++i) {
        auto& camera = *static_cast<ZelViz3DCamera*>(list[i]);
        const ZelMathDirection direction(toLocal * camera.GetDirection()), zenith(toLocal * camera.GetZenith());
        camera.SetOrigin(toLocal * camera.GetOrigin());
        camera.SetDirection(direction);
        camera.SetZenith(zenith);
    }
    return S_OK;
}
