#include "kernel/streaming/ZelProtocolXMLStream.h"

#include "kernel/reps/ZelRep.h"
#include "platform/framework/ZelUnicodeString.h"

namespace {
template<class Of> ZelRef<ZelProtocolXMLStream> FindFor(Of of)
{
    return ZelRef<ZelProtocolXMLStream>::Take(static_cast<ZelProtocolXMLStream*>(
        ZelVizBaseCodeExtension::GetExt(&ZelProtocolXMLStream::_ZelProtocolXMLStreamID, of)));
}
}

ZelRef<ZelProtocolXMLStream> ZelProtocolXMLStream::Find(ZelRep& rep)
{
    return FindFor(static_cast<ZelBaseUnknown*>(&rep));
}

ZelRef<ZelProtocolXMLStream> ZelProtocolXMLStream::Find(const ZelUnicodeString& className)
{
    return className.IsEmpty() ? ZelRef<ZelProtocolXMLStream>() : FindFor(className.ConvertToChar());
}
