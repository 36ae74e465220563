#include "kernel/streaming/ZelWQSContainer.h"

#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/storage/ZelStorage.h"

#include <string_view>

ZelWQSContainer::ZelWQSContainer(const char* name, ZelStorage* storage, unsigned long mode)
    : formatVersion(unsigned(ZelDescribeWqs::GetCurrentVersion())), m_name(name ? name : ""), m_storage(storage),
      m_mode(mode)
{
    m_main = OpenStreamer(m_name.c_str(), !(mode & Read));
    if (mode & Read)
        UnStreamHeader();
    else
        StreamHeader();
}

ZelWQSContainer::~ZelWQSContainer()
{
    m_streamers.clear(); // streams end before the storage that they lie in
    m_main.reset();
    if (m_storage) m_storage->Close();
}

std::unique_ptr<ZelStreamer> ZelWQSContainer::InitStreamer(ZelStream* stream, const char* name)
{
    if (!stream) return nullptr;
    const bool isDirect = !(m_mode & Read) && m_mode & Direct;
    if (!isDirect && !(m_mode & (Read | Memory))) {
        stream->Close();
        return nullptr;
    }
    if (isDirect) stream->SetType(2, 10240);
    auto streamer = std::make_unique<ZelStreamer>(stream, name, isDirect);
    if (m_main) {
        streamer->SetByteSwap(m_main->GetByteSwap());
        streamer->SetVersion(m_main->GetVersion());
    }
    streamer->SetContainer(this);
    return streamer;
}

std::unique_ptr<ZelStreamer> ZelWQSContainer::OpenStreamer(const char* name, int create)
{
    ZelStream* stream = nullptr;
    const std::string_view bytes = name;
    std::vector<unsigned short> wide(bytes.size() + 1);
    for (size_t i = 0; i < bytes.size(); ++i) wide[i] = static_cast<unsigned char>(bytes[i]);
    if (!m_storage || m_storage->OpenStream(wide.data(), create, stream) < 0) return nullptr;
    return InitStreamer(stream, name);
}

ZelStreamer* ZelWQSContainer::GetStreamer(const char* name)
{
    if (!name) return nullptr;
    if (m_main && m_name == name) return m_main.get();
    for (const auto& streamer : m_streamers)
        if (std::string_view(streamer->GetName()) == name) return streamer.get();
    auto opened = OpenStreamer(name, 0);
    return opened ? m_streamers.emplace_back(std::move(opened)).get() : nullptr;
}

ZelStreamer* ZelWQSContainer::CreateStreamer(const char* name)
{
    if (!(m_mode & Write) || !m_storage || !name) return nullptr;
    if (ZelStreamer* const existing = GetStreamer(name)) return existing;
    auto created = OpenStreamer(name, 1);
    return created ? m_streamers.emplace_back(std::move(created)).get() : nullptr;
}

HRESULT ZelWQSContainer::AddChildStreamer(ZelStreamer* streamer)
{
    if (!streamer) return E_FAIL;
    m_streamers.emplace_back(streamer);
    streamer->SetContainer(this);
    return S_OK;
}

HRESULT ZelWQSContainer::StreamHeader()
{
    if (!m_main) return E_FAIL;
    m_main->SetMinSize(10);
    m_main->SetPosition(0);
    if (m_main->GetPosition() != 0) return E_FAIL;
    m_main->WriteUChar(ZelStreamer::NativeByteOrder);
    if (formatVersion >= ZelWqsContainerVersion) m_main->OldWriteUInt(formatVersion);
    m_main->OldWriteUInt(containerVersion);
    return S_OK;
}

HRESULT ZelWQSContainer::UnStreamHeader()
{
    if (!m_main) return E_FAIL;
    m_main->SetPosition(0);
    if (m_main->GetPosition() != 0) return E_FAIL;
    unsigned char byteOrder;
    unsigned long word;
    m_main->ReadUChar(byteOrder);
    m_main->SetByteOrder(byteOrder);
    m_main->ReadULong(word);
    if (formatVersion >= ZelWqsContainerVersionRead) {
        // Container versions are 0 and 1: a larger word is the format version, which older headers don't have.
        const bool hasVersion = word >= ZelWqsContainerVersionRead;
        formatVersion = hasVersion ? unsigned(word) : unsigned(ZelWqsContainerVersionRead);
        if (hasVersion) m_main->ReadULong(word);
        m_main->SetVersion(int(formatVersion));
    }
    containerVersion = unsigned(word);
    return m_main->IsCorrupted() ? E_FAIL : S_OK;
}
