#include "kernel/passes/ZelPassDrawMap.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/supports/ZelSupport.h"

#include <algorithm>

namespace {
struct Grid {
    int alongShort = 1, alongLong;
};

// The cells that leave the largest square tiles, tried from a single row on. Comparing cells is enough: as rows are
// added, the cells get wider along the long side and narrower along the short one.
Grid ChooseGrid(int count, float shortSide, float longSide)
{
    Grid grid{1, count};
    while (longSide / float(grid.alongLong) < shortSide / float(grid.alongShort)) {
        const int across = grid.alongShort + 1, along = (count + across - 1) / across;
        if (across >= along) break;
        grid = {across, along};
    }
    return grid;
}
}

ZelPassDrawMap::ZelPassDrawMap(ZelSupport* support, const char* name) : ZelPass(support, name)
{
    UseGraphicsPipe();
    LockSupport();
}

void ZelPassDrawMap::Execute(ZelFrameData* frame)
{
    ZelVisuContext* context = m_support ? m_support->GetVisuContext() : nullptr;
    ZelVisuStateMachine* states = context ? context->GetVisuStateMachine() : nullptr;
    if (!states || !frame) return;
    const list<ZelVisuTexture> textures = frame->GetAllTextures();
    const float width = m_support->GetWidth(), height = m_support->GetHeight();
    if (!textures.Count() || width <= 0 || height <= 0) return;

    const Grid grid = ChooseGrid(textures.Count(), std::min(width, height), std::max(width, height));
    const int columns = width < height ? grid.alongShort : grid.alongLong;
    const int rows = width < height ? grid.alongLong : grid.alongShort;
    const float cellWidth = width / float(columns), cellHeight = height / float(rows);
    const float tile = 0.95f * std::min(cellWidth, cellHeight);
    for (int i = 0; i < textures.Count(); ++i) {
        const float x = (float(i % columns) + 0.5f) * cellWidth, y = (float(i / columns) + 0.5f) * cellHeight;
        states->SetBlend(0);
        m_support->DrawMapToWindow(textures[i], x - tile / 2, y - tile / 2, tile, tile);
    }
}
