#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/streaming/ZelWqsFormat.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class Zel3DLightSourceRep;
class Zel3DViewpoint;
class ZelRep;
class ZelRepWeakRef;

namespace zel {
// The accuracy that a scene was tessellated with, and modes in force at that time.
struct WqsAccuracy {
    int mode3D = -1; // 0 proportional, 1 fixed
    float first3D = 0, second3D = 0;
    int mode2D = -1;
    float sag2D = 0;
    int wireGaps = 0, edgeSmoothness = 0, timeStamp = 0, yxTextMode = 0, sensitiveMode = 0;

    static WqsAccuracy OfSession();
};
}

// What there is to know about a Wqs file without reading its scene. Everything that it is given or hands out is copied.
class ZelWqsHeader : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelWqsHeader, ZelVizBaseIUnknown)
    ZelWqsHeader();
    ZelWqsHeader(const ZelWqsHeader&) = delete;
    ZelWqsHeader& operator=(const ZelWqsHeader&) = delete;
    ~ZelWqsHeader() override;

    void SetSetting(ZelSettingWqs setting) { m_setting = setting; }
    ZelSettingWqs GetSetting() const { return m_setting; }
    ZelSettingWqs GetSetting(ZelSettingWqs mask) const { return ZelSettingWqs(m_setting.word & mask.word); }
    void SetVersionNumber(int version) { m_version = version; }
    int GetVersionNumber() const { return m_version; }

    const zel::WqsAccuracy& GetAccuracy() const { return m_accuracy; }
    void SetAccuracy(const zel::WqsAccuracy& accuracy) { m_accuracy = accuracy; }
    void SetSagMode(int mode) { m_accuracy.mode3D = mode; }
    int GetSagMode() const { return m_accuracy.mode3D; }
    void Get3DSagInformations(int& mode, float& first, float& second) const;
    void Get2DSagInformations(int& mode, float& sag) const;
    int GetWireGaps() const { return m_accuracy.wireGaps; }
    int GetEdgeSmoothness() const { return m_accuracy.edgeSmoothness; }
    int GetTimeStamp() const { return m_accuracy.timeStamp; }
    int GetYxTextMode() const { return m_accuracy.yxTextMode; }
    int GetSensitiveMode() const { return m_accuracy.sensitiveMode; }

    void SetComment(const char* text) { m_comment = text ? text : ""; }
    char* GetComment() const; // a new array, or null
    // Null entries are left out; without any light the stored ones stay. What comes back is the caller's.
    void SetLightSources(Zel3DLightSourceRep* const* lights, int n);
    void GetLightSources(Zel3DLightSourceRep**& lights, int& n) const;
    void SetViewpoint(const Zel3DViewpoint* viewpoint); // null: the stored one stays
    Zel3DViewpoint* GetViewpoint() const;               // a new one, or null

    // --- About the scene ---
    void SetRep(ZelRep* rep);                                          // measures it; the header doesn't keep it alive
    int ComputeBoundingBox();                                          // 1 while there is a rep
    void GetBoundingBox(ZelMathPointf& min, ZelMathPointf& max) const; // two zero points for nothing
    void SetBoundingBox(const ZelMathPointf& min, const ZelMathPointf& max) { m_min = min, m_max = max; }
    // The tolerance scale of the bags that have one: 0 without any, -1 when they differ.
    HRESULT ComputeScaleFactor();
    HRESULT RecursiveComputeScaleFactor(ZelRep* rep); // S_FALSE: two of them differ
    float GetScaleFactor() const { return m_scaleFactor; }
    void SetScaleFactor(float scale) { m_scaleFactor = scale; }

private:
    ZelSettingWqs m_setting{0};
    int m_version = 0;
    zel::WqsAccuracy m_accuracy;
    ZelMathPointf m_min, m_max;
    std::optional<std::string> m_comment;
    std::vector<ZelOwned<Zel3DLightSourceRep>> m_lights;
    ZelRef<Zel3DViewpoint> m_viewpoint;
    float m_scaleFactor = 0;
    ZelRef<ZelRepWeakRef> m_rep;
};

// S_OK when the tessellation of a file was made with the accuracy that is in force now.
HRESULT CompareWqsHeaderWithSession(const ZelWqsHeader* header);
