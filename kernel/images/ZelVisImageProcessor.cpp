#include "kernel/images/ZelVisImageProcessor.h"

#include "kernel/images/ZelPixelImage.h"
#include "kernel/images/ZelVisConvolutionKernel.h"

HRESULT ZelVisImageProcessor::Dilate(ZelPixelImage& image, int passes)
{
    if (passes < 1 || image.GetFormat() != ZelPixelImageRGBA) return E_INVALIDARG;
    float neighbours[] = {1, 2, 1, 2, 0, 2, 1, 2, 1};
    ZelVisConvolutionKernel kernel(neighbours, 3, 0);
    int width, height;
    image.GetSize(width, height);
    unsigned char* pixels = image.GetPixelsToModify();
    HRESULT result = S_OK;
    for (int i = 0; i < passes && result == S_OK; ++i) result = kernel.Compute(pixels, width, height, 4);
    return result;
}
