#pragma once

#include "kernel/core/ZelVizBaseCodeExtension.h"
#include "kernel/core/ZelVizBaseCodeExtensionID.h"
#include "platform/framework/ZelRef.h"

class ZelLightXmlElementItf;
class ZelRep;
class ZelUnicodeString;
class ZelVizXMLStreamOptions;
class ZelVizXMLStreamer;

// Writes and reads the reps of a class as XML. The library of XML streams implements it.
class ZelProtocolXMLStream : public ZelVizBaseCodeExtension {
    ZEL_CLASS(ZelProtocolXMLStream, ZelVizBaseCodeExtension)
    inline static ZelVizBaseCodeExtensionID _ZelProtocolXMLStreamID{nullptr, nullptr, "ZelProtocolXMLStream", nullptr};
    ZelVizBaseCodeExtensionID* GetID() override { return GetIDFor(_ZelProtocolXMLStreamID); }

    // Who writes a rep, and who reads a class; null for what XML has no form for.
    static ZelRef<ZelProtocolXMLStream> Find(ZelRep& rep);
    static ZelRef<ZelProtocolXMLStream> Find(const ZelUnicodeString& className);

    // Into the element, the rep that the extension was asked for. S_FALSE: what XML has no form for was left out.
    virtual HRESULT Stream(ZelLightXmlElementItf& element, ZelVizXMLStreamer* streamer,
                           ZelVizXMLStreamOptions& options) = 0;
    virtual HRESULT UnStream(const ZelLightXmlElementItf& element, ZelVizXMLStreamer* streamer,
                             ZelVizXMLStreamOptions& options, ZelRep*& rep) = 0; // a new one
};
