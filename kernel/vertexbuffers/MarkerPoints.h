#pragma once

#include "kernel/core/ZelSymbolType.h"

class ZelStreamer;

namespace zel {
// A symbol and where it stands: at one point, which lies in the object, or at those of an array.
class MarkerPoints {
public:
    MarkerPoints() = default; // a cross at the origin
    MarkerPoints(const float* points, int count, ZelSymbolType symbol, bool copy);
    MarkerPoints(const MarkerPoints& other); // borrowed points stay borrowed
    MarkerPoints& operator=(MarkerPoints other) noexcept;
    ~MarkerPoints();

    const float* Get() const { return m_form == Single ? m_point : m_array.points; }
    int GetCount() const { return m_form == Single ? 1 : m_array.count; }
    ZelSymbolType GetSymbol() const { return ZelSymbolType(m_symbol); }
    void SetSymbol(ZelSymbolType symbol) { m_symbol = static_cast<unsigned short>(symbol); }

    void Stream(ZelStreamer& streamer) const;
    void UnStream(ZelStreamer& streamer); // without a point in the stream, the old ones stay

private:
    enum Form : unsigned char { Single, Owned, Borrowed };
    struct Array {
        float* points;
        int count;
    };
    union {
        float m_point[3] = {};
        Array m_array;
    };
    unsigned short m_symbol = CROSS;
    Form m_form = Single;
};
}
