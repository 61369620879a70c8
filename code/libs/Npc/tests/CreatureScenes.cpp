/*
 * Puts each creature of one table through the same scenes. A row of Kinds says what to expect,
 * EnterYard builds a yard around the creature from it, and Spawn makes the creature when a scene
 * wants it. The scenes then watch its moves, its health and the hero's, and what is left after its
 * removal. A new creature needs only a row, as the scenes read what differs through GetParam.
 */
#include "AnimMgr/AnimObj.h"
#include "GameUtils/GameUtils.h"
#include "Npc/Creature.h"
#include "PathMgr/Path.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "tests/scene/SceneTest.h"

#include <algorithm>
#include <set>
#include <utility>

// What every creature owes, whatever its kind: a row each. What is special to one is in scenes of its own.
namespace
{
// A row names only what differs from these defaults. m_secondsToFight limits the whole fight in
// one scene, but the wait for each single move in CanBeRemovedAtAnyMoment.
struct Kind
{
    const char* m_pType;
    std::vector<std::string> m_shows; // states of its move tree, in a fight with a hero who stands still
    std::vector<int> m_hurtBy = {};   // spells; empty: all
    const char* m_pLayer = nullptr;   // whose states those are; null: the first
    bool m_dies = true;
    bool m_hurtsHero = true;
    int m_experience = 0;       // for its death; below 0: nobody is credited
    float m_secondsToGo = 0.1f; // from its last hit
    float m_secondsToFight = 30;
    void (*m_pfnDescribe)(LevelData::Node& beast) = nullptr; // its further keys
};

// An empty m_hurtBy stands for all spells, so a creature that withstands a few needs the others
// listed. They come in ascending order, and DiesOnceAndIsGone uses the first.
std::vector<int> AllSpellsBut(const std::set<int>& harmless)
{
    std::vector<int> spells;
    for (int spell = 0; spell < SPELL_COUNT; ++spell)
        if (!harmless.contains(spell))
            spells.push_back(spell);
    return spells;
}

// SPELL_NONE keeps m_hurtBy from being empty, which would mean all spells. Wraithel gets 15
// seconds to go because it flies to its exit first: about 23.5 from where it is made, or some 7
// seconds at its top speed of 3.5.
const Kind Kinds[] = {
    { .m_pType = "Wraithel",
      .m_shows = { "Idle", "Flying", "Strafe", "SmallKissInto", "SmallKiss" },
      .m_hurtBy = { SPELL_WARDLIGHT },
      .m_experience = 10,
      .m_secondsToGo = 15 },
    { .m_pType = "Pixlet",
      .m_shows = { "Idle", "Attack", "Strafe", "LongStrafe", "Flying" },
      .m_experience = 5 },
    { .m_pType = "GrimcloakFlying",
      .m_shows = { "Idle" },
      .m_experience = 20,
      .m_secondsToGo = 5,
      .m_pfnDescribe = [](LevelData::Node& beast) { beast.Set("MovingTurretAttack", true); } },
    { .m_pType = "Gloomshard",
      .m_shows = { "0", "1" }, // states of its own: it has no move tree
      .m_hurtBy = { SPELL_NONE },
      .m_dies = false,
      .m_secondsToFight = 60 },
    { .m_pType = "SmallSpider",
      .m_shows = { "Idle", "Run", "JumpAttack", "JumpAttackHit", "MeleeAttack" },
      .m_experience = 5,
      .m_secondsToGo = 2.5f },
    { .m_pType = "BigSpider",
      .m_shows = { "Idle", "Walk" },
      .m_hurtBy = { SPELL_NONE },
      .m_dies = false,
      .m_hurtsHero = false },
    { .m_pType = "Giant",
      .m_shows = { "Idle", "Stomp" },
      .m_hurtBy = { SPELL_NONE },
      .m_dies = false,
      .m_pfnDescribe = [](LevelData::Node& beast) { beast.Set("StompAttackDistance", 9.0f); } },
    { .m_pType = "StoneKnight",
      .m_shows = { "Idle" },
      .m_hurtBy = { SPELL_NONE },
      .m_dies = false,
      .m_hurtsHero = false },
    { .m_pType = "Troll", .m_shows = { "Idle", "Walk" }, .m_hurtsHero = false, .m_experience = -1 },
    { .m_pType = "Sessith",
      .m_shows = { "Idle_tl", "Idle_tr", "Idle_tc", "Idle_bl", "Idle_br", "Idle_bc", "Strike" },
      .m_hurtBy = AllSpellsBut({ SPELL_PIXLETBANE, SPELL_GLOOM_DUST, SPELL_STRANGULO_GAS }),
      .m_pLayer = "SessithMoveTree",
      .m_secondsToFight = 90,
      .m_pfnDescribe = [](LevelData::Node& beast) { beast.SetText("HeadName", "Head"); } },
    { .m_pType = "Willow",
      .m_shows = { "Idle", "MeleeAttack" },
      .m_hurtBy = { SPELL_NONE },
      .m_dies = false,
      .m_pfnDescribe = [](LevelData::Node& beast) { beast.SetItems("Region", { "Pen" }); } },
};

// Also the damage of one hit in DiesOnceAndIsGone, so that the first hit that counts takes it all.
constexpr float Health = 40;

class CreatureScene : public SceneTest, public testing::WithParamInterface<Kind>
{
protected:
    // A yard with the hero in its middle; "Beast" stands at its edge once it is made.
    void EnterYard()
    {
        const char* const type = GetParam().m_pType;
        m_yard.Floor(30, 30).Hero({});
        AddNavigation(m_yard.m_pack, m_yard.m_level, "yard", { { -15, -1, -15 }, { 15, 4, 15 }, {} });
        AddEffects(m_yard.m_pack);
        AddRegion(m_yard.m_level, "Pen", "Region_None", {}, { 28, 10, 28 });
        DescribePath(m_yard.Entity("Beat", "Path"), { { 0, 2, 12 }, { 8, 2, 12 } });
        m_yard.Add("WraithelExit").Set("Position", Vec3{ -12, 4, -12 });
        // One set of attributes serves all kinds, so it mixes keys that only some of them read.
        // From the middle of the yard to a corner is about 21, so a distance of 40 keeps the hero
        // in reach everywhere.
        m_yard.Add("Keen")
            .Set("Health", Health)
            .Set("AttackDamage", 10.0f)
            .Set("AcquireTargetDist", 40.0f)
            .Set("KeepTargetDist", 40.0f)
            .Set("ChanceOfAttack", 60.0f)
            .Set("AttackProbability", 100.0f)
            .Set("AttackProb", 40.0f)
            .Set("CombatPosIntStart", 1.0f)
            .Set("CombatPosIntRange", 0.5f)
            .Set("Termination", "ZeroHealth")
            .Set("MinWaitDistance", 4.0f)
            .Set("MortarAttackProbability", 30.0f)
            .Set("MissileAttackProbability", 30.0f)
            .Set("DolorixAttackProbability", 40.0f)
            .Set("MovementSpeed", 6.0f)
            .Set("Accuracy", 100.0f)
            .Set("XpKill", static_cast<float>(GetParam().m_experience));
        // Created by hand, so that Enter makes none and a scene can spawn one after another from
        // the same node.
        LevelData::Node& beast = AddCreature(m_yard.m_pack, m_yard.m_level, type, "Beast", { 0, 1, 8 }, 180)
                                     .Change("Creation", "Manual")
                                     .Change("NPCAttributes", "Keen")
                                     .Set("Path", "Beat")
                                     .Set("TetherRegion", "Pen");
        // After the common keys and before Enter, which needs the finished description.
        if (GetParam().m_pfnDescribe)
            GetParam().m_pfnDescribe(beast);
        Enter(m_yard);
    }

    static NPC* Spawn()
    {
        CreateEntity("Beast");
        return Find<NPC>("Beast");
    }
    // Without a figure the number of the current state stands in for a name, such as "0"; the row
    // of Gloomshard lists its moves that way.
    static std::string GetMove(const NPC& beast)
    {
        const AnimObj* const animation = beast.m_pAnimObj;
        return animation ? animation->GetCurrentStateName(animation->GetLayerIndex(GetParam().m_pLayer))
                         : std::to_string(beast.m_states.m_currentState);
    }
    static Player& GetHero() { return *PlayerMgr::GetCurrentPlayer(); }

    // The sender and his place are filled in because a creature may credit the hero with its death
    // or turn towards him, as Wraithel does.
    static void Hit(const NPC& beast, int spell, float damage)
    {
        HitMessage hit;
        hit.m_spellType = static_cast<SpellType>(spell);
        hit.m_bodyDamage = damage;
        hit.m_sender = GetHero().m_handle;
        hit.m_senderPosition = GetHero().m_worldMatrix.GetTranslation();
        EventSys::Send(&beast.m_handle, &hit);
    }

    // The hero would stand before it.
    static void TakePortrait(const std::string& name)
    {
        GetHero().m_visible = false;
        TakePicture(std::string(GetParam().m_pType) + " " + name);
        GetHero().m_visible = true;
    }

    Location m_yard;
};
}

TEST_P(CreatureScene, FightsTheHeroAndGoesThroughAllItsMoves)
{
    EnterYard();
    NPC* const beast = Spawn();
    const float health = GetHero().m_health;
    float lowest = health;
    std::set<std::string> missing(GetParam().m_shows.begin(), GetParam().m_shows.end());
    std::set<std::string> portraits;
    std::string move;
    int frames = 0;
    RunUntil(
        [&]
        {
            // The hero is healed in each frame, so that he outlasts the fight, while lowest keeps
            // the worst value seen. From 100, a bite of 1 leaves lowest at 99 and his health at
            // 100 again.
            lowest = std::min(lowest, std::exchange(GetHero().m_health, health));
            missing.erase(GetMove(*beast));
            const std::string last = std::exchange(move, GetMove(*beast));
            // Counts the frames since the move last changed. The picture is taken at the eighth,
            // and insert allows only one for each move.
            frames = last == move ? frames + 1 : 0;
            if (frames == 8 && portraits.insert(move).second) // it has come out of the move before
                TakePortrait(move);
            // A harmless creature may stop as soon as it has shown its moves; the check below then
            // makes sure that the hero was not hurt until then.
            return missing.empty() && (lowest < health || !GetParam().m_hurtsHero);
        },
        GetParam().m_secondsToFight);
    EXPECT_EQ(missing, std::set<std::string>());
    EXPECT_EQ(lowest < health, GetParam().m_hurtsHero);
    TakeDebugPicture(std::string(GetParam().m_pType) + " debug views", beast->m_handle);
}

TEST_P(CreatureScene, IsHurtByItsSpellsAlone)
{
    EnterYard();
    for (int spell = 0; spell < SPELL_COUNT; ++spell)
    {
        // A new one for each spell, because a creature may ignore hits for a while after one that
        // counted: Wraithel does so for 3 seconds.
        const NPC* const beast = Spawn();
        Run(0.2f);
        const float health = beast->m_health;
        Hit(*beast, spell, 1);
        Step();
        const std::vector<int>& hurtBy = GetParam().m_hurtBy;
        const bool hurts = hurtBy.empty() || std::ranges::count(hurtBy, spell);
        // The bool counts as 0 or 1, and the damage is 1: 40 becomes 39 if the spell hurts and
        // stays 40 if not.
        EXPECT_EQ(beast->m_health, health - hurts) << "spell " << spell;
        KillEntity(false, "Beast");
    }
}

TEST_P(CreatureScene, DiesOnceAndIsGone)
{
    if (!GetParam().m_dies)
        GTEST_SKIP();
    EnterYard();
    const NPC* const beast = Spawn();
    // Copied now, since the creature is gone by the time its target entry is looked up.
    const GDBHandle handle = beast->m_handle;
    Run(1);
    const int spell = GetParam().m_hurtBy.empty() ? SPELL_TORPEX : GetParam().m_hurtBy[0];
    // The second hit must not bring a second kill or more experience. It is left out if the
    // creature has already gone, as beast would then point to nothing.
    for (int hit = 0; hit < 2; ++hit)
    {
        Hit(*beast, spell, Health);
        Step();
        if (!Exists("Beast"))
            break;
    }
    // The comparison gives 1 or 0 kills. For a row with -1 both the kills and the experience have
    // to stay at 0.
    EXPECT_EQ(GetHero().m_killCount, GetParam().m_experience >= 0);
    EXPECT_EQ(GetHero().m_experience, std::max(GetParam().m_experience, 0));
    // Only a creature that takes longer than half a second to go has its picture taken.
    if (!RunUntil([] { return !Exists("Beast"); }, 0.5f))
        TakePortrait("defeated");
    EXPECT_TRUE(RunUntil([] { return !Exists("Beast"); }, GetParam().m_secondsToGo));
    // A creature that is gone must not linger in the lists of friends and targets either.
    EXPECT_EQ(FriendMgr::GetCount(), 0);
    EXPECT_FALSE(TargetMgr::FindTarget(&handle));
}

// Each time in another move.
TEST_P(CreatureScene, CanBeRemovedAtAnyMoment)
{
    EnterYard();
    std::set<std::string> left(GetParam().m_shows.begin(), GetParam().m_shows.end());
    while (!left.empty())
    {
        const NPC* const beast = Spawn();
        // The condition itself strikes off the move, so each round stops at one that has not been
        // seen yet and the next creature has to reach another. ASSERT leaves the test if none
        // comes; otherwise the loop would never end.
        ASSERT_TRUE(RunUntil([&] { return left.erase(GetMove(*beast)) > 0; }, GetParam().m_secondsToFight));
        KillEntity(false, "Beast");
        Step(2);
    }
}

TEST_P(CreatureScene, FightsOnWhenItsPathRegionAndTargetAreGone)
{
    EnterYard();
    const NPC* const beast = Spawn();
    Run(0.5f);
    // The path, the region and the hero go one after the other with time between, so that the
    // creature has to cope with each loss while it is active.
    KillEntity(false, "Beat");
    Run(3);
    KillEntity(false, "Pen");
    Run(1);
    const GDBHandle hero = GetHero().m_handle;
    PlayerMgr::RemovePlayer(hero);
    GameDB::Terminate(&hero);
    Run(3);
    EXPECT_FALSE(FriendMgr::IsCounted(&beast->m_handle));
    // The corners of the yard are about 21 from its middle, so this leaves some room but catches a
    // creature that flies off.
    EXPECT_LT(beast->GetPosition().Length(), 30);
}

// The path and the attributes name nodes that this level does not have, and there is no hero. The
// creature has to live on its defaults and stay exactly where it was made.
TEST_P(CreatureScene, NeedsNeitherAFigureNorAHero)
{
    Location bare;
    bare.Floor(20, 20)
        .Entity("Beast", GetParam().m_pType)
        .Set("Path", "Nowhere")
        .Set("NPCAttributes", "Nothing");
    Enter(bare);
    Run(2);
    EXPECT_EQ(Find<NPC>("Beast")->GetPosition(), Vec3{});
}

// The type becomes part of the test's name, so each has to be unique and made of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(All, CreatureScene, testing::ValuesIn(Kinds),
                         [](const auto& kind) { return std::string(kind.param.m_pType); });
