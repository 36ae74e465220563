#pragma once

#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/filters/l_ZelVisFilter.h"

#include <optional>

class l_ZelVisLayerFilter : public l_ZelVisFilter {
public:
    static l_ZelVisLayerFilter* Create(const unsigned char* visible, ZelVisFilterMergeMode mode);

    void Modify(const unsigned char* visible, ZelVisFilterMergeMode mode);
    void UpdateLayerFilter(const unsigned char* visible);
    ZelVisFilterMergeMode GetLayerFilter(unsigned char* hidden, ZelVisFilterMergeMode& mode);

    void Push(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    void Pop(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    HRESULT Publish(ZelVisPublisher& publisher) override;

private:
    l_ZelVisLayerFilter() = default;
    HRESULT InternalStream(ZelStreamer& streamer, int withTag) override;
    void InternalUnStream(ZelStreamer& streamer) override;
    void SetMode(unsigned int mode);

    ZelVisFiltersStack::LayerMask m_hidden{};
    std::optional<ZelVisFiltersStack::LayerMask> m_first; // what updates add to
    ZelVisFilterMergeMode m_mode = ZelVisFilterReplace;
};
