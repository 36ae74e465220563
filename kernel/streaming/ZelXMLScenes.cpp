#include "kernel/streaming/ZelXMLScenes.h"

#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/streaming/WholeScene.h"
#include "kernel/streaming/ZelProtocolXMLStream.h"
#include "kernel/streaming/ZelVizXMLNames.h"
#include "kernel/streaming/ZelVizXMLStreamer.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/xml/ZelLightXml.h"

#include <cstdlib>
#include <memory>

using namespace zel;

ZelVizXMLStreamer* CreateXMLStreamer(const _ZelVizXMLFormat format)
{
    using Entry = ZelVizXMLStreamer* (*)(_ZelVizXMLFormat);
    const auto entry = reinterpret_cast<Entry>(ZelGetEntryPoint("libZelVisXMLStream", "CreateXMLStreamer"));
    return entry ? entry(format) : nullptr;
}

namespace {
using Streamer = std::unique_ptr<ZelVizXMLStreamer>;
using Extension = ZelRef<ZelProtocolXMLStream>;

HRESULT Stream(ZelRep& rep, ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options)
{
    const Streamer streamer(CreateXMLStreamer(options.GetStreamingFormat()));
    const Extension extension = streamer ? ZelProtocolXMLStream::Find(rep) : Extension();
    return extension ? extension->Stream(element, streamer.get(), options) : E_FAIL;
}

// S_FALSE and null for a class that nobody reads.
HRESULT UnStream(const ZelUnicodeString& className, const ZelLightXmlElementItf& element,
                 ZelVizXMLStreamOptions& options, ZelRep*& rep)
{
    const Streamer streamer(CreateXMLStreamer(options.GetStreamingFormat()));
    const Extension extension = streamer ? ZelProtocolXMLStream::Find(className) : Extension();
    return extension ? extension->UnStream(element, streamer.get(), options, rep) : S_FALSE;
}

// An element with its attributes.
ZelLightXmlElement Make(const char* name, std::initializer_list<std::pair<const char*, ZelUnicodeString>> attributes)
{
    ZelLightXmlElement element;
    element.SetName(name);
    for (const auto& [attribute, value] : attributes) element.SetAttributeValue(attribute, value);
    return element;
}
}

// --- Writing ---

namespace {
constexpr const char* qubexSpace = "urn:zel:qubex:representation";
constexpr const char* typeAttribute = "xsi:type";

void NameDocument(ZelLightXmlElementItf& element, const char* version)
{
    static const bool hidesLocation = [] {
        const char* const value = ZelGetEnv("XSD_VALID_QUBEX");
        return value && std::atoi(value) != 0;
    }();
    element.SetName("XMLRepresentation");
    element.SetAttributeValue("version", version);
    element.SetAttributeValue("xmlns", qubexSpace);
    element.SetAttributeValue("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    element.SetAttributeValue("xmlns:xlink", "http://www.w3.org/1999/xlink");
    if (!hidesLocation) element.SetAttributeValue("xsi:schemaLocation", qubexSpace);
}

HRESULT WriteQubex(ZelRep& rep, ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options)
{
    // Documents of version 3 have representations of their own, which ours goes into.
    static const bool isVersion3 = ZelGetEnv("Version3_Qubex") != nullptr;
    const bool isAssociated = isVersion3 && !element.GetName().IsEmpty();
    ZelLightXmlElement root = Make(isAssociated ? "AssociatedXML" : "Root", {});
    const HRESULT result = Stream(rep, root, options);
    if (result < 0) return result;
    if (!isAssociated) NameDocument(element, isVersion3 ? "1.0" : "1.2");
    return element.AddChild(root) ? result : E_FAIL;
}

ZelUnicodeString FormatPoint(float x, float y, float z)
{
    const ZelUnicodeString comma = ",";
    return ZelVizXMLFormatString(x) + comma + ZelVizXMLFormatString(y) + comma + ZelVizXMLFormatString(z);
}

// A picture that shows the rep: a camera that sees all of it, a light, and the rep.
HRESULT WriteXAML(ZelRep& rep, ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options)
{
    if (!rep.IsA3DRep()) return E_FAIL;
    const Zel3DBoundingSphere& sphere = static_cast<Zel3DRep&>(rep).GetBoundingElement();
    const ZelMathPointf& center = sphere.center;
    const float radius = sphere.radius;
    ZelLightXmlElement models = Make("Model3DGroup.Children", {});
    models.AddChild(Make("DirectionalLight", {{"Color", "#FFFFFF"}, {"Direction", "-3,-4,-5"}}));
    const HRESULT result = Stream(rep, models, options);
    if (result < 0) return result;

    const auto wrap = [](ZelLightXmlElement outer, const ZelLightXmlElement& inner) {
        outer.AddChild(inner);
        return outer;
    };
    const ZelLightXmlElement camera =
        Make("PerspectiveCamera", {{"LookAtPoint", FormatPoint(center.x, center.y, center.z)},
                                   {"Position", FormatPoint(center.x - 2 * radius, center.y, center.z)},
                                   {"Up", FormatPoint(0, 1, 0)},
                                   {"FarPlaneDistance", ZelVizXMLFormatString(3 * radius)},
                                   {"NearPlaneDistance", ZelVizXMLFormatString(radius)},
                                   {"FieldOfView", "45"}});
    ZelLightXmlElement view =
        Make("Viewport3D", {{"xmlns", "http://schemas.microsoft.com/winfx/2005/xaml/presentation"},
                            {"xmlns:x", "http://schemas.microsoft.com/winfx/2005/xaml"},
                            {"ClipToBounds", "true"}});
    view.AddChild(wrap(Make("Viewport3D.Camera", {}), camera));
    view.AddChild(wrap(Make("Viewport3D.Models", {}), wrap(Make("Model3DGroup", {}), models)));
    return element.AddChild(wrap(Make("XAMLRepresentation", {}), view)) ? result : E_FAIL;
}
}

HRESULT ZelWriteXML(ZelRep& rep, ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options)
{
    const ShortMemoryWatch watch;
    const HRESULT result = ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        const WholeScene scene(rep, {});
        return options.GetStreamingFormat() == ZelXMLQubex ? WriteQubex(scene.GetRep(), element, options)
                                                           : WriteXAML(scene.GetRep(), element, options);
    });
    return watch.HasSeenAny() ? E_OUTOFMEMORY : result; // something may have been left out
}

HRESULT ZelWriteXML(ZelRep& rep, const ZelUnicodeString& fileName, ZelVizXMLStreamOptions& options)
{
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        ZelLightXmlElement element;
        const HRESULT result = ZelWriteXML(rep, element, options);
        if (result < 0) return result;
        // XAML adds to what its caller has; a file begins with the representation itself.
        const bool isUnnamed = element.GetName().IsEmpty() && element.GetChildCount() > 0;
        ZelLightXmlOutputFile file(fileName);
        ZelLightXmlOutputFormatter formatter(file);
        return ZelLightXmlParser::GetXml(isUnnamed ? element.GetChild(0) : element, formatter) ? result : E_FAIL;
    });
}

HRESULT ZelWriteXMLLight(Zel3DLightSourceRep& light, ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options)
{
    return options.GetStreamingFormat() == ZelXMLQubex ? Stream(light, element, options) : E_NOTIMPL;
}

HRESULT ZelWriteXMLLight(ZelVizViewer& viewer, ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options)
{
    const Zel3DLightSourceRep *first = nullptr, *second = nullptr;
    viewer.GetLightSourceReps(first, second);
    HRESULT failure = first ? S_OK : E_FAIL;
    for (const Zel3DLightSourceRep* light : {first, second}) {
        if (!light) continue;
        ZelLightXmlElement own = Make("Light", {});
        const HRESULT result = ZelWriteXMLLight(const_cast<Zel3DLightSourceRep&>(*light), own, options);
        if (result >= 0 && !element.AddChild(own)) return E_FAIL;
        if (result < 0 && failure >= 0) failure = result;
    }
    return failure;
}

// --- Reading ---

HRESULT ZelReadXML(const ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options, ZelRep*& rep)
{
    rep = nullptr;
    ZelLightXmlElement child;
    if (options.GetStreamingFormat() != ZelXMLQubex)
        return ZelVizXMLGetChild(element, "AssociatedXAML", child) < 0 ? E_FAIL : S_FALSE;
    const bool isDocument = element.GetName() == "XMLRepresentation";
    if (ZelVizXMLGetChild(element, isDocument ? "Root" : "AssociatedXML", child) < 0) return E_FAIL;
    const ShortMemoryWatch watch;
    const HRESULT result = ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        return UnStream(ZelVizXMLConvertFromXSIType(child.GetAttributeValue(typeAttribute)), child, options, rep);
    });
    if (!watch.HasSeenAny()) return result;
    if (ZelRep* const incomplete = std::exchange(rep, nullptr)) incomplete->Destroy();
    return E_OUTOFMEMORY;
}

HRESULT ZelReadXML(const ZelUnicodeString& fileName, ZelVizXMLStreamOptions& options, ZelRep*& rep)
{
    rep = nullptr;
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        ZelLightXmlInputFile file(fileName);
        ZelLightXmlElement element;
        return ZelLightXmlParser::Parse(file, element) ? ZelReadXML(element, options, rep) : E_FAIL;
    });
}

HRESULT ZelReadXMLLight(const ZelLightXmlElementItf& element, ZelVizXMLStreamOptions& options,
                        Zel3DLightSourceRep*& light)
{
    light = nullptr;
    ZelLightXmlElement child;
    if (options.GetStreamingFormat() != ZelXMLQubex)
        return ZelVizXMLGetChild(element, "AssociatedXAML", child) < 0 ? E_FAIL : S_FALSE;
    const ZelUnicodeString className = ZelVizXMLConvertFromXSIType(element.GetAttributeValue(typeAttribute));
    if (!(className == Zel3DLightSourceRep::ClassName())) return E_FAIL;
    ZelRep* rep = nullptr;
    const HRESULT result = UnStream(className, element, options, rep);
    light = dynamic_cast<Zel3DLightSourceRep*>(rep);
    if (rep && !light) rep->Destroy();
    return light ? result : E_FAIL;
}

HRESULT LoadQubex(Zel3DBagRep& bag, ZelVizXMLStreamOptions& options, ZelLightXmlElementItf& element)
{
    if (element.GetName() == "Representation") {
        ZelRep* rep = nullptr;
        const HRESULT result = ZelReadXML(element, options, rep);
        if (rep && bag.AddChild(*rep) != S_OK) rep->Destroy();
        return result;
    }
    HRESULT result = S_OK;
    for (size_t i = 0; i < element.GetChildCount() && result >= 0; ++i) {
        ZelLightXmlElementItf child = element.GetChild(i); // shares its content
        result = LoadQubex(bag, options, child);
    }
    return result;
}
