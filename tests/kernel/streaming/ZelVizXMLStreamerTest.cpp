#include "kernel/streaming/ZelVizXMLStreamer.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/streaming/ZelVizXMLNames.h"
#include "tests/support/Surroundings.h"

#include <memory>

#include <gtest/gtest.h>

namespace {
class XmlStreamerTest : public testing::Test {
protected:
    std::string Write(std::vector<float> numbers, int normals = 0)
    {
        ZelUnicodeString text = "|";
        EXPECT_EQ(streamer.StreamVertexArray(numbers.data(), unsigned(numbers.size() / 3), text, normals), S_OK);
        return text.ConvertToChar();
    }
    const ZelVizXMLStreamOptions options{ZelXMLQubex};
    ZelVizXMLStreamer streamer{options};
};

TEST_F(XmlStreamerTest, VerticesAreWrittenWhereTheMatricesPutThem)
{
    const CommaLocale locale;
    EXPECT_EQ(Write({1, 2, 3, 4.5f, 0, -1}), "|1 2 3,4.5 0 -1");
    EXPECT_EQ(Write({0, 0, 0}, 1), "|0 0 0");
    const ZelMathVectorf aside(10, 0, 0);
    streamer.PushMatrix(Zel4x4Matrix(aside));
    streamer.PushMatrix(Zel4x4Matrix());
    EXPECT_EQ(Write({1, 2, 3, 4.5f, 0, -1}), "|11 2 3,14.5 0 -1");
    EXPECT_EQ(Write({0, 2, 0, 0, 0, 0}, 1), "|0 1 0,1 0 0");
    const ZelMathVectorf x(-1, 0, 0), y(0, 1, 0), z(0, 0, 1), none(0, 0, 0);
    streamer.PushMatrix(Zel4x4Matrix(x, y, z, none));
    EXPECT_EQ(Write({0, 2, 0}, 1), "|-0 -1 -0");
    for (int i = 0; i < 100; ++i) streamer.PushMatrix(Zel4x4Matrix(aside));
    for (int i = 0; i < 104; ++i) streamer.PopMatrix();
    EXPECT_EQ(Write({1, 2, 3}), "|1 2 3");
}

TEST_F(XmlStreamerTest, TextureCoordinatesHaveAsManyComponentsAsAreUsed)
{
    struct Case {
        std::vector<float> coordinates;
        unsigned int dimension;
        const char* text;
    } cases[] = {{{0.5f, 0.25f, 0, 1, 1, 0}, 2, "0.5 0.25,1 1"},
                 {{0, 0, 0, 0, 1, 0}, 2, "0 0,0 1"}, // only the last one says so
                 {{0, 0, 0, 0, 0, 0}, 0, ","}};
    for (Case& c : cases) {
        ZelUnicodeString text;
        unsigned int dimension = 9;
        EXPECT_EQ(streamer.StreamTextureArray(c.coordinates.data(), 2, 0, 3, text, &dimension), S_OK);
        EXPECT_EQ(dimension, c.dimension);
        EXPECT_STREQ(text.ConvertToChar(), c.text);
    }
}

TEST_F(XmlStreamerTest, TextsBecomeArraysAgain)
{
    float* numbers = nullptr;
    unsigned int *indices = nullptr, count = 9, dimension = 9;
    EXPECT_EQ(streamer.UnStreamVertexArray("1 2 3,4 5", numbers, count), E_FAIL);
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(streamer.UnStreamVertexArray("", numbers, count), S_FALSE);
    EXPECT_EQ(streamer.UnStreamVertexArray("1 x nan, 2.5e1 1e99 -1", numbers, count), S_OK);
    const std::unique_ptr<float[]> vertices(numbers);
    EXPECT_EQ(std::vector(numbers, numbers + 6), (std::vector<float>{1, 0, 0, 25, 0, -1}));
    EXPECT_EQ(streamer.UnStreamTextureArray("0.5 0.25,1 1 7", numbers, count, dimension), S_OK);
    const std::unique_ptr<float[]> textures(numbers);
    EXPECT_EQ(std::vector(numbers, numbers + 6), (std::vector<float>{0.5f, 0.25f, 0, 1, 1, 0}));
    EXPECT_EQ(dimension, 3u);
    EXPECT_EQ(streamer.UnStreamIndexArray("0 3 -6", indices, count), S_OK);
    const std::unique_ptr<unsigned int[]> owner(indices);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(indices[2], 0u);

    streamer.SetTextBuffer("1 2 3,4 5 6");
    float vertex[3] = {};
    char comma = 0;
    EXPECT_EQ(streamer.ReadVertex(vertex), S_OK);
    EXPECT_EQ(streamer.ReadVertex(vertex), E_FAIL);
    EXPECT_EQ(streamer.Read(comma), S_OK);
    EXPECT_EQ(streamer.ReadVertex(vertex), S_OK);
    EXPECT_EQ(vertex[2], 6);
    EXPECT_EQ(streamer.Read(comma), E_FAIL);
}

TEST_F(XmlStreamerTest, TheOutermostRepForcesItsAttributes)
{
    ZelGraphicAttributeSet red, blue, own;
    red.SetColorRGBA(255, 0, 0, 255);
    blue.SetColorRGBA(0, 0, 255, 255);
    own.SetColor(3);
    EXPECT_EQ(streamer.GetInheritanceMode(ZelXMLInheritColor, own), 0);
    streamer.SetInheritanceMode(ZelInheritColor, red, 0);
    streamer.SetInheritanceMode(ZelInheritColor, blue, 0);
    streamer.SetInheritanceMode(ZelInheritColor, blue, 1);
    EXPECT_EQ(streamer.GetInheritanceMode(ZelXMLInheritColor, own), 1);
    EXPECT_EQ(own, red);
    streamer.SetInheritanceMode(ZelInheritColor, red, 1);
    EXPECT_EQ(streamer.GetInheritanceMode(ZelXMLInheritColor, own), 0);
}

TEST_F(XmlStreamerTest, OptionsFollowTheirFormatUntilTheyAreSet)
{
    ZelVizXMLStreamOptions xaml(_ZelVizXMLFormat(5));
    EXPECT_EQ(xaml.GetStreamingFormat(), ZelXMLXAML);
    EXPECT_EQ(xaml.SaveType(ZelXMLEdges), 0);
    _ZelVizXMLSetOfOptions values{};
    xaml.SetStreamingOptions(values, xaml.EdgesToLines);
    EXPECT_EQ(xaml.ConvertEdgesToLines(), 1); // faces are grouped
    xaml.SetStreamingOptions(values, xaml.FacesGroup);
    EXPECT_EQ(xaml.ConvertEdgesToLines(), 0);
    EXPECT_TRUE(ZelVizXMLConvertFromXSIType("BagRepType") == "Zel3DBagRep");
    EXPECT_TRUE(ZelVizXMLConvertFromXSIType("bagreptype").IsEmpty());
}
}
