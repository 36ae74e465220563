#include "plugins/repstreams/RepWriter.h"

#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DAxisSystemRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelTubeRep.h"
#include "kernel/reps/ZelVizVertexBufferRep.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelList.h"
#include "platform/threads/ZelMutex.h"
#include "plugins/repstreams/Primitives.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepReader.h"
#include "plugins/repstreams/RepStream.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <utility>
#include <vector>

using namespace zel;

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

bool RepWriter::WriteRep(ZelRep& rep, bool withTag)
{
    const Known known = Find(rep);
    if (known.isForeign) {
        const HRESULT result = ZelStreamRep(rep, stream, setting, withTag);
        if (result == S_FALSE) LeaveOut(std::string("parts of ") + rep.IsA());
        return result >= 0;
    }
    if (!known.form || (withTag && !stream.WriteClassName(known.form->tagName))) return false;
    const Textures above = std::exchange(m_textures, FindTextures(rep));
    ZelOwned<ZelRep> copy = CopyWithTextures(*known.form, rep);
    ZelRep& written = copy ? *copy : rep;
    if (rep.IsFiltered()) LeaveOut("mark of a filtered rep");
    if (rep.ViewMode(~0, nullptr) != 0) LeaveOut("view mode of a rep");
    if (rep.GetRepPickMode(~0) != 0) LeaveOut("pick mode of a rep");
    if (!rep.KeepsAttributes()) LeaveOut("mark of a rep that is no plain one");
    const ZelGraphicMaterial* const material = stream.GetTextures() ? nullptr : rep.GetGraphicMaterial();
    if (material && material->GetTextureImage()) ++m_unwanted["textures"];
    ++m_depth;
    if (HasVariants(*known.form)) stream.WriteUChar(known.form->variant);
    if (HoldsMeasures(*known.form) && HasTextures(written)) {
        m_measured.emplace_back(stream.GetSize(), &written);
        if (copy) m_copies.push_back(std::move(copy));
    }
    m_shown.Count([&] { known.form->write(*this, written); });
    --m_depth;
    m_textures = above;
    return true;
}

// --- Textures ---

RepWriter::Textures RepWriter::FindTextures(ZelRep& rep) const
{
    Textures found = m_textures;
    const ZelGraphicMaterial* const material = rep.GetGraphicMaterial();
    const int level = material ? rep.GetMaterialInheritance() : 0;
    if (level == 2 || (level == 1 && found.level == 0)) {
        found.material = material;
        found.level = level;
    }
    if (const TextureMark* const mark = rep.GetTextureMark()) found.change = std::max(found.change, mark->GetChange());
    return found;
}

namespace {
bool HasSurfaces(const ZelRep& rep)
{
    return dynamic_cast<const ZelSurfacicRep*>(&rep) || dynamic_cast<const ZelVizVertexBufferRep*>(&rep) ||
           dynamic_cast<const Zel3DCuboidRep*>(&rep) || dynamic_cast<const ZelTubeRep*>(&rep) ||
           dynamic_cast<const Zel3DCustomRep*>(&rep) || dynamic_cast<const Zel3DMirrorRep*>(&rep);
}
}

// Files don't hold mapping operators, only the coordinates that they have made. Parts that no frame has shown since
// have none, or others. They stay as they are, since somebody may be drawing them: a copy is written.
ZelOwned<ZelRep> RepWriter::CopyWithTextures(const RepForm& form, ZelRep& rep)
{
    ZelMappingOperator* const mapping = m_textures.material ? m_textures.material->FindMapping() : nullptr;
    if (!mapping || !HasSurfaces(rep)) return nullptr;
    const unsigned int change = std::max(m_textures.change, m_textures.material->GetMappingChange());
    if (rep.GetTextureMark()->IsMadeFor(change)) return nullptr;

    ZelStreamer memory;
    RepWriter writer(memory, &setting);
    form.write(writer, rep);
    TakeOver(writer);
    ZelStreamer written(memory.GetBuffer(), memory.GetSize());
    RepReader reader(written);
    ZelOwned<ZelRep> copy(form.read(reader));
    reader.GiveAway();
    if (written.IsCorrupted()) return nullptr;
    const std::scoped_lock lock(ZelGraphicMaterial::GetMappingLock());
    if (auto* const solid = dynamic_cast<ZelSurfacicRep*>(copy.get()))
        solid->UpdateTexturesAs(static_cast<ZelSurfacicRep&>(rep), *mapping);
    else
        copy->UpdateTextureCoordinates(mapping);
    return copy;
}

// Hidden reps and axes go along on demand; a rep that shows in both spaces goes along when such ones are asked for.
const char* RepWriter::FindUnwanted(ZelRep& rep) const
{
    const ZelGraphicAttributeSet& look = rep.GetGraphicAttributes();
    if (rep.IsHidden() && !setting.GetShowAndNoShowFlag() && !(look.IsShowFree() && setting.GetShowFreeModeFlag()))
        return "hidden reps";
    if (setting.GetNo3DCustomRepFlag() && rep.GetMetaObject() == Zel3DCustomRep::MetaObject()) return "custom reps";
    const bool isAxis = rep.IsAKindOf(Zel3DAxisRep::MetaObject()) || rep.IsAKindOf(Zel3DAxisSystemRep::MetaObject());
    return isAxis && !setting.GetAxisFlag() ? "axes" : nullptr;
}

// --- What isn't written ---

void RepWriter::TakeOver(const RepWriter& part)
{
    for (const auto& [what, count] : part.m_leftOut) m_leftOut[what] += count;
    for (const auto& [what, count] : part.m_unwanted) m_unwanted[what] += count;
    if (!part.m_refusal.empty()) m_refusal = part.m_refusal;
}

void RepWriter::Report() const
{
    const auto print = [](const char* reason, const std::map<std::string, int>& kinds) {
        std::string line = reason;
        for (const char* separator = " "; const auto& [kind, count] : kinds) {
            line += separator + std::to_string(count) + " x " + kind;
            separator = ", ";
        }
        if (!kinds.empty()) std::fprintf(stderr, "%s\n", line.c_str());
    };
    if (!m_refusal.empty()) std::fprintf(stderr, "The scene can't be written: %s\n", m_refusal.c_str());
    print("Left out, since files have no form for it:", m_leftOut);
    print("Left out, since the settings don't ask for it:", m_unwanted);
}

// --- Children ---

void RepWriter::WriteChildren(const list<ZelRep>* children)
{
    std::vector<ZelRep*> written;
    for (int i = 0; children && i < children->Count(); ++i) {
        ZelRep* const child = (*children)[i];
        if (!child) continue;
        const Known known = Find(*child);
        if (const char* unwanted = FindUnwanted(*child))
            ++m_unwanted[unwanted];
        else if (known.form || known.isForeign)
            written.push_back(child);
        else
            LeaveOut(child->IsA());
    }
    if (m_depth >= MostRepsInEachOther && !written.empty())
        m_refusal = "it has more than " + std::to_string(MostRepsInEachOther) + " reps in each other";
    if (!m_refusal.empty()) written.clear(); // nothing of it will be kept

    stream.WriteUInt(unsigned(written.size()));
    double size = 0;
    for (ZelRep* child : written) {
        Shared* shared = nullptr;
        bool isNew = true;
        if (child->GetNbParents() > 1) {
            const auto place = m_shared.try_emplace(child, Shared{unsigned(m_shared.size()) + 1, 0});
            shared = &place.first->second; // stays where it is
            isNew = place.second;
        }
        stream.WriteUInt(shared ? shared->number : 0); // 0: it has no other parent
        if (isNew) {
            m_shown.size = 0;
            if (!WriteRep(*child)) m_refusal = std::string("a writer of another library failed at ") + child->IsA();
            if (shared) shared->size = m_shown.size;
        }
        size += isNew ? m_shown.size : shared->size;
        if (m_shown.AreTooMany(size)) m_refusal = "its bags show each other too often";
    }
    m_shown.size = size;
}

void RepWriter::WriteMatrix(const AffineMatrix* matrix)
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

    const int start = stream.GetSize();
    if (primitive && HasForm(*primitive)) primitive->Stream(stream, 1);
    if (stream.GetSize() == start) stream.WriteUChar(ZelTagNoForm); // also for subclasses that write nothing
    // Older versions don't know all primitives: then there is a tag alone, too.
    if (!primitive) return;
    if (stream.GetSize() <= start + 1) return LeaveOut(primitive->IsA());
    if (!buffer) NameLost(*primitive);
    if (primitive->IsDecoration()) NameLostDecoration(*primitive);
}

// Records have no place for these.
void RepWriter::NameLost(const ZelGraphicPrimitive& primitive)
{
    if (const auto* arrow = dynamic_cast<const Zel3DFixedArrowGP*>(&primitive)) {
        if (arrow->GetStartOffset() != 0) LeaveOut("offset of an arrow on the screen");
    } else if (const auto* arc = dynamic_cast<const Zel3DArcEllipseGP*>(&primitive)) {
        if (arc->IsFixed()) LeaveOut("size of an arc on the screen");
    } else if (const auto* text = dynamic_cast<const Zel2DGeometricTextGP*>(&primitive)) {
        if (text->HasBackground()) LeaveOut("background of a text");
        if (text->GetApplicativePickingRectangle()) LeaveOut("rectangle in which a text is picked");
    }
}

void RepWriter::NameLostDecoration(const ZelGraphicPrimitive& primitive)
{
    if (dynamic_cast<const Zel2DGeometricTextGP*>(&primitive)) return LeaveOut("decoration of a text");
    char* bytes;
    int length;
    primitive.GetDecoration(bytes, length);
    ::operator delete(bytes);
    if (length == 1) LeaveOut("decoration of a single byte"); // which readers take for an unknown one
}
