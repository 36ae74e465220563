#include "kernel/streaming/ZelProtocolUVRStream.h"

#include "kernel/core/ZelOwned.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/ZelMeshRefiner.h"
#include "kernel/reps/ZelMonoWireRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelVizUVRStreamOptions.h"
#include "platform/framework/ZelEnvironment.h"

#include <cstdio>
#include <memory>

namespace {
constexpr unsigned int uvWithRepPart = 9, uvWithFittedWires = 11;

void CopyLooks(const Zel3DGeomRep& from, Zel3DGeomRep& to)
{
    for (int i = 0; i < from.GeomNumberOfFaces(); ++i)
        if (const ZelGraphicAttributeSet* look = from.GeomFaceAttribut(i)) to.SetGeomFaceAttribut(i, *look);
    for (int i = 0; i < from.GeomNumberOfElt(ZelGeomCurves); ++i)
        if (const ZelGraphicAttributeSet* look = from.GeomEltAttribut(ZelGeomCurves, i))
            to.SetGeomEltAttribut(ZelGeomCurves, i, *look);
    for (int type = ZelGeomBorderEdges; type <= ZelGeomMarkers; ++type)
        if (const ZelGraphicAttributeSet* look = from.GeomEltAttribut(ZelGeomType(type)))
            to.SetGeomEltAttribut(ZelGeomType(type), *look);
}

void ComputeTextures(Zel3DGeomRep& rep, const ZelMappingOperator* mapping)
{
    if (!mapping || !rep.IsSurfacic()) return;
    static_cast<ZelSurfacicRep&>(rep).SetEditMode(1);
    for (int i = 0; i < rep.GeomNumberOfFaces(); ++i)
        if (Zel3DFaceGP* face = rep.GeomFace(i)) face->ComputeTextureCoordinates(mapping, nullptr);
}

// The rep as exact geometry, when there is a fitter and it succeeds.
ZelOwned<Zel3DGeomRep> Fit(const Zel3DGeomRep& rep, ZelVizUVRStreamOptions& options, const ZelMappingOperator* mapping)
{
    static const bool traces = ZelGetEnv("ZelUVTraces") != nullptr;
    ZelMeshFitter* const fitter = ZelMeshFitter::GetFitter();
    if (!fitter) return nullptr;
    ZelRep* made = nullptr;
    fitter->SetUVBaseMeshFittingMode(2);
    fitter->CreateUVBaseMesh(&rep, options.GetUVAccuracy(), options.GetFittingLevel(), made);
    if (traces) std::puts(made ? "body fitted with bezier method" : "body fitting KO");
    if (made && !made->IsAKindOf(rep.IsMonoWire() ? ZelMonoWireRep::MetaObject() : ZelSurfacicRep::MetaObject())) {
        made->Destroy();
        return nullptr;
    }
    ZelOwned<Zel3DGeomRep> fitted(static_cast<Zel3DGeomRep*>(made));
    if (fitted) CopyLooks(rep, *fitted);
    if (fitted) ComputeTextures(*fitted, mapping);
    return fitted;
}

class UVRStream : public ZelProtocolUVRStream {
public:
    explicit UVRStream(const char* className) : m_className(className) {}

    HRESULT Stream(ZelStreamer& streamer, ZelVizUVRStreamOptions& options, int tag) override
    {
        auto* const object = static_cast<ZelBaseUnknown*>(GetImpl());
        if (!object || !object->IsAKindOf(m_className)) return E_FAIL;
        auto& rep = static_cast<Zel3DGeomRep&>(static_cast<ZelRep&>(*object));
        const bool isWire = rep.IsMonoWire();
        const ZelMappingOperator* const mapping = streamer.GetCurrentMappingOperator();
        if (options.GetStreamingFormat() == ZelUVRTessellated) {
            static const bool fitsFirst = ZelGetEnv("WriteUVRWQMode") != nullptr;
            // Classes of applications may have a writer of their own.
            const bool fits = fitsFirst && rep.GetMetaObject() == ZelSurfacicRep::MetaObject() &&
                              rep.GeomNumberOfElt(ZelGeomSinglePoints) == 0;
            const ZelOwned<Zel3DGeomRep> fitted = fits ? Fit(rep, options, mapping) : nullptr;
            const ZelWQSSetting setting(options.GetWQSSettings());
            return ZelStreamRep(fitted ? *fitted : rep, streamer, setting, tag);
        }
        if (options.GetStreamingFormat() != ZelUVRExact) return E_FAIL;

        if (tag) streamer.WriteClassName(m_className);
        const ZelOwned<Zel3DGeomRep> fitted =
            !isWire || options.GetUVVersion() >= uvWithFittedWires ? Fit(rep, options, mapping) : nullptr;
        const auto level = static_cast<unsigned int>(isWire && !fitted ? 0 : options.GetFittingLevel());
        const HRESULT result = options.WriteUVBody(streamer, fitted ? fitted.get() : &rep, fitted != nullptr, level);
        if (options.GetUVVersion() >= uvWithRepPart) rep.Zel3DRep::Stream(streamer, 0);
        return result;
    }

    HRESULT UnStream(ZelStreamer& streamer, ZelVizUVRStreamOptions& options, void*& object) override
    {
        if (options.GetStreamingFormat() == ZelUVRTessellated) {
            const auto plain = ZelRef<ZelProtocolVmqStream>::Take(static_cast<ZelProtocolVmqStream*>(
                ZelVizBaseCodeExtension::GetExt(&ZelProtocolVmqStream::_ZelProtocolVmqStreamID, m_className)));
            return plain ? plain->UnStream(streamer, object) : E_FAIL;
        }
        if (options.GetStreamingFormat() != ZelUVRExact) return E_FAIL;
        ZelRep* rep = nullptr;
        const HRESULT result = options.ReadUVBody(streamer, rep);
        if (!rep) return E_FAIL;
        if (rep->IsAKindOf(ZelMonoWireRep::MetaObject()))
            static_cast<ZelMonoWireRep*>(rep)->SetGeomSag(options.GetUVAccuracy());
        if (options.GetUVVersion() >= uvWithRepPart && rep->IsA3DRep())
            static_cast<Zel3DRep*>(rep)->Zel3DRep::UnStream(streamer);
        object = rep;
        return result;
    }

private:
    const char* const m_className;
};

// What stands for a solid in a light scene can't be written for it.
class UVRStreamOfProxies final : public UVRStream {
public:
    using UVRStream::UVRStream;
    HRESULT Stream(ZelStreamer&, ZelVizUVRStreamOptions&, int) override { return E_FAIL; }
};

const ZelVizBaseCodeExtensionID s_wires("ZelUVRStreamMonoWireRep", "ZelMonoWireRep", "ZelProtocolUVRStream",
                                        []() -> ZelVizBaseCodeExtension* { return new UVRStream("ZelMonoWireRep"); }),
    s_solids("ZelUVRStreamSurfacicRep", "ZelSurfacicRep", "ZelProtocolUVRStream",
             []() -> ZelVizBaseCodeExtension* { return new UVRStream("ZelSurfacicRep"); }),
    s_proxies("ZelUVRStreamVizSurfacicRepProxy", "ZelVizSurfacicRepProxy", "ZelProtocolUVRStream",
              []() -> ZelVizBaseCodeExtension* { return new UVRStreamOfProxies("ZelVizSurfacicRepProxy"); });
}
