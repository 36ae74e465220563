/*
 * Hides layers by a mask that the render applies, instead of being asked about each rep. Callers
 * give tables of visible layers, which are kept inverted, as hidden ones. Push and Pop change the
 * masks on the stack and hand the resulting one to the render.
 */
#include "kernel/filters/l_ZelVisLayerFilter.h"

#include "kernel/filters/ZelVisFilterTags.h"
#include "kernel/filters/ZelVisPublisher.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

namespace {
constexpr unsigned int ModeMask = 7;
constexpr int LayerCount = ZelVisFiltersStack::LayerCount;
}

l_ZelVisLayerFilter* l_ZelVisLayerFilter::Create(const unsigned char* visible, ZelVisFilterMergeMode mode)
{
    auto* const letter = new l_ZelVisLayerFilter;
    letter->Modify(visible, mode);
    return letter;
}

void l_ZelVisLayerFilter::Modify(const unsigned char* visible, ZelVisFilterMergeMode mode)
{
    std::transform(visible, visible + LayerCount, m_hidden.begin(), [](unsigned char v) { return v == 0; });
    SetMode(unsigned(mode));
}

void l_ZelVisLayerFilter::SetMode(unsigned int mode)
{
    // Keeps the low three bits, so 9 becomes 1.
    m_mode = ZelVisFilterMergeMode(mode & ModeMask);
    // The hidden layers must be in place before this, since they become the base of all later
    // updates.
    if (m_mode == ZelVisFilterReplaceUpdated) m_first = m_hidden;
}

void l_ZelVisLayerFilter::UpdateLayerFilter(const unsigned char* visible)
{
    if (m_mode == ZelVisFilterUniteUpdated) return Modify(visible, m_mode);
    if (m_mode != ZelVisFilterReplaceUpdated) return;
    // Works from the first mask and not from the last result. If the first hides layer 3, an
    // update without layer 5 hides 3 and 5, and a later one with all layers visible hides 3 alone.
    std::transform(visible, visible + LayerCount, m_first->begin(), m_hidden.begin(),
                   [](unsigned char v, unsigned char hidden) { return hidden || !v; });
}

ZelVisFilterMergeMode l_ZelVisLayerFilter::GetLayerFilter(unsigned char* hidden, ZelVisFilterMergeMode& mode)
{
    // Gives hidden layers, not visible ones; for higher modes the caller's table is left as it
    // was.
    if (m_mode <= ZelVisFilterReplaceUpdated) {
        const auto& table = m_mode == ZelVisFilterReplaceUpdated ? *m_first : m_hidden;
        std::copy(table.begin(), table.end(), hidden);
    }
    return mode = m_mode;
}

// --- On a render ---

namespace {
void giveTopMask(ZelRepRender& render, const ZelVisFiltersStack& stack)
{
    ZelVisFiltersStack::LayerMask mask;
    stack.GetLayersFilter(mask.data());
    render.SetLayersFilter(mask.data());
}
}

void l_ZelVisLayerFilter::Push(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    // The stack just has to know whether to unite or replace, so the updated modes go in as their
    // plain forms.
    const bool unites = m_mode == ZelVisFilterUnite || m_mode == ZelVisFilterUniteUpdated;
    stack.PushLayersFilter(m_hidden.data(), unites ? ZelVisFilterUnite : ZelVisFilterReplace);
    giveTopMask(render, stack);
}

void l_ZelVisLayerFilter::Pop(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    stack.PopLayersFilter();
    giveTopMask(render, stack);
}

// --- Reports and streams ---

HRESULT l_ZelVisLayerFilter::Publish(ZelVisPublisher& publisher)
{
    if (publisher.BeginElement("ZelVisLayerFilter") < 0) return E_FAIL;
    publisher.AddBytesAttribute("layers", m_hidden.data(), LayerCount);
    publisher.EndElement("ZelVisLayerFilter");
    return S_OK;
}

HRESULT l_ZelVisLayerFilter::InternalStream(ZelStreamer& streamer, int withTag)
{
    if (withTag) streamer.WriteUChar(ZelVisLayerFilterTag);
    // The first mask is written, since reading makes the table the base again through SetMode;
    // what later updates hid isn't kept.
    const auto& table = m_mode == ZelVisFilterReplaceUpdated ? *m_first : m_hidden;
    streamer.WriteUChar(table.data(), LayerCount);
    streamer.WriteUInt(unsigned(m_mode));
    return S_OK;
}

void l_ZelVisLayerFilter::InternalUnStream(ZelStreamer& streamer)
{
    streamer.ReadUChar(m_hidden.data(), LayerCount); // nothing is hidden when the data end too early
    unsigned int mode = 0;
    streamer.ReadUInt(mode);
    // Comes after the table, which SetMode may copy.
    SetMode(mode);
}
