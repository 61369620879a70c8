#include "gfx/Gfx.h"

#include <gtest/gtest.h>

TEST(WorldToScreen, GivesPixelsAndDepth)
{
    // A right angle across the width: at depth 10 the view is 20 wide and 20 / (16 / 9) high.
    Matrix44 projection;
    MatrixPerspective(&projection, 1.5707964f, 16.0f / 9.0f, 1, 100);
    Matrix44 view = MatrixIdentity;
    view.SetTranslation({ 0, 0, 2 });

    Vec3 screen = { -1, -1, -1 };
    EXPECT_FALSE(WorldToScreen(projection, view, &screen, { 0, 0, -9 }, false));
    EXPECT_FALSE(WorldToScreen(projection, view, &screen, { 11, 0, 8 }, false));
    EXPECT_EQ(screen, (Vec3{ -1, -1, -1 }));

    EXPECT_TRUE(WorldToScreen(projection, view, &screen, { 0, 0, 8 }, false));
    EXPECT_EQ(screen, (Vec3{ 640, 360, 10 }));
    EXPECT_TRUE(WorldToScreen(projection, view, &screen, { 5, 2.8125f, 8 }, false));
    EXPECT_NEAR(screen.x, 960, 0.01);
    EXPECT_NEAR(screen.y, 180, 0.01);
    EXPECT_TRUE(WorldToScreen(projection, view, &screen, { 20, 0, 8 }, true));
    EXPECT_NEAR(screen.x, 1920, 0.01);
}
