#include "platform/xml/ZelLightXml.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>

#include <csignal>
#include <sys/resource.h>

#include <gtest/gtest.h>

namespace {
class Input : public ZelLightXmlInputStream {
public:
    explicit Input(std::string text, size_t blockSize = 1 << 16) : m_text(std::move(text)), m_blockSize(blockSize) {}
    ptrdiff_t Read(char* buffer, size_t size) override
    {
        const size_t count = std::min({size, m_blockSize, m_text.size() - m_position});
        std::memcpy(buffer, m_text.data() + m_position, count);
        m_position += count;
        return ptrdiff_t(count);
    }

private:
    std::string m_text;
    size_t m_blockSize, m_position = 0;
};

class Output : public ZelLightXmlOutputStream {
public:
    bool Write(const char* data, size_t size) override
    {
        text.append(data, size);
        return true;
    }
    bool Finish() override { return ++finished == 1; }
    std::string text;
    int finished = 0;
};

std::string Written(const ZelLightXmlElementItf& root, bool isIndented = false)
{
    Output output;
    ZelLightXmlOutputFormatter formatter(output);
    ZelLightXmlOutputStream& stream = isIndented ? static_cast<ZelLightXmlOutputStream&>(formatter) : output;
    return ZelLightXmlParser::GetXml(root, stream) && output.finished ? output.text : "failed";
}

ZelLightXmlElement Element(const char* name, const ZelUnicodeString& text = {})
{
    ZelLightXmlElement element;
    element.SetName(name);
    element.SetText(text);
    return element;
}

TEST(ZelLightXml, WhatIsWrittenReadsBackTheSame)
{
    const char* special = "a<b> & \"c\" 'd' ]]>\t\n\r\n \xC3\xA9\xF0\x9F\x98\x80 ";
    ZelLightXmlElement root = Element("scene"), child = Element("child", special);
    child.SetAttributeValue("xsi:type", special);
    child.SetAttributeValue("empty", "replaced");
    child.SetAttributeValue("empty", "");
    root.AddChild(child);
    root.AddChild(Element("l\xC3\xA4nge", "  "));

    for (const bool isIndented : {false, true}) {
        const std::string text = Written(root, isIndented);
        EXPECT_EQ(text.find("\n  <child") != text.npos, isIndented);
        for (const size_t blockSize : {size_t(1), size_t(1 << 16)}) {
            Input input(text, blockSize);
            ZelLightXmlElement read;
            ASSERT_EQ(ZelLightXmlParser::Parse(input, read), 1) << text;
            ASSERT_EQ(read.GetChildCount(), 2u);
            EXPECT_STREQ(read.GetName().ConvertToChar(), "scene");
            EXPECT_STREQ(read.GetChild(0).GetText().ConvertToChar(), special);
            EXPECT_STREQ(read.GetChild(0).GetAttributeValue("xsi:type").ConvertToChar(), special);
            EXPECT_STREQ(read.GetChild(1).GetText().ConvertToChar(), "  ");
            EXPECT_EQ(Written(read, isIndented), text); // a file doesn't grow from one writing to the next
        }
    }
}

TEST(ZelLightXml, AChangedCopyLeavesItsOriginAlone)
{
    ZelLightXmlElement root = Element("root"), child = Element("child", "old");
    root.AddChild(child);
    child.SetText("new");
    ZelLightXmlElement copy;
    copy = root.GetChild(0);
    copy.SetAttributeValue("a", "1");
    root.AddChild(root); // the element as it was

    EXPECT_EQ(Written(root), "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                             "<root><child>old</child><root><child>old</child></root></root>\n");
    EXPECT_STREQ(root.GetChild(7).GetName().ConvertToChar(), "");
}

TEST(ZelLightXml, DamagedAndHostileDocumentsLeaveTheRootAlone)
{
    std::string deep;
    for (int i = 0; i < 100000; ++i) deep += "<a>";
    const std::string texts[] = {"",
                                 "<a><b></a>",
                                 "<a/><b/>",
                                 "<a>&unknown;</a>",
                                 "<!DOCTYPE a [<!ENTITY x \"yy\">]><a>&x;</a>",
                                 "<!DOCTYPE a [<!ENTITY % x SYSTEM \"file:///etc/passwd\"> %x;]><a/>",
                                 "<!DOCTYPE a SYSTEM \"other.dtd\"><a>&x;</a>",
                                 deep};
    for (const std::string& text : texts) {
        ZelLightXmlElement root = Element("kept");
        Input input(text);
        EXPECT_EQ(ZelLightXmlParser::Parse(input, root), 0) << text.substr(0, 100);
        EXPECT_STREQ(root.GetName().ConvertToChar(), "kept");
    }
    ZelLightXmlElement root = Element("kept");
    ZelLightXmlInputFile missing("/nowhere/scene.xml");
    EXPECT_EQ(ZelLightXmlParser::Parse(missing, root), 0);
}

TEST(ZelLightXml, WhatNoReaderWouldAcceptIsntWritten)
{
    const unsigned short control[] = {'a', 0, 'b'}, half[] = {0xD800, 'a'};
    ZelUnicodeString withControl, withHalf;
    withControl.BuildFromUCChar(control, 3);
    withHalf.BuildFromUCChar(half, 2);

    EXPECT_EQ(Written(ZelLightXmlElement()), "failed");
    EXPECT_EQ(Written(Element("two words")), "failed");
    EXPECT_EQ(Written(Element("a", "\x01")), "failed");
    EXPECT_EQ(Written(Element("a", withControl)), "failed");
    EXPECT_EQ(Written(Element("a", withHalf)), "failed");
    EXPECT_EQ(Written(Element("a", "\xFF")), "failed");
    ZelLightXmlElement nested = Element("a");
    for (int i = 0; i < 1000; ++i) {
        ZelLightXmlElement outer = Element("a");
        outer.AddChild(nested);
        nested = outer;
    }
    EXPECT_EQ(Written(nested), "failed");
    EXPECT_NE(Written(nested.GetChild(0)), "failed");
}

TEST(ZelLightXml, AFileIsReplacedAsAWholeOrNotAtAll)
{
    const std::filesystem::path folder = testing::TempDir() + "/ZelLightXmlTest";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directory(folder);
    const std::string path = folder / "scene.xml";
    const auto content = [&] {
        std::stringstream text;
        text << std::ifstream(path).rdbuf();
        return text.str();
    };
    const auto write = [&](const ZelLightXmlElementItf& root) {
        ZelLightXmlOutputFile file(path.c_str());
        return ZelLightXmlParser::GetXml(root, file);
    };

    const ZelLightXmlElement root = Element("old", "text");
    ASSERT_EQ(write(root), 1);
    EXPECT_EQ(content(), Written(root));
    const std::string old = content();

    EXPECT_EQ(write(Element("")), 0);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit full{1000, limit.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full); // a disk without room for more
    EXPECT_EQ(write(Element("new", std::string(3000, 'x').c_str())), 0);
    EXPECT_EQ(write(Element("new", std::string(300000, 'x').c_str())), 0);
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, handler);

    EXPECT_EQ(content(), old);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1); // nothing left beside it
    ZelLightXmlElement read;
    ZelLightXmlInputFile input(path.c_str());
    EXPECT_EQ(ZelLightXmlParser::Parse(input, read), 1);
    EXPECT_EQ(Written(read), old);
}
}
