// Scenes as XML documents, for exchange: surfacic reps without the pictures on them, the bags around them, and lights.
// Cuboids, cylinders and others have no form there. Edges become lines unless the options keep them.
#pragma once

#include "kernel/streaming/ZelVizXMLStreamOptions.h"

class Zel3DBagRep;
class Zel3DLightSourceRep;
class ZelRep;
class ZelUnicodeString;
class ZelVizViewer;
class ZelVizXMLStreamer;

ZelVizXMLStreamer* CreateXMLStreamer(const _ZelVizXMLFormat format); // for the caller; null without the library

// S_FALSE: something in the scene has no form in XML and was left out. Drawings have none at all: E_FAIL. A file is
// replaced as a whole, or stays.
HRESULT ZelWriteXML(ZelRep& rep, const ZelUnicodeString& fileName, ZelVizXMLStreamOptions& options);
HRESULT ZelWriteXML(ZelRep& rep, ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options);
HRESULT ZelWriteXMLLight(Zel3DLightSourceRep& light, ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options);
// Both lights of a viewer, each in an element of its own.
HRESULT ZelWriteXMLLight(ZelVizViewer& viewer, ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options);

// S_FALSE and null for a document whose rep has no class here. XAML is written only.
HRESULT ZelReadXML(const ZelUnicodeString& fileName, ZelVizXMLStreamOptions& options, ZelRep*& rep);
HRESULT ZelReadXML(const ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options, ZelRep*& rep);
HRESULT ZelReadXMLLight(const ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options,
                        Zel3DLightSourceRep*& light);
// Adds the reps of all representations in the tree, up to one that can't be read.
HRESULT LoadQubex(Zel3DBagRep& bag, ZelVizXMLStreamOptions& options, ZelLightXmlElementItf& element);
