/*
 * Exercises byte strings, UTF-16 strings and the conversions between them. Bytes that are not
 * valid UTF-8 turn into single units that can be turned back, so a file name with such bytes
 * survives. Other tests cover searching, cutting and splitting, numbers under a locale with a
 * decimal comma, and threads that ask for the same bytes at once.
 */
#include "platform/framework/ZelString.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/Surroundings.h"

#include <gtest/gtest.h>
#include <random>
#include <thread>

namespace {
using Units = std::vector<unsigned short>;

Units UnitsOf(const ZelUnicodeString& text)
{
    return {text.ConvertToUCChar(), text.ConvertToUCChar() + text.GetLengthInChar()};
}

ZelUnicodeString TextOf(const Units& units)
{
    ZelUnicodeString text;
    text.BuildFromUCChar(units.data(), int(units.size()));
    return text;
}

TEST(ZelString, SearchesCutsAndReplaces)
{
    ZelString text("a/b/a/b");
    EXPECT_EQ(text.SearchSubString("b"), 2);
    EXPECT_EQ(text.SearchSubString("b", 3), 6);
    EXPECT_EQ(text.SearchSubString("b", 99), -1);
    EXPECT_EQ(text.SearchLast('/'), 5);
    EXPECT_EQ(text.SubString(4, 99), "a/b");
    EXPECT_EQ(text.SubString(7, 1), "");

    text.ReplaceSubString("b", "bb"); // the replacement holds what is sought
    EXPECT_EQ(text, "a/bb/a/bb");
    // An empty search text matches nothing, so the text stays as it is.
    text.ReplaceSubString("", "x");
    text.ReplaceSubString(text, text + "!"); // both lie in the text itself
    EXPECT_EQ(text, "a/bb/a/bb!");
    text += -12;
    EXPECT_EQ(text, "a/bb/a/bb!-12");

    EXPECT_EQ(ZelString(nullptr), "");
    // Bytes compare as unsigned: 0x61 lies below 0xC3, which a signed char would turn negative.
    EXPECT_LT(ZelString("a").Compare("\xC3\xA9"), 0);
    EXPECT_EQ(ZelSplit("::a::b:", ":"), (std::vector<ZelString>{"a", "b"}));
    EXPECT_TRUE(ZelSplit(nullptr, ":").empty());
}

TEST(ZelUnicodeString, TurnsBytesIntoUnitsAndBack)
{
    // A byte outside any valid sequence becomes 0xDC00 plus its value, so 0xE9 gives 0xDCE9. Valid
    // UTF-8 never yields such a unit alone. After a high surrogate it is half of a pair instead:
    // 0xD83D, 0xDC80 must come back as four bytes, not as a stray 0x80.
    const struct {
        const char* bytes;
        Units units;
    } cases[] = {
        {"", {}},
        {"a\xC3\xA9\xE2\x82\xAC", {'a', 0xE9, 0x20AC}},
        {"\xF0\x9F\x92\x80", {0xD83D, 0xDC80}},                 // its second half looks like a stray byte
        {"\xE9t\xE9", {0xDCE9, 't', 0xDCE9}},                   // a name from a Latin-1 disk
        {"\xC0\xAF", {0xDCC0, 0xDCAF}},                         // "/" in disguise
        {"\xED\xA0\x80", {0xDCED, 0xDCA0, 0xDC80}},             // half a pair
        {"\xF4\x90\x80\x80", {0xDCF4, 0xDC90, 0xDC80, 0xDC80}}, // beyond the last character
        {"\xE2\x82", {0xDCE2, 0xDC82}},                         // cut off
        {"\xE2\x82z", {0xDCE2, 0xDC82, 'z'}},
    };
    for (const auto& [bytes, units] : cases) {
        ZelUnicodeString text(bytes);
        EXPECT_EQ(UnitsOf(text), units) << testing::PrintToString(bytes);
        EXPECT_STREQ(TextOf(units).ConvertToChar(), bytes);
    }
    // Neither unit has a partner or stands for a stray byte, so each becomes U+FFFD. The literal
    // is split because the a would be read as another hex digit of the escape before it.
    EXPECT_STREQ(TextOf({0xD800, 'a', 0xDFFF}).ConvertToChar(), "\xEF\xBF\xBD"
                                                                "a\xEF\xBF\xBD");
}

TEST(ZelUnicodeString, KeepsEveryNameWhateverItsBytes)
{
    // The fixed seed repeats the same names in each run. Drawing mostly lead and continuation
    // bytes brings up many valid, cut and forbidden sequences.
    std::mt19937 random(7);
    const std::string likely = "a\x80\xBF\xC3\xA9\xE2\x82\xAC\xED\xA0\xB0\xF0\x9F\x92\xF4\x90";
    for (int round = 0; round < 20000; ++round) {
        std::string name;
        // i starts at 0 to 8, which gives 1 to 9 bytes; none is zero, or c_str would cut the name.
        for (int i = random() % 9; i >= 0; --i) name += likely[random() % likely.size()];
        ASSERT_EQ(ZelUnicodeString(name.c_str()).ConvertToChar(), name);
    }
}

TEST(ZelUnicodeString, SearchesCutsAndGrows)
{
    ZelUnicodeString text("abcABCabc");
    EXPECT_EQ(text.SearchSubString("abc", 1), 6);
    EXPECT_EQ(text.SearchSubString("x"), -1);
    EXPECT_EQ(text.SearchSubString("a", 99), -1);
    EXPECT_EQ(text.SearchLastSubString("abc"), 6);
    EXPECT_EQ(text.SearchLastSubString("abcd"), -1);
    EXPECT_EQ(text.SubString(6, 99), "abc");
    EXPECT_TRUE(text.SubString(2, -1).IsEmpty());
    EXPECT_EQ(text[3].ConvertToUC2Bytes(), 'A');
    EXPECT_EQ(text[-1].ConvertToUC2Bytes() + text[9].ConvertToUC2Bytes(), 0);
    EXPECT_TRUE(text.EqualsIgnoringCase("ABCabcABC"));
    EXPECT_FALSE(text.EqualsIgnoringCase("ABCabcAB"));

    // Asking for the bytes before Append makes sure that the answer given afterwards is built
    // anew.
    EXPECT_STREQ(text.ConvertToChar(), "abcABCabc");
    text.Append(text);
    EXPECT_STREQ(text.ConvertToChar(), "abcABCabcabcABCabc");
    // The source lies in the text that is being replaced, so its units must not be lost before
    // they are copied.
    text.BuildFromUCChar(text.ConvertToUCChar() + 3, 3);
    EXPECT_STREQ(text.ConvertToChar(), "ABC");
    text.Empty();
    EXPECT_EQ(text, ZelUnicodeString());
    EXPECT_EQ(*text.ConvertToUCChar(), 0);
}

TEST(ZelUnicodeString, GivesManyThreadsTheSameBytes)
{
    for (int round = 0; round < 200; ++round) {
        // A new text in each round lets the threads race for the first conversion; all must
        // receive the same pointer.
        const ZelUnicodeString text("caf\xC3\xA9");
        const char* seen[4];
        std::vector<std::thread> threads;
        for (const char*& answer : seen) threads.emplace_back([&] { answer = text.ConvertToChar(); });
        for (std::thread& thread : threads) thread.join();
        for (const char* answer : seen) ASSERT_EQ(answer, text.ConvertToChar());
        ASSERT_STREQ(seen[0], "caf\xC3\xA9");
    }
}

TEST(ZelUnicodeString, WritesAndReadsNumbersWithAPointInEveryLocale)
{
    CommaLocale comma;
    char usual[8];
    snprintf(usual, sizeof usual, "%g", 1.5);
    ASSERT_STREQ(usual, "1,5");

    ZelUnicodeString text("old");
    EXPECT_EQ(text.BuildFromNum(1234.5, "%g"), S_OK);
    EXPECT_EQ(text, "1234.5");
    double number = 0;
    EXPECT_TRUE(text.ConvertToNum(&number));
    EXPECT_EQ(number, 1234.5);
    EXPECT_FALSE(ZelUnicodeString("1,5").ConvertToNum(&number));
    EXPECT_EQ(number, 1234.5);

    EXPECT_EQ(text.BuildFromNum(1e300, "%.2f"), S_OK); // longer than any small buffer
    // 301 digits, the point and 2 decimals make 304.
    EXPECT_EQ(text.GetLengthInChar(), 304);
    // A format must hold exactly one conversion of a double: %d expects another type and %*g a
    // further argument. A refusal leaves the old text in place, still 304 long.
    for (const char* wrong : {"%s", "%d", "%g%g", "%n", "%", "", "%*g"})
        EXPECT_LT(text.BuildFromNum(1, wrong), 0) << wrong;
    EXPECT_EQ(text.GetLengthInChar(), 304);
    snprintf(usual, sizeof usual, "%g", 1.5);
    EXPECT_STREQ(usual, "1,5"); // the thread has its locale back
}

TEST(ZelUnicodeString, TakesOnlyWholeNumbers)
{
    // 99 marks an output that was not written, so success and writing must go together. 3000000000
    // exceeds the int limit of 2147483647 but fits unsigned, twenty nines fit only a double, and
    // -7 must not wrap round to a large unsigned number.
    const struct {
        const char* text;
        bool isInt, isUnsigned, isDouble;
    } cases[] = {{" 42 ", true, true, true},        {"-7", true, false, true},
                 {"3000000000", false, true, true}, {"99999999999999999999", false, false, true},
                 {"1.5e3", false, false, true},     {"12a", false, false, false},
                 {"", false, false, false},         {"  ", false, false, false},
                 {"1 2", false, false, false}};
    for (const auto& [text, isInt, isUnsigned, isDouble] : cases) {
        int i = 99;
        unsigned int u = 99;
        double d = 99;
        EXPECT_EQ(ZelUnicodeString(text).ConvertToNum(&i) != 0, isInt) << text;
        EXPECT_EQ(ZelUnicodeString(text).ConvertToNum(&u) != 0, isUnsigned) << text;
        EXPECT_EQ(ZelUnicodeString(text).ConvertToNum(&d) != 0, isDouble) << text;
        EXPECT_EQ(i != 99, isInt) << text;
        EXPECT_EQ(u != 99, isUnsigned) << text;
        EXPECT_EQ(d != 99, isDouble) << text;
    }
}

TEST(ZelSysTSCodePage, StopsBeforeACharacterThatDoesNotFit)
{
    const Units units{'a', 0x20AC, 0xD83D, 0xDC80};
    // The characters take 1, 3 and 4 bytes. With capacity 7 the first two use 4, and the 3 bytes
    // left are too few for the pair, so 4 is returned.
    for (auto [capacity, written] : {std::pair{0, 0}, {1, 1}, {3, 1}, {4, 4}, {7, 4}, {8, 8}}) {
        std::vector<char> bytes(capacity);
        EXPECT_EQ(ZelSysTSCodePage::ConvertUCS2ToUTF8(units.data(), 4, bytes.data(), capacity), written) << capacity;
    }
}

TEST(ZelToken, SkipsEmptyPieces)
{
    const ZelUnicodeString text(" 1.5,, \xC3\xA9 2");
    ZelToken tokens(text);
    // Each character of the argument separates, and a run of separators counts as one; after the
    // last piece the answer stays empty.
    EXPECT_EQ(tokens.Next(" ,"), "1.5");
    EXPECT_EQ(tokens.Next(" ,"), "\xC3\xA9");
    EXPECT_EQ(tokens.Next(" ,"), "2");
    EXPECT_TRUE(tokens.Next(" ,").IsEmpty());
    EXPECT_TRUE(tokens.Next(" ,").IsEmpty());
}
}
