#include "kernel/reps/ZelGraphicMaterial.h"

#include "kernel/frames/ZelVisualizationScheduler.h"

int ZelGraphicMaterial::Destroy(ZelGraphicMaterial* material)
{
    if (!material) return 0;
    if (material->m_owners != 0 || ZelVisualizationScheduler::DestroyMaterial(material)) return 1;
    material->Release();
    return 0;
}
