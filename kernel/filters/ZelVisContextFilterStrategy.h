#pragma once

#include <atomic>
#include <cstdint>

class ZelPathElement;
class ZelRepPath;

// How a context filter finds the reps that show a path of the model. Applications derive from it.
class ZelVisContextFilterStrategy {
public:
    ZelVisContextFilterStrategy() = default;
    ZelVisContextFilterStrategy(const ZelVisContextFilterStrategy&) = delete;
    ZelVisContextFilterStrategy& operator=(const ZelVisContextFilterStrategy&) = delete;
    // Adds the reps from one that a viewpoint holds down to the last, or, for the filter of a bag, from a child of that
    // bag; none while the path isn't shown.
    virtual void ComputeRepPath(ZelRepPath& reps, ZelPathElement* path) = 0;

    void AddRef() { ++m_references; }
    void Release()
    {
        if (--m_references == 0) delete this;
    }

protected:
    virtual ~ZelVisContextFilterStrategy() = default;

private:
    std::atomic<uint32_t> m_references{1};
};
