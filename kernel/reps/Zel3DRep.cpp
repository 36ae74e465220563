#include "kernel/reps/Zel3DRep.h"

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/streaming/ZelStreamer.h"

#include <utility>

using namespace zel;

Zel3DRep::~Zel3DRep() { SetGraphicMaterial(nullptr); }

// --- Material ---

int Zel3DRep::GetCover() const { return m_material ? 4 * int(m_material->GetCover()) + m_materialInheritance : 0; }

void Zel3DRep::SetGraphicMaterial(ZelGraphicMaterial* material)
{
    if (material == m_material) return;
    const int before = GetCover();
    if (material) material->AddReference();
    if (m_material) {
        m_material->SubReference();
        ZelGraphicMaterial::Destroy(m_material);
    }
    Edit(m_material) = material;
    m_textures.SetChanged();
    if (GetCover() != before) CoverChanged();
}

void Zel3DRep::SetMaterialInheritance(int mode)
{
    mode &= 3;
    if (mode == m_materialInheritance) return;
    const int before = GetCover();
    m_materialInheritance = uint8_t(mode);
    Changed();
    m_textures.SetChanged();
    if (GetCover() != before) CoverChanged();
}

void Zel3DRep::SetIsValidTC(int valid)
{
    if (valid) return m_textures.SetMade(TextureMark::GetNextChange());
    Changed();
    m_textures.SetChanged();
}

// --- Modes ---

namespace {
// Faces and edges go together; the other modes stand alone, and the exclusive one clears all others.
unsigned int AddMode(unsigned int modes, int added, int standalone)
{
    constexpr int faces = 1, edges = 2, exclusive = 4;
    if (added & (faces | edges)) return modes | (added & (faces | edges));
    if (added & standalone) return modes | standalone;
    return added & exclusive ? exclusive : modes;
}
}

void Zel3DRep::SetViewMode(int mode, int set, int flag)
{
    const int before = 2 * m_viewMode + m_viewModeFlag;
    Changed();
    m_viewMode = set ? AddMode(m_viewMode, mode, 8) : m_viewMode & ~mode;
    if (set) m_viewModeFlag = flag & 1;
    if (2 * m_viewMode + m_viewModeFlag != before) CoverChanged();
}

void Zel3DRep::SetLayerNumber(int layer)
{
    if (std::exchange(Edit(m_layer), uint16_t(layer)) != uint16_t(layer)) CoverChanged(); // filters may hide it
}

int Zel3DRep::ViewMode(int mask, int* flag) const
{
    if (flag) *flag = m_viewModeFlag;
    return m_viewMode & mask;
}

void Zel3DRep::SetRepPickMode(int mode, int set)
{
    m_pickMode = set ? AddMode(m_pickMode, mode, 0) : m_pickMode & ~mode;
}

// --- Streams ---

namespace {
constexpr int MaterialInheritanceSince = 1100500, LayerSince = 1100800, NamingContextSince = 1101020;
}

void Zel3DRep::Stream(ZelStreamer& streamer, int)
{
    StreamAttributes(streamer);
    m_bounds.Stream(streamer, 0);
    if (streamer.GetVersion() >= LayerSince) {
        streamer.WriteULong(m_gqmId);
        streamer.WriteShort(short(m_layer));
    }
    if (streamer.GetVersion() >= NamingContextSince) streamer.WriteChar(char(m_namingContext));
    StreamMaterial(streamer);
}

void Zel3DRep::UnStream(ZelStreamer& streamer)
{
    UnStreamAttributes(streamer);
    m_bounds.UnStream(streamer);
    if (streamer.GetVersion() >= LayerSince) {
        unsigned long id = 0;
        short layer = 0;
        streamer.ReadULong(id);
        streamer.ReadShort(layer);
        m_gqmId = unsigned(id);
        Edit(m_layer) = uint16_t(layer);
    }
    if (streamer.GetVersion() >= NamingContextSince) {
        char context = 0;
        streamer.ReadChar(context);
        m_namingContext = context & 3;
    }
    UnStreamMaterial(streamer);
}

void Zel3DRep::StreamMaterial(ZelStreamer& streamer)
{
    streamer.WriteUChar(m_material != nullptr);
    if (!m_material) return;
    const bool shared = m_material->GetReferenceNumber() > 1;
    streamer.WriteUChar(shared);
    int known = -1;
    if (shared) {
        known = streamer.FindRegisteredObject(m_material);
        streamer.WriteInt(known >= 0 ? known : streamer.RegisterObject(m_material), 0);
    }
    if (known < 0) m_material->Stream(streamer, 0);
    if (streamer.GetVersion() >= MaterialInheritanceSince) streamer.WriteInt(m_materialInheritance, 0);
}

void Zel3DRep::UnStreamMaterial(ZelStreamer& streamer)
{
    unsigned char present = 0, shared = 0;
    streamer.ReadUChar(present);
    if (!present) return SetGraphicMaterial(nullptr);
    streamer.ReadUChar(shared);
    int index = 0;
    if (shared == 1) streamer.ReadInt(index);

    ZelGraphicMaterial* material = nullptr;
    if (shared == 1 && streamer.IsValidIndex(index)) {
        material = static_cast<ZelGraphicMaterial*>(streamer.GetMultiRefObject(index, SharedKind::Material));
        if (!material) streamer.SetCorrupted();
    } else if (shared != 1 || !streamer.IsCorrupted()) {
        material = new ZelGraphicMaterial;
        if (shared == 1) streamer.AddMultiRefObject(material, index, SharedKind::Material);
        material->UnStream(streamer);
    }
    SetGraphicMaterial(material);
    ZelGraphicMaterial::Destroy(material); // when the rep takes none, and nobody else has it

    int inheritance = 1;
    if (streamer.GetVersion() >= MaterialInheritanceSince) streamer.ReadInt(inheritance);
    SetMaterialInheritance(inheritance);
}
