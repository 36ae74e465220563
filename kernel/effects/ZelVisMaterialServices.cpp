#include "kernel/effects/ZelVisMaterialServices.h"

#include "kernel/gpu/ZelShaderEffect.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "platform/framework/ZelFiles.h"

#include <string>

namespace {
// A name taken apart from its end; each folder with its slash, and the base with its point.
struct NameParts {
    std::string grandparent, parent, base, extension;
};

NameParts Split(const ZelString& name)
{
    std::string rest = static_cast<const char*>(name);
    const auto cutBehind = [&rest](char separator) {
        const size_t end = rest.rfind(separator) + 1; // without one, everything
        std::string piece = rest.substr(end);
        rest.resize(end);
        return piece;
    };
    const auto cutFolder = [&] {
        if (rest.empty()) return std::string();
        rest.pop_back();
        return cutBehind('/') + "/";
    };
    NameParts parts;
    parts.extension = cutBehind('.');
    if (!rest.empty()) {
        rest.pop_back();
        parts.base = cutBehind('/') + ".";
    }
    parts.parent = cutFolder();
    parts.grandparent = cutFolder();
    return parts;
}

// Such images need no converted copy.
bool IsForGraphicsCard(const std::string& extension) { return extension == "rgb" || extension == "dds"; }

std::string GetPathInSettings(const NameParts& parts, int kind)
{
    const std::string file = parts.base + parts.extension;
    switch (kind) {
    case ZelVisMaterialServices::Texture: return "textures/" + parts.parent + file;
    case ZelVisMaterialServices::Effect: return "materials/" + parts.parent + file;
    case ZelVisMaterialServices::ConvertedTexture: break;
    default: return {};
    }
    if (IsForGraphicsCard(parts.extension)) return "textures/" + parts.parent + file;
    if (parts.extension != "rgba") return "textures/" + parts.parent + "rgba/" + parts.base + "rgba";
    if (parts.parent == "rgba/") return "textures/" + parts.grandparent + parts.parent + file;
    return "textures/" + parts.parent + "rgba/" + file;
}

ZelTexturePixelImage* ReadTexture(const ZelString& path)
{
    const auto image = ZelRef<ZelPixelImage>::Take(ZelPixelImage::CreateFromFile(path, ZelReadOnly));
    if (!image || !image->IsValid()) return nullptr;
    auto* const texture = new ZelTexturePixelImage(*image);
    texture->AddReference();
    return texture;
}

ZelGraphicMaterial* CreateMaterial(const ZelShaderEffect* effect)
{
    if (!effect) return nullptr;
    auto* const material = new ZelGraphicMaterial;
    material->SetShaderEffect(effect);
    material->AddReference();
    return material;
}
}

HRESULT ZelVisMaterialServices::FindFullPath(ZelString& name, int kind)
{
    if (name.IsEmpty()) return E_FAIL;
    if (ZelFileAccess(name, 4) == 0) return S_OK;

    ZelString slashed(name); // names that were stored elsewhere
    slashed.ReplaceChar('\\', '/');
    const NameParts parts = Split(slashed);
    const std::string inSettings = GetPathInSettings(parts, kind);
    if (ZelGetFilePathFromOfficialVariable("ZelUserSettingPath", inSettings.c_str(), name) == S_OK) return S_OK;

    const std::string folder = kind == Effect ? "cg/" : kind == Texture || kind == ConvertedTexture ? "textures/" : "";
    const auto findInstalled = [&](const std::string& extension) {
        const std::string installed = folder + parts.base + extension;
        return ZelGetFilePathFromOfficialVariable("ZelGraphicPath", installed.c_str(), name);
    };
    if (findInstalled(parts.extension) == S_OK) return S_OK;
    return kind == ConvertedTexture && !IsForGraphicsCard(parts.extension) ? findInstalled("rgba") : E_FAIL;
}

ZelTexturePixelImage* ZelVisMaterialServices::CreateTexture(const char* name, unsigned int find)
{
    ZelString path(name);
    if (path.IsEmpty() || (find && FindFullPath(path, Texture) != S_OK)) return nullptr;
    return ReadTexture(path);
}

ZelTexturePixelImage* ZelVisMaterialServices::CreateTextureFromRessources(const char* name)
{
    ZelString path;
    if (!name || !*name) return nullptr;
    if (ZelGetFilePathFromOfficialVariable("ZelGraphicPath", ZelString("textures/") + name, path) != S_OK)
        return nullptr;
    return ReadTexture(path);
}

ZelGraphicMaterial* ZelVisMaterialServices::CreateShader(const char* fileName, unsigned int)
{
    return CreateMaterial(ZelShaderEffect::Find(fileName));
}

ZelGraphicMaterial* ZelVisMaterialServices::CreateShaderFromRessources(const char* fileName)
{
    return CreateShader(fileName, 0);
}

ZelGraphicMaterial* ZelVisMaterialServices::CreateShaderFromString(const char* name, const char* source)
{
    return CreateMaterial(ZelShaderEffect::Declare(name, source));
}
