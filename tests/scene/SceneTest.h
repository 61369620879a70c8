#pragma once

#include "tests/scene/Scene.h"
#include "tests/support/TestSupport.h"

// Tests in the running game. Each begins in the main menu, on the sample data and with the default settings,
// and ends by leaving its location, which runs the game's own leak check. Suites run side by side, each in a
// process of its own: name them ...Scene.
//
//     class GateScene : public SceneTest {};
//
//     TEST_F(GateScene, TheHeroWalksForward)
//     {
//         Location yard;
//         yard.Floor(20, 20).Hero({ 0, 0, -5 });
//         Enter(yard);
//         Hold('W');
//         Run(1.0f);
//         ...
class SceneTest : public testing::Test, protected Scene
{
protected:
    using Scene::Run;

    void SetUp() override;
    void TearDown() override;
};
