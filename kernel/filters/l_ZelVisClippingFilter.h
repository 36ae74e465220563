/*
 * A filter that keeps its clipping planes in one record, set and read as plain arrays, and has its
 * own way of being pushed, reported and streamed.
 */
#pragma once

#include "kernel/filters/l_ZelVisFilter.h"

#include <memory>

struct ZelClippingPlaneRecord;

class l_ZelVisClippingFilter : public l_ZelVisFilter {
public:
    l_ZelVisClippingFilter();
    void SetClippingPlane(const int count, const float* points, const float* normals, const int* modes,
                          const int* values);
    void GetClippingPlane(int** count, float** points, float** normals, int** modes, int** values);

    void Push(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    void Pop(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    HRESULT Publish(ZelVisPublisher& publisher) override;

private:
    ~l_ZelVisClippingFilter() override;
    HRESULT InternalStream(ZelStreamer& streamer, int withTag) override;
    void InternalUnStream(ZelStreamer& streamer) override;

    // The pointer is const, so the record is never swapped for another and its address holds until
    // the filter ends.
    const std::unique_ptr<ZelClippingPlaneRecord> m_planes; // renders get its address
};
