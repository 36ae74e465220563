#pragma once

#include "platform/mathematics/ZelMathVector.h"

#include <memory>
#include <vector>

namespace zel {
// The unit normals around a cylinder, counter-clockwise from the first base vector to the second and on.
struct CylinderNormals {
    ZelMathVectorf first, second;
    std::vector<ZelMathVectorf> normals;
};
}

// Cylinders with the same number of sides about the same axis share their normals, whichever way they point.
class ZelCylinderNormalCollector {
public:
    // Unit base vectors at right angles. Safe from several threads.
    static std::shared_ptr<const zel::CylinderNormals> AddNormalSet(const ZelMathVectorf& first,
                                                                    const ZelMathVectorf& second, int sides);
    static size_t GetCount(); // sets in use
};
