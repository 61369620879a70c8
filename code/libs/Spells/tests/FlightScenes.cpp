/*
 * Shoots spells across a yard and checks where the shots end, whom they hit and when. A scene
 * first sets up walls and descriptors, then enters the yard, spawns fighters, launches or casts,
 * and steps the game until the result can be read. Launch sends a spell off, while Cast leaves it
 * in the hand until a later call. The handles are still read after a spell's ending, since its
 * last position is often the result. Several scenes repeat themselves at different frame times,
 * because a result must not depend on the length of a step.
 */
#include "AI/SensorInputMgr.h"
#include "SampleData/Formats/NavSurvey.h"
#include "Spells/AreaDamage.h"
#include "Spells/tests/SpellSceneTest.h"

namespace
{
class SpellFlightScene : public SpellSceneTest
{
};
}

TEST_F(SpellFlightScene, FourBoltsOrTwoToTheHeadDefeatASoldier)
{
    EnterYard();
    // x grows by 1.2 before each spawn, so the first soldier stands at -2.8 and each later one has
    // a fresh place beside the last.
    for (float x = -4; const int frameTime : FrameTimes)
        for (const bool atHead : { false, true })
        {
            SetFrameTime(frameTime);
            Fighter& soldier = Fighter::Spawn({ x += 1.2f, 0, 7 });
            const int kills = Hero().m_killCount;
            for (int cast = 0; cast < (atHead ? 2 : 4); ++cast)
            {
                EXPECT_GT(soldier.m_health, 0);
                HeroCastsAt(atHead ? soldier.GetHead() : soldier.GetChest(), 1);
            }
            // OnHit does not stop at zero, so this also checks that the damage adds up to exactly
            // 100: four hits on the body or two on the head.
            EXPECT_EQ(soldier.m_health, 0) << frameTime << atHead;
            EXPECT_EQ(Hero().m_killCount, kills + 1);

            const HitMessage hit = soldier.m_hits.at(0);
            // The direction of a hit points back against the flight. The soldier stands at z = 7
            // in front of the hero, so z is negative here, and the impulse is its opposite.
            EXPECT_LT(hit.m_direction.z, -0.8f);
            EXPECT_EQ(hit.m_impulse, -hit.m_direction);
            EXPECT_LT(Distance(hit.m_senderPosition, HerosChest()), 1.5f);
            EXPECT_EQ(hit.m_senderType, PLAYER_ON_FOOT);
            soldier.Remove();
        }
    // A round at one frame time takes 4 + 2 = 6 shots, so 18 rests on FrameTimes holding three
    // values.
    EXPECT_EQ(CountHeard("Play_Torpex_Hit"), 18);
    EXPECT_EQ(CountHeard("Incant_Torpex"), 1); // he never paused for long
}

TEST_F(SpellFlightScene, AWallTakesAShotButCompanionsAndOpenBodiesDoNot)
{
    // Sizes are full widths around the centre, so the near face lies at 6.02 - 0.025 = 5.995. That
    // is where the stopped shot is expected below.
    m_yard.Wall({ 10, 0, 6.02f }, { 4, 3, 0.05f });
    EnterYard();
    Fighter& companion = Fighter::Spawn({ 0, 0, 3 }, TargetCategory::Good);
    Fighter& open = Fighter::Spawn({ 0, 0, 5 });
    // Body and head are separate objects, so both masks must change, or the head would still stop
    // the shot.
    open.m_pBody->m_collisionMask = open.m_pHead->m_collisionMask = COLLISION_NO_SPELLS;
    Fighter& soldier = Fighter::Spawn({ 0, 0, 7 });
    SetFrameTime(100); // all of it within one step
    HeroCastsAt(soldier.GetChest());
    EXPECT_EQ(soldier.m_hits.size(), 1u);
    EXPECT_TRUE(companion.m_hits.empty() && open.m_hits.empty());
    // A body that a shot has passed must still answer queries afterwards.
    EXPECT_TRUE(companion.m_pBody->m_queryEnabled);

    // From inside his own body, which touches the wall.
    Fighter& shooter = Fighter::Spawn({ 10, 0, 5.6f }, TargetCategory::Wild);
    Fighter& sheltered = Fighter::Spawn({ 10, 0, 7 });
    const GDBHandle stopped = Launch(shooter, SPELL_TORPEX, "Torpex_Grimcloak", sheltered.GetChest());
    Step(3);
    EXPECT_NEAR(Get(stopped).GetPosition().z, 6, 0.02f);
    EXPECT_TRUE(sheltered.m_hits.empty() && shooter.m_hits.empty());

    const float health = Hero().m_health;
    // With the miss flag the burst is still heard, but it costs the hero no health and does not
    // reach the companion.
    Launch(soldier, SPELL_IGNIVEX, "Ignivex_Grimcloak", Where(), { .m_flags = SPELL_FLAG_MISS });
    Run(1);
    EXPECT_TRUE(WasHeard("Play_Ignivex_Hit"));
    EXPECT_EQ(Hero().m_health, health);
    EXPECT_TRUE(companion.m_hits.empty());
}

TEST_F(SpellFlightScene, NoCrowdOfFriendsTakesAShotThroughAWall)
{
    m_yard.Wall({ 5, 0, 10 }, { 4, 3, 0.5f });
    EnterYard();
    const Fighter& shooter = Fighter::Spawn({ 5, 0, 0 });
    // The comrades stand from z = 0.4 to z = 8, close enough to overlap, on the shooter's own
    // side. The shot has to pass all twenty and still find the wall's face at 10 - 0.25 = 9.75.
    for (int comrade = 1; comrade <= 20; ++comrade)
        Fighter::Spawn({ 5, 0, 0.4f * comrade });
    SetFrameTime(100); // all of them within one step
    const GDBHandle spell = Launch(shooter, SPELL_SAXIFEX, "Saxifex_Grimcloak_Cheap", { 5, 1, 10 });
    ASSERT_TRUE(RunUntilEnding(spell));
    EXPECT_NEAR(Get(spell).GetPosition().z, 9.75f, 0.01f);
}

TEST_F(SpellFlightScene, OnlyAFlatShotRicochets)
{
    Describe("Skipping", "Torpex")
        .Set("Ricochets", 1)
        .Set("Damage", 1)
        .Set("ImpactEffect", "FX_TorpexImpact");
    EnterYard();
    // The shot leaves at a height of about 1 and meets the ground halfway to the soldier, so a
    // bounce at the same angle brings it back to that height where he stands. Aimed 2.3 ahead it
    // falls at about 23.5 degrees and bounces; aimed 2.0 ahead it falls at about 26.6 degrees and
    // ends there. The limit must stay between the two. x moves by 5 to give each pair its own
    // lane.
    for (float x = 0;
         const auto& [bounceDistance, bounces] : { std::pair(2.3f, true), std::pair(2.0f, false) })
    {
        Fighter& shooter = Fighter::Spawn({ x += 5, 0, 0 }, TargetCategory::Wild);
        Fighter& soldier = Fighter::Spawn({ x, 0, 2 * bounceDistance });
        ClearSounds();
        Launch(shooter, SPELL_TORPEX, "Skipping", { x, 0, bounceDistance });
        Run(0.5f);
        EXPECT_EQ(CountHeard("Play_Torpex_Hit"), bounces ? 2 : 1) << "the ground shows its hit too";
        ASSERT_EQ(soldier.m_hits.size(), bounces ? 1u : 0u);
        if (bounces)
        {
            EXPECT_EQ(soldier.m_hits[0].m_flags, SPELL_FLAG_RICOCHET);
        }
    }
}

TEST_F(SpellFlightScene, AShotGathersSpeedAlikeAtAnyFrameTimeAndEndsAtItsRange)
{
    EnterYard();
    Fighter& soldier = Fighter::Spawn({ 5, 0, 0 });
    for (const int frameTime : { 10, 100 })
    {
        SetFrameTime(frameTime);
        Step();
        const GDBHandle spell = Launch(soldier, SPELL_DISARMIS, "Disarmis_Grimcloak", { 5, 1, 1 });
        // One second in either case: 100 steps of 10 ms or 10 steps of 100 ms.
        Step(1000 / frameTime);
        // A shot that gains 80 per second up to a speed of 45 needs 45 / 80 = 0.5625 s for it, and
        // falls 45 * 45 / 80 / 2 = 12.66 behind one at full speed. After one second it is
        // therefore at 45 - 12.66 = 32.34.
        EXPECT_NEAR(Get(spell).GetPosition().z, 45 - 45 * 45 / 80.0f / 2, 0.01f);
        SpellsMgr::CancelSpell(&spell); // too late
        ASSERT_TRUE(RunUntilEnding(spell));
        EXPECT_NEAR(Get(spell).GetPosition().z, 40, 0.01f);
        EXPECT_EQ(Get(spell).GetShots().size(), 1u); // regions see its last step
        // At its ending the spell can still be read; it has to stop being active within this time.
        Run(0.7f);
        EXPECT_FALSE(SpellsMgr::IsSpellActive(&spell));
    }
    EXPECT_FALSE(WasHeard("Play_Disarmis_Hit"));

    // The frame time is still 100 from the loop. In one step the carrier's 10 per second moves the
    // shot from x = 5 to 6, while its own flight takes it to z = 4, a speed of 40.
    const GDBHandle carried =
        Launch(soldier, SPELL_TORPEX, "Torpex_Grimcloak", { 5, 1, 1 }, { .m_carrierVelocity = { 10, 0, 0 } });
    Step();
    EXPECT_LT(Distance(Get(carried).GetPosition(), { 6, 1, 4 }), 0.01f);
}

TEST_F(SpellFlightScene, ABlastHitsEachOwnerOnceAndWeakensOutwards)
{
    m_yard.Wall({ 1.2f, 0, 10 }, { 0.2f, 3, 3 });
    EnterYard();
    Fighter& struck = Fighter::Spawn({ 0, 0, 10 });
    // The wall between him and the blast does not spare him: he is still expected to be hit once.
    Fighter& behindWall = Fighter::Spawn({ 2, 0, 9.65f });
    Fighter& companion = Fighter::Spawn({ -1.5f, 0, 10 }, TargetCategory::Good);
    Fighter& further = Fighter::Spawn({ 0, 0, 14 });
    Select(SPELL_IGNIVEX);
    HeroCastsAt(struck.GetChest(), 1.2f);

    // The shot itself gives the first hit and its blast the second. Although his body and head are
    // both in reach, the blast counts him once.
    ASSERT_EQ(struck.m_hits.size(), 2u);
    EXPECT_EQ(struck.m_hits[0].m_mode, HIT_DIRECT);
    EXPECT_EQ(struck.m_hits[1].m_mode, HIT_AREA);
    EXPECT_EQ(struck.m_hits[1].m_bodyDamage, 60);
    ASSERT_EQ(behindWall.m_hits.size(), 1u);
    const HitMessage hit = behindWall.m_hits[0];
    // A factor of 0.625 at half way is what a straight fall from full damage to a quarter at the
    // rim gives: 60 * 0.625 = 37.5.
    EXPECT_NEAR(hit.m_bodyDamage, 60 * 0.625f, 1.5f); // half way from the core to the rim
    EXPECT_GT(hit.m_impulse.x, 0.95f);
    EXPECT_EQ(hit.m_impulseStrength, 30);
    EXPECT_EQ(hit.m_spellType, SPELL_IGNIVEX);
    EXPECT_EQ(hit.m_flags & SPELL_FLAG_KNOCK_DOWN, SPELL_FLAG_KNOCK_DOWN);
    // Health is compared here and not the list of hits, as OnHit would record a friendly hit
    // without taking anything off.
    EXPECT_EQ(companion.m_health, 100);
    EXPECT_TRUE(further.m_hits.empty());

    // Its source is hit too, and is known by its kind.
    const Vec3 centre = further.m_pBody->m_worldMatrix.GetTranslation();
    ApplyAreaDamage({ .m_centre = centre, .m_radius = 1, .m_coreRadius = 1, .m_damage = 7 },
                    TargetCategory::Good, &further.m_handle);
    Step();
    ASSERT_EQ(further.m_hits.size(), 1u);
    EXPECT_EQ(further.m_hits[0].m_direction, -WorldUp);
    EXPECT_EQ(further.m_hits[0].m_senderType, further.m_npcType);
}

TEST_F(SpellFlightScene, AStreamFiresItsShotsAtAnyFrameTimeAndEndsByItself)
{
    Describe("Burst", "Dolorix").Set("MaxShots", 10).Set("Damage", 1);
    EnterYard();
    Fighter& soldier = Fighter::Spawn({ 5, 0, 0 });
    Fighter& target = Fighter::Spawn({ 5, 0, 10 }, TargetCategory::Good);
    for (const int frameTime : FrameTimes)
    {
        SetFrameTime(frameTime);
        target.m_hits.clear();
        const GDBHandle stream = Cast(soldier, SPELL_DOLORIX, "Burst", target.GetChest());
        int fired = 0;
        int frames = 0;
        // The test for frame 0 lets the loop begin whatever a zeroed SustainResult means, and the
        // limit of 200 ends it if the stream does not.
        for (SustainResult result = {}; frames < 200 && (frames == 0 || result != SustainResult::Ended);
             ++frames)
        {
            SpellsMgr::LaunchSpell(&stream); // as soldiers do, in every frame
            result = SpellsMgr::SustainSpell(&stream, 0);
            fired += result == SustainResult::Fired;
            Step();
        }
        EXPECT_EQ(fired, 10);
        // Ten shots have nine gaps between them, here 100 ms each. The pass that reports the end
        // is counted too, so the time from first to last shot is two frames less: with steps of
        // 100 ms, 11 passes give 9 * 100 = 900.
        EXPECT_NEAR((frames - 2) * frameTime, 900, frameTime);
        Run(1);
        EXPECT_EQ(target.m_hits.size(), 10u);
    }

    // A turret only launches it, and forgets it.
    target.m_hits.clear();
    const GDBHandle forgotten = Launch(soldier, SPELL_DOLORIX, "Burst", target.GetChest());
    Run(3);
    // Without SustainSpell a stream fires a single shot, and must then end without further calls.
    EXPECT_EQ(target.m_hits.size(), 1u);
    EXPECT_FALSE(SpellsMgr::IsSpellActive(&forgotten));
}

TEST_F(SpellFlightScene, ARockFollowsTheHandAndBurstsOnTheGroundOrInTheAir)
{
    AddNavigation(m_yard.m_pack, m_yard.m_level, "world/scene",
                  { { -6, -1, -6 }, { 6, 2.5f, 26 }, { 0, 0, 0 } });
    EnterYard();
    Fighter& giant = Fighter::Spawn({ 0, 0, 22 });
    Matrix44 hand = MatrixIdentity;
    hand.SetTranslation({ 1, 5, 21 });
    const auto lift = [&]
    {
        // The rock is cast as a flask, but its descriptor decides the kind: the last throw below
        // is expected to read SPELL_GIANT_ROCK.
        const GDBHandle rock = Cast(giant, SPELL_VOLATILE_FLASK, "GiantRock", { 2, 0, 0 });
        SpellsMgr::UpdateSpellCast(&rock, { .m_pLaunchMatrix = &hand });
        Step();
        EXPECT_EQ(GameDB::GetEntry(&rock)->m_transform, hand);
        return rock;
    };

    const GDBHandle dropped = lift();
    ThrownPotionSpell::Release(&Get(dropped));
    EXPECT_TRUE(Get(dropped).m_inAir);
    const GDBHandle cancelled = lift();
    SpellsMgr::CancelSpell(&cancelled);
    // This one sound is from the rock released in the hand, which breaks at once. The cancelled
    // one must disappear silently.
    EXPECT_EQ(CountHeard("Play_Break"), 1);

    const GDBHandle shotDown = lift();
    SpellsMgr::LaunchSpell(&shotDown);
    Step(5);
    Vec3 aimPoint;
    ASSERT_TRUE(TargetMgr::GetTargetAimPoint(&shotDown, &aimPoint));
    // He stands 4 in front of the rock and 1 below its aim point. As shots leave at about that
    // height, his flies level into it before the rock has moved far.
    Fighter& companion = Fighter::Spawn(aimPoint - Vec3{ 0, 1, 4 }, TargetCategory::Good);
    Launch(companion, SPELL_SAXIFEX, "Saxifex_Aldren", aimPoint);
    ASSERT_TRUE(RunUntilEnding(shotDown, 0.2f));
    EXPECT_TRUE(Get(shotDown).m_inAir);
    EXPECT_FALSE(TargetMgr::FindTarget(&shotDown));
    companion.Remove();

    // Read after the rock that was shot down has burst, so that only the thrown one counts towards
    // the loss.
    const float health = Hero().m_health;
    const GDBHandle thrown = lift();
    SpellsMgr::ReleaseSpell(&thrown);
    ASSERT_TRUE(RunUntilEnding(thrown));
    EXPECT_EQ(Get(thrown).m_type, SPELL_GIANT_ROCK);
    EXPECT_LT(Distance(Get(thrown).GetPosition(), { 2, 0, 0 }), 0.1f);
    EXPECT_FALSE(Get(thrown).m_inAir);
    Step(2);
    EXPECT_LT(Hero().m_health, health - 30);
}

TEST_F(SpellFlightScene, AFlaskComesDownWhereverItIsAimed)
{
    EnterYard();
    const Fighter& soldier = Fighter::Spawn({ 20, 0, -40 });
    const struct
    {
        Vec3 m_target;
        float m_mostSpeed;
        bool m_isReached;
    } cases[] = {
        { { 20, 0, 45 }, FLT_MAX, true },                                      // a mortar's
        { { 20, 0, 45 }, 10, false },           { { 20, 9, -38 }, 28, false }, // steeper than it is thrown
        { soldier.GetChest(), FLT_MAX, false }, { soldier.GetPosition(), 28, true },
    };
    for (const auto& [target, mostSpeed, isReached] : cases)
    {
        const GDBHandle flask = Launch(soldier, SPELL_VOLATILE_FLASK, "VolatileFlask_Grimcloak", target,
                                       { .m_throwSpeed = mostSpeed, .m_throwAngle = 35 });
        ASSERT_TRUE(RunUntilEnding(flask)) << target.y << ", " << target.z;
        EXPECT_NEAR(Get(flask).GetPosition().y, 0, 0.01f);
        EXPECT_EQ(Distance(Get(flask).GetPosition(), target) < 0.1f, isReached)
            << target.y << ", " << target.z;
    }
}

TEST_F(SpellFlightScene, ALightFliesToItsTargetAndShinesForItsTime)
{
    EnterYard();
    Fighter& soldier = Fighter::Spawn({ 5, 0, 0 });
    Fighter& target = Fighter::Spawn({ 5, 0, 15 }, TargetCategory::Good);
    const Vec3 aimPoint = { 5, 0.7f, 15 };
    const GDBHandle light =
        Launch(soldier, SPELL_GLIMMEN, "Glimmen_Aldren", { -20, 1, 0 },
               { .m_target = target.m_handle, .m_lightDuration = 2, .m_lightRadius = 12 });
    Run(0.5f);
    SpellsMgr::ReleaseSpell(&light); // too late
    target.Remove();
    soldier.Remove();
    // By now 2.8 s have passed and the light must still shine, then end within 0.4 s more. With 2
    // s of light counted from its arrival, the flight may take between 0.8 and 1.2 s. Neither
    // caster nor target needs to exist any longer.
    Run(2.3f);
    EXPECT_EQ(Get(light).m_phase, SPELL_ACTIVE);
    EXPECT_LT(Distance(Get(light).GetPosition(), aimPoint), 0.01f);
    EXPECT_TRUE(RunUntilEnding(light, 0.4f));
}

TEST_F(SpellFlightScene, QueriesFindWhatIsOnItsWay)
{
    EnterYard();
    SensorInputMgr::SetEnabled(true);
    Fighter& nearer = Fighter::Spawn({ 0, 0, 16 });
    Fighter& further = Fighter::Spawn({ 31, 0, 0 });
    Fighter& outOfRange = Fighter::Spawn({ -45, 0, 0 });
    // Two of these five spells will cross the sphere around the hero. The one from 45 away ends at
    // its range of 40, the second Torpex flies away from him, and the Saxifex is cast but not
    // launched.
    const GDBHandle late = Launch(further, SPELL_TORPEX, "Torpex_Dallin", HerosChest());
    const GDBHandle early = Launch(nearer, SPELL_IGNIVEX, "Ignivex_Grimcloak", HerosChest());
    Launch(outOfRange, SPELL_DISARMIS, "Disarmis_Grimcloak", HerosChest());
    Launch(nearer, SPELL_TORPEX, "Torpex_Grimcloak", { 0, 1, 40 });
    Cast(nearer, SPELL_SAXIFEX, "Saxifex_Aldren", HerosChest());

    const struct
    {
        IncomingSpellQuery m_query;
        GDBHandle m_spell;
        float m_time;
    } cases[] = {
        { {}, early, 15 / 20.0f },
        { { .m_entity = nearer.m_handle }, late, 1 },
        { { .m_entity = further.m_handle, .m_onlyByEntity = true }, late, 1 },
        { { .m_type = SPELL_TORPEX }, late, 1 },
        { { .m_descriptor = Get(late).m_descriptor }, late, 1 },
        { { .m_skipSide = true, .m_side = TargetCategory::Evil }, {}, FLT_MAX },
        { { .m_type = SPELL_DISARMIS }, {}, FLT_MAX },
    };
    for (auto [query, spell, time] : cases)
    {
        query.m_centre = HerosChest();
        query.m_radius = 1;
        // Starts at 0 so that a search without result is seen to write FLT_MAX.
        IncomingSpell found = { .m_time = 0 };
        EXPECT_EQ(SpellsMgr::FindIncomingSpell(&found, query), !spell.IsNone());
        EXPECT_EQ(found.m_spell.m_id, spell.m_id);
        EXPECT_NEAR(found.m_time, time, 0.01f);
    }
    PooledList<GDBHandle>& crossing = TargetMgr::GetScratchList();
    SpellsMgr::CollectSpellsCrossingSphere(&crossing, HerosChest(), 1);
    EXPECT_EQ(crossing.GetCount(), 2);
    crossing.RemoveAll();
    // Measured to the centre, as the 16 shows, where the queries above stop at the sphere.
    EXPECT_NEAR(SpellsMgr::GetNearestThreatDistance(HerosChest(), 0, &Hero().m_handle), 16, 0.01f);

    Step(2);
    // The handle is copied now, because the spell is gone when the last check asks whether its
    // noise went with it.
    const GDBHandle noise = Get(late).m_soundInput;
    ASSERT_TRUE(SensorInputMgr::FindSoundInput(&noise));
    EXPECT_EQ(SensorInputMgr::FindSoundInput(&noise)->m_position, Get(late).GetPosition());
    SpellsMgr::TerminateAllSpells();
    EXPECT_FALSE(SensorInputMgr::FindSoundInput(&noise));
}
