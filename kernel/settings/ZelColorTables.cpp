/*
 * Keeps two colour tables, the basic and the custom colours, each in its own repository under a
 * single key. The first Get or Set of a table runs its Initialize function once, which makes sure
 * that a full table is stored before it is read or written. Save, Commit and Rollback go to the
 * repository directly and do not trigger that step. Nothing is cached here, so each Get reads the
 * repository.
 */
#include "kernel/settings/ZelColorTables.h"

#include "platform/settings/ZelSettingRepository.h"

#include <algorithm>

static constexpr int s_basicCount = 144, s_customCount = 64;
static constexpr const char *s_basicKey = "BasicColorsTable", *s_customKey = "CustomColorsTable";

// clang-format off
static constexpr int s_basicColors[s_basicCount] = { // eight a line
    0, 0, 0, 255, 255, 255, 255, 190, 71, 250, 190, 71, 242, 162, 87, 234, 132, 102, 196, 179, 209, 153, 147, 191,
    131, 170, 214, 129, 192, 232, 148, 201, 191, 174, 209, 155, 191, 205, 144, 126, 162, 151, 193, 196, 192, 211, 178, 125,
    255, 128, 128, 255, 255, 128, 128, 255, 128, 0, 255, 128, 128, 255, 255, 0, 128, 255, 255, 128, 192, 255, 128, 255,
    255, 0, 0, 255, 255, 0, 128, 255, 0, 0, 255, 64, 0, 255, 255, 0, 128, 192, 128, 128, 192, 255, 0, 255,
    128, 64, 64, 255, 128, 64, 0, 255, 0, 0, 128, 128, 0, 0, 51, 128, 128, 255, 128, 0, 64, 255, 0, 128,
    128, 0, 0, 255, 128, 0, 0, 128, 0, 0, 128, 64, 0, 0, 255, 0, 0, 160, 128, 0, 128, 128, 0, 255};
// clang-format on

// ---- Basic colours

static ZelSettingRepository& OpenBasicColors() { return *ZelSettingRepository::GetRepository("BColors"); }

// Begins with the built-in table and lets a stored one replace it only if it has all 144 numbers;
// a shorter one is overwritten by the built-in colours as a whole.
void ZelInitializeBasicColorsRepository()
{
    ZelSettingRepository& repository = OpenBasicColors();
    int table[s_basicCount];
    std::copy_n(s_basicColors, s_basicCount, table);
    if (repository.IsPresent(s_basicKey, "int") >= s_basicCount) {
        // Three numbers a colour put colour 36, counted from 0, at numbers 108 to 110, which hold
        // 0, 0, 51. They are copied back after the read because the stored table has just
        // overwritten them.
        constexpr int background = 3 * 36; // always offered as the viewer's own background
        repository.ReadSetting(s_basicKey, table, s_basicCount);
        std::copy_n(s_basicColors + background, 3, table + background);
    }
    repository.WriteSetting(s_basicKey, table, s_basicCount);
    repository.Commit();
}

static ZelSettingRepository& BasicColors()
{
    // The static's initializer runs the function once for the process, however often the table is
    // used. Initialize must call OpenBasicColors and not this function, or it would enter the
    // initialization of isReady again while that is still running.
    [[maybe_unused]] static const bool isReady = (ZelInitializeBasicColorsRepository(), true);
    return OpenBasicColors();
}

int ZelGetBasicColors(int* table) { return BasicColors().ReadSetting(s_basicKey, table, s_basicCount); }
int ZelSetBasicColors(int* table) { return BasicColors().WriteSetting(s_basicKey, table, s_basicCount); }
void ZelSaveBasicColorsRepository() { OpenBasicColors().SaveRepository(); }
void ZelCommitBasicColorsRepository() { OpenBasicColors().Commit(); }
void ZelRollbackBasicColorsRepository() { OpenBasicColors().Rollback(); }

// ---- Custom colours

static ZelSettingRepository& OpenCustomColors() { return *ZelSettingRepository::GetRepository("CColors"); }

void ZelInitializeCustomColorsRepository()
{
    ZelSettingRepository& repository = OpenCustomColors();
    // A full stored table is left alone, so the user's colours survive; anything shorter is
    // replaced by 16 whites.
    if (repository.IsPresent(s_customKey, "int") >= s_customCount) return;
    int white[s_customCount];
    // Every fourth number is 0 and the others 255, so each colour reads 255, 255, 255, 0.
    for (int i = 0; i < s_customCount; ++i) white[i] = i % 4 == 3 ? 0 : 255;
    repository.WriteSetting(s_customKey, white, s_customCount);
    repository.Commit();
}

static ZelSettingRepository& CustomColors()
{
    // As with the basic colours, Initialize has to go through OpenCustomColors to avoid
    // re-entering this static.
    [[maybe_unused]] static const bool isReady = (ZelInitializeCustomColorsRepository(), true);
    return OpenCustomColors();
}

int ZelGetCustomColors(int* table) { return CustomColors().ReadSetting(s_customKey, table, s_customCount); }
// Unlike ZelSetBasicColors, this drops the result of the write, so a caller cannot tell whether it
// was stored.
void ZelSetCustomColors(int* table) { CustomColors().WriteSetting(s_customKey, table, s_customCount); }
void ZelSaveCustomColorsRepository() { OpenCustomColors().SaveRepository(); }
void ZelCommitCustomColorsRepository() { OpenCustomColors().Commit(); }
void ZelRollbackCustomColorsRepository() { OpenCustomColors().Rollback(); }
