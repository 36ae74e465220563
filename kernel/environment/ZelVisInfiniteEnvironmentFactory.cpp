#include "kernel/environment/ZelVisInfiniteEnvironmentFactory.h"

#include "kernel/environment/ZelVisEnvironmentKeys.h"
#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "kernel/environment/ZelVisPredefinedEnvironments.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"

#include <charconv>
#include <map>
#include <string>

using namespace zel;

namespace {
void Read(std::string_view text, unsigned int& value)
{
    std::from_chars(text.data(), text.data() + text.size(), value);
}
void Read(std::string_view text, float& value) { std::from_chars(text.data(), text.data() + text.size(), value); }
void Read(std::string_view text, ZelString& value) { value = std::string(text).c_str(); }

std::string_view TakeUpTo(std::string_view& text, std::string_view separator)
{
    const std::string_view piece = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(text.size(), piece.size() + separator.size()));
    return piece;
}

template<class Record> Record Make(std::string_view text)
{
    Record record;
    while (!text.empty()) {
        std::string_view numbers = TakeUpTo(text, ", ");
        const std::string_view name = TakeUpTo(numbers, " ");
        ZelVisit(record, [&](const char*, const char* member, auto& value) {
            if (name != member + 1) return; // after the underscore
            ZelTransfer(value, [&](auto* values, int count) {
                for (int i = 0; i < count; ++i) Read(TakeUpTo(numbers, " "), values[i]);
                return true;
            });
        });
    }
    return record;
}

void Add(ZelVisInfiniteEnvironment& environment, const VisPredefinedItem& item)
{
    const auto light = [&] { return Make<ZelVisLightEnvData>(item.values); };
    const auto background = [&] { return Make<ZelVisBackgroundEnvData>(item.values); };
    const auto illuminate = [&](const auto& kind) {
        environment.SetGlobalIllumination(Make<ZelVisGlobalIlluminationEnvData>(item.values), kind);
    };
    using enum VisPredefinedItem::Kind;
    switch (item.kind) {
    case UniformGI: illuminate(ZelVisUniformGIEnvData()); break;
    case FacticeLightsGI: illuminate(Make<ZelVisFacticeLightsGIEnvData>(item.kindValues)); break;
    case SSAO: illuminate(Make<ZelVisSSAOGIEnvData>(item.kindValues)); break;
    case Glow: environment.SetGlow(Make<ZelVisGlowingData>(item.values)); break;
    case Light: environment.AddLight(light()); break;
    case Sun: environment.AddSun(light(), Make<ZelVisSunEnvData>(item.kindValues)); break;
    case MinerLamp: environment.AddMinerLamp(light()); break;
    case Sky: environment.AddSky(background(), Make<ZelVisSkyEnvData>(item.kindValues)); break;
    case Basic: environment.AddBasicBackground(background()); break;
    case CubeMap:
        environment.AddTexturedBackground(background(), Make<ZelVisTexturedBackgroundEnvData>(item.kindValues));
        break;
    case Plane: environment.SetPlane(Make<ZelVisPlaneEnvData>(item.values)); break;
    case MultiTexture: environment.SetPlaneTexture(Make<ZelVisPlaneMultiTextureEnvData>(item.values)); break;
    }
}

// Recorded sessions must look the same in every release: they have an environment of their own and free views.
bool IsTestMode()
{
    static bool isTest = ZelGetEnv("HVL_WKT_UUID") != nullptr;
    if (ZelRecord::IsRecording()) isTest = true;
    return isTest;
}
}

ZelVisInfiniteEnvironment* ZelVisInfiniteEnvironmentFactory::Create(const ZelString& name)
{
    const bool isTest = IsTestMode();
    const ZelString wanted = isTest && name == "DarkBlue" ? "DarkBlueForWKT" : name;
    for (const VisPredefinedEnvironment& predefined : ZelGetPredefinedEnvironments()) {
        if (!(wanted == predefined.name)) continue;
        auto* environment = new ZelVisInfiniteEnvironment(wanted);
        if (!isTest) environment->SetType(predefined.type);
        for (const VisPredefinedItem& item : predefined.items) Add(*environment, item);
        return environment;
    }
    return nullptr;
}

const ZelListValZelString& ZelVisInfiniteEnvironmentFactory::GetPredefinedList(const ZelString& family)
{
    const auto makeList = [](const std::string& names) {
        ZelListValZelString list;
        for (const ZelString& name : ZelSplit(names.c_str(), " ")) list.Append(name);
        list.RemoveDuplicates();
        return list;
    };
    static const std::string plain = "LightBlue DarkGrey DarkBlue None ", shown = "CleanSpace CrystalLab Shiny ",
                             first = "Shiny Neon Summer Icy ", second = "Fullness Heat Underwater AdvancedShiny ";
    static const std::map<std::string, ZelListValZelString> families = {
        {"VodizAvar", makeList(plain)},
        {"ZurodEzir", makeList(shown)},
        {"Morva", makeList(plain + shown)},
        {"VisuV1", makeList(first)},
        {"VisuV2", makeList(second)},
        {"Visu", makeList(first + second)},
        {"RezozAvurov", makeList("RezozAvurov")},
        {"All", makeList(plain + shown + "ZivarEdarOdivirerer " + first + second + "RezozAvurov")}};
    static const ZelListValZelString usual = makeList(plain + shown + first + second);

    const auto found = families.find(static_cast<const char*>(family));
    return found == families.end() ? usual : found->second;
}
