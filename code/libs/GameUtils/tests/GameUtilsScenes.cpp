/*
 * Tries helpers that depend on a loaded location: difficulty values taken from its data, tests of
 * places against the view, the walls and the hero, and shapes drawn for debugging. The scenes
 * share a yard with a floor and a hero; each adds what it needs before Enter loads it.
 */
#include "GameUtils/DebugShapes.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameSettings.h"
#include "Physics/Intersect.h"
#include "Player/tests/HeroSceneTest.h"

#include <string>

namespace
{
class GameUtilsScene : public HeroSceneTest
{
protected:
    GameUtilsScene() { m_yard.Floor(20, 20).Hero({}); }

    Location m_yard;
};
}

TEST_F(GameUtilsScene, ADifficultyThatTheLocationNamesKeepsNoneOfItsStartValues)
{
    // The number in an indexed key is the place in the Difficulty list, so 200 belongs to "Normal"
    // and 7.5 to "Easy".
    m_yard.Add("DifficultyModifier")
        .SetItems("Difficulty", { "Easy", "Normal" })
        .Set(NameKey::MakeIndexed("PlayerHealth", 1), 200)
        .Set(NameKey::MakeIndexed("EnemyScatterAmount", 0), 7.5f);
    Enter(m_yard);

    const struct
    {
        int level;
        float health, scatter;
    } cases[] = { { 0, 0, 7.5f }, { 2, 300, 2 }, { 9, 200, 0 }, { 1, 200, 0 } };
    for (const auto& c : cases)
    {
        g_gameSettings.m_difficulty = c.level;
        const DifficultySettings& settings = GetDifficultySettings();
        EXPECT_EQ(settings.m_playerHealth, c.health) << c.level;
        EXPECT_EQ(settings.m_enemyScatterAmount, c.scatter) << c.level;
        EXPECT_EQ(settings.m_playerRegenSpeedUpFactorInCover, 2) << c.level;
    }
}

TEST_F(GameUtilsScene, PlacesAreJudgedByTheViewTheWallsAndTheHerosBody)
{
    m_yard.Wall({ 5, 0, 0 }, { 1, 9, 1 });
    Enter(m_yard);
    Run(0.5f);

    // The first point is about 27 degrees off the z axis, the second about 63.
    EXPECT_TRUE(IsPointInPlayerView({ 10, 1, 20 }));
    EXPECT_FALSE(IsPointInPlayerView({ 20, 1, 10 }));

    Vec3 point = {};
    // The wall begins at x = 4.5. Two metres round x = 3 reach into it, round x = 0 they don't.
    // The point is picked at that full distance, not somewhere within it.
    EXPECT_FALSE(PickRandomNearbyPosition(&point, { 3, 5, 0 }, 2));
    ASSERT_TRUE(PickRandomNearbyPosition(&point, { 0, 5, 0 }, 2));
    EXPECT_NEAR(Distance(point, { 0, 5, 0 }), 2, 1e-4f);

    // Only the hero's body blocks a box here: the second box lies inside the wall and still counts
    // as free.
    const auto isBlocked = [](const Vec3& centre)
    {
        const OrientedBox box = { centre, Matrix33Identity, { 0.5f, 0.5f, 0.5f } };
        return IsAnyBoxBlocked(std::span(&box, 1));
    };
    EXPECT_TRUE(isBlocked({ 0.5f, 1, 0 }));
    EXPECT_FALSE(isBlocked({ 5, 1, 0 }));
}

TEST_F(GameUtilsScene, DebugShapesShowAndALongTextIsCut)
{
    Enter(m_yard);
    // Taken before the painter exists, as the picture to compare with.
    const ScreenPicture plain = TakePicture("debug shapes");

    EntityCallbacks callbacks = {};
    callbacks.m_pfnUpdate = [](void*)
    {
        Matrix44 aside = MatrixIdentity;
        aside.SetTranslation({ 2, 1, 3 });
        DrawDebugSphere({ 0, 1, 0 }, 0.3f, 0xFF00FF00, true, &aside);
        DrawDebugCylinder(0.3f, 1, 0xFF0000FF, false, &aside);
        DrawDebugHealthBar(20, 100, 40);
        DebugPrint3D({ 1, 0.5f, 3 }, "%s", std::string(5000, 'x').c_str());
    };
    GDBHandle painter = { 4711 };
    EntityMgr::Add(&painter, &callbacks);
    EXPECT_GT(TakePicture("debug shapes").GetDifference(plain), 0.005f);
    // Removed while the handle and the callbacks, both locals, are still there.
    EntityMgr::Delete(&painter);
}
