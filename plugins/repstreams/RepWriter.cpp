#include "plugins/repstreams/RepWriter.h"

#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DAxisSystemRep.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelList.h"
#include "plugins/repstreams/Primitives.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepStream.h"

#include <vector>

RepWriter::Known RepWriter::Find(const ZelRep& rep)
{
    const std::type_index kind = typeid(rep);
    if (const auto known = m_known.find(kind); known != m_known.end()) return known->second;

    // Classes of applications may have a writer of their own; else they are written as the class above.
    Known found{FindRepForm(rep), false};
    if (!found.form || found.form->className != std::string_view(rep.IsA())) {
        const auto extension = ZelRef<ZelVizBaseCodeExtension>::Take(ZelVizBaseCodeExtension::GetExt(
            &ZelProtocolVmqStream::_ZelProtocolVmqStreamID, static_cast<ZelBaseUnknown*>(&const_cast<ZelRep&>(rep))));
        found.isForeign = extension && !dynamic_cast<RepStream*>(extension.Get());
    }
    return m_known.emplace(kind, found).first->second;
}

bool RepWriter::WriteRep(ZelRep& rep)
{
    const Known known = Find(rep);
    if (known.isForeign) {
        const HRESULT result = ZelStreamRep(rep, stream, setting);
        if (result == S_FALSE) LeaveOut();
        return result >= 0;
    }
    if (!known.form || m_depth >= MostRepsInEachOther) return false;
    stream.WriteClassName(known.form->tagName);
    if (HasVariants(*known.form)) stream.WriteUChar(known.form->variant);
    ++m_depth;
    known.form->write(*this, rep);
    --m_depth;
    return true;
}

// Hidden reps and axes go along on demand; a rep that shows in both spaces goes along when such ones are asked for.
bool RepWriter::IsWanted(ZelRep& rep)
{
    const ZelGraphicAttributeSet& look = rep.GetGraphicAttributes();
    if (rep.IsHidden() && !setting.GetShowAndNoShowFlag() && !(look.IsShowFree() && setting.GetShowFreeModeFlag()))
        return false;
    if (setting.GetNo3DCustomRepFlag() && rep.GetMetaObject() == Zel3DCustomRep::MetaObject()) return false;
    const bool isAxis = rep.IsAKindOf(Zel3DAxisRep::MetaObject()) || rep.IsAKindOf(Zel3DAxisSystemRep::MetaObject());
    return !isAxis || setting.GetAxisFlag();
}

void RepWriter::WriteChildren(const list<ZelRep>* children)
{
    std::vector<ZelRep*> written;
    for (int i = 0; children && i < children->Count(); ++i) {
        ZelRep* const child = (*children)[i];
        if (!child || !IsWanted(*child)) continue;
        const Known known = Find(*child);
        if (known.form || known.isForeign)
            written.push_back(child);
        else
            LeaveOut();
    }
    if (m_depth >= MostRepsInEachOther && !written.empty()) {
        LeaveOut();
        written.clear();
    }

    stream.WriteUInt(unsigned(written.size()));
    for (ZelRep* child : written) {
        unsigned int number = 0; // 0: it has no other parent
        if (child->GetNbParents() > 1) {
            const auto [entry, isNew] = m_shared.try_emplace(child, unsigned(m_shared.size()) + 1);
            number = entry->second;
            stream.WriteUInt(number);
            if (!isNew) continue;
        } else {
            stream.WriteUInt(number);
        }
        if (!WriteRep(*child)) m_hasFailed = true; // a writer of another library
    }
}

void RepWriter::WriteMatrix(const ZelAffineMatrix* matrix)
{
    stream.WriteBoolean(matrix != nullptr);
    if (matrix) matrix->Stream(stream, 0);
}

void RepWriter::WritePrimitive(ZelGraphicPrimitive* primitive)
{
    // Indices are as wide as the vertices need.
    ZelVizVertexBuffer* buffer = nullptr;
    if (primitive && primitive->IsAKindOf(Zel3DFaceGP::MetaObject()))
        buffer = static_cast<Zel3DFaceGP*>(primitive)->GetVertexBuffer();
    else if (primitive && primitive->IsAKindOf(Zel3DEdgeGP::MetaObject()))
        if (Zel3DBoundingGP* face = static_cast<Zel3DEdgeGP*>(primitive)->GetFirstFace())
            buffer = face->GetVertexBuffer();
    const unsigned int vertexCount = buffer ? buffer->GetNumberOfVertices() : 0;
    stream.WriteUInt(vertexCount);
    stream.SetNumberOfVertices(int(vertexCount));

    if (primitive && HasForm(*primitive)) return primitive->Stream(stream, 1);
    if (primitive) LeaveOut();
    stream.WriteUChar(ZelTagNoForm);
}
