#pragma once

#include "kernel/hiddenlines/ZelVisHLRPrimitiveRender.h"

class Zel3DRep;

// Counts what a topology of a rep would consist of.
class ZelVisHLR3DGPCountRender : public ZelVisHLRPrimitiveRender {
    ZEL_CLASS(ZelVisHLR3DGPCountRender, ZelVisHLRPrimitiveRender)
    using ZelVisHLRPrimitiveRender::Draw;
    using ZelVisHLRPrimitiveRender::ZelVisHLRPrimitiveRender;
    void Draw(Zel3DRep& rep); // the surfaces count anew; lines add up

    int GetNumberOf3DGP() const { return m_surfaces; }
    int GetNumberOfLineicGP() const { return m_lines; }
    int GetNumberOfGP() const { return m_surfaces + m_lines; }

protected:
    void AddSurface(Zel3DBoundingGP&) override { ++m_surfaces; }
    void AddLine(const float*, int, int) override { ++m_lines; }

private:
    int m_surfaces = 0, m_lines = 0;
};
