#include "kernel/effects/ZelVisGlowing.h"

#include <gtest/gtest.h>

namespace {
TEST(Glowing, ReachesAsFarWithFewerPasses)
{
    ZelVisGlowingData data;
    data._activationOnScene = 1;
    data._effectSizeOnScene = 10;
    const struct {
        unsigned int wanted, limit, passes;
        float size;
    } cases[] = {{4, 100, 4, 10}, {4, 2, 2, 15}, {200, 100, 100, 10}, {unsigned(-1), 100, 100, 10}, {4, 0, 0, 10}};
    for (const auto& [wanted, limit, passes, size] : cases) {
        data._numPassOnScene = wanted;
        const auto glowing = ZelRef<ZelVisGlowing>::Take(ZelVisGlowing::Create(data));
        EXPECT_EQ(glowing->LimitPasses(0, limit), passes) << wanted << ' ' << limit;
        EXPECT_FLOAT_EQ(glowing->GetSize(0), size) << wanted << ' ' << limit;
    }
}
}
