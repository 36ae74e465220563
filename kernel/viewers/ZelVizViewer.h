#pragma once

class ZelViewer;
class ZelViewpoint;
class ZelVizDisplayContext;

// Shows a scene in a window.
class ZelVizViewer {
public:
    static ZelVizViewer* GetCurrentViewer() { return s_current; } // the one that has the input focus, or null
    static void SetCurrentViewer(ZelVizViewer* viewer) { s_current = viewer; }

    ZelVizDisplayContext* GetDisplayContext() const { return m_displayContext; }
    void SetDisplayContext(ZelVizDisplayContext* context) { m_displayContext = context; }
    ZelViewpoint* GetMainViewpoint() const { return m_mainViewpoint; }
    void SetMainViewpoint(ZelViewpoint* viewpoint) { m_mainViewpoint = viewpoint; }
    void EnableAltDrillSelector(int on) { m_altDrillSelector = on; }
    int IsAltDrillSelectorEnabled() const { return m_altDrillSelector; }
    ZelViewer* GetZelViewer() const { return m_zelViewer; } // the application's viewer object around this one
    void SetZelViewer(ZelViewer* viewer) { m_zelViewer = viewer; }

private:
    static inline ZelVizViewer* s_current = nullptr;
    ZelVizDisplayContext* m_displayContext = nullptr;
    ZelViewpoint* m_mainViewpoint = nullptr;
    ZelViewer* m_zelViewer = nullptr;
    int m_altDrillSelector = 0;
};
