#include "kernel/environment/ZelVisEnvironmentKeys.h"
#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "platform/framework/ZelUnicodeString.h"

#include <charconv>

namespace {
std::string GetText(unsigned int value) { return std::to_string(value); }

std::string GetText(float value)
{
    char text[32];
    const auto end = std::to_chars(text, text + sizeof(text), value, std::chars_format::general, 6).ptr;
    const std::string number(text, end);
    return number.find('.') == number.npos ? number : number + "f";
}

std::string GetText(const ZelString& value)
{
    std::string text = "\"";
    for (const char* c = value; *c; ++c) {
        if (*c == '"' || *c == '\\') text += '\\';
        if (*c == '\n')
            text += "\\n";
        else
            text += *c;
    }
    return text + "\"";
}

std::string GetText(const ZelVisColor& color)
{
    std::string text;
    for (unsigned int value : {color.red, color.green, color.blue, color.alpha}) text += "," + GetText(value);
    return "ZelVisColor(" + text.substr(1) + ")";
}

std::string GetText(const ZelVisColorf& color)
{
    return "ZelVisColorf(" + GetText(color.red) + ", " + GetText(color.green) + ", " + GetText(color.blue) + ", " +
           GetText(color.alpha) + ")";
}

template<class Triple> std::string GetTriple(const char* type, const Triple& v)
{
    return std::string(type) + "(" + GetText(v.x) + ", " + GetText(v.y) + ", " + GetText(v.z) + ")";
}
std::string GetText(const ZelMathPointf& p) { return GetTriple("ZelMathPointf", p); }
std::string GetText(const ZelMathDirectionf& d) { return GetTriple("ZelMathDirectionf", d); }

std::string GetText(ZelVisPlaneEnvData::ZelVisPositionMode mode)
{
    constexpr const char* names[] = {"Automatic", "HalfManual", "HalfManualWithZBuffer", "Manual", "ManualWithZBuffer"};
    return std::string("ZelVisPlaneEnvData::ZelVisPosition") + names[ZelGetKnown(mode)];
}
std::string GetText(ZelVisPlaneEnvData::ZelVisColorMode mode)
{
    constexpr const char* names[] = {"ZelVisColorAutomatic", "ZelVisColorManual", "ZelVisBiColorManual"};
    return std::string("ZelVisPlaneEnvData::") + names[ZelGetKnown(mode)];
}
std::string GetText(ZelVisSSAOGIEnvData::RadiusType type)
{
    return type == ZelVisSSAOGIEnvData::FixedRadius ? "ZelVisSSAOGIEnvData::FixedRadius"
                                                    : "ZelVisSSAOGIEnvData::DynamicRadiusFromBE";
}

struct Code {
    std::string text = "ZelVisInfiniteEnvironment* env=ZelVisInfiniteEnvironment::Create();\n";
    std::string arguments; // of the next call
    int count = 0;

    void Section(const char* title)
    {
        const std::string line = "//---------------------------\n";
        text += "\n" + line + "//  " + title + "\n" + line;
    }
    template<class T> void Record(const char* type, const std::string&, T record)
    {
        const std::string name = "data" + std::to_string(count++);
        text += "\n" + std::string(type) + " " + name + ";\n";
        ZelVisit(record, [&](const char*, const char* member, auto& value) {
            text += name + "." + member + "=" + GetText(value) + ";\n";
        });
        arguments += (arguments.empty() ? "" : ", ") + name;
    }
    template<class T> void Setting(const std::string&, const T&) {}
    void Parameters(size_t background, const std::string&,
                    const std::vector<ZelVisShaderBackgroundFullEnvData::Param>& params)
    {
        for (const auto& [name, value] : params)
            text += "env->ModifyShaderBackground(" + std::to_string(background) + ", " + GetText(name) + ", " +
                    std::visit([](const auto& v) { return GetText(v); }, value) + ");\n";
    }
    void Switch(const char*, const char* method, bool isOn)
    {
        if (!isOn) text += "env->" + std::string(method) + "(0);\n";
    }
    void Call(const char* method)
    {
        if (method) text += "\nenv->" + std::string(method) + "(" + arguments + ");\n";
        arguments.clear();
    }
};
}

void ZelVisInfiniteEnvironment::DumpCCode(ZelUnicodeString& out) const
{
    Code code;
    ZelWriteEnvironment(m_data, code);
    out = code.text.c_str();
}
