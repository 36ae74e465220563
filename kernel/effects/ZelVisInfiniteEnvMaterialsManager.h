#pragma once

#include "platform/framework/ZelString.h"

#include <vector>

class ZelGraphicMaterial;
class ZelTexturePixelImage;
class ZelUnicodeString;

// The shader materials and textures that environments and effects share, each made once and found by its name. What
// nobody else uses goes when a user leaves. A name for which nothing can be made is remembered too, until its shader is
// declared: backgrounds that have asked before must be added again.
//
// Users announce themselves with Instanciate and leave with Release; the last one ends the manager. What is handed out
// carries a reference for the caller, who gives it back with SubReference and Destroy. One thread at a time.
class ZelVisInfiniteEnvMaterialsManager {
public:
    static void Instanciate();
    static ZelVisInfiniteEnvMaterialsManager* Get(); // null without users
    static void Release();
    static void Hack(); // empties the manager, once in a process

    ZelVisInfiniteEnvMaterialsManager(const ZelVisInfiniteEnvMaterialsManager&) = delete;
    ZelVisInfiniteEnvMaterialsManager& operator=(const ZelVisInfiniteEnvMaterialsManager&) = delete;

    // copy: a material of the caller's own, to be changed
    ZelGraphicMaterial* GetShaderMaterial(const ZelString& name, int copy);
    int IsDeclaredShaderMaterial(const ZelString& name) const;
    void DeclareShaderMaterial(const ZelString& name, const ZelUnicodeString& source);
    ZelTexturePixelImage* GetTexture(const ZelString& name);

    // While it is locked nothing goes, so that a new environment can take over what the old one had.
    void LockClean();
    void UnlockClean();
    void Clean();
    void Empty();

protected:
    ZelVisInfiniteEnvMaterialsManager() = default;
    virtual ~ZelVisInfiniteEnvMaterialsManager() { Empty(); }

private:
    struct Shader {
        ZelString name;
        ZelGraphicMaterial* material; // null: can't be made
    };
    struct Copy {
        ZelGraphicMaterial* copy;
        ZelGraphicMaterial* source;
    };
    struct Texture {
        ZelString name;
        ZelTexturePixelImage* texture; // null: can't be read
    };
    const Shader* FindShader(const ZelString& name) const;

    static ZelVisInfiniteEnvMaterialsManager* _manager;
    static unsigned int _ref;

    std::vector<Shader> m_shaders;
    std::vector<Copy> m_copies;
    std::vector<Texture> m_textures;
    unsigned int m_cleanLock = 0;
    bool m_cleanPending = false;
};
