#pragma once

class ZelVizDisplayContext;

// Shows a scene in a window.
class ZelVizViewer {
public:
    static ZelVizViewer* GetCurrentViewer() { return s_current; } // the one that has the input focus, or null
    static void SetCurrentViewer(ZelVizViewer* viewer) { s_current = viewer; }

    ZelVizDisplayContext* GetDisplayContext() const { return m_displayContext; }
    void SetDisplayContext(ZelVizDisplayContext* context) { m_displayContext = context; }

private:
    static inline ZelVizViewer* s_current = nullptr;
    ZelVizDisplayContext* m_displayContext = nullptr;
};
