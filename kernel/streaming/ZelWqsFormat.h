// Versions, settings and access modes of the Wqs format.
#pragma once

#include <cstdint>

// The versions at which something in the data changed. Readers follow the version of the data, writers the one that
// they write.
enum ZelWqsVersion : int {
    ZelWqsCompactIntegers = 1100600, // integers of 1 or 5 bytes, indices of one byte, class tags
    ZelWqsHeaderPart = 1101000,
    ZelWqsCodedNormals = 1101230,         // a code for each normal in place of a sign bit
    ZelWqsContainerVersionRead = 1101310, // the container header is read with a version word ...
    ZelWqsContainerVersion = 1101320,     // ... and from here on written with it
    ZelWqsMainDataStream = 1101340,       // a part's data lie in a stream of their own
    ZelWqsCompactUnsigned = 1101410,      // the same form for unsigned integers
    ZelWqsLowestTarget = 1101430,         // the oldest version that is written on demand
    ZelWqsCurrentVersion = 1101910
};

// What a scene is written with; a type of its own, so that it is never taken for the size of a memory image.
struct ZelSettingWqs {
    enum Bit : uint32_t { ShowAndNoShow = 0x08, Keep3DCustomRep = 0x10, Lineic = 0x20, ShowFreeMode = 0x40 };
    uint32_t word = 7;

    constexpr ZelSettingWqs() = default;
    explicit constexpr ZelSettingWqs(uint32_t word) : word(word) {}
    constexpr bool Has(Bit bit) const { return word & bit; }
    friend constexpr bool operator==(const ZelSettingWqs&, const ZelSettingWqs&) = default;
};

enum ZelVizWQSAccessMode { ZelWqsDirect = 16, ZelWqsMemory = 32 }; // straight into the streams, or at commit
using ZelVizTargetWQS = uint32_t;                                  // a version to write for

// What the objects of a scene are asked to write; bits without a name pass through.
class ZelWQSSetting {
public:
    explicit ZelWQSSetting(int word) : m_word(word) {}
    explicit ZelWQSSetting(const ZelWQSSetting* other) : m_word(other ? other->m_word : 0) {}
    virtual ~ZelWQSSetting() = default;

    void SetSetting(int word) { m_word = word; }
    int GetSetting() const { return m_word; }

    void SetEdgesFlag(int on) { Set(0x001, on); }
    void SetTextureFlag(int on) { Set(0x002, on); }
    void SetAxisFlag(int on) { Set(0x004, on); }
    void SetShowAndNoShowFlag(int on) { Set(0x008, on); } // hidden reps too
    void SetNo3DCustomRepFlag(int on) { Set(0x010, on); }
    void SetLineicFlag(int on) { Set(0x040, on); }
    void SetNoLodsFlag(int on) { Set(0x080, on); }
    void SetNoIsoparsFlag(int on) { Set(0x100, on); }
    void Set2DLineicFlag(int on) { Set(0x200, on); } // only kept
    void SetShowFreeModeFlag(int on) { Set(0x400, on); }

    int GetEdgesFlag() const { return Get(0x001); }
    int GetTextureFlag() const { return Get(0x002); }
    int GetAxisFlag() const { return Get(0x004); }
    int GetShowAndNoShowFlag() const { return Get(0x008); }
    int GetNo3DCustomRepFlag() const { return Get(0x010); }
    int GetLineicFlag() const { return Get(0x040); }
    int GetNoLodsFlag() const { return Get(0x080); }
    int GetNoIsoparsFlag() const { return Get(0x100); }
    int Get2DLineicFlag() const { return Get(0x200); }
    int GetShowFreeModeFlag() const { return Get(0x400); }

private:
    void Set(int bit, int on) { m_word = on ? m_word | bit : m_word & ~bit; }
    int Get(int bit) const { return (m_word & bit) != 0; }
    int m_word;
};
