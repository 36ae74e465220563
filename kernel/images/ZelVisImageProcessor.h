#pragma once

#include "platform/framework/ZelResult.h"

class ZelPixelImage;

// Operations on whole images.
class ZelVisImageProcessor {
public:
    virtual ~ZelVisImageProcessor() = default;

    // Spreads the colours of opaque pixels into the transparent ones beside them, a ring of pixels in each pass.
    // S_FALSE: a pass found nothing left to fill. Only images with an alpha channel can be dilated.
    static HRESULT Dilate(ZelPixelImage& image, int passes);
};
