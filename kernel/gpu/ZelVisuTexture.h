#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/gpu/ZelVisuTextureParameters.h"

#include <memory>

class ZelString;
class ZelVisuContext;

// A texture that frames are drawn into. Each GL context has its own copy, made when it is first bound there. The
// drivers' own class does the GL work; this one keeps size, parameters and, on demand, the pixels in memory.
class ZelVisuTexture : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisuTexture, ZelVizBaseIUnknown)
    ZelVisuTexture(int width, int height, ZelTextureFormat format);
    ZelVisuTexture(const ZelVisuTexture&) = delete;
    ZelVisuTexture& operator=(const ZelVisuTexture&) = delete;
    ~ZelVisuTexture() override;

    // --- What the driver does ---
    virtual void DeclareToCGFx(const ZelString& /*parameter*/, ZelVisuContext*) {}
    virtual void RemoveFromCGFx() {}
    virtual void SetRectangleMode(int) {} // sizes that are no powers of two, where the driver can
    virtual int IsRectangleMode() { return 0; }
    // From the frame buffer into the bound texture
    virtual void CopyDepthFromFrameBuffer(int /*x*/, int /*y*/, int /*width*/, int /*height*/) {}
    virtual void CopyColorFromFrameBuffer(int /*x*/, int /*y*/, int /*width*/, int /*height*/) {}

    // --- In a context, which is current ---
    int Bind(ZelVisuContext* context);   // the driver's texture, built when needed; 0 when nothing is bound
    int UnBind(ZelVisuContext* context); // 0
    int GetTextureIndice(ZelVisuContext* context);

    // --- Content. What changes it makes every context build the texture anew ---
    void GetDimension(int& width, int& height) const;
    void SetDimension(int width, int height);
    void ResizeDimensionToPowerOf2(); // upwards
    const ZelVisuTextureParameters& GetTextureParameters() const { return m_parameters; }
    void SetTextureParameters(const ZelVisuTextureParameters& parameters);
    bool IsSameParam(const ZelVisuTextureParameters& parameters) const { return m_parameters == parameters; }
    void InvalidateTexture();
    ZelTextureFormat GetFormat() const { return m_format; }
    ZelTextureFormat GetReadFormat() const { return m_readFormat; }
    void SetReadFormat(ZelTextureFormat format) { m_readFormat = format; }

    unsigned char GetStoreInRamFlag() const { return m_storeInRam; }
    void SetStoreInRamFlag(unsigned char on) { m_storeInRam = on; }
    void CheckDataAllocation();
    unsigned char* GetPixelsArray(); // null unless they are stored in memory

    // What the driver can do; -1: not asked yet.
    static short _s_textureClampAbilityFlag, _s_depthTextureAbilityFlag, _s_shadowAbilityFlag,
        _s_rectangleTextureAbilityFlag;

protected:
    virtual void PrepareBind() {}
    virtual void FinishUnBind() {}
    virtual void DeleteTextureObject(int /*texture*/) {}
    virtual void CreateTextureObject(int& /*texture*/) {} // from size, format, parameters and pixels
    virtual void BindTextureObject(int /*texture*/) {}    // 0 unbinds

private:
    unsigned int m_storageId = 0; // in the textures storage managers of the contexts
    int m_width, m_height;
    ZelTextureFormat m_format, m_readFormat;
    unsigned char m_storeInRam = 0;
    std::unique_ptr<unsigned char[]> m_pixels;
    ZelVisuTextureParameters m_parameters;
};
