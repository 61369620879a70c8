#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "tests/scene/SceneTest.h"

#include <cctype>

namespace
{
class CreatureFigureScene : public SceneTest
{
};

// What the code asks the animation of each kind for.
struct Names
{
    const char* m_pKind;
    std::vector<const char*> m_layers;
    std::vector<const char*> m_states; // of any layer
    std::vector<const char*> m_parameters;
    std::vector<const char*> m_events;
    std::vector<const char*> m_bones = {};
};
const Names Kinds[] = {
    { "BigSpider", {}, { "Idle", "Walk" }, { "Speed", "bIdle", "bWalk", "bMeleeAttack" }, {} },
    { "SmallSpider",
      { "SmallSpiderMoveTree", "SmallSpiderGetHitMoveTree" },
      { "Idle", "Walk", "KO", "Dead" },
      { "LocoLayerWeight", "GetHitLayerWeight", "isSpitting", "bIdle", "bWalk", "bRun", "bWalkBack",
        "bMeleeAttack", "bJumpAttack", "bJumpAttackHit", "bGetUp", "bGetHit", "bTurnLeft45", "bTurnRight45" },
      { "GetHit_End", "JumpAttack_Begin", "JumpAttack_End", "Throw_Potion" } },
};

// The code waits for these once it has raised the flag or asked for the state.
const struct
{
    const char* m_pKind;
    const char* m_pFlag;
    const char* m_pState;
    std::vector<const char*> m_events;
} Waits[] = {
    { "SmallSpider", "bJumpAttack", nullptr, { "JumpAttack_Begin", "JumpAttack_End" } },
    { "SmallSpider", "isSpitting", nullptr, { "Throw_Potion" } },
    { "SmallSpider", "GetHitLayerWeight", nullptr, { "GetHit_End" } },
};

// The animation of a creature, without its entity.
class Performer
{
public:
    explicit Performer(std::string kind) : m_pObject(AnimMgr::CreateAnimObj(kind.c_str()))
    {
        for (char& c : kind)
            c = std::tolower(static_cast<unsigned char>(c));
        m_pObject->BindAnimLayers((kind + "/layers").c_str(), nullptr);
    }
    ~Performer() { m_pObject->Release(); }
    Performer(const Performer&) = delete;
    AnimObj* operator->() const { return m_pObject; }

    int FindState(const char* state) const
    {
        int found = -1;
        for (int layer = 0; m_pObject->GetMoveTreeCtrl(layer) && found < 0; ++layer)
            found = m_pObject->GetStateIndex(layer, state);
        return found;
    }

private:
    AnimObj* m_pObject;
};
}

TEST_F(CreatureFigureScene, TheAnimationsKnowWhatTheCodeAsksFor)
{
    Location yard;
    yard.Floor(60, 20).Hero({ 0, 0, -9 });
    AddEffects(yard.m_pack);
    for (float x = -25; const Names& names : Kinds)
        AddCreature(yard.m_pack, yard.m_level, names.m_pKind, names.m_pKind,
                    { std::exchange(x, x + 4), 0, 0 });
    Enter(yard);

    for (const Names& names : Kinds)
    {
        SCOPED_TRACE(names.m_pKind);
        const Performer creature(names.m_pKind);
        for (const char* layer : names.m_layers)
            EXPECT_GE(creature->GetLayerIndex(layer), 0) << layer;
        for (const char* state : names.m_states)
            EXPECT_GE(creature.FindState(state), 0) << state;
        for (const char* parameter : names.m_parameters)
            EXPECT_GE(creature->GetParamIndex(parameter), 0) << parameter;
        for (const char* event : names.m_events)
            EXPECT_GE(creature->m_pCommonInfo->m_pInfo->m_eventNames.Find(event), 0) << event;
        for (const char* bone : names.m_bones)
            EXPECT_GE(creature->GetBoneIndex(bone), 0) << bone;
    }

    static int s_calls;
    for (const auto& wait : Waits)
        for (const char* event : wait.m_events)
        {
            const Performer creature(wait.m_pKind);
            creature->m_pCommonInfo->AddEventCallback(
                event, [](void*, const char*, const char*) { ++s_calls; }, nullptr);
            s_calls = 0;
            if (wait.m_pState)
                creature->RequestState(-1, wait.m_pState, 200, 0);
            EXPECT_TRUE(RunUntil(
                [&]
                {
                    if (wait.m_pFlag)
                        creature->SetParamFlag(wait.m_pFlag);
                    return s_calls > 0;
                },
                6))
                << wait.m_pKind << " never sends " << event;
        }
}
