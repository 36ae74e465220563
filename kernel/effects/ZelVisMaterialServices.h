#pragma once

#include "platform/framework/ZelResult.h"

class ZelGraphicMaterial;
class ZelString;
class ZelTexturePixelImage;

// Finds the files of textures and effects, and makes what they describe. What is made carries one reference for the
// caller; null: it can't be made.
class ZelVisMaterialServices {
public:
    enum FileKind : int {
        Texture = 0,
        ConvertedTexture = 1, // the copy of an image that was converted for the graphics card
        Effect = 2
    };
    // The name becomes the full path of an existing file: as it is given, below the user's settings, or among the
    // installed graphics. Else it stays, and the answer is E_FAIL.
    static HRESULT FindFullPath(ZelString& name, int kind);
    static HRESULT FindTextureFullPath(ZelString& name, int kind) { return FindFullPath(name, kind); }
    static HRESULT FindShaderFullPath(ZelString& name) { return FindFullPath(name, Effect); }

    static ZelTexturePixelImage* CreateTexture(const char* name, unsigned int find); // 0: the name is the path
    static ZelTexturePixelImage* CreateTextureFromRessources(const char* name);

    // Materials that are drawn by an effect of the driver, known by its name
    static ZelGraphicMaterial* CreateShader(const char* fileName, unsigned int flags);
    static ZelGraphicMaterial* CreateShaderFromRessources(const char* fileName);
    static ZelGraphicMaterial* CreateShaderFromString(const char* name, const char* source); // see ZelShaderEffect
};
