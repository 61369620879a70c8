/*
 * Lets ten soldiers fight the hero and two companions in random play, and fails if one of them
 * gets stuck or leaves something reserved. EnterYard and EnterHill build the place and hand it to
 * EnterWithFighters, which defines the soldiers for Reinforce to create. Fight then keeps one
 * order in every frame: fill the ranks, collect the soldiers, watch them, play the hero. The order
 * matters because the collected pointers are good only as long as their entities exist.
 */
#include "AI/SquadMgr.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "Nav/GameCoverMgr.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "SampleData/Formats/MeshData.h"
#include "SampleData/Formats/NavSurvey.h"
#include "tests/scene/SceneTest.h"

#include <map>

namespace
{
constexpr const char* Types[] = { "Dueler",          "Cover",         "EliteDueler",      "EliteCover",
                                  "Grenadier",       "Sniper",        "RocketLauncher",   "HeavyMG",
                                  "Cover_High_Left", "HeavyMGMobile", "Cover_High_Right", "HeavyMG_WV",
                                  "Vexholt",         "Cover" };
constexpr int MostSoldiers = 10;

// A fight of ten against the hero, who runs about and shoots at random, and his two companions. Whoever falls
// is followed by the next.
class SoldierBattleScene : public SceneTest
{
protected:
    void EnterYard()
    {
        Location yard;
        yard.Floor(40, 40).Hero({ 0, 0, -8 });
        for (const Vec3& place : { Vec3{ -3, 0, 4 }, { 4, 0, 6 }, { 0, 0, 9 }, { 0, 0, -3 }, { -8, 0, -12 } })
            yard.Wall(place, { 4, 1, 0.4f });
        yard.Wall({ -9, 0, -3 }, { 0.4f, 1, 4 }).Wall({ 9, 0, -2 }, { 0.4f, 1, 3 });
        yard.Wall({ -12, 0, 8 }, { 3, 3, 3 })
            .Wall({ 12, 0, 10 }, { 6, 3, 0.5f })
            .Wall({ 10, 0, -12 }, { 2, 3, 5 });
        AddNavigation(yard.m_pack, yard.m_level, "yard",
                      { { -20, -1, -20 }, { 20, 2.5f, 20 }, { 0, 0, -8 } });
        EnterWithFighters(yard, 0);
    }

    // A slope with walls on it, and stairs to a terrace.
    void EnterHill()
    {
        constexpr float Rise = 0.2f;
        constexpr int Steps = 11;
        constexpr float StepWidth = 0.36f, Terrace = 2;
        Location hill;
        hill.Floor(40, 40).Hero({ 0, 0, -8 });
        MeshSetData slope;
        slope.AddMesh().AddQuad({ -20, 22 * Rise, 20 }, { 40, 0, 0 }, { 0, -22 * Rise, -22 },
                                slope.AddMaterial(MakeMaterial("tiles")));
        slope.Write(hill.m_pack, "slope");
        CollisionMeshData().AddMeshSet(slope).Write(hill.m_pack, "slope");
        hill.Entity("Slope", "Terrain").SetText("RenderMesh", "slope").SetText("CollisionMesh", "slope");
        // The slope starts at z = -2, so the ground at z is Rise * (z + 2) high; the wall at z =
        // 9, for example, stands at 2.2 m.
        for (const Vec3& place : { Vec3{ -3, 0, 4 }, { 4, 0, 6 }, { 0, 0, 9 }, { -9, 0, 7 }, { 10, 0, 10 } })
            hill.Wall({ place.x, Rise * (place.z + 2), place.z }, { 4, 1.05f, 0.4f });
        hill.Wall({ 0, 0, -4 }, { 4, 1, 0.4f }).Wall({ -8, 0, -12 }, { 4, 1, 0.4f });
        hill.Wall({ 14, 0, -10 }, { 8, Terrace, 8 });
        // The heights go down in twelfths of the terrace, from 11/12 or 1.83 m beside it to 1/12
        // or 0.17 m at the foot. The divisor is one more than the number of steps because the
        // terrace itself is the last rise.
        for (int step = 0; step < Steps; ++step)
            hill.Wall({ 10 - StepWidth * (step + 0.5f), 0, -10 },
                      { StepWidth, Terrace * (Steps - step) / (Steps + 1), 3 });
        AddNavigation(hill.m_pack, hill.m_level, "hill", { { -20, -1, -20 }, { 20, 7, 20 }, { 0, 0, -8 } });
        EnterWithFighters(hill, Rise);
    }

    void EnterWithFighters(Location& yard, float rise)
    {
        for (std::size_t i = 0; i < std::size(Types); ++i)
        {
            m_names.push_back("Soldier " + std::to_string(i));
            // The height is again rise * (z + 2), with 15 for the row at z = 13 and 18 for the one
            // at z = 16. On the hill that is 3 m and 3.6 m, in the yard 0.
            DefineSoldier(yard.m_pack, yard.m_level, m_names.back(), Types[i])
                .SetPlace({ 2.6f * i - 17, i % 2 ? 18 * rise : 15 * rise, i % 2 ? 16.0f : 13.0f }, 180);
        }
        yard.Entity("Squad", "Squad").SetItems("Member", m_names);
        AddCompanion(yard.m_pack, yard.m_level, "Tobbin", { -3, 0, -9 });
        AddCompanion(yard.m_pack, yard.m_level, "Velmira", { 3, 0, -9 });
        Enter(yard);
        Hero().m_loadout.GiveAllPlayerSpells();
    }

    static Player& Hero() { return *PlayerMgr::GetCurrentPlayer(); }

    static std::vector<Soldier*> GetSoldiers()
    {
        std::vector<Soldier*> soldiers;
        for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
            if (IsEntityOfType<Grimcloak2>(entry))
                soldiers.push_back(&Soldier::Of(entry.m_pData));
        return soldiers;
    }

    void Reinforce()
    {
        // The limit of 12 includes the two companions, who are counted as well. m_next goes round
        // all fourteen names and also moves past those who are still there; the limit on tries
        // ends the loop if nobody can be added.
        for (int tries = 0; g_grimcloakCount < MostSoldiers + 2 && tries < 100; ++tries)
            CreateEntityIfAbsent(m_names[m_next++ % m_names.size()].c_str());
    }

    void PlayHero()
    {
        static constexpr int Keys[] = { 'W', 'A', 'S', 'D', VK_SPACE }; // the last takes cover
        constexpr SpellType Spells[] = { SPELL_TORPEX,  SPELL_DISARMIS, SPELL_IGNIVEX,
                                         SPELL_DOLORIX, SPELL_SAXIFEX,  SPELL_TARDIVIA };
        Hero().m_health = Hero().m_maximumHealth;
        if (RandChance(0.02f))
        {
            for (const int key : Keys)
                Release(key);
            Hold(Keys[rand() % std::size(Keys)]);
        }
        Vec3 aim;
        // The remainder needs a list that is not empty, so Reinforce and GetSoldiers have to run
        // before this. The companions are on the list too, hence the test for Evil, and aim is
        // used only if the call that fills it succeeds.
        const Soldier* const soldier = m_soldiers[rand() % m_soldiers.size()];
        if (RandChance(0.04f) && soldier->m_category == TargetCategory::Evil &&
            TargetMgr::GetTargetAimPoint(&soldier->m_handle, &aim))
        {
            Hero().m_loadout.SelectSpell(Spells[rand() % std::size(Spells)], true);
            Hero().CastSpellAtPoint(aim, (aim - Hero().GetPosition()).Normalized());
        }
    }

    // Tells once of what goes on for too long.
    void Watch(const Soldier& soldier, const char* fault, bool isSo, float seconds)
    {
        float& time = m_times[{ soldier.m_handle.m_id, fault }];
        // The time grows while the fault lasts and drops to 0 as soon as it does not. Only the
        // frame that crosses the limit reports: with a limit of 4, going from 3.9 to 4.1 does, and
        // from 4.1 on it stays silent until the count has started anew.
        const float before = std::exchange(time, isSo ? time + g_gameClock.m_scaledStepSeconds : 0);
        if (before > seconds || time <= seconds)
            return;
        m_pStuck = &soldier;
        ADD_FAILURE() << soldier.m_name.GetText() << " (type " << soldier.m_type << ") " << fault << " at "
                      << soldier.GetPosition().x << " " << soldier.GetPosition().z << ", "
                      << g_gameClock.m_totalSeconds << " s: state " << soldier.GetState() << ", action "
                      << soldier.m_actions.m_current << ", cover " << soldier.GetCoverState();
    }

    void WatchSoldier(Soldier& soldier)
    {
        constexpr float Step = 0.5f;
        constexpr float CoverToGround = 0.8f; // who crouches at a wall stands on no free cell
        const GC2_STATE state = soldier.GetState();
        const bool fights = state == GC2_STATE_COMBAT;
        const bool hops = soldier.m_actions.m_current == GC2_ACTION_HOPFLITSTRIDE_TO_COVER;
        const Vec3 position = soldier.GetPosition();

        Vec3& place = m_places[soldier.m_handle.m_id];
        // The remembered place moves only after he has gone half a metre from it, so small steps
        // to and fro still count as staying. Comparing with the last frame instead would take a
        // slow walk for standing.
        const bool isThere = Distance(place, position) < Step;
        if (!isThere)
            place = position;
        Watch(soldier, "walks on the spot",
              fights && isThere && soldier.m_navPath.m_hasRoute && !soldier.m_actions.m_lock, 4);
        Watch(soldier, "does not leave his cover", fights && soldier.m_actions.m_lock, 4);

        // The search replaces ground with the nearest free point. A soldier who is 0.8 m or more
        // from it, or for whom none is found, counts as being in a wall.
        Vec3 ground = position;
        const bool isOnGround = NavMgr::FindNearestNavPoint(CELL_ANY, &ground, nullptr, true) &&
                                Distance(ground, position) < CoverToGround;
        Watch(soldier, "is in a wall", fights && !hops && !isOnGround, 1);
        const auto isInside = [&](const Soldier* other)
        {
            return other != &soldier && other->GetState() == GC2_STATE_COMBAT &&
                   Distance(other->GetPosition(), position) < Step - 0.1f;
        };
        Watch(soldier, "stands in another", fights && !hops && std::ranges::any_of(m_soldiers, isInside), 2);
        // Between bursts Watch is not called at all, so the time is kept instead of dropping to 0,
        // and the 5 s can add up.
        if (soldier.IsShooting() && !soldier.IsAttackWaiting()) // over several bursts
            Watch(soldier, "shoots at a wall", fights && !NPCCombat::HasClearShot(soldier), 5);
        Watch(soldier, "does not recover",
              !fights && state != GC2_STATE_IDLE && state != GC2_STATE_KO && state != GC2_STATE_PETRIFIED,
              10);
        Watch(soldier, "does not rise or leave", state == GC2_STATE_KO || state == GC2_STATE_PETRIFIED, 60);
    }

    void Fight(float seconds)
    {
        const auto playFrame = [&]
        {
            Reinforce();
            m_soldiers = GetSoldiers();
            std::ranges::for_each(m_soldiers, [&](Soldier* soldier) { WatchSoldier(*soldier); });
            PlayHero();
            if (const Soldier* const soldier = std::exchange(m_pStuck, nullptr))
                TakeDebugPicture("stuck soldier", soldier->m_handle);
            // Never true, so that RunUntil goes on for the whole time.
            return false;
        };
        RunUntil(playFrame, seconds);
        // The first filling takes m_next to 10, so a value above 11 means that at least two more
        // names were called.
        EXPECT_GT(m_next, MostSoldiers + 1u); // some have fallen
    }

    std::vector<std::string> m_names;
    std::size_t m_next = 0;
    std::vector<Soldier*> m_soldiers;
    const Soldier* m_pStuck = nullptr; // of this frame
    std::map<std::pair<std::uint32_t, std::string>, float> m_times;
    std::map<std::uint32_t, Vec3> m_places;
};

// Whether the enemies' slots are free for these.
bool CanLoadBanks(std::initializer_list<SpellType> spells)
{
    // The search stops at the first bank that does not load. Unloading afterwards gives the slots
    // back, so that the next call can ask for another set.
    const bool canLoad = std::ranges::all_of(spells, AudioDataLoader::LoadSpellBank);
    std::ranges::for_each(spells, AudioDataLoader::UnloadSpellBank);
    return canLoad;
}
}

TEST_F(SoldierBattleScene, NobodyIsStuckAndNothingStaysTaken)
{
    EnterYard();
    Fight(60);
    for (Soldier* const soldier : GetSoldiers())
        soldier->StartDisflitstride();
    // Reinforce runs only within Fight, so nobody is added any more and the count can fall to 0.
    // The checks below need that, since a soldier who is still there may rightly hold a cover
    // point.
    EXPECT_TRUE(RunUntil([] { return g_grimcloakCount == 0; }));
    GridBoxIterator entries;
    for (auto* entry = GameCoverMgr::GetPointHash().BeginBoxQuery({}, 50, &entries); entry;
         entry = entries.Next())
        EXPECT_TRUE(static_cast<GameCoverPoint*>(entry->m_pData)->m_reservedBy.IsNone());
    EXPECT_EQ(EntityRef<Squad>::Find("Squad").Get()->m_meleeAttackerCount, 0);
    EXPECT_TRUE(CanLoadBanks({ SPELL_DISARMIS, SPELL_IGNIVEX, SPELL_DOLORIX, SPELL_SAXIFEX }));
    EXPECT_TRUE(CanLoadBanks({ SPELL_TORPEX, SPELL_DISARMIS, SPELL_IGNIVEX, SPELL_DOLORIX }));
}

TEST_F(SoldierBattleScene, NobodyIsStuckOnASlopeOrOnStairs)
{
    EnterHill();
    Fight(40);
}
