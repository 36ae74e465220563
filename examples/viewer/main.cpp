// Shows a sample assembly in a window. The middle button pans; with the left one pressed as well it turns the view, and
// after a click of the left one it zooms, as the wheel does. A click of the middle button looks at a point. The left
// button selects parts and moves them. "p" and "n" go to the previous and the next view, "r" shows everything, "h"
// hides the faces and what lies behind them, "v" changes between a perspective and a parallel view with its scale, "s"
// shows a ruler, "d" has the lights of the scene cast soft shadows, "o" has parts outlined instead of lit up, and "q"
// ends the program.
#include "examples/viewer/Hints.h"
#include "examples/viewer/Parts.h"
#include "examples/viewer/SampleAssembly.h"
#include "examples/viewer/VirtualDisplay.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisAdvancedHighlightData.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentFactory.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/frames/ZelVizDuration.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/interaction/ZelKeybdEvent.h"
#include "kernel/passes/ZelPassAdvancedEffetOnMirroring.h"
#include "kernel/passes/ZelPassGlowing.h"
#include "kernel/passes/ZelPassHighlight.h"
#include "kernel/passes/ZelPassSSAO.h"
#include "kernel/passes/ZelSupportAlgoFactory.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <Xm/DrawingA.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <optional>

namespace {

constexpr int Width = 1024, Height = 768;

struct Options {
    const char* snapshot = nullptr;
    const char *open = nullptr, *save = nullptr; // scene files
    const char* environment = "Default";
    bool withoutHiddenLines = false, dashesHiddenLines = false;
    int copies = 1;
    bool timings = false;
};

bool HasEnvironment(const char* name)
{
    if (std::strcmp(name, "Default") == 0) return true; // what the user has chosen
    const auto& names = ZelVisInfiniteEnvironmentFactory::GetPredefinedList("All");
    for (int i = 1; i <= names.Size(); ++i)
        if (names[i] == name) return true;
    std::fprintf(stderr, "There is no environment \"%s\". There are: Default", name);
    for (int i = 1; i <= names.Size(); ++i) std::fprintf(stderr, " %s", static_cast<const char*>(names[i]));
    std::fputc('\n', stderr);
    return false;
}

std::optional<Options> ReadOptions(int count, char** arguments)
{
    Options options;
    for (int i = 1; i < count; i += 2) {
        const char* value = i + 1 < count ? arguments[i + 1] : nullptr;
        if (value && std::strcmp(arguments[i], "--snapshot") == 0)
            options.snapshot = value;
        else if (value && std::strcmp(arguments[i], "--open") == 0)
            options.open = value;
        else if (value && std::strcmp(arguments[i], "--save") == 0)
            options.save = value;
        else if (value && std::strcmp(arguments[i], "--hidden-lines") == 0 &&
                 (std::strcmp(value, "gone") == 0 || std::strcmp(value, "dashed") == 0))
            options.withoutHiddenLines = true, options.dashesHiddenLines = *value == 'd';
        else if (value && std::strcmp(arguments[i], "--environment") == 0)
            options.environment = value;
        else if (value && std::strcmp(arguments[i], "--reps") == 0 && std::atoi(value) > 0)
            options.copies = std::atoi(value), options.timings = true;
        else
            return {};
    }
    return options;
}

void Print(const ZelVizDuration& duration, int depth = 0)
{
    std::printf("%*s%-*s %6u ms\n", 2 * depth, "", 50 - 2 * depth, duration.GetName(), duration.elapsed);
    const list<ZelVizDuration> parts = duration.GetChildList();
    for (int i = 0; i < parts.Count(); ++i) Print(*parts[i], depth + 1);
}

// Frames with the passes that outlines, ambient occlusion, glow and blurred mirrors need; others leave them out.
class Passes : public ZelSupportAlgoFactory {
    void AddEffects(ZelSupport& support, ZelPassContainer& drawing) override
    {
        if (support.GetMirroring())
            drawing.AddChildPass(new ZelPassAdvancedEffetOnMirroring("AdvancedMirroring", &support, "Blur Mirrors"));
        if (support.IsAdvancedHighlightActivated())
            drawing.AddChildPass(new ZelPassHighlight(&support, "Outline What Is Highlighted"));
        if (support.IsSSAOActivated()) drawing.AddChildPass(new ZelPassSSAO(&support, "Ambient Occlusion"));
        if (support.IsGlowingActivated()) drawing.AddChildPass(new ZelPassGlowing(&support, "Glow"));
    }
};

// The application: a shell with one viewer.
class Application : public ZelEventSubscriber {
public:
    explicit Application(const Options& options) : m_options(options) {}
    int Run();

private:
    bool Open();
    bool LoadScene(); // from the file, or built; and into the other file
    bool Show();
    void OnKey(const char*, void*, ZelNotification* key, void*, ZelCallback);
    void OnFrame(const char*, void*, ZelNotification* frame, void*, ZelCallback);
    void SwitchShadows();
    static void OnResize(Widget area, XtPointer application, XtPointer);
    int WriteSnapshot();

    const Options m_options;
    XtAppContext m_context = nullptr;
    Widget m_shell = nullptr, m_area = nullptr;
    std::unique_ptr<Hints> m_hints;
    ZelRef<ZelViz3DViewer> m_viewer;
    Zel3DBagRep* m_scene = nullptr;
    ZelRef<Parts> m_parts;
    bool m_drawn = false, m_ended = false;
};

bool Application::Open()
{
    XtToolkitInitialize();
    m_context = XtCreateApplicationContext();
    int none = 0;
    Display* display = XtOpenDisplay(m_context, nullptr, "viewer", "Viewer", nullptr, 0, &none, nullptr);
    if (!display) return false;
    m_shell = XtVaAppCreateShell("viewer", "Viewer", applicationShellWidgetClass, display, XtNwidth, Width, XtNheight,
                                 Height, XtNtitle, "Viewer", nullptr);
    m_area = XtVaCreateManagedWidget("area", xmDrawingAreaWidgetClass, m_shell, XmNmarginWidth, 0, XmNmarginHeight, 0,
                                     XmNresizePolicy, XmRESIZE_NONE, nullptr);
    XtRealizeWidget(m_shell);
    return true;
}

bool Application::LoadScene()
{
    if (m_options.open) {
        ZelRep* rep = ZelReadWqs(m_options.open, ZelSettingWqs());
        m_scene = dynamic_cast<Zel3DBagRep*>(rep);
        if (rep && !m_scene) rep->Destroy();
        if (!m_scene) std::fprintf(stderr, "%s holds no assembly that could be read whole\n", m_options.open);
    } else {
        m_scene = MakeSampleAssembly(m_options.copies);
    }
    if (!m_scene || !m_options.save || ZelWriteWqs(m_scene, m_options.save) == 0) return m_scene != nullptr;
    std::fprintf(stderr, "The assembly couldn't be written to %s\n", m_options.save);
    m_scene->Destroy();
    return false;
}

bool Application::Show()
{
    ZelSupport::SetAlgoFactory(ZelRef<Passes>::Take(new Passes).Get());
    m_viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", Width, Height, 0));
    m_hints = std::make_unique<Hints>(m_shell, m_area);
    m_viewer->SetCursorHandler(m_hints.get());
    m_viewer->SetStatusBarHandler(m_hints.get());
    m_viewer->SetLocalTransformation(1); // with the standard editors
    m_viewer->Create(m_area);
    const ZelGraphicWindow* window = m_viewer->GetSupport();
    if (!window || !window->GetWidget()) return false;
    m_viewer->SetViewMode(ZelViewMaterials, 1);
    if (m_options.withoutHiddenLines) m_viewer->SetHLR(1);
    if (m_options.dashesHiddenLines) m_viewer->SetViewMode(ZelViewHiddenEdges, 1);
    m_viewer->SetCurrentScaleDisplay(1);
    m_viewer->SetInfiniteEnvironment(m_options.environment);
    m_viewer->AddRep(m_scene);
    m_parts = ZelRef<Parts>::Take(new Parts(*m_scene, *m_viewer));
    m_viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {-0.5f, 0.7f, -0.75f}, {0, 0, 1});
    m_viewer->Reframe();

    AddCallback(m_viewer->GetSupport(), ZelGraphicWindow::GRAPHICWINDOW_SWAP(), &Application::OnFrame);
    AddCallback(m_viewer->GetSupport(), ZelGraphicWindow::KEYBD_EVENT(), &Application::OnKey);
    XtAddCallback(m_area, XmNresizeCallback, OnResize, this);
    XtSetKeyboardFocus(m_shell, window->GetWidget());
    return true;
}

void Application::OnResize(Widget area, XtPointer application, XtPointer)
{
    Dimension width = 0, height = 0;
    XtVaGetValues(area, XtNwidth, &width, XtNheight, &height, nullptr);
    ZelViz3DViewer& viewer = *static_cast<Application*>(application)->m_viewer;
    viewer.Resize(width, height);
    viewer.Draw();
}

void Application::OnKey(const char*, void*, ZelNotification* notification, void*, ZelCallback)
{
    const auto isStruck = [&](const char* key) {
        return (static_cast<ZelKeybdEvent&>(*notification) & ZelKeybdEvent(key, 0, ZelKeybdPress, 0)) != 0;
    };
    if (isStruck("p")) m_viewer->DisplayPreviousViewpoint();
    if (isStruck("n")) m_viewer->DisplayNextViewpoint();
    if (isStruck("r")) m_viewer->Reframe();
    if (isStruck("h")) {
        const bool hides = !m_viewer->ViewMode(ZelViewHiddenLineRemoval);
        m_viewer->SetViewMode(hides ? ZelViewHiddenLineRemoval : ZelViewMaterials | ZelViewEdges, 1);
        m_viewer->Draw();
    }
    if (isStruck("v")) {
        Zel3DViewpoint& view = *m_viewer->GetMain3DViewpoint();
        view.SetProjectionType(view.IsPerspective() ? ZelParallel : ZelPerspective);
    }
    if (isStruck("s")) m_viewer->ActivateScalePlane(!m_viewer->IsScalePlaneActivated(), 1, 200, 100, 1, 10, 10);
    if (isStruck("o")) {
        ZelGraphicWindow& window = *m_viewer->GetSupport();
        window.ActivateAdvancedHighlight(!window.IsAdvancedHighlightActivated(), {});
    }
    if (isStruck("d")) SwitchShadows();
    m_ended |= isStruck("q");
}

void Application::SwitchShadows()
{
    ZelGraphicWindow& window = *m_viewer->GetSupport();
    constexpr ZelVisShadowVersion soft{5};
    window.SetShadowVersion(soft);
    const list<ZelRep>& reps = *m_scene->GetChildren();
    for (int i = 0; i < reps.Count(); ++i) window.AddShadowingLight(dynamic_cast<Zel3DLightSourceRep*>(reps[i]));
    window.SetShadowOnFlag(!window.GetShadowOnFlag());
    m_viewer->Draw();
}

void Application::OnFrame(const char*, void*, ZelNotification* frame, void*, ZelCallback)
{
    if (!m_drawn && m_options.timings)
        for (const auto& duration : static_cast<ZelSwapEvent&>(*frame)._durations) Print(*duration);
    m_drawn = true;
}

int Application::WriteSnapshot()
{
    const auto picture =
        ZelRef<ZelPixelImage>::Take(m_viewer->GetSupport()->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    if (picture && picture->WriteToFile("PNG", m_options.snapshot) == 0) return EXIT_SUCCESS;
    std::fprintf(stderr, "The picture couldn't be written to %s\n", m_options.snapshot);
    return EXIT_FAILURE;
}

int Application::Run()
{
    if (!LoadScene()) return EXIT_FAILURE;
    if (!Open()) {
        std::fputs("There is no display: DISPLAY must name one\n", stderr);
        return EXIT_FAILURE;
    }
    if (!Show()) {
        std::fputs("Nothing can be drawn: no graphics driver, or no GL on this display\n", stderr);
        return EXIT_FAILURE;
    }
    while (!m_ended && !(m_drawn && m_options.snapshot)) XtAppProcessEvent(m_context, XtIMAll);
    const int result = m_options.snapshot ? WriteSnapshot() : EXIT_SUCCESS;

    m_parts = {};
    m_viewer = {};
    m_scene->Destroy();
    XtDestroyApplicationContext(m_context);
    return result;
}

} // namespace

int main(int count, char** arguments)
{
    const std::optional<Options> options = ReadOptions(count, arguments);
    if (!options) {
        std::fputs("usage: viewer [--snapshot FILE.png] [--reps COPIES] [--open SCENE] [--save SCENE]\n"
                   "              [--environment NAME] [--hidden-lines gone|dashed]\n",
                   stderr);
        return EXIT_FAILURE;
    }
    if (!HasEnvironment(options->environment)) return EXIT_FAILURE;
    setenv("Zel_Phase2_Local_Transfo", "1", 0); // the wheel moves the camera, unless the user wants something else
    std::optional<VirtualDisplay> display;
    const char* const name = std::getenv("DISPLAY");
    if (options->snapshot && (!name || !*name)) {
        display.emplace();
        if (!display->IsRunning()) {
            std::fputs("There is no display, and Xvfb couldn't be started\n", stderr);
            return EXIT_FAILURE;
        }
    }
    return Application(*options).Run();
}
