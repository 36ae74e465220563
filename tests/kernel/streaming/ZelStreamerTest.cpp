#include "kernel/streaming/ZelStreamer.h"

#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "platform/framework/ZelError.h"
#include "platform/storage/ZelStorage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <map>
#include <thread>

namespace {

// A stream on a disk of limited size.
struct Disk {
    std::string data;
    size_t space = 1000000;
    uint64_t claimedSize = 0;
    bool isOpen = false;
};

class DiskStream : public ZelStream {
public:
    explicit DiskStream(Disk& disk) : m_disk(disk) { disk.isOpen = true; }
    HRESULT Read(void* buffer, uint64_t count, uint64_t& done) override
    {
        done = std::min<uint64_t>(count, m_disk.data.size() - m_position);
        m_disk.data.copy(static_cast<char*>(buffer), done, m_position);
        m_position += done;
        return S_OK;
    }
    HRESULT Write(const void* buffer, uint64_t count, uint64_t& done) override
    {
        done = std::min<uint64_t>(count, m_disk.space - std::min(m_disk.space, m_position));
        m_disk.data.resize(std::max(m_disk.data.size(), m_position + done));
        m_disk.data.replace(m_position, done, static_cast<const char*>(buffer), done);
        m_position += done;
        return done == count ? S_OK : E_FAIL;
    }
    HRESULT Seek(int64_t offset, int, uint64_t* position) override
    {
        m_position = size_t(offset);
        if (position) *position = m_position;
        return S_OK;
    }
    HRESULT SetSize(uint64_t) override { return STG_E_UNIMPLEMENTEDFUNCTION; }
    HRESULT Stat(tagSTATSTG& record, int) override
    {
        record.size = m_disk.claimedSize ? m_disk.claimedSize : m_disk.data.size();
        return S_OK;
    }
    HRESULT Close() override
    {
        m_disk.isOpen = false;
        delete this;
        return S_OK;
    }

private:
    Disk& m_disk;
    size_t m_position = 0;
};

// A storage of streams only; the names are narrowed.
class DiskStorage : public ZelStorage {
public:
    explicit DiskStorage(std::map<std::string, Disk>& disks) : m_disks(disks) {}
    HRESULT OpenStream(const unsigned short* name, int create, ZelStream*& out) override
    {
        std::string narrow;
        while (*name) narrow += char(*name++);
        if (!create && !m_disks.count(narrow)) return E_FAIL;
        out = new DiskStream(m_disks[narrow]);
        return S_OK;
    }
    HRESULT OpenStorage(const unsigned short*, int, ZelStorage*&) override { return E_FAIL; }
    int EnumElements(tagSTATSTG&, int) override { return 1; }
    HRESULT Stat(tagSTATSTG&, int) override { return S_OK; }
    HRESULT Commit() override { return S_OK; }
    HRESULT Close(int) override
    {
        delete this;
        return S_OK;
    }

private:
    std::map<std::string, Disk>& m_disks;
};

void writeSample(ZelStreamer& s)
{
    s.WriteInt(0, 1);
    s.WriteBit(0);
    s.WriteFloat(1.5f);
    s.WriteBit(1);
    s.WriteIntAt(7, 0);
}

void expectSample(ZelStreamer& s)
{
    int i;
    float f;
    s.ReadInt(i);
    const unsigned int first = s.ReadBit();
    s.ReadFloat(f);
    EXPECT_EQ(i, 7);
    EXPECT_EQ(first, 0u);
    EXPECT_EQ(f, 1.5f);
    EXPECT_EQ(s.ReadBit(), 1u);
    EXPECT_FALSE(s.IsCorrupted());
}

TEST(ZelStreamer, FillsAStreamAtCommitOrAsItGoes)
{
    for (const int direct : {0, 1}) {
        Disk disk;
        {
            ZelStreamer s(new DiskStream(disk), "Name", direct);
            EXPECT_EQ(s.SetMinSize(10), S_OK);
            writeSample(s);
            EXPECT_EQ(disk.data.size(), direct ? 13u : 0u);
            EXPECT_EQ(s.Commit(), S_OK);
            EXPECT_FALSE(disk.isOpen);
        }
        ZelStreamer reader(new DiskStream(disk), "Name", 0);
        EXPECT_EQ(reader.MakeStandalone(), S_OK);
        EXPECT_FALSE(disk.isOpen);
        expectSample(reader);

        Disk other;
        ZelStreamer turned(new DiskStream(other), nullptr, direct);
        writeSample(turned);
        EXPECT_EQ(turned.MakeStandalone(), S_OK);
        turned.Reset();
        expectSample(turned);
    }
}

TEST(ZelStreamer, ReachesItsNeighboursThroughTheContainer)
{
    std::map<std::string, Disk> disks;
    {
        ZelWQSContainer writing("MAIN", new DiskStorage(disks), ZelWQSContainer::Write | ZelWQSContainer::Direct);
        ZelStreamer* const main = writing.GetStreamer("MAIN");
        main->SetOptions(ZelStreamer::BitModeIndices | ZelStreamer::PackedBits);
        main->SetNumberOfVertices(9);
        EXPECT_EQ(main->GetStreamer("Faces"), nullptr);
        ZelStreamer* const faces = main->CreateStreamer("Faces");
        EXPECT_EQ(main->CreateStreamer("Faces"), faces);
        faces->packc(5);
        EXPECT_EQ(faces->GetSize(), 4); // in bits, as the main stream does it
        EXPECT_EQ(faces->GetNumberOfVertices(), 9);
    }
    EXPECT_EQ(disks["MAIN"].data.size(), 9u);
    EXPECT_FALSE(disks["Faces"].isOpen);
    EXPECT_EQ(ZelStreamer().CreateStreamer("Faces"), nullptr);

    // A header of the other byte order holds for the streams beside it.
    disks["MAIN"].data = std::string("\0\0\x10\xCE\x96\0\0\0\1", 9);
    disks["Faces"].data = std::string("\0\0\0\7", 4);
    ZelWQSContainer reading("MAIN", new DiskStorage(disks), ZelWQSContainer::Read);
    EXPECT_EQ(reading.formatVersion, 1101462u);
    EXPECT_EQ(reading.containerVersion, 1u);
    ZelStreamer* const faces = reading.GetStreamer("MAIN")->GetStreamer("Faces");
    int value;
    faces->OldReadInt(value);
    EXPECT_EQ(value, 7);
    EXPECT_EQ(faces->GetVersion(), 1101462);
}

TEST(ZelStreamer, ReportsAFullDisk)
{
    Disk disk;
    disk.space = 10;
    ZelStreamer buffered(new DiskStream(disk), "", 0);
    writeSample(buffered);
    EXPECT_EQ(buffered.Commit(), E_FAIL);
    disk.space = 100;
    EXPECT_EQ(buffered.Commit(), S_OK); // the stream is still there for another attempt
    EXPECT_EQ(disk.data, std::string(buffered.GetBuffer(), 13));

    Disk full;
    full.space = 10;
    ZelStreamer direct(new DiskStream(full), "", 1);
    writeSample(direct);
    EXPECT_EQ(direct.Commit(), E_FAIL);
    EXPECT_FALSE(full.isOpen);
}

TEST(ZelStreamer, AStreamThatGivesLessThanItsSizeIsCorrupted)
{
    for (const uint64_t size : {uint64_t(4), uint64_t(INT_MAX) + 5}) {
        Disk disk;
        disk.data = "ab";
        disk.claimedSize = size;
        ZelStreamer s(new DiskStream(disk), "", 0);
        EXPECT_TRUE(s.IsCorrupted());
        EXPECT_LE(s.GetSize(), 2);
        int i;
        s.OldReadInt(i);
        EXPECT_EQ(i, 0);
    }
}

TEST(ZelStreamer, LeavesALentBufferToItsOwner)
{
    char lent[] = "abcd";
    ZelStreamer s(lent, 4);
    s.WriteChar('x');
    EXPECT_STREQ(lent, "xbcd"); // there is room in it
    const std::string more(100, 'y');
    s.WriteChar(more.data(), 100);
    EXPECT_STREQ(lent, "xbcd");
    EXPECT_EQ(std::string(s.GetBuffer(), size_t(s.GetSize())), "x" + more);

    char* const taken = s.DetachBuffer();
    EXPECT_EQ(taken[100], 'y');
    std::free(taken);
    s.WriteChar('z');
    EXPECT_EQ(s.GetSize(), 1);

    EXPECT_EQ(s.SetBuffer(nullptr, 4), E_FAIL);
    EXPECT_EQ(s.GetSize(), 1);
    EXPECT_EQ(s.SetBuffer(lent, 4), S_OK);
    s.SetPosition(4);
    s.WriteDouble(1);
    char* const grown = s.DetachBuffer();
    EXPECT_NE(grown, lent);
    std::free(grown);
}

TEST(ZelStreamer, RefusesToGrowBeyondWhatItsSizesCanSay)
{
    ZelStreamer s;
    s.WriteChar(1);
    try {
        s.WriteData("", INT_MAX);
        ADD_FAILURE();
    } catch (const ZelResourceError& error) {
        EXPECT_EQ(error.GetCode(), 0x20001u);
    }
    EXPECT_EQ(s.GetSize(), 1);
}

TEST(ZelDescribeWqs, AScopeKeepsItsChangesToItsThread)
{
    {
        const ZelDescribeWqs::Scope writing;
        ZelDescribeWqs::SetCurrentVersion(1101430);
        const ZelDescribeWqs describe(ZelSettingWqs(8));
        EXPECT_EQ(ZelStreamer().GetVersion(), 1101430);
        EXPECT_EQ(ZelDescribeWqs::GetSetting(), ZelSettingWqs(7));
        EXPECT_EQ(ZelDescribeWqs::GetShowNoshowFlag(), 1u);
        std::thread([] { EXPECT_EQ(ZelStreamer().GetVersion(), 1101910); }).join();
    }
    EXPECT_EQ(ZelStreamer().GetVersion(), 1101910);
    EXPECT_EQ(ZelDescribeWqs::GetShowNoshowFlag(), 0u);
}
}
