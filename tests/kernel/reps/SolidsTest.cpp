// A law for everything that is closed: its triangles look outward, whatever loop takes them apart.
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCurvedPipeRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

namespace {
// Adds up the volumes between the origin and all triangles that it is given.
class VolumeRender : public RecordingRender {
public:
    using RecordingRender::RecordingRender;
    // Each triangle forms a tetrahedron with the origin, whose volume is positive if the triangle
    // looks away from the origin and negative if it looks towards it. On a closed surface the
    // parts outside the solid cancel, so the sum is its volume wherever it lies. A triangle turned
    // the wrong way makes the sum too small.
    void DrawSurface(Zel3DBoundingGP& surface) override
    {
        const zel::Mesh mesh(surface);
        mesh.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
            const ZelMathVectorf p(ZelMathPointf(), mesh.Point(a)), q(ZelMathPointf(), mesh.Point(b)),
                r(ZelMathPointf(), mesh.Point(c));
            volume += p * (q ^ r) / 6;
        });
    }
    float volume = 0;
};

Zel3DCurvedPipeGP* MakePipe() // square sections of area 2 along two units of the x axis
{
    std::vector<float> centers, rings;
    for (const float x : {0.0f, 1.0f, 2.0f}) {
        centers.insert(centers.end(), {x, 0, 0});
        // The corners lie 1 from the axis, so the diagonals of the square are 2 long and its area
        // is 2.
        rings.insert(rings.end(), {x, 1, 0, x, 0, -1, x, -1, 0, x, 0, 1});
    }
    // The ends look away from each other, out of the pipe.
    const float start[] = {-1, 0, 0}, end[] = {1, 0, 0};
    // The vectors end with this function, so the primitive is given copies.
    return new Zel3DCurvedPipeGP(ZelCopyArray(centers.data(), centers.size()), 3,
                                 ZelCopyArray(rings.data(), rings.size()), 4, start, end, 1);
}

TEST(Solids, EveryKindHasAVolumeAboveZero)
{
    const ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    const auto volumeOf = [&](Zel3DRep& rep) {
        VolumeRender render(support, RecordingRender::Primitives, ZelViewFaces);
        rep.Draw(render, 0);
        return render.volume;
    };
    Zel3DCuboidRep box({5, 6, 7}, {2, 0, 0}, {0, 3, 0}, {0, 0, 4}, 3);
    EXPECT_NEAR(volumeOf(box), 24, 1e-3);

    Zel3DCylinderRep cylinder({1, 2, 3}, {1, 2, 5}, 1, nullptr);
    // The exact volume is 2 pi, about 6.28. The surface is made of flat triangles and falls a
    // little short, hence the wide tolerance.
    EXPECT_NEAR(volumeOf(cylinder), 2 * ZelPI, 0.5);

    Zel3DCurvedPipeRep pipe;
    pipe.ComputeSag(1);
    // Every level gets the same shape, so the volume is 4 whichever level is drawn.
    for (int level = 0; level < pipe.GetLevelCount(); ++level) pipe.AddLOD(level, MakePipe());
    EXPECT_NEAR(volumeOf(pipe), 4, 1e-3);
}
}
