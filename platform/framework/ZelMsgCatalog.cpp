#include "platform/framework/ZelMsgCatalog.h"

#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelFiles.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <mutex>
#include <string>
#include <unordered_map>

using namespace zel;

namespace zel {
class CatalogTexts {
public:
    std::unordered_map<std::string, std::string> texts;

    const std::string* Find(const char* key) const
    {
        auto found = texts.find(key ? key : "");
        return found == texts.end() ? nullptr : &found->second;
    }
};
}

namespace {
ZelString SearchFolders()
{
    const ZelString folders = ZelGetDataFolders("ZelMsgCatalogPath");
    const char* language = GetThreadLocaleLanguageName();
    ZelString list;
    if (*language)
        for (const ZelString& folder : ZelSplit(folders, ":")) list = list + ZelMakePath(folder, language) + ":";
    return list + folders;
}

// Null when no such catalogue can be read.
std::shared_ptr<const CatalogTexts> Load(const char* name, const char* folders)
{
    if (!name || !*name) return nullptr;
    std::ifstream file(ZelFindPath(ZelString(name) + ".msg", folders ? ZelString(folders) : SearchFolders()));
    if (!file) return nullptr;

    auto catalogue = std::make_shared<CatalogTexts>();
    std::string line;
    for (bool first = true; std::getline(file, line); first = false) {
        if (first && line.starts_with("\xEF\xBB\xBF")) line.erase(0, 3); // left by editors
        if (line.ends_with('\r')) line.pop_back();
        size_t equals = line.find('=');
        if (equals != std::string::npos) catalogue->texts[line.substr(0, equals)] = line.substr(equals + 1);
    }
    return file.bad() ? nullptr : catalogue;
}

// The number of the parameter at this position, from 1; 0 when there is none.
int ParameterAt(const ZelUnicodeString& text, int position)
{
    if (text[position].ConvertToUC2Bytes() != '%') return 0;
    unsigned short digit = text[position + 1].ConvertToUC2Bytes();
    return digit >= '1' && digit <= '9' ? digit - '0' : 0;
}

ZelUnicodeString FillIn(const ZelUnicodeString& text, const ZelUnicodeString* parameters)
{
    if (!parameters) return text;
    ZelUnicodeString message;
    int done = 0;
    for (int i = 0; i < text.GetLengthInChar(); ++i) {
        int number = ParameterAt(text, i);
        if (number == 0) continue;
        message += text.SubString(done, i - done);
        message += parameters[number - 1];
        done = ++i + 1;
    }
    return message + text.SubString(done, text.GetLengthInChar());
}
}

const char* GetThreadLocaleLanguageName()
{
    const char* locale = nullptr;
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (!locale || !*locale) locale = ZelGetEnv(variable);
    if (!locale) return "";
    static constexpr const char* languages[][2] = {{"zh_TW", "TraditionalChinese"},
                                                   {"zh_HK", "TraditionalChinese"},
                                                   {"zh", "SimplifiedChinese"},
                                                   {"cs", "Czech"},
                                                   {"de", "German"},
                                                   {"en", "English"},
                                                   {"es", "Spanish"},
                                                   {"fr", "French"},
                                                   {"it", "Italian"},
                                                   {"ja", "Japanese"},
                                                   {"ko", "Korean"},
                                                   {"pl", "Polish"},
                                                   {"pt", "Portuguese"},
                                                   {"ru", "Russian"}};
    for (const auto& [code, name] : languages) {
        size_t length = std::strlen(code);
        if (std::strncmp(locale, code, length) == 0 && std::strchr("_.@", locale[length])) return name;
    }
    return "";
}

int ZelMsg::GetParameterCount() const
{
    int count = 0;
    for (int i = 0; i < m_text.GetLengthInChar(); ++i) count = std::max(count, ParameterAt(m_text, i));
    return count;
}

ZelUnicodeString ZelMsg::BuildMessage(const ZelUnicodeString* parameters) const
{
    return IsEmpty() ? ZelUnicodeString(m_key) : FillIn(m_text, parameters);
}

HRESULT ZelMsgCatalog::LoadMsgCatalog(const char* name, const char* folders)
{
    m_texts = Load(name, folders);
    return m_texts ? S_OK : E_FAIL;
}

ZelMsg ZelMsgCatalog::GetCatalogMsg(const ZelString& key) const
{
    const std::string* text = m_texts ? m_texts->Find(key) : nullptr;
    return {key, text ? text->c_str() : ""};
}

ZelUnicodeString ZelMsgCatalog::BuildMessage(const char* catalogue, const char* key, const ZelUnicodeString* parameters,
                                             const ZelUnicodeString& defaultText)
{
    // Subsystems that ask for the same text compare their answers: a catalogue stays as it was first read.
    static std::mutex mutex;
    static auto* const loaded = new std::unordered_map<std::string, std::shared_ptr<const CatalogTexts>>;
    std::shared_ptr<const CatalogTexts> texts;
    {
        std::scoped_lock lock(mutex);
        auto& entry = (*loaded)[catalogue ? catalogue : ""];
        if (!entry) entry = Load(catalogue, nullptr);
        texts = entry;
    }
    const std::string* text = texts ? texts->Find(key) : nullptr;
    return FillIn(text ? ZelUnicodeString(text->c_str()) : defaultText, parameters);
}

HRESULT ZelRscCatalog::LoadRscCatalog(const char* name, const char* folders)
{
    m_texts = Load(name, folders);
    return m_texts ? S_OK : E_FAIL;
}

const char* ZelRscCatalog::GetCatalogRsc(const char* key) const
{
    const std::string* text = m_texts ? m_texts->Find(key) : nullptr;
    return text ? text->c_str() : nullptr;
}
