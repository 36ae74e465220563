#pragma once

#include "platform/threads/ZelMutex.h"

#include <cstdint>
#include <vector>

// What culling threads tell each other about a rep that they share: one set of entries for each walk under way, one
// entry for each occurrence of the rep in it. Callers hold the mutex around everything here.
class ZelMPRenderingFlags {
public:
    struct Entry {
        int32_t stamp = 0;
        uint32_t count : 31 = 0;
        uint32_t isShared : 1 = 0; // the rep, a bag, hands its children to all who enter
    };
    static constexpr int MaxEntries = 1 << 24; // occurrences multiply at each level of shared bags

    // Makes room for the entry (both count from 1); 0 for numbers out of range.
    int checkStructure(int set, int entry);
    Entry& GetEntry(int set, int entry) { return m_sets[set - 1][entry - 1]; }
    void AddFlagSet(int set, int count); // appends entries
    int GetNbFlagSet(int set) const;     // the set's entries; 0 for the first set
    void CleanFlags(int count);          // removes the last sets

    ZelMutex& GetMutex() { return m_mutex; }

private:
    std::vector<std::vector<Entry>> m_sets{std::vector<Entry>(1)};
    ZelMutex m_mutex;
};
