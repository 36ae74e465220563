#pragma once

#include "kernel/filters/ZelVisBeforeDrawData.h"
#include "platform/framework/ZelRef.h"

class ZelVisFilter;
class ZelVisFilterWeakRef;

// Updates a filter, as long as it is there.
class ZelVisFilterBeforeDrawData : public ZelVisBeforeDrawData {
public:
    static ZelVisFilterBeforeDrawData* Create(ZelVisFilter* filter) { return new ZelVisFilterBeforeDrawData(filter); }
    void Update() override;

private:
    explicit ZelVisFilterBeforeDrawData(ZelVisFilter* filter);
    ~ZelVisFilterBeforeDrawData() override;
    ZelRef<ZelVisFilterWeakRef> m_filter;
};
