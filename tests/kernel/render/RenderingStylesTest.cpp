#include "kernel/render/ZelVisPLMRenderingStyleManager.h"
#include "kernel/reps/Zel3DPLMBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"

#include <gtest/gtest.h>

namespace {
TEST(RenderingStyles, LiveAsLongAsSomebodyUsesThemAndShareTheirMaterials)
{
    auto* const material = new ZelGraphicMaterial;
    material->AddReference();
    {
        Zel3DPLMBagRep bag;
        bag.SetPLMRenderingStyle(4, 7);
        bag.SetPLMRenderingStyle(3, 1);
        EXPECT_EQ(bag.GetPLMRenderingStyle(4), 0u);
        EXPECT_EQ(bag.GetPLMRenderingStyle(3), 1u);

        auto* const manager = ZelVisPLMRenderingStyleManager::GetManager();
        const ZelVisPLMRenderingStyleData style(material, {}, 1, 2);
        EXPECT_EQ(style.GetEdgeVisibility(), 1);
        EXPECT_EQ(style.GetFilterMode(), 0);
        manager->SetRenderingStyles(3, new ZelVisPLMRenderingStyleData[2], 2);
        manager->ModifyRenderingStyle(3, 1, style);
        manager->ModifyRenderingStyle(3, 2, style);
        manager->ModifyRenderingStyle(4, 0, style);
        EXPECT_EQ(manager->GetRenderingStyle(3, 2), nullptr);
        EXPECT_EQ(manager->GetRenderingStyle(4, 0), nullptr);
        ZelVisPLMRenderingStyleManager::Destroy();

        ASSERT_TRUE(manager->GetRenderingStyle(3, bag.GetPLMRenderingStyle(3)));
        EXPECT_EQ(material->GetReferenceNumber(), 3);
        auto& kept = *manager->GetRenderingStyle(3, 1);
        const auto& itself = kept;
        kept = itself;
        kept.SetMeshMaterial(material);
        EXPECT_EQ(material->GetReferenceNumber(), 3);
    }
    EXPECT_EQ(material->GetReferenceNumber(), 1);
    material->SubReference();
    EXPECT_EQ(ZelGraphicMaterial::Destroy(material), 0);
    ZelVisPLMRenderingStyleManager::Destroy(); // once too often
}
}
