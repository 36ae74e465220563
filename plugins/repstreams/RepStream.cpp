#include "plugins/repstreams/RepStream.h"

#include "kernel/reps/ZelRep.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepReader.h"
#include "plugins/repstreams/RepWriter.h"

#include <utility>

using namespace zel;

HRESULT RepStream::Stream(ZelStreamer& streamer, const ZelWQSSetting* setting, int tag)
{
    auto* const object = static_cast<ZelBaseUnknown*>(GetImpl());
    if (!object || !object->IsAKindOf(ZelRep::MetaObject())) return E_FAIL;
    RepWriter writer(streamer, setting);
    const bool isWritten = writer.WriteRep(static_cast<ZelRep&>(*object), tag != 0);
    writer.WriteTextures();
    writer.Report();
    return isWritten ? writer.GetResult() : E_FAIL;
}

HRESULT RepStream::UnStream(ZelStreamer& streamer, void*& object)
{
    if (object) return RestoreSolid(streamer, object);
    RepReader reader(streamer);
    ZelRep* const rep = reader.ReadRep(m_classIndex);
    reader.GiveAway();
    object = rep;
    if (reader.IsDamaged()) streamer.SetCorrupted();
    return rep && !streamer.IsCorrupted() ? S_OK : E_FAIL;
}

// --- Registration, when the library is loaded ---

namespace {
template<int Index> ZelVizBaseCodeExtension* Make() { return new RepStream(Index); }

template<class Numbers> struct Records;
template<size_t... I> struct Records<std::index_sequence<I...>> {
    ZelVizBaseCodeExtensionID records[sizeof...(I)] = {
        {"RepStream", ZelStreamer::_classNames[int(I)], "ZelProtocolVmqStream", Make<int(I)>}...};
};

const Records<std::make_index_sequence<ZelStreamerClassNames::Count>> s_classes;
const ZelVizBaseCodeExtensionID s_other3D("RepStream", "Zel3DRep", "ZelProtocolVmqStream", Make<-1>),
    s_other2D("RepStream", "Zel2DRep", "ZelProtocolVmqStream", Make<-1>);
}
