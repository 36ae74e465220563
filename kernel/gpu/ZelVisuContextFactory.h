#pragma once

class ZelVisuContext;
class ZelVisuTexture;
enum ZelTextureFormat : int;

// The X display of the application's dialogs, whose default screen is that of all windows with pictures. The
// application sets it before its first viewer; while it is null, contexts live on a display of their own, where DISPLAY
// says.
extern void* s_VizDisplay;

// Makes what belongs to rendering contexts; the graphics driver derives the real one from it. It also owns the small
// hidden window on which the driver is asked once for what it can do.
class ZelVisuContextFactory {
public:
    ZelVisuContextFactory();
    ZelVisuContextFactory(const ZelVisuContextFactory&) = delete;
    ZelVisuContextFactory& operator=(const ZelVisuContextFactory&) = delete;
    virtual ~ZelVisuContextFactory();

    // --- What the driver does ---
    virtual void GetSpecialExtention() {} // once, with the information context current
    // With a reference for the caller; null when the driver has none.
    virtual ZelVisuTexture* CreateVisuTexture(int /*width*/, int /*height*/, ZelTextureFormat) { return nullptr; }
    // Both answer null on failure. Without context to share with, display and drawable: the context that releases.
    virtual ZelVisuContext* NewContext(ZelVisuContext* share, void* display, unsigned long drawable) = 0;
    virtual ZelVisuContext* NewOffScreenContext(ZelVisuContext* share, void* display, short kind, int width, int height,
                                                short flag) = 0;

    ZelVisuContext* CreateContext(ZelVisuContext* share, void* display, unsigned long drawable);
    ZelVisuContext* CreateOffScreenContext(ZelVisuContext* share, void* display, short kind, int width, int height,
                                           short flag);
    ZelVisuContext* CreateInfoContext(); // on a new hidden window

    void* GetDisplay() const; // the application's, else the temporary one; or null
    void* OpenLocalDisplay();
    void CloseLocalDisplay();
    int CreateInfoDevice();
    void DestroyInfoDevice();

    static short _s_pBufferPossible; // whether off-screen contexts of kinds 0 and 1 are; set by the driver

protected:
    // Of the driver's choice, from Xlib and given back to it; or null
    void* m_visualRecord = nullptr;
    void* m_configurationRecord = nullptr;

private:
    unsigned long m_infoWindow = 0, m_infoColormap = 0;
    void* m_localDisplay = nullptr;
};
