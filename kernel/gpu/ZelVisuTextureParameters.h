#pragma once

#include "kernel/core/ZelMaterialTypes.h"
#include "kernel/gpu/ZelTextureFormat.h"

// How a texture that frames are drawn into is read again.
class ZelVisuTextureParameters {
public:
    ZelTextureFunction GetTextureFunction() const { return m_function; }
    void SetTextureFunction(ZelTextureFunction function) { m_function = function; }
    ZelTextureWrapping GetTextureWrapping(ZelComposanteName component) const
    {
        return component == ZelTextureS ? m_wrappingS : m_wrappingT;
    }
    void SetTextureWrapping(ZelComposanteName component, ZelTextureWrapping wrapping)
    {
        (component == ZelTextureS ? m_wrappingS : m_wrappingT) = wrapping;
    }
    ZelMappingFunction GetMappingFunction() const { return m_mapping; }
    void SetMappingFunction(ZelMappingFunction mapping) { m_mapping = mapping; }
    void GetTextureFilter(ZelTextureFilter& first, ZelTextureFilter& second) const
    {
        first = m_firstFilter;
        second = m_secondFilter;
    }
    void SetTextureFilter(ZelTextureFilter first, ZelTextureFilter second)
    {
        m_firstFilter = first;
        m_secondFilter = second;
    }
    unsigned char GetZMapFlag() const { return m_zMap; } // 1: a map of depths
    void SetZMapFlag(unsigned char on) { m_zMap = on; }
    ZelTexturePixelType GetPixelType() const { return m_pixelType; }
    void SetPixelType(ZelTexturePixelType type) { m_pixelType = type; }

    bool IsEqual(const ZelVisuTextureParameters& other) const { return *this == other; }
    friend bool operator==(const ZelVisuTextureParameters&, const ZelVisuTextureParameters&) = default;

private:
    ZelTextureFunction m_function = ZelTextureDecal;
    ZelTextureWrapping m_wrappingS = ZelTextureClamp, m_wrappingT = ZelTextureClamp;
    ZelMappingFunction m_mapping = ZelMappingProjected;
    ZelTextureFilter m_firstFilter = ZelTextureNearest, m_secondFilter = ZelTextureNearest;
    ZelTexturePixelType m_pixelType = ZelTexturePixelDefault;
    unsigned char m_zMap = 0;
};
