#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

namespace {
constexpr unsigned char LongForm = 255; // announces four bytes

enum SizeClass { Forced, OneByte, TwoBytes, FourBytes }; // of bit-coded integers
}

void ZelStreamer::SwapDouble(void* destination, const void* source)
{
    uint64_t bits;
    std::memcpy(&bits, source ? source : destination, sizeof bits);
    bits = Reversed(bits);
    std::memcpy(destination, &bits, sizeof bits);
}

void ZelStreamer::WriteInt(const int v, int force)
{
    if (m_options & BitCodedIntegers) {
        PutSizedInteger(unsigned(v), force != 0);
    } else if (!force && unsigned(v) < LongForm) {
        Put(static_cast<unsigned char>(v));
    } else {
        unsigned char bytes[5] = {LongForm};
        std::memcpy(bytes + 1, &v, sizeof v);
        WriteData(bytes, sizeof bytes);
    }
}

void ZelStreamer::WriteUInt(const unsigned int v)
{
    if (m_version >= ZelWqsCompactUnsigned || m_options & BitCodedIntegers)
        WriteInt(int(v), 0);
    else
        Put(v);
}

void ZelStreamer::WriteIntAt(const int v, const int at)
{
    if (at < 0) return;
    unsigned int value = unsigned(at);
    if (!(m_options & BitCodedIntegers))
        value += 1;
    else if (std::find(m_movedIntegers.begin(), m_movedIntegers.end(), value) != m_movedIntegers.end())
        value += m_options & PackedBits ? 4 : 2;
    Overwrite(value, &v, sizeof v);
}

void ZelStreamer::PutSizedInteger(unsigned int v, bool force)
{
    const unsigned int start = m_position;
    const SizeClass size = force ? Forced : v < 255 ? OneByte : v < 65535 ? TwoBytes : FourBytes;
    WriteBits(size, 2);
    if (force && m_position != start) m_movedIntegers.push_back(start); // the size itself took bytes
    if (size == OneByte)
        Put(static_cast<unsigned char>(v));
    else if (size == TwoBytes)
        Put(static_cast<unsigned short>(v));
    else
        Put(v);
}

unsigned int ZelStreamer::GetSizedInteger()
{
    unsigned int size;
    ReadBits(size, 2);
    return size == OneByte ? Get<unsigned char>() : size == TwoBytes ? Get<unsigned short>() : Get<unsigned int>();
}

void ZelStreamer::WriteString(const char* text)
{
    const int length = text ? int(std::strlen(text)) : 0;
    WriteInt(length, 0);
    PutArray(text, length);
}

void ZelStreamer::ReadString(std::string& text)
{
    int length;
    ReadInt(length);
    text.resize(size_t(CheckCount(length, 1)));
    GetArray(text.data(), int64_t(text.size()));
}

int ZelStreamer::CheckCount(int64_t count, size_t bytesPerItem)
{
    if (count >= 0 && uint64_t(count) <= BytesLeft() / std::max<size_t>(bytesPerItem, 1)) return int(count);
    m_corrupted = true;
    return 0;
}
