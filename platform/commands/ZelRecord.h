#pragma once

// Whether the session is being captured or replayed. Many callers ask once and keep the answer for the process.
class ZelRecord {
public:
    explicit ZelRecord(int mode = 0, int softwareLevel = -1); // level -1: the recording has none
    static ZelRecord* GetMain();            // an idle object, made on first use; null only after SetMain(nullptr)
    static void SetMain(ZelRecord* record); // for tests; not owned
    static bool IsRecording();              // the main one captures or replays

    int IsCapture() const { return m_mode == 1; }
    int IsReplay() const { return m_mode == 2; }
    int RecordMod() const { return m_mode; }                        // 0 idle, 1 capture, 2 replay
    void GetSoftwareRecordLevel(const char* key, int* level) const; // "UQDRecordLevel"; *level stays when there is none

private:
    int m_mode;
    int m_softwareLevel;
};
