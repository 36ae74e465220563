#include "kernel/settings/ZelLinetypes.h"

#include "kernel/render/ZelVizDisplayContext.h"
#include "kernel/settings/LinetypeTable.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "platform/settings/ZelSettingRepository.h"

#include <algorithm>

namespace {
constexpr int s_count = zel::LinetypeTable::count;

// One lock stands for a whole table; its name needs no value of its own.
int GetLock(ZelSettingRepository& repository, const char* name)
{
    char lock = 'V';
    repository.GetLock(name, lock);
    return static_cast<signed char>(lock);
}
int SetLock(ZelSettingRepository& repository, const char* name, int lock)
{
    return lock ? repository.Lock(name) : repository.Unlock(name);
}
}

const ZelVizDisplayContext* ZelGetCurrentDisplayContext()
{
    const ZelVizViewer* viewer = ZelVizViewer::GetCurrentViewer();
    return viewer ? viewer->GetDisplayContext() : nullptr;
}

// ---- Line types

static ZelSettingRepository& Linetypes()
{
    static ZelSettingRepository* const repository = ZelSettingRepository::GetRepository("LinetypeRepository");
    return *repository;
}

static zel::LinetypeTable ReadLinetypes()
{
    zel::LinetypeTable table;
    Linetypes().ReadSetting("Pattern", table.patterns, s_count);
    Linetypes().ReadSetting("Ratio", table.ratios, s_count);
    Linetypes().ReadSetting("Type", table.types, s_count);
    Linetypes().ReadSetting("NbSeg", table.segmentCounts, s_count);
    Linetypes().ReadSetting("DefSeg", table.segments[0], s_count * zel::LinetypeTable::longest);
    for (unsigned int& segmentCount : table.segmentCounts)
        segmentCount = std::min(segmentCount, unsigned(zel::LinetypeTable::longest));
    return table;
}

static zel::LinetypeTable& LinetypeTable()
{
    static zel::LinetypeTable table = ReadLinetypes();
    return table;
}

static bool WriteWords(const zel::LinetypeTable& table)
{
    return Linetypes().WriteSetting("Pattern", table.patterns, s_count) == s_count &&
           Linetypes().WriteSetting("Ratio", table.ratios, s_count) == s_count &&
           Linetypes().WriteSetting("Type", table.types, s_count) == s_count;
}

static bool WriteSegments(const zel::LinetypeTable& table)
{
    constexpr int all = s_count * zel::LinetypeTable::longest;
    return Linetypes().WriteSetting("NbSeg", table.segmentCounts, s_count) == s_count &&
           Linetypes().WriteSetting("DefSeg", table.segments[0], all) == all;
}

// The table changes only with the repository, and the repository whole or not at all.
static void Replace(const zel::LinetypeTable& changed, bool (*write)(const zel::LinetypeTable&))
{
    if (ZelGetLockLinetype() != 'V') return;
    if (write(changed))
        LinetypeTable() = changed;
    else
        write(LinetypeTable());
}

void ZelGetLinetype(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* type,
                    ZelVizDisplayContext* context)
{
    if (context)
        context->GetLinetype(index, pattern, ratio, type);
    else
        LinetypeTable().Get(index, pattern, ratio, type);
}

void ZelSetLinetype(int index, unsigned short pattern, unsigned short ratio, unsigned short type)
{
    if (index <= zel::LinetypeTable::fixed || index > s_count) return;
    zel::LinetypeTable changed = LinetypeTable();
    changed.Set(index, pattern, ratio, type);
    Replace(changed, WriteWords);
}

float* ZelGetLinetypeSegments(int index, unsigned int* count)
{
    const ZelVizDisplayContext* context = ZelGetCurrentDisplayContext();
    if (!context) return LinetypeTable().CopySegments(index, count);
    float* segments;
    context->GetLinetypeSegments(index, count, &segments);
    return segments;
}

void ZelSetLinetypeSegments(int index, unsigned int count, const float* segments)
{
    if (index <= zel::LinetypeTable::fixed || index > s_count) return;
    zel::LinetypeTable changed = LinetypeTable();
    changed.SetSegments(index, count, segments);
    Replace(changed, WriteSegments);
}

int ZelSetModifyLineFont()
{
    const unsigned int one = 1;
    Linetypes().WriteSetting("Font", &one, 1);
    return 1;
}

int ZelSetLockLinetype(int lock) { return SetLock(Linetypes(), "Linetype", lock); }
int ZelGetLockLinetype() { return GetLock(Linetypes(), "Linetype"); }

void ZelInitializeLinetypeRepository(int mode)
{
    if (mode == 2) Linetypes().ResetToAdminValues();
    LinetypeTable() = ReadLinetypes();
}
void ZelSaveLinetypeRepository() { Linetypes().SaveRepository(); }
void ZelCommitLinetypeRepository() { Linetypes().Commit(); }
void ZelRollbackLinetypeRepository()
{
    Linetypes().Rollback();
    LinetypeTable() = ReadLinetypes();
}
ZelSettingRepository* ZelGetLinetypeRepository() { return &Linetypes(); }

// ---- Thicknesses

static ZelSettingRepository& Thicknesses()
{
    static ZelSettingRepository* const repository = ZelSettingRepository::GetRepository("ThicknessRepository");
    return *repository;
}

namespace {
struct ThicknessTable { // thickness n at n - 1
    static constexpr int changeable = 55;
    int pixels[s_count];
    float millimetres[s_count];

    ThicknessTable()
    {
        for (int i = 0; i < s_count; ++i) {
            const int width = i < 8 ? i : i < changeable ? 0 : i - changeable;
            pixels[i] = width + 1;
            millimetres[i] = zel::LinetypeTable::thicknesses[width];
        }
        Thicknesses().ReadSetting("Pixel", pixels, changeable);
        Thicknesses().ReadSetting("MM", millimetres, changeable);
    }
};
}

static ThicknessTable& Table()
{
    static ThicknessTable table;
    return table;
}

// The array that changes, under its key.
template<class T> static void SetThickness(T (&values)[s_count], const char* key, int index, T value)
{
    if (index < 1 || index > ThicknessTable::changeable || ZelGetLockThickness() != 'V') return;
    T changed[ThicknessTable::changeable];
    std::copy_n(values, ThicknessTable::changeable, changed);
    changed[index - 1] = value;
    if (Thicknesses().WriteSetting(key, changed, ThicknessTable::changeable) >= 0) values[index - 1] = value;
}

float ZelGetMMThickness(int index, int fromViewer)
{
    const ZelVizDisplayContext* context = fromViewer ? ZelGetCurrentDisplayContext() : nullptr;
    if (context) return context->GetThicknessInMM(index);
    return index >= 1 && index <= s_count ? Table().millimetres[index - 1] : zel::LinetypeTable::thicknesses[0];
}

int ZelGetPixelThickness(int index, int fromViewer)
{
    const ZelVizDisplayContext* context = fromViewer ? ZelGetCurrentDisplayContext() : nullptr;
    if (context) return context->GetThicknessInPixel(index);
    return index >= 1 && index <= s_count ? Table().pixels[index - 1] : 1;
}

void ZelSetMMThickness(int index, float millimetres) { SetThickness(Table().millimetres, "MM", index, millimetres); }
void ZelSetPixelThickness(int index, int pixels) { SetThickness(Table().pixels, "Pixel", index, pixels); }

int ZelSetLockThickness(int lock) { return SetLock(Thicknesses(), "Pixel", lock); }
int ZelGetLockThickness() { return GetLock(Thicknesses(), "Pixel"); }

void ZelInitializeThicknessRepository(int mode)
{
    if (mode == 2) Thicknesses().ResetToAdminValues();
    Table() = ThicknessTable();
}
void ZelSaveThicknessRepository() { Thicknesses().SaveRepository(); }
void ZelCommitThicknessRepository() { Thicknesses().Commit(); }
void ZelRollbackThicknessRepository()
{
    Thicknesses().Rollback();
    Table() = ThicknessTable();
}
ZelSettingRepository* ZelGetThicknessRepository() { return &Thicknesses(); }
