#pragma once

#include "platform/commands/ZelCommand.h"

#include <memory>
#include <optional>
#include <vector>

class Zel2DViewpoint;
class ZelGraphicWindow;
class ZelNotification;
class ZelSupport;

// A display of many screens with a computer each. The graphics driver makes the engine, when it knows such a display,
// and fills in what is abstract here. Switches from the environment go before what the user has set.
class ZelClusterEngine : public ZelCommand {
public:
    ZelClusterEngine();
    ~ZelClusterEngine() override;
    static ZelClusterEngine* GetClusterEngine(); // the process's, or null. Asked at every frame

    virtual int IsGLClusterWindow(ZelSupport* support) = 0; // one of the cluster's own windows
    virtual ZelGraphicWindow* GetGLClusterWindow() = 0;     // the current one, or null
    virtual void SetFullScreen(ZelGraphicWindow* window, int on) = 0;

    // --- Around what the computers may leave out as a whole, while a frame is drawn ---
    virtual void BeginBlock() = 0; // many reps
    virtual void EndBlock() = 0;
    virtual void BeginBoundingSphereObject(const float* center, float radius) = 0;
    virtual void EndBoundingSphereObject() = 0;

    int IsClusterAvailable() const;
    int IsClusterActive() const; // it runs

    // --- How it draws. With 0 as argument, the user's settings don't count ---
    int ActivateFirstWindow(int overridden) const;
    int DoMasterRendering(int user) const;
    int DoFrustumCulling(int user) const;
    int GetPixelCullingMode(int user) const; // 1 as usual, 2 none, 3 by the distance from the eye
    int GetLODMode(int user) const;          // 1 as usual, 2 coarse, 3 medium, 4 fine, 5 by the distance from the eye
    int GetStartupMouseMode(int user) const;
    int GetStartupOverlayMode(int user) const;
    int GetMinNumberOfChildrenToMakeABlock() const { return m_childrenOfABlock; }

    // --- The mouse. The server's cursor shows on one screen only, so the picture gets one of its own ---
    virtual void SetAsGLClusterWindow(ZelSupport* support, int on); // while the mode is on, its mouse is followed
    int GetMouseMode() const { return m_mouseMode; }
    void SetMouseMode(int mode);
    void SubscribeMouse(ZelSupport* support, int on); // for graphic windows in a viewer
    void OnMouseCB(const char*, void*, ZelNotification*, void* window, long);
    void DrawMouseFurtive(Zel2DViewpoint* viewpoint, ZelGraphicWindow* window); // over the present picture
    static void ForgetWindow(const ZelGraphicWindow* window);                   // it ends

    int GetOverlayMode() const { return m_overlayMode; }
    virtual void SetOverlayMode(int mode) { m_overlayMode = mode; }
    void SetClusterStereoMode(int mode, float value); // as far as the immersive display can do it
    void GetClusterStereoMode(int* mode, float* value) const;

    void GetEnvSettings(); // these two read the environment anew
    void GetEnvOverrides();

protected:
    bool m_isEnabled = true, m_isRunning = false; // the driver's to say
    bool m_doesTracking = false, m_doesStereo = false;

private:
    struct Cursor;
    Cursor* FindCursor(const ZelSupport* window) const;
    void EraseCursor(Cursor& cursor);
    void ForgetCursor(const ZelGraphicWindow* window);

    const bool m_hasInterface;
    bool m_cullsByDefault = true;
    std::optional<bool> m_firstWindow, m_active, m_available;
    int m_childrenOfABlock;
    int m_mouseMode, m_overlayMode;
    int m_stereoMode = 0;
    float m_stereoValue = 0;
    std::vector<std::unique_ptr<Cursor>> m_cursors; // one for each window that is followed
};
