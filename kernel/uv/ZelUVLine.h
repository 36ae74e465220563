#pragma once

#include "kernel/uv/ZelUVGeometry.h"

// Mostly says only that something is straight; both points are then the origin.
class ZelUVLine : public ZelUVGeometry {
public:
    ZelUVLine() = default;
    ZelUVLine(const ZelMathPointf& start, const ZelMathPointf& end) : m_start(start), m_end(end) {}
    const ZelMathPointf& GetStartPoint() const { return m_start; }
    const ZelMathPointf& GetEndPoint() const { return m_end; }

    int GetDimension() const override { return 1; }
    ZelUVLine* GetLine() override
    {
        AddRef();
        return this;
    }

private:
    ZelMathPointf m_start, m_end;
};
