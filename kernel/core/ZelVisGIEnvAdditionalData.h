#pragma once

// What one kind of global illumination needs beyond the common values.
class ZelVisGIEnvAdditionalData {
public:
    virtual ~ZelVisGIEnvAdditionalData() = default;
};
