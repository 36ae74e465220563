#include "platform/commands/ZelRecord.h"

#include <cstring>

static ZelRecord*& MainRecord()
{
    static ZelRecord* main = new ZelRecord;
    return main;
}

ZelRecord::ZelRecord(int mode, int softwareLevel) : m_mode(mode), m_softwareLevel(softwareLevel) {}

ZelRecord* ZelRecord::GetMain() { return MainRecord(); }
void ZelRecord::SetMain(ZelRecord* record) { MainRecord() = record; }
bool ZelRecord::IsRecording() { return MainRecord() && MainRecord()->RecordMod() != 0; }

void ZelRecord::GetSoftwareRecordLevel(const char* key, int* level) const
{
    if (m_softwareLevel != -1 && level && key && !std::strcmp(key, "UQDRecordLevel")) *level = m_softwareLevel;
}
