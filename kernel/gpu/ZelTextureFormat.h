#pragma once

enum ZelTextureFormat : int { // of the textures that frames are drawn into; drivers may know more
    ZelTextureRGBA = 5,
    ZelTextureOneChannel = 6,
    ZelTextureDepthAsPixels = 7,
    ZelTextureDepth = 9
};

enum ZelTexturePixelType : int { ZelTexturePixelDefault = 0 }; // the others are the driver's
