#include "kernel/core/ZelVizBaseCodeExtension.h"
#include "kernel/core/ZelVizBaseCodeExtensionID.h"

#include <gtest/gtest.h>
#include <optional>
#include <thread>

namespace {

int s_alive = 0;
ZelVizBaseCodeExtensionID s_protocol(nullptr, nullptr, "TestWriting", nullptr);

class Writer : public ZelVizBaseCodeExtension {
public:
    Writer() { ++s_alive; }
    ~Writer() override { --s_alive; }
    ZelVizBaseCodeExtensionID* GetID() override { return GetIDFor(s_protocol); }
    static ZelVizBaseCodeExtension* Create() { return new Writer; }
};

class OtherWriter : public Writer {
public:
    static ZelVizBaseCodeExtension* Create() { return new OtherWriter; }
};

class TestShape : public ZelBaseUnknown {
    ZEL_CLASS(TestShape, ZelBaseUnknown)
};
class TestCircle : public TestShape {
    ZEL_CLASS(TestCircle, TestShape)
};

using Extension = ZelRef<ZelVizBaseCodeExtension>;
template<class... Asked> Extension getExt(Asked... asked)
{
    return Extension::Take(ZelVizBaseCodeExtension::GetExt(&s_protocol, asked...));
}

} // namespace

TEST(ZelVizBaseCodeExtension, HoldersShareOneObjectUntilTheLastReleasesIt)
{
    ZelVizBaseCodeExtensionID record("Writer", "TestShape", "TestWriting", Writer::Create);
    {
        const Extension first = getExt("TestShape"), second = getExt("TestShape");
        ASSERT_TRUE(first);
        EXPECT_EQ(first.Get(), second.Get());
        EXPECT_EQ(s_alive, 1);
        EXPECT_EQ(first->GetID(), &record) << "it says whom it serves";
    }
    EXPECT_EQ(s_alive, 0);
    EXPECT_TRUE(getExt("TestShape")); // a new one
}

TEST(ZelVizBaseCodeExtension, ADerivedClassIsServedByItsBaseUntilItHasItsOwn)
{
    ZelVizBaseCodeExtensionID record("Writer", "TestShape", "TestWriting", Writer::Create);
    TestCircle circle;
    ZelBaseUnknown* const object = &circle;
    Extension found = getExt(object);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->GetImpl(), object);
    EXPECT_FALSE(getExt("TestCircle", object)); // by name: that class alone

    ZelVizBaseCodeExtensionID own("OtherWriter", "TestCircle", "TestWriting", OtherWriter::Create);
    EXPECT_TRUE(dynamic_cast<OtherWriter*>(getExt(object).Get()));
}

TEST(ZelVizBaseCodeExtension, TheNewestRecordHidesOlderOnesWhileItLives)
{
    ZelVizBaseCodeExtensionID older("Writer", "TestShape", "TestWriting", Writer::Create);
    std::optional<ZelVizBaseCodeExtensionID> newer;
    newer.emplace("OtherWriter", "TestShape", "TestWriting", OtherWriter::Create);
    EXPECT_EQ(ZelVizBaseCodeExtensionID::RetrieveID("TestShape", "TestWriting"), &*newer);

    const Extension held = getExt("TestShape"); // outlives its record
    newer.reset();
    EXPECT_EQ(s_alive, 1);
    EXPECT_EQ(ZelVizBaseCodeExtensionID::RetrieveID("TestShape", "TestWriting"), &older);
    EXPECT_NE(getExt("TestShape").Get(), held.Get());
}

TEST(ZelVizBaseCodeExtension, NothingIsFoundForIncompleteQuestions)
{
    ZelVizBaseCodeExtensionID record("Writer", "TestShape", "TestWriting", Writer::Create);
    const ZelVizBaseCodeExtensionID nameless(nullptr, nullptr, nullptr, nullptr);
    const char* const noName = nullptr;
    ZelBaseUnknown* const noObject = nullptr;
    EXPECT_FALSE(getExt(noName));
    EXPECT_FALSE(getExt(noObject));
    EXPECT_FALSE(getExt("TestShape", noObject));
    EXPECT_FALSE(getExt("NoSuchClass"));
    EXPECT_EQ(ZelVizBaseCodeExtension::GetExt(nullptr, "TestShape"), nullptr);
    EXPECT_EQ(ZelVizBaseCodeExtension::GetExt(&nameless, "TestShape"), nullptr);
    EXPECT_EQ(ZelVizBaseCodeExtensionID::RetrieveID(nullptr, "TestWriting"), nullptr);
}

TEST(ZelVizBaseCodeExtension, ThreadsThatShareAnObjectKeepTheirOwnQuestion)
{
    ZelVizBaseCodeExtensionID record("Writer", "TestShape", "TestWriting", Writer::Create);
    const auto ask = [] {
        for (int i = 0; i < 2000; ++i) {
            TestShape shape;
            ZelBaseUnknown* const object = &shape;
            const Extension extension = getExt(object);
            std::this_thread::yield();
            ASSERT_EQ(extension->GetImpl(), object);
        }
    };
    std::jthread other(ask);
    ask();
    other.join();
    EXPECT_EQ(s_alive, 0);
}
