/*
 * Sets up the ground on which the boss scenes play and gives them short calls to direct it. What
 * belongs to the level, such as a FightScript's lines, is written into the yard before a test
 * enters it; from then on the static helpers look the live boss up by name at each call. Modes are
 * selected on him directly, or replaced by a StagedMode that belongs to the test. A hit is either
 * a message sent straight to the victim or a real spell that has to fly there. ExpectWhole checks
 * that a mode has given back what it changed in his body, visibility and animation.
 */
#pragma once

#include "AnimMgr/AnimObj.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "BossBattles/src/BossFight.h"
#include "Entity/GameEffect.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Bosses.h"
#include "SampleData/Formats/ScriptData.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/SceneTest.h"

#include <functional>
#include <utility>

// Scripts the fight of one boss:
//
//     FightScript(yard, "Gorvath").Mode("Idle").With("FeetVFX", "").With("WandVFX", "");
class FightScript
{
public:
    FightScript(Location& yard, const std::string& boss) : m_boss(boss), m_script(yard.m_level, "Fight") {}
    // The last line is closed here, while m_script still exists: members are destroyed after the
    // destructor's body.
    ~FightScript() { End(); }

    // Leaves its line open so that With can add values; the boss's name follows them when End
    // closes it.
    FightScript& Mode(const std::string& name)
    {
        End();
        m_open = true;
        m_script.Line("SetBossMode", name);
        return *this;
    }
    template<class Value>
    FightScript& With(const char* key, const Value& value)
    {
        m_script.With(key, value);
        return *this;
    }
    FightScript& WaitUntilFinished()
    {
        End();
        m_script.Line("WaitForBossModeFinished", m_boss);
        return *this;
    }
    FightScript& Send(const char* action, const std::string& target)
    {
        End();
        m_script.Send(action, target);
        return *this;
    }

private:
    // Reading the flag also clears it, so a line gets its boss once, however often this is called.
    // Whatever begins a new line calls this first, while With still means the mode's line.
    void End()
    {
        if (std::exchange(m_open, false))
            m_script.With("Boss", m_boss);
    }

    std::string m_boss;
    ScriptData m_script;
    bool m_open = false;
};

// A mode that a test writes: it holds behaviours, and runs a function in each frame.
class StagedMode : public BossMode
{
public:
    using BossMode::AddBehaviour;
    using BossMode::ClearBehaviours;
    using BossMode::IsBehaviourFinished;
    using BossMode::IsBehaviourRunning;
    using BossMode::m_pContext;
    using BossMode::m_prompt;
    using BossMode::ResetBehaviour;
    using BossMode::SetBehaviour;
    using BossMode::StopBehaviour;
    using BossMode::UpdateBehaviours;

    const char* GetName() const override { return "Staged"; }
    void Update(BossPhase phase) override
    {
        if (phase != BOSS_UPDATE)
            return;
        // In this order, m_step sees what the behaviours and the prompt did in the same frame.
        UpdateBehaviours();
        m_prompt.Update();
        // Calling an empty std::function would throw, and a test need not set one.
        if (m_step)
            m_step();
    }

    std::function<void()> m_step;
};

// A yard with Gorvath in its middle, and the hero 10 in front of him.
class BossSceneTest : public SceneTest
{
protected:
    BossSceneTest()
    {
        m_yard.Floor(60, 60).Hero({ 0, 0, -10 });
        DefineBoss(m_yard.m_pack, m_yard.m_level, "Gorvath").Set("Creation", "Immediate").SetPlace({}, 180);
    }

    static BossEntity& Get() { return *Find<BossEntity>("Gorvath"); }
    static BossContext& GetContext() { return Get().m_pFight->m_context; }
    static bool IsSeen() { return Get().m_pModel->m_visible; }
    static Player& Hero() { return *PlayerMgr::GetCurrentPlayer(); }
    // Of his body's animation.
    static std::string GetState() { return Get().m_pAnimObj->GetCurrentStateName(-1); }
    static bool IsIn(const char* state) { return GetState().starts_with(state); }
    static LevelData::Node& AddSpell(LevelData::Node& settings, const std::string& spell,
                                     const std::string& use, float seconds = 60)
    {
        return settings.Set("Spell", spell)
            .Set("ChargeTime", seconds)
            .Set("Probability", 1)
            .Set("SpellUse", use);
    }
    static void Select(const char* mode) { Get().SelectMode(mode, nullptr, {}); }

    // With a node's elements as settings.
    static void Start(const char* mode, const char* settings)
    {
        // The node must belong to a level that has been entered, as the data is used without a
        // check.
        const NamedData* const data = LevelMgr::FindActiveNamedData(settings);
        Get().SelectMode(mode, data->m_pHeader, { data->m_pElements.Get(), data->m_elementCount });
    }

    static void Hit(float damage, SpellType spell = SPELL_TORPEX, const char* victim = "Gorvath")
    {
        HitMessage hit;
        hit.m_bodyDamage = damage;
        hit.m_spellType = spell;
        EventSys::Send(&Find<NPC>(victim)->m_handle, &hit);
        Step(2);
    }
    static void Shoot(const char* spell, SpellType type)
    {
        Vec3 target;
        TargetMgr::GetTargetAimPoint(&Get().m_handle, &target);
        // The shot begins 1 nearer to the boss than the hero's place at z -10.
        Shoot(spell, type, { 0, 1.4f, -9 }, target);
    }
    static void Shoot(const char* spell, SpellType type, const Vec3& from, const Vec3& target)
    {
        GDBHandle shot;
        // The aim holds the addresses of hand and way, so both live until the spell is launched.
        const Matrix44 hand = MakeTranslation(from);
        const Vec3 way = (target - hand.GetTranslation()).Normalized();
        SpellsMgr::Cast(
            type, &shot, SpellsMgr::FindSpellData(spell, type),
            { .m_caster = Hero().m_handle, .m_aim = { .m_pLaunchMatrix = &hand, .m_pDirection = &way } });
        SpellsMgr::LaunchSpell(&shot);
    }

    // Until another mode is selected, which must come before the mode goes.
    static void Stage(StagedMode* mode)
    {
        BossFight& fight = *Get().m_pFight;
        // Does the change by hand: the old mode leaves, the new one gets the fight's context and
        // is set running, then takes its place. The fight holds a bare pointer to it, and the test
        // may have it on the stack.
        fight.m_pMode->Leave();
        mode->Init(&fight.m_context);
        mode->m_status = BossModeStatus::Running;
        fight.m_pMode = mode;
    }

    // The names of those that play, but for the reticule's.
    static std::string GetEffects()
    {
        // A space follows each name, so an empty string means that nothing plays, and a failed
        // comparison shows what was left over.
        std::string names;
        for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
            if (entry.m_subtype == GameEffect::Kind)
                if (const GameEffect& effect = *static_cast<GameEffect*>(entry.m_pData); effect.IsPlaying())
                    if (const std::string name = effect.m_pDefinition->m_name.GetText();
                        name.find("Reticule") == std::string::npos)
                        names += name + ' ';
        return names;
    }

    static bool IsShielded()
    {
        // A shield that is already ending does not count, and it does not matter who cast it.
        for (const LiveSpell& spell : SpellsMgr::GetSpells())
            if (spell.m_type == SPELL_AEGISCA && spell.m_phase != SPELL_ENDING)
                return true;
        return false;
    }

    // As he lies.
    static bool AreLimbsHit()
    {
        // The first body speaks for all limbs. Without bodies the answer is no, before the array
        // is touched.
        const Ragdoll& limbs = GetContext().m_limbs;
        return limbs.m_bodyCount > 0 &&
               !(limbs.m_bodies[0].m_pObject->m_collisionMask & COLLISION_INTANGIBLE);
    }

    // He is seen, hit, aimed at, on his feet, and no faster than ever.
    static void ExpectWhole(const std::string& when = {})
    {
        const BossEntity& boss = Get();
        EXPECT_TRUE(boss.m_pModel->m_visible) << when;
        EXPECT_TRUE(boss.m_pBody->m_simulationEnabled) << when;
        // Exactly one of the two can be hit: his body while he stands, his limbs while he lies.
        // This lets the check hold for a fallen boss too.
        EXPECT_NE(boss.m_pBody->m_queryEnabled, AreLimbsHit()) << when;
        EXPECT_TRUE(GetContext().m_pHead->m_queryEnabled && !GetContext().IsHidden()) << when;
        EXPECT_TRUE(boss.m_targetable.m_isTargetable) << when;
        EXPECT_TRUE(boss.m_legIKOn && boss.m_snapToBody && boss.m_pBody->m_collidesWithStatics) << when;
        EXPECT_EQ(boss.m_pAnimObj->GetMoveTreeCtrl(0)->GetPlaybackRate(), 1) << when;
    }

    Location m_yard;
};
