#include "kernel/streaming/ZelVizUVRStreamOptions.h"

#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelLibraries.h"

#include <cstdio>
#include <cstdlib>

namespace {
constexpr unsigned int newestUVR = 6, uvrWithVersion = 5, uvWithAccuracy = 10;
constexpr ZelVizTargetWQS olderTarget = 1101730, newerTarget = 1101850;

struct Defaults {
    bool isLevel3 = ZelGetEnv("UVLevel3") != nullptr;
    unsigned int uvOptions = ZelGetEnv("UVPolarVectors") ? 100 : 0;
    unsigned int uvVersion = 12;
    Defaults()
    {
        if (const char* forced = ZelGetEnv("UVVersion")) {
            uvVersion = static_cast<unsigned int>(std::atoi(forced));
            std::printf("WARNING : UV version forced to %d.", int(uvVersion));
        }
        if (isLevel3) uvVersion = 13;
    }
};
const Defaults& GetDefaults()
{
    static const Defaults defaults;
    return defaults;
}

// Calls the entry of the library of exact geometry.
template<class Result = HRESULT, class... Arguments>
Result Call(const char* entry, Result withoutLibrary, Arguments... arguments)
{
    const auto function = reinterpret_cast<Result (*)(Arguments...)>(ZelGetEntryPoint("libZelUVEncoding", entry));
    return function ? function(arguments...) : withoutLibrary;
}
}

ZelVizUVRStreamOptions::ZelVizUVRStreamOptions(const _ZelVizUVRFormat format)
    : m_format(format), m_uvOptions(GetDefaults().uvOptions), m_uvrVersion(newestUVR),
      m_uvVersion(GetDefaults().uvVersion), m_wqsTarget(newerTarget), m_fittingLevel(GetDefaults().isLevel3 ? 3 : 7)
{
}

HRESULT ZelVizUVRStreamOptions::SetTargetVersion(unsigned int target, unsigned int)
{
    if (target != 1 && target != 2) return E_FAIL;
    m_uvrVersion = target == 1 ? uvrWithVersion : newestUVR;
    m_uvVersion = target == 1 ? 10 : GetDefaults().isLevel3 ? 13 : 12;
    m_wqsTarget = target == 1 ? olderTarget : newerTarget;
    return S_OK;
}

HRESULT ZelVizUVRStreamOptions::Stream(ZelStreamer& streamer)
{
    if (m_uvrVersion >= uvrWithVersion) streamer.WriteInt(int(m_uvrVersion), 0);
    streamer.WriteInt(int(m_format), 0);
    if (m_format != ZelUVRExact) return S_OK;
    const HRESULT result = WriteUVHeader(streamer);
    if (m_uvVersion >= uvWithAccuracy) streamer.WriteFloat(m_uvAccuracy);
    return result;
}

// The oldest files begin with the format, which is smaller than any version.
HRESULT ZelVizUVRStreamOptions::UnStream(ZelStreamer& streamer)
{
    int first = 0, format = 0;
    streamer.ReadInt(first);
    const bool hasVersion = first >= int(uvrWithVersion);
    if (hasVersion)
        streamer.ReadInt(format);
    else
        format = first;
    m_uvrVersion = hasVersion ? static_cast<unsigned int>(first) : 0;
    m_format = static_cast<_ZelVizUVRFormat>(format);
    if (m_uvrVersion > newestUVR) return ZelUVRTooNew;
    if (streamer.IsCorrupted()) return E_FAIL;
    if (m_format != ZelUVRExact) return S_OK;
    const HRESULT result = ReadUVHeader(streamer);
    if (m_uvVersion >= uvWithAccuracy) streamer.ReadFloat(m_uvAccuracy);
    return result;
}

HRESULT ZelVizUVRStreamOptions::WriteUVHeader(ZelStreamer& streamer)
{
    return Call("ZelWriteUVHeader", E_FAIL, &streamer, this);
}
HRESULT ZelVizUVRStreamOptions::ReadUVHeader(ZelStreamer& streamer)
{
    return Call("ZelReadUVHeader", E_FAIL, &streamer, this);
}
HRESULT ZelVizUVRStreamOptions::WriteUVBody(ZelStreamer& streamer, ZelRep* rep, unsigned char fitted,
                                            unsigned int level)
{
    return Call("ZelWriteUVBody", E_FAIL, &streamer, this, rep, fitted, level);
}
HRESULT ZelVizUVRStreamOptions::ReadUVBody(ZelStreamer& streamer, ZelRep*& rep)
{
    return Call("ZelReadUVBody", E_FAIL, &streamer, this, &rep);
}

HRESULT ZelWriteUV(const char* fileName, ZelRep* rep, float accuracy, unsigned int options)
{
    return Call("ZelWriteUV", E_FAIL, fileName, rep, accuracy, options);
}
HRESULT ZelReadUV(const char** fileNames, unsigned int count, ZelRep** reps)
{
    return Call("ZelReadUVFiles", E_FAIL, fileNames, count, reps);
}
ZelRep* ZelReadUV(const char* fileName) { return Call<ZelRep*>("ZelReadUVFile", nullptr, fileName); }
HRESULT ZelReadUV(const char* fileName, ZelUVDecoder& decoder)
{
    return Call("ZelReadUVWithDecoder", E_FAIL, fileName, &decoder);
}
