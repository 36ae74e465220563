#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/streaming/ZelWqsFormat.h"
#include "platform/framework/ZelResult.h"

#include <bit>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <vector>

class ZelMappingOperator;
class ZelRep;
class ZelStream;
class ZelVizUVRStreamOptions;
class ZelWQSContainer;

namespace zel {
// What an entry of the table of shared objects is; a damaged index must not turn a texture into a material.
enum class SharedKind : unsigned char { Any, Material, TextureImage, Rep };
}

// The rep classes that a stream may carry, in the order that other modules know.
class ZelStreamerClassNames {
public:
    static constexpr int Count = 36;
    const char* operator[](int index) const; // null outside
};

// The binary stream that every rep, primitive, material and image writes itself into and reads itself back from: over
// a growing memory buffer, over a caller's one, or over a stream of a storage (in memory until Commit, or directly).
//
// Writing uses the machine's byte order; reading reverses the bytes when the stream is of the other order. A read past
// the end gives zeros, moves nothing and marks the streamer corrupted for good. One thread at a time.
class ZelStreamer {
public:
    ZelStreamer();
    explicit ZelStreamer(int capacity);
    ZelStreamer(void* buffer, int size); // the buffer stays the caller's; growing moves the data to a buffer of our own
    ZelStreamer(ZelStream* stream, const char* name, int direct);
    virtual ~ZelStreamer(); // closes the stream; what wasn't committed is lost
    ZelStreamer(const ZelStreamer&) = delete;
    ZelStreamer& operator=(const ZelStreamer&) = delete;

    // Buffer and stream
    void Open(ZelStream* stream, const char* name, bool direct);  // of a new streamer, which closes it in any case
    virtual void WriteData(const void* data, unsigned long size); // everything written comes through here
    virtual void PushStat(const char*) {}                         // around groups of writes
    virtual void PopStat() {}
    void Reallocate(int needed); // throws ZelResourceError when memory or the 2 GB of a stream are used up
    HRESULT SetMinSize(int size);
    HRESULT Commit();         // E_FAIL when anything written has not arrived
    HRESULT MakeStandalone(); // brings the data into memory and closes the stream
    void Reset();             // a new pass over the same data; needed before reading back what was just written
    void ResetBuffer();
    HRESULT SetBuffer(char* buffer, int size); // lent
    char* DetachBuffer(); // the caller's now, ended with free unless it was lent; the streamer starts anew
    char* GetBuffer() const { return m_buffer; }
    int GetSize() const { return int(m_size); }
    unsigned int GetPosition() const { return m_position; }
    void SetPosition(unsigned int position); // beyond the size: nothing happens
    const char* GetName() const { return m_name.c_str(); }
    int Compress() { return 0; } // streams are never compressed
    int Decompress() { return 0; }

    // Modes
    int GetVersion() const { return m_version; }
    void SetVersion(int version) { m_version = version; }
    enum Option : unsigned int { BitCodedIntegers = 0x1, AttributeTable = 0x2, BitModeIndices = 0x4, PackedBits = 0x8 };
    unsigned int GetOptions() const { return m_options; }
    void SetOptions(unsigned int options) { m_options = options; }
    static constexpr unsigned char NativeByteOrder = std::endian::native == std::endian::little ? 1 : 0;
    void SetByteOrder(unsigned char tag) { m_byteSwap = (tag != 0) != (NativeByteOrder != 0); } // 0: big-endian data
    void SetByteSwap(bool on) { m_byteSwap = on; }
    bool GetByteSwap() const { return m_byteSwap; }
    void SetPreProcessed(bool on) { m_preProcessed = on; }
    bool GetPreProcessed() const { return m_preProcessed; }
    void SetVizPrimitives(bool on) { m_vizPrimitives = on; } // primitives also stream their compact form
    bool GetVizPrimitives() const { return m_vizPrimitives; }
    void SetNarrowIndices(bool on) { m_narrowIndices = on; } // readers may keep indices in 8 or 16 bits
    bool GetNarrowIndices() const { return m_narrowIndices; }
    void SetTextures(bool on) { m_textures = on; } // else materials write no image
    bool GetTextures() const { return m_textures; }
    void SetUVROptions(ZelVizUVRStreamOptions* options) { m_uvrOptions = options; } // the caller's
    ZelVizUVRStreamOptions* GetUVROptions() const { return m_uvrOptions; }
    void SetCorrupted() { m_corrupted = true; }
    int IsCorrupted() const { return m_corrupted; }

    // The container that owns this streamer, and the other streams in it
    void SetContainer(ZelWQSContainer* container) { m_container = container; }
    ZelWQSContainer* GetContainer() const { return m_container; }
    ZelStreamer* GetStreamer(const char* name); // null when there is none
    ZelStreamer* CreateStreamer(const char* name);

    // Plain values
    void WriteChar(const char v) { Put(v); }
    void WriteUChar(const unsigned char v) { Put(v); }
    void WriteShort(const short v) { Put(v); }
    void WriteUShort(const unsigned short v) { Put(v); }
    void WriteFloat(const float v) { Put(v); }
    void WriteDouble(const double v) { Put(v); }
    void WriteLong(const long v) { Put(int32_t(v)); } // four bytes on every machine
    void WriteULong(const unsigned long v) { Put(uint32_t(v)); }
    void OldWriteInt(const int v) { Put(v); }
    void OldWriteUInt(const unsigned int v) { Put(v); }
    void WriteChar(const char* v, const int n) { PutArray(v, n); }
    void WriteUChar(const unsigned char* v, const int n) { PutArray(v, n); }
    void WriteShort(const short* v, const int n) { PutArray(v, n); }
    void WriteUShort(const unsigned short* v, const int n) { PutArray(v, n); }
    void WriteFloat(const float* v, const int n) { PutArray(v, n); }
    void WriteDouble(const double* v, const int n) { PutArray(v, n); }
    void WriteInt(const int* v, const int n) { PutArray(v, n); }

    void ReadChar(char& v) { v = Get<char>(); }
    void ReadUChar(unsigned char& v) { v = Get<unsigned char>(); }
    void ReadShort(short& v) { v = Get<short>(); }
    void ReadUShort(unsigned short& v) { v = Get<unsigned short>(); }
    void ReadFloat(float& v) { v = Get<float>(); }
    void ReadDouble(double& v) { v = Get<double>(); }
    void ReadLong(long& v) { v = Get<int32_t>(); }
    void ReadULong(unsigned long& v) { v = Get<uint32_t>(); }
    void OldReadInt(int& v) { v = Get<int>(); }
    void ReadChar(char* v, int n) { GetArray(v, n); }
    void ReadUChar(unsigned char* v, int n) { GetArray(v, n); }
    void ReadShort(short* v, int n) { GetArray(v, n); }
    void ReadUShort(unsigned short* v, int n) { GetArray(v, n); }
    void ReadFloat(float* v, int n) { GetArray(v, n); }
    void ReadDouble(double* v, int n) { GetArray(v, n); }
    void ReadInt(int* v, int n) { GetArray(v, n); }
    static void SwapDouble(void* destination, const void* source); // a null source: in place

    // Compact integers: one byte below 255, five for the rest and when forced, so that WriteIntAt can fill in a count
    // afterwards: `at` is the size of the streamer before the forced write.
    void WriteInt(const int v, int force);
    void WriteUInt(const unsigned int v);
    void WriteIntAt(const int v, const int at);
    void WriteString(const char* text); // the length, then the characters; null is empty
    void ReadInt(int& v) { v = int(GetInteger(ZelWqsCompactIntegers)); }
    void ReadUInt(unsigned int& v) { v = GetInteger(ZelWqsCompactUnsigned); }
    void ReadString(std::string& text);

    // Every count that was read passes through here before anything is allocated or looped over: itself when so many
    // items of at least so many bytes can follow, otherwise 0, and the streamer is corrupted.
    int CheckCount(int64_t count, size_t bytesPerItem);
    int CheckIndexCount(int64_t count); // items written with packc

    // Bits fill 32-bit words from bit 0 on; a word stands where its first bit was written, between the other data.
    void WriteBit(unsigned char bit);                // 1 is a 1, everything else a 0
    void WriteBoolean(unsigned char v);              // a bit with packed bits, else a byte
    void WriteBits(unsigned int v, unsigned char n); // up to 32, bit 0 first; without packed bits a byte for each
    unsigned int ReadBit();
    bool ReadBoolean() { return m_options & PackedBits ? ReadBit() : Get<unsigned char>() != 0; }
    void ReadBits(unsigned int& v, unsigned char n);
    unsigned int ReadPackedInt(unsigned int n); // a value in the width of the count n

    // Vertex indices take the width that the vertex count needs: set the same count on both sides before each record.
    void SetNumberOfVertices(int n);
    int GetNumberOfVertices() const { return m_vertexCount; }
    void packc(int i);
    void unpackc(unsigned int& i); // counts travel this way too, so the caller compares the value

    // n indices written with packc, times the stride. One that isn't below the limit becomes 0 and marks the streamer
    // corrupted; the limit is the vertex count unless the values are no vertex numbers.
    static constexpr unsigned int VertexLimit = 0;
    void ReadIndexArray(unsigned int* indices, int n, int stride, unsigned int limit = VertexLimit);
    void ReadBitPackedArray(unsigned char* indices, int n, int stride, unsigned int limit = VertexLimit);
    void ReadBitPackedArray(unsigned short* indices, int n, int stride, unsigned int limit = VertexLimit);
    void ReadBitPackedArray(unsigned int* indices, int n, int stride, unsigned int limit = VertexLimit);

    // Arrays of three floats a vertex, n floats in all; n is not in the stream.
    void WriteVerticesArray(const float* vertices, const int n);
    void ReadVerticesArray(float* vertices, const int n);
    void WriteNormalsArray(const float* normals, const int n); // unit vectors, kept to 1/32767
    void ReadNormalsArray(float* normals, const int n);
    void WriteTexturesArray(const float* coordinates, const int n); // a type byte, then 1, 2 or 3 coordinates a vertex
    void ReadTexturesArray(float* coordinates, const int n, const int type); // the caller has read the type

    // Single unit vectors: as in the arrays of normals, and as two angles with a code of 3 bits
    void EncodeNormal(const float* normal);
    void DecodeNormal(short* normal); // times 32767
    void DecodeNormal(float* normal);
    void EncodePolarVector(const float* vector);
    void EncodePolarVectors(unsigned int n, const float* vectors);
    void DecodePolarVector(float* vector);
    void DecodePolarVectors(unsigned int n, void* raw); // 2n angles, then n codes of a byte each; not decoded

    // Objects with several owners are written once and then named by their index. The writer asks for the index and
    // registers the object when there is none; the reader, when the index is new, reads the object and adds it.
    // Materials and textures that were read live as long as the streamer.
    int GetMultiRefIndex(const void* object) const; // -1 when it is not registered
    int FindRegisteredObject(const void* object) const { return GetMultiRefIndex(object); }
    int RegisterObject(void* object);
    int IsValidIndex(int i); // 0: new, and its place is reserved
    void AddMultiRefObject(void* object, int i, zel::SharedKind kind = zel::SharedKind::Any);
    void* GetMultiRefObject(int i, zel::SharedKind kind = zel::SharedKind::Any) const; // null for another kind

    // For writers of other libraries: what a rep and those below it show. 0 lines, 1 surfaces, 2 both; -1 for a rep
    // that wasn't there when the scene was gone through.
    int PreProcessWQS(ZelRep* rep); // always 0
    int GetWQSClass(const ZelRep* rep) const;

    // Attribute sets: 8 bytes, or the index of an equal one written before
    void WriteAttribute(const ZelGraphicAttributeSet& set);
    void ReadAttribute(ZelGraphicAttributeSet& set);

    // The texture mappings in force; the caller's
    void PushMappingOperator(ZelMappingOperator* mapping) { m_mappings.push_back(mapping); }
    void PopMappingOperator();
    ZelMappingOperator* GetCurrentMappingOperator() const { return m_mappings.empty() ? nullptr : m_mappings.back(); }

    // The class of the rep that follows. Reading gives a new array, or leaves the pointer when no class is named.
    bool WriteClassName(const char* name); // false, and nothing written, for a class that streams don't carry
    void ReadClassName(char*& name);
    int ReadClassIndex(); // the same as the place in _classNames; -1 for a class that isn't there
    static const ZelStreamerClassNames _classNames;

    // Scratch memory that the streamer keeps for the next one who asks
    void* CreateTemporaryBuffer(unsigned int size);
    void ReleaseTemporaryBuffer(void* buffer);

private:
    struct Free {
        void operator()(char* block) const { std::free(block); }
    };
    struct SharedObject {
        void* object = nullptr;
        zel::SharedKind kind = zel::SharedKind::Any;
    };
    struct TemporaryBuffer {
        std::unique_ptr<char[]> memory;
        unsigned int size = 0;
        bool inUse = true;
    };

    template<class T> static T Reversed(T v);
    template<class T> void Put(T v) { WriteData(&v, sizeof v); }
    template<class T> void PutArray(const T* v, int n);
    unsigned int BytesLeft() const { return m_size - (m_rewind ? 0 : m_position); }
    const char* Take(uint64_t count, size_t itemSize);
    template<class T> T Get();
    template<class T> void GetArray(T* v, int64_t n);
    unsigned int GetInteger(int compactSince);
    unsigned int GetSizedInteger();
    void PutSizedInteger(unsigned int v, bool force);
    void Refill();
    void OpenBitWord();
    void PutBits(unsigned int v, unsigned int n);
    int IndexBytes() const;
    void Overwrite(unsigned int at, const void* data, unsigned int size);
    bool Resize(size_t capacity);
    HRESULT CloseStream();
    void ForgetSharedObjects();
    ZelStreamer* Adopt(ZelStreamer* child) const;
    template<class T> void GetNormal(T* normal);
    template<class T> void GetIndices(T* indices, int n, int stride, unsigned int limit);

    // What every read looks at stands first.
    char* m_buffer = nullptr;
    unsigned int m_size = 0, m_position = 0;
    int m_version;
    unsigned int m_options = 0;
    bool m_rewind = true; // the next read starts at 0, so that a streamer just written can be read
    bool m_byteSwap = false, m_corrupted = false;
    bool m_direct = false, m_writeFailed = false, m_preProcessed = false, m_vizPrimitives = true, m_textures = true,
         m_narrowIndices = false;

    unsigned int m_bitWord = 0, m_bitWordPosition = 0;
    int m_bitsLeft = 0; // of the bit word: free ones while writing, unread ones while reading
    int m_vertexCount = 0;
    unsigned char m_indexWidth = 0; // in bits, for bit-mode indices

    unsigned int m_capacity = 0;
    std::unique_ptr<char, Free> m_ownBuffer; // empty while m_buffer is lent
    ZelStream* m_stream = nullptr;           // ours until Close
    std::string m_name;
    ZelWQSContainer* m_container = nullptr;
    ZelVizUVRStreamOptions* m_uvrOptions = nullptr;

    std::vector<unsigned char> m_bytes; // scratch of the array encodings
    std::vector<uint32_t> m_words;
    std::vector<short> m_shorts;
    std::vector<TemporaryBuffer> m_temporaries;

    std::vector<SharedObject> m_shared;
    std::unordered_map<const void*, int> m_sharedIndices;
    std::unordered_map<const ZelRep*, int> m_classes;
    std::vector<ZelGraphicAttributeSet> m_attributes;
    std::unordered_map<uint64_t, int> m_attributeIndices;
    std::vector<ZelMappingOperator*> m_mappings;
    std::vector<unsigned int> m_movedIntegers; // forced integers whose value follows a new bit word
};

template<class T> T ZelStreamer::Reversed(T v)
{
    if constexpr (sizeof(T) == 1)
        return v;
    else if constexpr (sizeof(T) == 2)
        return std::bit_cast<T>(__builtin_bswap16(std::bit_cast<uint16_t>(v)));
    else if constexpr (sizeof(T) == 4)
        return std::bit_cast<T>(__builtin_bswap32(std::bit_cast<uint32_t>(v)));
    else
        return std::bit_cast<T>(__builtin_bswap64(std::bit_cast<uint64_t>(v)));
}

// The one place where reading meets the end of the data.
inline const char* ZelStreamer::Take(uint64_t count, size_t itemSize)
{
    if (m_rewind) {
        m_position = 0;
        m_rewind = false;
    }
    if (count > (m_size - m_position) / itemSize || !m_buffer) {
        if (count == 0) return ""; // nothing asked of an empty streamer
        m_corrupted = true;
        return nullptr;
    }
    const char* data = m_buffer + m_position;
    m_position += static_cast<unsigned int>(count * itemSize);
    return data;
}

template<class T> T ZelStreamer::Get()
{
    const char* data = Take(1, sizeof(T));
    if (!data) return T();
    T v;
    std::memcpy(&v, data, sizeof v);
    return m_byteSwap ? Reversed(v) : v;
}

template<class T> void ZelStreamer::GetArray(T* v, int64_t n)
{
    if (n <= 0) {
        if (n < 0) m_corrupted = true;
        return;
    }
    const char* data = Take(uint64_t(n), sizeof(T));
    if (!data) {
        std::memset(v, 0, size_t(n) * sizeof(T));
        return;
    }
    std::memcpy(v, data, size_t(n) * sizeof(T));
    if (sizeof(T) > 1 && m_byteSwap)
        for (int64_t i = 0; i < n; ++i) v[i] = Reversed(v[i]);
}

template<class T> void ZelStreamer::PutArray(const T* v, int n)
{
    if (n > 0) WriteData(v, size_t(n) * sizeof(T));
}

inline unsigned int ZelStreamer::GetInteger(int compactSince)
{
    if (m_options & BitCodedIntegers) return GetSizedInteger();
    if (m_version < compactSince) return Get<unsigned int>();
    const unsigned char first = Get<unsigned char>();
    return first == 255 ? Get<unsigned int>() : first;
}

inline unsigned int ZelStreamer::ReadBit()
{
    if (m_bitsLeft == 0) Refill();
    const unsigned int bit = m_bitWord & 1;
    m_bitWord >>= 1;
    --m_bitsLeft;
    return bit;
}

inline void ZelStreamer::ReadBits(unsigned int& v, unsigned char n)
{
    v = 0;
    if (n > 32) n = 32;
    if (!(m_options & PackedBits)) {
        for (int i = 0; i < n; ++i) v |= unsigned(Get<unsigned char>() != 0) << i;
        return;
    }
    int taken = 0;
    if (n > m_bitsLeft) {
        taken = m_bitsLeft;
        v = m_bitWord;
        Refill();
    }
    const int rest = n - taken;
    v |= unsigned((m_bitWord & ((uint64_t(1) << rest) - 1)) << taken);
    m_bitWord = unsigned(uint64_t(m_bitWord) >> rest);
    m_bitsLeft -= rest;
}
