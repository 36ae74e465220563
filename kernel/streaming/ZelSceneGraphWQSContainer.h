#pragma once

#include "kernel/streaming/ZelWQSContainer.h"

#include <vector>

// The container of a scene graph: besides its data it may have a stream for each level of detail.
class ZelSceneGraphWQSContainer : public ZelWQSContainer {
public:
    explicit ZelSceneGraphWQSContainer(const char* name) : ZelWQSContainer(name) {}

    void CreateLODStreamers(int count, const double* sags); // in the place of those before; needs a storage
    int GetNumberOfLODStreamers() const { return int(m_lods.size()); }
    ZelStreamer* GetLODStreamer(unsigned int index) const
    {
        return index < m_lods.size() ? m_lods[index].streamer : nullptr;
    }
    float GetLODStreamerSag(unsigned int index) const { return index < m_lods.size() ? m_lods[index].sag : 0; }

private:
    struct LOD {
        ZelStreamer* streamer; // one of the container's
        float sag;
    };
    std::vector<LOD> m_lods;
};
