#include "kernel/reps/ZelNeonMap.h"

#include "kernel/images/ZelGraphicPath.h"
#include "kernel/images/ZelTexturePixelImage.h"

ZelNeonMap::ZelNeonMap()
{
    SetMappingFunction(ZelMappingEnvironment);
    SetTextureFunction(ZelTextureBlend);
    SetColor(ZelColorTexture, 0.9f, 0.9f, 0.8f);
    SetCoefficient(ZelCoefficientSpecular, 0);

    const char* const path = ZelGetImagePathName("EnvMapNeons.bmp");
    if (!path) return;
    const auto image = ZelRef<ZelPixelImage>::Take(ZelPixelImage::CreateFromFile(path, ZelModifiable));
    if (image && image->IsValid()) SetTextureImage(new ZelTexturePixelImage(*image));
}
