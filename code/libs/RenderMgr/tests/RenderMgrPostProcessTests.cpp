/*
 * Checks which render target each enabled post-process effect is given. Effects that make a new
 * image alternate between the two full-size targets, and those that draw over an image stay in the
 * target that holds it.
 */
#include "RenderMgr/src/RenderMgrLocal.h"

#include <gtest/gtest.h>

#include <vector>

TEST(RenderMgrPostProcess, TheLastEffectDrawsIntoTheBackBuffer)
{
    using Effects = RenderMgrPostProcess;
    // In the first row depth of field writes A and bloom writes B; the flares are added to B,
    // which the grain then reads on its way to the back buffer. The front end effects go on top.
    const struct
    {
        std::vector<Effects::Effect> m_enabled;
        std::vector<int> m_targets; // of those
    } cases[] = {
        { { Effects::DEPTH_OF_FIELD, Effects::BLOOM, Effects::LENS_FLARES, Effects::FILM_GRAIN,
            Effects::FRONT_END_EFFECTS },
          { RT_FULL_A, RT_FULL_B, RT_FULL_B, RT_BACK_BUFFER, RT_BACK_BUFFER } },
        { { Effects::MOTION_BLUR, Effects::COLOUR_GRADING }, { RT_FULL_A, RT_BACK_BUFFER } },
        { { Effects::BLOOM, Effects::LENS_VIGNETTES }, { RT_BACK_BUFFER, RT_BACK_BUFFER } },
        // Flares belong to the image that the grain reads.
        { { Effects::LENS_FLARES, Effects::FILM_GRAIN }, { RT_SCENE, RT_BACK_BUFFER } },
        { { Effects::LENS_FLARES, Effects::FRONT_END_EFFECTS }, { RT_SCENE, RT_SCENE } },
    };
    for (const auto& c : cases)
    {
        bool enabled[Effects::EFFECT_COUNT] = {};
        for (const Effects::Effect effect : c.m_enabled)
            enabled[effect] = true;
        std::int32_t targets[Effects::EFFECT_COUNT];
        Effects::AssignTargets(enabled, targets);
        for (std::size_t i = 0; i < c.m_enabled.size(); ++i)
            EXPECT_EQ(targets[c.m_enabled[i]], c.m_targets[i]) << &c - cases << ", " << i;
    }
}
