// Single reps in files of their own.
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelMeshRefiner.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/streaming/ZelProtocolUVRStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelUVRFiles.h"
#include "tests/plugins/repstreams/SampleReps.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <new>

namespace {
std::string ReadFile(const std::string& name)
{
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(UVRFiles, AnyRepComesBackEqual)
{
    for (const SampleRep& sample : GetSampleReps()) {
        SCOPED_TRACE(sample.className);
        ZelRep* const written = sample.make();
        const std::string drawing = GetDrawing(*written);
        ZelVizUVRStreamOptions options(ZelUVRTessellated);
        options.SetWQSTargetVersion(ZelWqsCurrentVersion);
        char* block = nullptr;
        unsigned int size = 0;
        const bool isProxy = std::string_view(sample.className) == "ZelVizSurfacicRepProxy";
        EXPECT_EQ(ZelWriteUVR(*written, block, size, options), isProxy ? E_FAIL : S_OK);
        written->Destroy();
        if (isProxy) continue;

        ZelVizUVRStreamOptions read;
        ZelRep* rep = nullptr;
        EXPECT_EQ(ZelReadUVR(block, size, read, rep), S_FALSE); // nothing of other modules
        EXPECT_EQ(read.GetStreamingFormat(), ZelUVRTessellated);
        std::free(block);
        ASSERT_TRUE(rep);
        EXPECT_EQ(GetDrawing(*rep), drawing);
        rep->Destroy();
    }
}

ZelRef<ZelProtocolUVRStream> GetStream(ZelRep& rep)
{
    return ZelRef<ZelProtocolUVRStream>::Take(static_cast<ZelProtocolUVRStream*>(ZelVizBaseCodeExtension::GetExt(
        &ZelProtocolUVRStream::_ZelProtocolUVRStreamID, static_cast<ZelBaseUnknown*>(&rep))));
}

class SolidOfAnApplication : public ZelSurfacicRep {
    ZEL_CLASS(SolidOfAnApplication, ZelSurfacicRep)
};

// Stands for the library of exact geometry, which makes a solid that is textured anew.
TEST(UVRFiles, FittedSolidsTakeTheTexturesInForce)
{
    struct Fitter : ZelMeshFitter {
        HRESULT CreateUVBaseMesh(const ZelRep*, float, int, ZelRep*& fitted) override
        {
            fitted = MakeSampleSolid(true);
            return S_OK;
        }
        void ReleaseRefinementData(void*) override {}
    };
    struct Mapping : ZelMappingOperator {
        using ZelMappingOperator::ComputeTextureCoordinates;
        void ComputeTextureCoordinates(const float*, const int, const float*, const int, const float*, const int,
                                       float*) const override
        {
            ++calls;
        }
        mutable int calls = 0;
    } mapping;
    ZelMeshFitter::SetFitter(new Fitter);
    ZelRep* const solid = new SolidOfAnApplication;
    ZelVizUVRStreamOptions options(ZelUVRExact);
    for (const bool isInForce : {false, true}) {
        ZelStreamer streamer;
        if (isInForce) streamer.PushMappingOperator(&mapping);
        GetStream(*solid)->Stream(streamer, options, 1);
        EXPECT_EQ(mapping.calls > 0, isInForce);
    }
    ZelMeshFitter::SetFitter(nullptr);
    solid->Destroy();
}

TEST(UVRFiles, TheClassTagIsWrittenOnRequest)
{
    ZelRep* const solid = MakeSampleSolid(false);
    ZelWQSSetting withEdges(1);
    ZelVizUVRStreamOptions options(ZelUVRTessellated);
    options.SetWQSSettings(&withEdges);
    std::string written[2];
    for (const int tag : {0, 1}) {
        ZelStreamer streamer;
        EXPECT_EQ(GetStream(*solid)->Stream(streamer, options, tag), S_OK);
        written[tag].assign(streamer.GetBuffer(), size_t(streamer.GetSize()));
    }
    EXPECT_TRUE(written[1] == "g" + written[0]);
    solid->Destroy();
}

TEST(UVRFiles, AFailureLeavesTheFormerFile)
{
    const TemporaryFolder folder;
    const std::string name = folder / "part";
    const ZelUnicodeString file(name.c_str());
    ZelRep* const rep = GetSampleReps()[0].make();
    ZelVizUVRStreamOptions options(ZelUVRTessellated);
    EXPECT_EQ(ZelWriteUVR(*rep, file, options), S_OK);
    const std::string before = ReadFile(name);
    struct TooLarge : Zel3DLineRep {
        using Zel3DLineRep::Zel3DLineRep;
        void Stream(ZelStreamer&, int) override { throw std::bad_alloc(); }
    } tooLarge(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 0, 0));
    EXPECT_EQ(ZelWriteUVR(tooLarge, file, options), E_OUTOFMEMORY);
    const ZelVizTargetWQS version = options.GetWQSTargetVersion();
    options.SetWQSTargetVersion(ZelWqsLowestTarget - 1);
    EXPECT_EQ(ZelWriteUVR(*rep, file, options), E_FAIL);
    options.SetWQSTargetVersion(version);
    options.SetStreamingFormat(ZelUVRExact); // there is no library for it
    EXPECT_EQ(ZelWriteUVR(*rep, file, options), E_FAIL);
    EXPECT_TRUE(ReadFile(name) == before);
    EXPECT_EQ(options.GetWQSSettings(), nullptr);
    rep->Destroy();

    ZelRep* read = nullptr;
    EXPECT_EQ(ZelReadUVR(file, read), S_FALSE);
    ASSERT_TRUE(read);
    read->Destroy();
    read = nullptr;
    EXPECT_EQ(ZelWriteUVRNoGeometry(nullptr, file, options), E_FAIL);
    options.SetStreamingFormat(ZelUVRTessellated);
    EXPECT_EQ(ZelWriteUVRNoGeometry(nullptr, file, options), S_OK);
    EXPECT_EQ(ZelReadUVR(file, read), S_FALSE);
    EXPECT_EQ(read, nullptr);
    EXPECT_LT(ZelReadUVR(ZelUnicodeString("/nowhere/at all"), read), 0);
    EXPECT_EQ(ZelReadUVR(nullptr, 0, read), E_INVALIDARG);
}

TEST(UVRFiles, OptionsOfEveryVersion)
{
    const struct {
        std::string bytes;
        HRESULT result;
        unsigned int version;
        int format;
    } cases[] = {{std::string("\6\0", 2), S_OK, 6, 0},
                 {"\2", S_OK, 0, 2},
                 {"\5\2", S_OK, 5, 2},
                 {"\7\2", ZelUVRTooNew, 7, 2},
                 {"", E_FAIL, 0, 0}};
    for (const auto& c : cases) {
        std::string bytes = c.bytes;
        ZelStreamer in(bytes.data(), int(bytes.size()));
        ZelVizUVRStreamOptions options(ZelUVRTessellated);
        EXPECT_EQ(options.UnStream(in), c.result);
        EXPECT_EQ(options.GetUVRVersion(), c.version);
        EXPECT_EQ(options.GetStreamingFormat(), c.format);
    }
    ZelVizUVRStreamOptions options;
    ZelStreamer out;
    EXPECT_EQ(options.Stream(out), S_OK);
    EXPECT_EQ(std::string(out.GetBuffer(), size_t(out.GetSize())), cases[0].bytes);
    EXPECT_EQ(options.SetTargetVersion(3), E_FAIL);
    EXPECT_EQ(options.SetTargetVersion(1), S_OK);
    EXPECT_EQ(options.GetUVRVersion(), 5u);
}
}
