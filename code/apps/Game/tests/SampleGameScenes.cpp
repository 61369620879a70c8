#include "Player/PlayerMgr.h"
#include "tests/scene/SceneTest.h"

class SampleGameScene : public SceneTest
{
};

TEST_F(SampleGameScene, Look)
{
    Enter();
    for (const int z : { 5, 22, 38, 65, 88, 100 })
    {
        PlayerMgr::GetCurrentPlayer()->m_worldMatrix.SetTranslation({ 0, 0, float(z) });
        Run(4);
        TakePicture("look" + std::to_string(z));
    }
}
