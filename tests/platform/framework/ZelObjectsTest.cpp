// Kinds, interfaces, components and errors.
#include "platform/framework/ZelError.h"
#include "platform/framework/ZelTie.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace {
constexpr IID IID_ISpeaker = ZelNameId("TestISpeaker");
class ISpeaker : public ZelBaseUnknown {
    ZEL_INTERFACE(ISpeaker, IID_ISpeaker)
    virtual int Speak() = 0;
};
// Speaker knows nothing of ISpeaker, and its Speak is not virtual. The tie below is what a caller
// holds as ISpeaker, and it forwards to the Speaker in m_target.
class Speaker : public ZelBaseUnknown {
    ZEL_CLASS(Speaker, ZelBaseUnknown)
    int Speak() { return 7; }
};
class LoudSpeaker : public Speaker {
    ZEL_CLASS(LoudSpeaker, Speaker)
};
class TieSpeaker final : public ZelTie<ISpeaker, Speaker> {
public:
    using ZelTie::ZelTie;
    int Speak() override { return m_target->Speak(); }
};
// Constructed before the tests run, this entry tells the queries which tie to make when a Speaker
// is asked for ISpeaker.
ZelFillDictionary s_speaker(Speaker::MetaObject(), ISpeaker::MetaObject(), ZelMakeTie<TieSpeaker>);

TEST(ZelObjects, AnInterfaceIsFoundThroughBasesAndIsOneObject)
{
    auto object = ZelRef<LoudSpeaker>::Take(new LoudSpeaker);
    ZelRef<ISpeaker> speaker = ZelQuery<ISpeaker>(object.Get());
    ASSERT_TRUE(speaker);
    EXPECT_EQ(speaker->Speak(), 7);
    // While speaker holds the tie, a second query must return this very tie, not a new one.
    EXPECT_EQ(ZelQuery<ISpeaker>(object.Get()).Get(), speaker.Get());
    EXPECT_EQ(speaker->GetImpl(), object.Get());
    EXPECT_TRUE(speaker->IsEqual(object.Get()));
    object = {};
    EXPECT_EQ(speaker->Speak(), 7); // the tie keeps what it speaks for
    ZelBaseUnknown mute;
    EXPECT_FALSE(ZelQuery<ISpeaker>(&mute));
}

TEST(ZelObjects, KindsFollowTheBases)
{
    LoudSpeaker object;
    EXPECT_STREQ(object.IsA(), "LoudSpeaker");
    EXPECT_TRUE(object.IsAKindOf("Speaker"));
    EXPECT_TRUE(object.IsAKindOf(ZelBaseUnknown::MetaObject()));
    // Kinds follow base classes. ISpeaker is reached through a tie and is no base of LoudSpeaker.
    EXPECT_FALSE(object.IsAKindOf("ISpeaker"));
    EXPECT_FALSE(object.IsAKindOf("NobodyKnowsMe"));
    EXPECT_FALSE(Speaker().IsAKindOf(LoudSpeaker::MetaObject()));
}

// Gives the class Speaker, and a component of its own name, something that their authors did not write.
std::atomic<int> s_voices{0};
constexpr IID IID_ISinger = ZelNameId("TestISinger");
class ISinger : public ZelBaseUnknown {
    ZEL_INTERFACE(ISinger, IID_ISinger)
    virtual int Sing() = 0;
};
// An extension attaches to a class by name, here Speaker. m_songs shows whether two queries met
// the same instance, and s_voices counts the instances alive.
class Voice : public ZelBaseUnknown {
    ZEL_EXTENSION(Voice, "Speaker")
    Voice() { ++s_voices; }
    ~Voice() override { --s_voices; }
    int Sing() { return ++m_songs; }
    int m_songs = 0;
};
class TieSinger final : public ZelTie<ISinger, Voice> {
public:
    using ZelTie::ZelTie;
    int Sing() override { return m_target->Sing(); }
};
ZelFillDictionary s_singer(Voice::MetaObject(), ISinger::MetaObject(), ZelMakeTie<TieSinger>);

// The component name alone leads to this extension, whose CreateInstance makes the object. The
// pointer goes out as ZelBaseUnknown, and a void pointer must be cast back to the type it was
// stored as before any cast down to an interface.
class SpeakerFactory : public ZelBaseUnknown {
    ZEL_EXTENSION(SpeakerFactory, "SpeakerComponent")
    HRESULT CreateInstance(void** out)
    {
        *out = static_cast<ZelBaseUnknown*>(new LoudSpeaker);
        return S_OK;
    }
};
class TieFactory final : public ZelTie<ZelICreateInstance, SpeakerFactory> {
public:
    using ZelTie::ZelTie;
    HRESULT CreateInstance(void** out) override { return m_target->CreateInstance(out); }
};
ZelFillDictionary s_factory(SpeakerFactory::MetaObject(), ZelICreateInstance::MetaObject(), ZelMakeTie<TieFactory>);

TEST(ZelObjects, AnExtensionServesItsObjectWhileSomebodyHoldsIt)
{
    auto object = ZelRef<ZelBaseUnknown>::Take(new LoudSpeaker);
    {
        auto singer = ZelQuery<ISinger>(object.Get());
        ASSERT_TRUE(singer);
        EXPECT_EQ(singer->Sing(), 1);
        // The temporary reference ends with the statement, but singer keeps the extension, so the
        // count goes on to 2.
        EXPECT_EQ(ZelQuery<ISinger>(object.Get())->Sing(), 2);   // the same one
        EXPECT_EQ(ZelQuery<ISpeaker>(singer.Get())->Speak(), 7); // from one interface to the next
        EXPECT_EQ(ZelQuery<ZelICreateInstance>(singer.Get()).Get(), nullptr);

        auto byName = ZelRef<ZelBaseUnknown>::Take(singer->QueryInterface("ISpeaker"));
        EXPECT_EQ(byName->GetImpl(), object.Get());
        auto itself = ZelRef<ZelBaseUnknown>::Take(singer->QueryInterface("Speaker"));
        EXPECT_EQ(itself.Get(), object.Get());
        EXPECT_EQ(singer->QueryInterface("NobodyKnowsMe"), nullptr);
    }
    // The extension dies with its last holder at the end of the block, although object still
    // lives.
    EXPECT_EQ(s_voices, 0);
}

TEST(ZelObjects, InterfacesAndComponentsAreFoundByClassName)
{
    void* found = &found;
    // There is no Speaker object here: the class name alone leads to a new Voice, which starts
    // counting at 1.
    ASSERT_EQ(ZelBaseUnknown::QueryInterface("Speaker", IID_ISinger, &found), S_OK);
    {
        auto singer = ZelRef<ISinger>::Take(static_cast<ISinger*>(static_cast<ZelBaseUnknown*>(found)));
        EXPECT_EQ(singer->Sing(), 1);
        EXPECT_EQ(ZelQuery<ISinger>(singer.Get())->Sing(), 2); // the extension itself answers
    }
    EXPECT_EQ(s_voices, 0);

    ASSERT_EQ(ZelInstantiateComponent("SpeakerComponent", IID_ISpeaker, &found), S_OK);
    auto speaker = ZelRef<ISpeaker>::Take(static_cast<ISpeaker*>(static_cast<ZelBaseUnknown*>(found)));
    EXPECT_EQ(speaker->Speak(), 7);

    // The last row names a component that can be made, but the LoudSpeaker it makes does not
    // answer ZelICreateInstance. found starts non-null, so the check shows that a refusal clears
    // it.
    const struct {
        const char* component;
        IID id;
    } refused[] = {{"NobodyKnowsMe", IID_IUnknown},
                   {nullptr, IID_IUnknown},
                   {"Speaker", IID_IUnknown}, // a class, but no component
                   {"SpeakerComponent", IID_ZelICreateInstance}};
    for (const auto& [component, id] : refused) {
        found = &found;
        EXPECT_LT(ZelInstantiateComponent(component, id, &found), 0);
        EXPECT_EQ(found, nullptr);
    }
}

TEST(ZelObjects, ThreadsShareTheInterfaceThatOthersGiveBack)
{
    auto object = ZelRef<ZelBaseUnknown>::Take(new Speaker);
    std::vector<std::thread> threads;
    // A round may give back the last reference just as another thread asks for the same interface,
    // so looking up, making and destroying the extension overlap.
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int round = 0; round < 2000; ++round)
                if (auto singer = ZelQuery<ISinger>(object.Get())) singer->GetImpl();
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(s_voices, 0);
    // AddRef returns the new count: 1 for object plus this one. A larger number would mean that a
    // round kept a reference.
    EXPECT_EQ(object->AddRef(), 2u);
    object->Release();
}

class PrinterError : public ZelResourceError {
    ZEL_CLASS(PrinterError, ZelResourceError)
    using ZelResourceError::ZelResourceError;
    // throw *this copies the static type, so the class itself must throw; a throw in
    // ZelResourceError would cut the object down to that base. Setup comes first so that the copy
    // carries what it stored.
    [[noreturn]] void Throw(const char* file, int line, void* = nullptr) override
    {
        Setup(file, line);
        throw *this;
    }
    void GetErrorTable(unsigned int* count, const ZelErrDsc** table) const override
    {
        // The rows are static because the caller reads them after the return. Both texts of a row
        // may be null.
        static const ZelErrDsc rows[] = {{1, "NoPaper", "No paper in %1", "Tray %i2 of %1 holds %i1 sheets, not %2%"},
                                         {2, "Silent", nullptr, nullptr}};
        *count = 2;
        *table = rows;
    }
};

TEST(ZelError, KeepsItsClassAndParametersWhenThrown)
{
    PrinterError error(1);
    error.SetParameters(2, "%2", "many");
    // Texts and integers are numbered apart: %1 and %2 take the strings, while %i1 is 0 and %i2 is
    // 3.
    error.SetParameters(2, 0, 3);
    ZelError& thrown = error;
    try {
        thrown.Throw(__FILE__, __LINE__);
    } catch (const ZelResourceError& caught) {
        EXPECT_STREQ(caught.IsA(), "PrinterError");
        EXPECT_EQ(caught.GetCode(), 1u);
        EXPECT_STREQ(caught.GetMessageText(0), "No paper in %2"); // what a parameter says is text
        EXPECT_STREQ(caught.GetMessageText(1), "Tray 3 of %2 holds 0 sheets, not many%");
    }
    // A row without texts and a code without a row both give an empty text, not null.
    EXPECT_STREQ(PrinterError(2).GetMessageText(0), "");
    EXPECT_STREQ(PrinterError(3).GetMessageText(1), "");
}
}
