/*
 * Serves six settings from a cache in memory that stands in front of the VisualizationCluster
 * repository. Getters read only the cache, which the first access fills from the repository.
 * Setters write to the repository first and change the cache only when that worked, so a refused
 * value is never seen by a getter. Rollback and the reset to administrator values change the
 * repository underneath, and therefore read the cache afresh afterwards.
 */
#include "kernel/settings/ZelClusterSettings.h"

#include "platform/settings/ZelSettingRepository.h"

#include <atomic>

namespace {
// Each enumerator is the index of its key in s_keys and of its value in the cache, so both lists
// must keep the same order. Count must stay last because it sizes the arrays and bounds the loops.
enum Setting { FrustumCulling, PixelCulling, LODMode, MasterRendering, StartupMouseMode, StartupOverlayMode, Count };
constexpr const char* s_keys[Count] = {"ClusterFrustumCulling",   "ClusterPixelCulling",
                                       "ClusterLODMode",          "ClusterMasterRendering",
                                       "ClusterStartupMouseMode", "ClusterStartupOverlayMode"};

ZelSettingRepository& Repository()
{
    static ZelSettingRepository* const repository = ZelSettingRepository::GetRepository("VisualizationCluster");
    return *repository;
}

struct Values {
    // Atomics let threads read and write single settings without a lock; the six values together
    // are not one snapshot, so a reader during Read may see old and new ones mixed.
    std::atomic<int> all[Count];
    Values() { Read(); }
    void Read()
    {
        for (int i = 0; i < Count; ++i) {
            // Reset for each key, so a read that leaves it untouched yields 0, \"not set\", and
            // not the previous key's value.
            unsigned int value = 0;
            Repository().ReadSetting(s_keys[i], &value, 1);
            all[i] = int(value);
        }
    }
};
Values& Cache()
{
    // Built on first use, and C++ lets just one thread run the constructor while others wait for
    // it.
    static Values values;
    return values;
}

int Get(Setting setting) { return Cache().all[setting]; }
void Set(Setting setting, int value)
{
    const unsigned int stored = unsigned(value);
    // An answer of -1 means the write failed, and the cache then keeps the old value.
    if (Repository().WriteSetting(s_keys[setting], &stored, 1) != -1) Cache().all[setting] = value;
}
}

int ZelGetClusterFrustumCulling() { return Get(FrustumCulling); }
int ZelGetClusterMasterRendering() { return Get(MasterRendering); }
int ZelGetClusterStartupMouseMode() { return Get(StartupMouseMode); }
int ZelGetClusterStartupOverlayMode() { return Get(StartupOverlayMode); }
void ZelSetClusterFrustumCulling(int value) { Set(FrustumCulling, value); }
void ZelSetClusterMasterRendering(int value) { Set(MasterRendering, value); }
void ZelSetClusterStartupMouseMode(int value) { Set(StartupMouseMode, value); }
void ZelSetClusterStartupOverlayMode(int value) { Set(StartupOverlayMode, value); }

ZelClusterPixelCullingMode ZelGetClusterPixelCulling() { return ZelClusterPixelCullingMode(Get(PixelCulling)); }
ZelClusterLODMode ZelGetClusterLODMode() { return ZelClusterLODMode(Get(LODMode)); }
void ZelSetClusterPixelCulling(ZelClusterPixelCullingMode mode) { Set(PixelCulling, mode); }
void ZelSetClusterLODMode(ZelClusterLODMode mode) { Set(LODMode, mode); }

void ZelInitializeClusterRepository(int mode)
{
    if (mode == 1) {
        // Set updates the cache along with the repository, so this branch can return without
        // reading again.
        for (int i = 0; i < Count; ++i) Set(Setting(i), 0);
        Repository().SaveRepository();
        return;
    }
    if (mode == 2) Repository().ResetToAdminValues();
    // Reached for mode 2 after the reset, and for any mode other than 1 as a plain reload.
    Cache().Read();
}
void ZelSaveClusterRepository() { Repository().SaveRepository(); }
void ZelCommitClusterRepository() { Repository().Commit(); }
void ZelRollbackClusterRepository()
{
    Repository().Rollback();
    Cache().Read();
}
