/*
 * Holds what all graphic primitives share: the end of their life, the attached decoration and the
 * common part of their stream record. Release and Destroy lead to the scheduler, which may put off
 * the deletion. A decoration is one block with its length in front, or the address of
 * s_unknownDecoration, which marks a decoration whose content is not known. Derived classes write
 * their own tag, call Stream here with tag 0 and then add their data; UnStream reads in the same
 * order.
 */
#include "kernel/primitives/ZelGraphicPrimitive.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/primitives/ZelVisMeasurableGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelTrace.h"

#include <cstring>

namespace {
// The stream versions from which the word, its unsigned long form, the decoration and the choice
// to leave out geometry apply. Changing one makes existing streams unreadable.
constexpr int WordSince = 1100200, PlainWordSince = 1100700, DecorationSince = 1100800, GeometryOptionSince = 1101410;
// The largest 16-bit length, kept as a mark for the unknown decoration, so real ones end at 65534.
constexpr int UnknownLength = 65535;
}

const char ZelGraphicPrimitive::s_unknownDecoration = 0;

// --- Life ---

ZelGraphicPrimitive::~ZelGraphicPrimitive() { FreeDecoration(); }

uint32_t ZelGraphicPrimitive::Release()
{
    int32_t count = m_references.load(std::memory_order_relaxed);
    do {
        // A plain decrement would take the count below zero here. The loop leaves it alone, so a
        // late Release can't start a second destruction.
        if (count <= 0) return 0; // waits for its frames already
    } while (!m_references.compare_exchange_weak(count, count - 1, std::memory_order_acq_rel));
    if (count == 1) Destroy(this);
    return uint32_t(count - 1);
}

void ZelGraphicPrimitive::Destroy(ZelGraphicPrimitive* primitive)
{
    if (!primitive) {
        if (ZelVisBaseEnv::HasAssertInDestroyGP() && ZelDevelopmentStage())
            ZelCheckFailed("AssertionFailed:i_pGP", __FILE__, __LINE__);
        return;
    }
    // A result of 0 means that the scheduler didn't take the primitive, so it is deleted at once.
    if (!ZelVisualizationScheduler::DestroyGP(primitive)) delete primitive;
}

int ZelVisualizationScheduler::DestroyGP(ZelGraphicPrimitive* primitive)
{
    // The cache stores a void pointer, so the function goes along to turn it back into the type it
    // came from; the virtual destructor then ends the derived class.
    return Defer(ZelCacheOfDestroyedElements::Primitives, primitive,
                 [](void* object) { delete static_cast<ZelGraphicPrimitive*>(object); });
}

void ZelDynamicGP::Draw(ZelRender& render) { render.DrawDynamicGP(*this); }

// --- Decoration ---

void ZelGraphicPrimitive::FreeDecoration()
{
    // The unknown decoration is a static byte, known by its address, and must never reach operator
    // delete.
    if (m_decoration != &s_unknownDecoration) ::operator delete(m_decoration);
    m_decoration = nullptr;
}

void ZelGraphicPrimitive::SetDecoration(const char* bytes, int length)
{
    // The old block goes first, so bytes must not point into this primitive's own decoration.
    // Rejected input leaves the primitive without one.
    FreeDecoration();
    if (bytes == &s_unknownDecoration) {
        m_decoration = const_cast<char*>(bytes);
        return;
    }
    if (!bytes || length < 0 || length >= UnknownLength) return; // files couldn't carry it
    const auto stored = uint16_t(length);
    m_decoration = static_cast<char*>(::operator new(sizeof stored + size_t(length)));
    std::memcpy(m_decoration, &stored, sizeof stored);
    std::memcpy(m_decoration + sizeof stored, bytes, size_t(length));
}

HRESULT ZelGraphicPrimitive::GetDecoration(char*& bytes, int& length) const
{
    bytes = nullptr;
    length = 0;
    if (!m_decoration) return E_FAIL;
    // The unknown decoration and an empty one look the same to the caller: success, null and 0.
    if (m_decoration == &s_unknownDecoration) return S_OK;
    uint16_t stored;
    std::memcpy(&stored, m_decoration, sizeof stored);
    if (stored == 0) return S_OK;
    length = stored;
    bytes = static_cast<char*>(::operator new(stored));
    std::memcpy(bytes, m_decoration + sizeof stored, stored);
    return S_OK;
}

void ZelGraphicPrimitive::CopyAttached(const ZelGraphicPrimitive& other)
{
    m_word = other.m_word;
    // Passes the mark on by its address, as it has no length in front to read; null clears the
    // decoration.
    if (!other.m_decoration || other.m_decoration == &s_unknownDecoration) {
        SetDecoration(other.m_decoration, 0);
        return;
    }
    uint16_t stored;
    std::memcpy(&stored, other.m_decoration, sizeof stored);
    SetDecoration(other.m_decoration + sizeof stored, stored);
}

// --- Streaming ---

void ZelGraphicPrimitive::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) {
        // Reached with a tag only when a class has no Stream of its own or hands the tag on;
        // nothing but the tag is written.
        streamer.WriteUChar(ZelTagNoForm);
        return;
    }
    const int version = streamer.GetVersion();
    // Version 1100700 and later get an unsigned long, 1100200 up to that an int, and older ones no
    // word at all. UnStream has to branch at the same versions.
    if (version >= PlainWordSince)
        streamer.WriteULong(m_word);
    else if (version >= WordSince)
        streamer.WriteInt(int(m_word), 0);
    if (version < DecorationSince) return;

    uint16_t length = 0;
    if (m_decoration == &s_unknownDecoration)
        length = UnknownLength;
    else if (m_decoration)
        std::memcpy(&length, m_decoration, sizeof length);
    streamer.WriteUShort(length);
    if (length > 0 && length < UnknownLength) streamer.WriteChar(m_decoration + sizeof length, length);
}

void ZelGraphicPrimitive::UnStream(ZelStreamer& streamer)
{
    const int version = streamer.GetVersion();
    if (version >= PlainWordSince) {
        unsigned long word = 0;
        streamer.ReadULong(word);
        m_word = uint32_t(word);
    } else if (version >= WordSince) {
        int word = 0;
        streamer.ReadInt(word);
        m_word = uint32_t(word);
    }
    if (version < DecorationSince) return;

    FreeDecoration();
    unsigned short length = 0;
    streamer.ReadUShort(length);
    if (length == 0) return;
    if (length == 1 || length == UnknownLength) { // one byte was how older writers said "unknown"
        char ignored;
        // The single byte must still be consumed, or all that follows in the stream would be read
        // one byte off.
        if (length == 1) streamer.ReadChar(ignored);
        m_decoration = const_cast<char*>(&s_unknownDecoration);
        return;
    }
    // The streamer has to accept the length before memory is taken for it; otherwise the primitive
    // stays without a decoration.
    if (streamer.CheckCount(length, 1) == 0) return;
    m_decoration = static_cast<char*>(::operator new(sizeof length + length));
    std::memcpy(m_decoration, &length, sizeof length);
    streamer.ReadChar(m_decoration + sizeof length, length);
    // The text may be a measurable record with binary numbers. SwapBytes leaves alone what doesn't
    // have the form of one.
    if (streamer.GetByteSwap()) ZelVisMeasurableGP::SwapBytes(m_decoration + sizeof length, length);
}

bool ZelGraphicPrimitive::StreamsGeometry(const ZelStreamer& streamer)
{
    return streamer.GetVersion() < GeometryOptionSince || streamer.GetVizPrimitives();
}

void ZelGraphicPrimitive::Skip(ZelStreamer& streamer)
{
    // A throwaway primitive, made concrete by an empty Draw. It reads the word and the decoration
    // to move the stream past them, and frees them at the end of the scope.
    struct Record : ZelGraphicPrimitive {
        void Draw(ZelRender&) override {}
    } skipped;
    skipped.UnStream(streamer);
}
