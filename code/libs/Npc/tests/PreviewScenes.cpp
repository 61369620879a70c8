/*
 * Drives a preview figure as an outside tool would, by looking up handlers in MessageHandlerTable
 * and calling them with a HostMessage, and watches its movement, animation state and camera. The
 * one test builds on itself: the figure stands, runs, is hit, casts and at last takes over an
 * edited move tree, so each part starts from what the one before has left.
 */
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "Camera/CameraMgr.h"
#include "GameUtils/GameUtils.h"
#include "Npc/GcMovetreePreview.h"
#include "Npc/Grimcloak2.h"
#include "SampleData/Content/Soldiers.h"
#include "tests/scene/SceneTest.h"
#include "tests/support/HostMessage.h"

namespace
{
// All that he does is to wave.
constexpr char EditedTree[] = R"can(MoveTree("Body")
{
    Child
    {
        E
        {
            Type(State);
            ID(10);
            Value(Waving);
            Child
            {
                E
                {
                    Type(Output);
                    ID(1);
                }
                E
                {
                    Type(Animation);
                    ID(2);
                    Value("export/art/person/wave.anm");
                }
            }
            Links
            {
                E
                {
                    To(1);
                    From(2);
                }
            }
        }
    }
})can";

class PreviewScene : public SceneTest
{
protected:
    // As a tool sends it, to the tweak of that number among those of the handler.
    static void Tweak(MessageHandlerTable::Handler handler, const char* value, int number = 0)
    {
        const HostMessage message = { { "Value", value } };
        // The number goes down only at entries of this handler, since the left side of && is
        // tested first. With number 1 the first entry of the handler is passed over and the second
        // one called. If there is no such entry, FAIL marks the test as failed but leaves only
        // this function.
        for (int i = 0; i < MessageHandlerTable::GetCount(); ++i)
            if (const auto& entry = MessageHandlerTable::GetEntry(i);
                entry.m_pfnHandler == handler && number-- == 0)
                return entry.m_pfnHandler(message, entry.m_pData);
        FAIL() << "no such tweak";
    }
};
}

TEST_F(PreviewScene, TheFigureShowsWhatTheToolAsksFor)
{
    Location stage;
    stage.Floor(30, 30).Hero({ 0, 0, -6 });
    stage.Entity("Camera", "OrbexCamera");
    AddSoldier(stage.m_pack, stage.m_level, "Figure", "Cover", { 1.5f, 0, 4 }, 180)
        .Change("EntityType", "GcMovetreePreview");
    Enter(stage);
    Run(0.2f);
    NPC& figure = *Find<NPC>("Figure");
    EXPECT_FALSE(Find<Grimcloak2>("Figure"));
    EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_ORBEX);
    TakeDebugPicture("preview stands", figure.m_handle);

    const auto getMoved = [&]
    {
        const Vec3 before = figure.GetPosition();
        Run(0.7f);
        return Distance(figure.GetPosition(), before);
    };
    EXPECT_LT(getMoved(), 0.01f);
    Tweak(GcMovetreePreview::OnLocoTypeTweak, "walk"); // case counts
    EXPECT_LT(getMoved(), 0.01f);
    Tweak(GcMovetreePreview::OnLocoTypeTweak, "Run");
    Run(0.3f);
    EXPECT_GT(getMoved(), 1);
    TakePicture("preview runs");
    Tweak(GcMovetreePreview::OnLocoTypeTweak, "Idle");
    Run(0.5f);

    constexpr int BigHit = 1;
    Tweak(GcMovetreePreview::OnDirectionTweak, "Back");
    Tweak(GcMovetreePreview::OnTriggerTweak, "", BigHit);
    Run(0.3f);
    TakePicture("preview is hit");
    EXPECT_STRNE(figure.m_pAnimObj->GetCurrentStateName(-1), "Idle");
    Run(2);
    for (int cast = 2; cast < 7; ++cast)
    {
        Tweak(GcMovetreePreview::OnTriggerTweak, "", cast);
        Run(0.4f);
        TakePicture("preview casts " + std::to_string(cast));
        Run(1.6f);
    }

    HostMessage edit = { { "String", EditedTree } };
    const std::int32_t whole = 1 << 30;
    // The field is given by address and size, so the number is kept in a variable of fixed width.
    // Its value is far above the length of the text, which goes out in one message.
    edit.AddField(COMMS_INTEGER, "CanXSize", &whole, sizeof whole);
    AnimMgr::HandleMoveTreeLiveTweak(edit, nullptr);
    Run(0.5f);
    EXPECT_STREQ(figure.m_pAnimObj->GetCurrentStateName(-1), "Waving");
    TakePicture("preview of an edited tree");

    // The camera entity stays; it is the figure whose removal gives the view back and whose return
    // takes it again. The reference to the figure must not be used from here on.
    KillEntity(false, "Figure");
    EXPECT_NE(CameraMgr::GetActiveCameraType(), CAMERA_ORBEX);
    CreateEntity("Figure");
    Step();
    EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_ORBEX);
}
