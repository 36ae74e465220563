#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"

#include "kernel/effects/ZelVisMaterialServices.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>

ZelVisInfiniteEnvMaterialsManager* ZelVisInfiniteEnvMaterialsManager::_manager = nullptr;
unsigned int ZelVisInfiniteEnvMaterialsManager::_ref = 0;

namespace {
template<class Object> void GiveBack(Object* object)
{
    if (!object) return;
    object->SubReference();
    object->Destroy();
}

template<class Object> bool IsUnused(const Object* object) { return object && object->GetReferenceNumber() == 1; }
}

void ZelVisInfiniteEnvMaterialsManager::Instanciate()
{
    ++_ref;
    if (!_manager) _manager = new ZelVisInfiniteEnvMaterialsManager;
}

ZelVisInfiniteEnvMaterialsManager* ZelVisInfiniteEnvMaterialsManager::Get() { return _manager; }

void ZelVisInfiniteEnvMaterialsManager::Release()
{
    if (_ref == 0) return;
    if (--_ref > 0) return _manager->Clean();
    delete _manager;
    _manager = nullptr;
}

void ZelVisInfiniteEnvMaterialsManager::Hack()
{
    static bool done = false;
    if (done) return;
    done = true;
    if (_manager && !_manager->m_shaders.empty()) _manager->Empty();
}

// --- Materials and textures ---

const ZelVisInfiniteEnvMaterialsManager::Shader*
ZelVisInfiniteEnvMaterialsManager::FindShader(const ZelString& name) const
{
    const auto found = std::ranges::find(m_shaders, name, &Shader::name);
    return found == m_shaders.end() ? nullptr : &*found;
}

ZelGraphicMaterial* ZelVisInfiniteEnvMaterialsManager::GetShaderMaterial(const ZelString& name, int copy)
{
    const Shader* shader = FindShader(name);
    if (!shader) shader = &m_shaders.emplace_back(name, ZelVisMaterialServices::CreateShader(name, 0));
    ZelGraphicMaterial* material = shader->material;
    if (!material) return nullptr;
    if (copy) {
        material->AddReference();
        m_copies.push_back({new ZelGraphicMaterial(*material), material});
        material = m_copies.back().copy;
        material->AddReference();
    }
    material->AddReference();
    return material;
}

int ZelVisInfiniteEnvMaterialsManager::IsDeclaredShaderMaterial(const ZelString& name) const
{
    return FindShader(name) != nullptr;
}

void ZelVisInfiniteEnvMaterialsManager::DeclareShaderMaterial(const ZelString& name, const ZelUnicodeString& source)
{
    if (const Shader* const known = FindShader(name); known && known->material) return;
    std::erase_if(m_shaders, [&](const Shader& shader) { return shader.name == name; }); // it had been missing
    m_shaders.emplace_back(name, ZelVisMaterialServices::CreateShaderFromString(name, source.ConvertToChar()));
}

ZelTexturePixelImage* ZelVisInfiniteEnvMaterialsManager::GetTexture(const ZelString& name)
{
    auto found = std::ranges::find(m_textures, name, &Texture::name);
    if (found == m_textures.end()) {
        m_textures.emplace_back(name, ZelVisMaterialServices::CreateTexture(name, 1));
        found = m_textures.end() - 1;
    }
    if (found->texture) found->texture->AddReference();
    return found->texture;
}

// --- What nobody uses ---

void ZelVisInfiniteEnvMaterialsManager::LockClean()
{
    ++m_cleanLock;
    ++_ref;
}

void ZelVisInfiniteEnvMaterialsManager::UnlockClean()
{
    if (m_cleanLock == 0) return;
    if (--m_cleanLock == 0 && m_cleanPending) Clean();
    Release();
}

void ZelVisInfiniteEnvMaterialsManager::Clean()
{
    m_cleanPending = m_cleanLock > 0;
    if (m_cleanPending) return;
    std::erase_if(m_textures, [](const Texture& entry) {
        const bool unused = IsUnused(entry.texture);
        if (unused) GiveBack(entry.texture);
        return unused;
    });
    // Before the materials that they were copied from, which may then go as well.
    std::erase_if(m_copies, [](const Copy& entry) {
        const bool unused = IsUnused(entry.copy);
        if (unused) GiveBack(entry.copy), GiveBack(entry.source);
        return unused;
    });
    std::erase_if(m_shaders, [](const Shader& entry) {
        const bool unused = IsUnused(entry.material);
        if (unused) GiveBack(entry.material);
        return unused;
    });
}

void ZelVisInfiniteEnvMaterialsManager::Empty()
{
    for (const Texture& entry : m_textures) GiveBack(entry.texture);
    for (const Copy& entry : m_copies) GiveBack(entry.copy), GiveBack(entry.source);
    for (const Shader& entry : m_shaders) GiveBack(entry.material);
    m_textures.clear();
    m_copies.clear();
    m_shaders.clear();
}
