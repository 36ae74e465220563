#pragma once

namespace zel {
// An unsigned number of a few bits: what doesn't fit is cut off.
template<int width> class Bits {
public:
    constexpr Bits(unsigned int value = 0) : m_value(value & ((1u << width) - 1)) {}
    constexpr operator unsigned int() const { return m_value; }

private:
    unsigned int m_value;
};
}
