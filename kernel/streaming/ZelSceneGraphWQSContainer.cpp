#include "kernel/streaming/ZelSceneGraphWQSContainer.h"

void ZelSceneGraphWQSContainer::CreateLODStreamers(int count, const double* sags)
{
    m_lods.clear();
    for (int i = 0; i < count; ++i)
        m_lods.push_back({CreateStreamer(("LOD" + std::to_string(i)).c_str()), float(sags[i])});
}
