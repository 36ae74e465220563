#pragma once

#include "kernel/streaming/ZelWqsFormat.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelResult.h"
#include "platform/framework/ZelUnicodeString.h"

class ZelBaseUnknown;
class ZelRep;
class ZelStreamer;
class ZelUVDecoder;

// How the rep of a UVR file is kept: as exact geometry, by a library of its own, or as the triangles that scene files
// have.
enum _ZelVizUVRFormat : int { ZelUVRNoFormat = 0, ZelUVRExact = 1, ZelUVRTessellated = 2 };
using _ZelVizUVRMode = int; // the library's business

// Everything that writing and reading a UVR file depends on. What isn't explained is handed on to the library of exact
// geometry.
class ZelVizUVRStreamOptions {
public:
    explicit ZelVizUVRStreamOptions(const _ZelVizUVRFormat format = ZelUVRNoFormat);

    _ZelVizUVRFormat GetStreamingFormat() const { return m_format; }
    void SetStreamingFormat(const _ZelVizUVRFormat format) { m_format = format; }
    HRESULT SetTargetVersion(unsigned int target, unsigned int = 0); // 1 for older readers, 2; E_FAIL for others
    unsigned int GetUVRVersion() const { return m_uvrVersion; }
    unsigned int GetUVVersion() const { return m_uvVersion; }
    void SetUVVersion(unsigned int version) { m_uvVersion = version; }

    _ZelVizUVRMode GetUnStreamMode() const { return m_unStreamMode; }
    void SetUnStreamMode(const _ZelVizUVRMode mode) { m_unStreamMode = mode; }
    const unsigned int& GetUVOptions() const { return m_uvOptions; }
    void SetUVOptions(const unsigned int& options) { m_uvOptions = options; }
    float GetUVAccuracy() const { return m_uvAccuracy; }
    void SetUVAccuracy(float accuracy) { m_uvAccuracy = accuracy; }
    float GetStreamAccuracy() const { return m_streamAccuracy; }
    void SetStreamAccuracy(float accuracy) { m_streamAccuracy = accuracy; }
    unsigned char GetSkipUselessBags() const { return m_skipUselessBags; }
    void SetSkipUselessBags(unsigned char on) { m_skipUselessBags = on; }
    unsigned char GetNoMemoryShortTangents() const { return m_noMemoryShortTangents; }
    void SetNoMemoryShortTangents(unsigned char on) { m_noMemoryShortTangents = on; }
    int GetFittingLevel() { return m_fittingLevel; }

    // Of tessellated reps. Null: edges and textures.
    ZelWQSSetting* GetWQSSettings() { return m_wqsSettings; }
    void SetWQSSettings(ZelWQSSetting* settings) { m_wqsSettings = settings; } // the caller's
    ZelVizTargetWQS GetWQSTargetVersion() const { return m_wqsTarget; }
    void SetWQSTargetVersion(const ZelVizTargetWQS target) { m_wqsTarget = target; }

    // The data of other modules: which ones are read, none named being all, and what they belong to.
    void GetAutoLoadContainerList(ZelListValZelUnicodeString& names) const { names = m_containers; }
    void SetAutoLoadContainerList(const ZelListValZelUnicodeString& names) { m_containers = names; }
    ZelBaseUnknown* GetStreamModelForContainers() { return m_streamModel; }
    void SetStreamModelForContainers(ZelBaseUnknown* model) { m_streamModel = model; }
    ZelBaseUnknown* GetUnstreamModelForContainers() { return m_unStreamModel; }
    void SetUnstreamModelForContainers(ZelBaseUnknown* model) { m_unStreamModel = model; }

    HRESULT Stream(ZelStreamer& streamer);
    HRESULT UnStream(ZelStreamer& streamer); // ZelUVRTooNew: a later version has written it

    // --- By the library; E_FAIL without it ---
    HRESULT WriteUVHeader(ZelStreamer& streamer);
    HRESULT ReadUVHeader(ZelStreamer& streamer);
    HRESULT WriteUVBody(ZelStreamer& streamer, ZelRep* rep, unsigned char fitted, unsigned int level);
    HRESULT ReadUVBody(ZelStreamer& streamer, ZelRep*& rep);

private:
    _ZelVizUVRFormat m_format;
    _ZelVizUVRMode m_unStreamMode = 0;
    unsigned int m_uvOptions, m_uvrVersion, m_uvVersion;
    float m_uvAccuracy = 0.1f, m_streamAccuracy = 0;
    ZelWQSSetting* m_wqsSettings = nullptr;
    ZelVizTargetWQS m_wqsTarget;
    ZelListValZelUnicodeString m_containers;
    ZelBaseUnknown *m_streamModel = nullptr, *m_unStreamModel = nullptr;
    unsigned char m_skipUselessBags = 0, m_noMemoryShortTangents = 0;
    int m_fittingLevel;
};
inline constexpr HRESULT ZelUVRTooNew = HRESULT(0x800E0500);

// Files of that library alone.
HRESULT ZelWriteUV(const char* fileName, ZelRep* rep, float accuracy, unsigned int options);
HRESULT ZelReadUV(const char** fileNames, unsigned int count, ZelRep** reps);
ZelRep* ZelReadUV(const char* fileName);
HRESULT ZelReadUV(const char* fileName, ZelUVDecoder& decoder);
