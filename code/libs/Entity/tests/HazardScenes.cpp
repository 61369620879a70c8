/*
 * Drives braziers, turrets, hit boxes and spell casting targets through small staged yards and
 * checks what they do to their surroundings. A test fills the yard with nodes, enters it, then
 * acts through shots, messages or passing time before it reads the entities' fields. Nodes have to
 * be in place before the yard is entered; a few that are held back are made later by name. The
 * turret tests lean on one helper that turns a change in a turret's last shot time into the error
 * of its aim.
 */
#include "Entity/AnimPhysObj.h"
#include "Entity/Clutter.h"
#include "Entity/ExplodingBrazier.h"
#include "Entity/HitBox.h"
#include "Entity/SpellCastingTarget.h"
#include "Entity/Turret.h"
#include "Entity/tests/PropSceneTest.h"
#include "Player/PlayerStats.h"

#include <utility>

namespace
{
class HazardScene : public PropSceneTest
{
protected:
    // The node comes back by reference, so a test can chain further settings onto it. One shot
    // every half second gives the expiry tests a known clock.
    LevelData::Node& AddBareTurret(const char* name, const char* target, int shots)
    {
        return m_yard.Entity(name, "Turret", { 0, 2, 10 })
            .Set("Target", target)
            .Set("StartEnabled", true)
            .Set("NumberOfShots", shots)
            .Set("ShotRepeatTime", 0.5f);
    }

    // How far from that point the next shot is aimed.
    static Vec3 AwaitShot(const Turret& turret, const Vec3& point)
    {
        // A new shot is recognised by its time differing from the one noted here, so the call has
        // to come before the shot in question is fired.
        const float last = turret.m_lastShotTime;
        EXPECT_TRUE(RunUntil([&] { return turret.m_lastShotTime != last; }, 3));
        return turret.m_lastShotPoint - point;
    }

    static Vec3 GetAimPoint(const Player& hero)
    {
        Vec3 point = {};
        TargetMgr::GetTargetAimPoint(&hero.m_handle, &point);
        return point;
    }

    // Receiving takes a hit off the queue, so counting empties it and the next count starts from
    // zero.
    static int CountHits(const GDBHandle& receiver)
    {
        int count = 0;
        for (HitMessage hit; ReceiveHit(&receiver, &hit);)
            ++count;
        return count;
    }
};
}

TEST_F(HazardScene, ABrazierBlowsUpWhatStandsNearAndLightsAgain)
{
    AddBrazier(m_yard.m_pack, m_yard.m_level, "Brazier", {});
    AddCrate(m_yard.m_pack, m_yard.m_level, "Crate", { 1.6f, 0, 0.3f }, 25);
    AddBarrel(m_yard.m_pack, m_yard.m_level, "Barrel", { -1.4f, 0, 0 });
    AddTurret(m_yard.m_pack, m_yard.m_level, "Turret", { -2.4f, 0, 3 }, "Nobody");
    EnterYard({ 0, 2, -4.5f });
    Settle();
    TakePicture("brazier burning");
    const ExplodingBrazier& brazier = *Find<ExplodingBrazier>("Brazier");
    const int exploded = PlayerStats::Get().m_braziersExploded;
    // The line of fire runs just above BrazierHeight through the brazier's place at the origin.
    // IsBlocked tests the same line later, to show that a burnt-out brazier no longer stops a
    // shot.
    const Vec3 from = { 0, BrazierHeight + 0.2f, -3 };
    const Vec3 to = { 0, BrazierHeight + 0.2f, 1 };

    HitMessage blast = MakeHit(SPELL_IGNIVEX);
    blast.m_mode = HIT_AREA;
    HitMessage soldiers = MakeHit();
    soldiers.m_senderType = NPC_GRIMCLOAK2;
    // These five hits must leave 30 health, so it is the single Dolorix after the check that sets
    // the brazier off.
    for (const HitMessage& hit :
         { blast, soldiers, MakeHit(SPELL_DISARMIS), MakeHit(SPELL_DOLORIX), MakeHit(SPELL_DOLORIX) })
        Shoot(from, to, hit);
    EXPECT_EQ(brazier.m_health, 30);
    Shoot(from, to, MakeHit(SPELL_DOLORIX));
    Run(0.15f);
    TakePicture("brazier exploding");
    // A hit while the brazier is out must not set it off again: the explosion is still heard once,
    // and the statistic rises by one.
    Send("Brazier", MakeHit());
    Run(3);
    TakePicture("brazier out");
    EXPECT_FALSE(IsBlocked(from, to) || brazier.m_flame.Get()->IsRunning());
    EXPECT_TRUE(brazier.m_burntOut.Get()->IsRunning());
    EXPECT_EQ(CountHeard("Play_Explosion"), 1);
    EXPECT_EQ(PlayerStats::Get().m_braziersExploded, exploded + 1);
    // The barrel began at x = -1.4, so a place beyond -2.4 means that the blast drove it more than
    // one unit away.
    EXPECT_LT(Find<Clutter>("Barrel")->m_pBody->m_pBody->m_position.x, -2.4f);

    // With the 3.15 seconds already run this makes 8.15 since the explosion, by which time the
    // brazier burns again.
    Run(5);
    EXPECT_TRUE(brazier.m_flame.Get()->IsRunning() && !brazier.m_burntOut.Get()->IsRunning());
    Shoot(from, to);
    EXPECT_TRUE(brazier.m_burntOut.Get()->IsRunning());
    // The flame goes before the brazier that refers to it, so the brazier's own removal has to
    // cope with a flame that no longer exists.
    KillEntity(false, "BrazierFlame");
    KillEntity(false, "Brazier");
    EXPECT_FALSE(Exists("BrazierSmoke"));
    Run(0.2f);
}

TEST_F(HazardScene, ABlendedFlameIsTurnedDownUntilTheLastSecond)
{
    AddBrazier(m_yard.m_pack, m_yard.m_level, "Brazier", {}).Set("UseBlendedFlameVFX", true);
    EnterYard();
    const ExplodingBrazier& brazier = *Find<ExplodingBrazier>("Brazier");
    const GameEffect& flame = *brazier.m_flame.Get();
    Send("Brazier", MakeHit());
    // The times add up to 0.1, 6.9, 7.5 and 8.1 seconds after the hit. The blend stays at 1
    // through the second of these, is halfway down at 7.5 and has reached 0 at 8.1, when the
    // health is back as well.
    for (const auto& [seconds, blend] : { std::pair(0.1f, 1.0f), { 6.8f, 1 }, { 0.6f, 0.5f }, { 0.6f, 0 } })
    {
        Run(seconds);
        WaitForThread();
        EXPECT_NEAR(flame.m_pEffect->m_pEffect->m_blend, blend, 0.05f);
        EXPECT_TRUE(flame.IsRunning());
        EXPECT_EQ(brazier.m_health > 0, blend == 0);
    }
    // With a blended flame the one effect runs throughout, and no separate smoke entity is made.
    EXPECT_FALSE(Exists("BrazierSmoke"));
}

TEST_F(HazardScene, ABrazierGivesOnePickup)
{
    m_yard.Entity("Brazier", "ExplodingBrazier").Set("Pickup", "Prize").Set("RechargeTime", 0.5f);
    m_yard.Add("Prize").Set("EntityType", "Locator");
    EnterYard();
    // The 0.7 seconds outlast the recharge time of 0.5, so the second hit meets a brazier that
    // burns again. It still gives no prize, although the first prize has been removed by then.
    for (const bool isFirst : { true, false })
    {
        Send("Brazier", MakeHit());
        EXPECT_FALSE(Exists("Prize"));
        Run(0.7f);
        EXPECT_EQ(Exists("Prize"), isFirst);
        KillEntity(false, "Prize");
    }
}

TEST_F(HazardScene, ATurretMissesTheHeroFirstAndThenHurtsHim)
{
    AddTurret(m_yard.m_pack, m_yard.m_level, "Turret", { 1, 0, 5 }, "Aldren");
    m_yard.Hero({ 0, 0, -3 });
    Enter(m_yard);
    Turret& turret = *Find<Turret>("Turret");
    const Player& hero = *Find<Player>("Aldren");
    const float health = hero.m_health;
    // The distance is measured from the aim point as it was before the wait, which holds because
    // the hero stands still.
    for (int shot = 0; shot < 2; ++shot)
        EXPECT_GT(AwaitShot(turret, GetAimPoint(hero)).Length(), 0.7f);
    // Time for the second miss to fly past, so that unchanged health really speaks for both shots.
    Run(1);
    EXPECT_EQ(hero.m_health, health);
    EXPECT_LT(AwaitShot(turret, GetAimPoint(hero)).Length(), 0.2f);
    EXPECT_TRUE(RunUntil([&] { return hero.m_health < health; }, 1));

    // Who stands still for two shots is hit, whatever misses are left, unless a mission forbids it.
    turret.m_missesLeft = 50;
    turret.m_hitIfStationary = true;
    // Clearing this makes the next shot the first of the two: it misses and finds him standing
    // still, and the one after it hits although misses are left.
    turret.m_heroWasStationary = false;
    Run(1.5f);
    EXPECT_GT(AwaitShot(turret, GetAimPoint(hero)).Length(), 0.7f);
    EXPECT_LT(AwaitShot(turret, GetAimPoint(hero)).Length(), 0.2f);
    // This outranks the rule about standing still, which would otherwise make the next shot a hit.
    turret.m_alwaysMiss = true;
    EXPECT_GT(AwaitShot(turret, GetAimPoint(hero)).Length(), 0.7f);
    KillEntity(false, "Turret"); // with its shot in the air
    Run(1);
}

TEST_F(HazardScene, TurretsCountTheirShotsAndTakeOthersWithThem)
{
    m_yard.Entity("Mark", "Locator", { 0, 0, -5 });
    // Eight shots, of which the first six go high and the last two go exactly to the mark. When
    // they are spent, Second is taken along.
    AddBareTurret("First", "Mark", 8).Set("StartShotsToHit", 6).Set("KillWhenExpired", "Second");
    // First and Second name each other, so removing one must not set off an endless exchange.
    // Second has no target to shoot at, and therefore still exists when First has fired its last
    // shot.
    AddBareTurret("Second", "Absent", 1).Set("KillWhenExpired", "First");
    AddBareTurret("Idle", "Mark", 1).Set("KillWhenExpired", "Idle");
    // These two last until the location ends.
    AddBareTurret("Left", "Absent", 1).Set("KillWhenExpired", "Right");
    AddBareTurret("Right", "Absent", 1).Set("KillWhenExpired", "Left");
    EnterYard();
    // Held back until the others are done, so that its time can be measured from the moment it is
    // enabled.
    Find<Turret>("Idle")->m_enabled = false;

    for (int shot = 0; shot < 8; ++shot)
    {
        const Vec3 off = AwaitShot(*Find<Turret>("First"), { 0, 0, -5 });
        // A miss lies 0.8 to 2.8 above the mark; from the seventh shot on the aim has no error at
        // all.
        EXPECT_TRUE(shot < 6 ? off.y >= 0.8f && off.y <= 2.8f : off.IsZero()) << shot;
    }
    EXPECT_TRUE(Exists("Second"));
    Step();
    EXPECT_FALSE(Exists("First") || Exists("Second"));

    // The checks at 0.4 and 0.6 seconds bracket the shot repeat time of 0.5, after which the
    // turret, spent by one shot, removes itself.
    Find<Turret>("Idle")->m_enabled = true;
    Run(0.4f);
    EXPECT_TRUE(Exists("Idle"));
    Run(0.2f);
    EXPECT_FALSE(Exists("Idle"));
}

TEST_F(HazardScene, ATurretCastsTheSpellThatItNamesIfThatIsLoaded)
{
    // A spell name that the turret does not know falls back to the sound of Dolorix.
    const std::pair<const char*, const char*> spells[] = { { "Saxifex", "Play_Saxifex" },
                                                           { "Ignivex", "Play_Ignivex" },
                                                           { "Other", "Play_Dolorix" } };
    // Without a hero in the location no spell is heard, yet the turrets use up their shots and
    // disappear just the same.
    for (const bool hasSpells : { false, true })
    {
        Location yard;
        yard.Floor(30, 30).Entity("Mark", "Locator", { 10, 0, -5 });
        if (hasSpells)
            yard.Hero({ -10, 0, 0 });
        for (const auto& [spell, sound] : spells)
            yard.Entity(spell, "Turret", { 0, 2, 10 })
                .Set("Target", "Mark")
                .Set("StartEnabled", true)
                .Set("NumberOfShots", 2)
                .Set("ScriptedSpell", spell);
        Enter(yard);
        Run(1);
        for (const auto& [spell, sound] : spells)
        {
            EXPECT_EQ(CountHeard(sound), hasSpells ? 2 : 0) << spell;
            EXPECT_FALSE(Exists(spell));
        }
        Leave();
    }
}

TEST_F(HazardScene, HitBoxesHaveTheirShapeAndTheirOwner)
{
    // The half extents expected of the size 2, 4, 6. The sphere takes its radius from x alone, and
    // the cylinder takes x for its radius and y for its height.
    const struct
    {
        const char* m_pType;
        Vec3 m_half;
    } cases[] = { { "Crate", { 1, 2, 3 } }, { "Sphere", { 1, 1, 1 } }, { "Cylinder", { 1, 2, 1 } } };
    // The index puts the boxes at heights 10, 20 and 30, far enough apart that a ray meant for one
    // cannot meet another.
    for (const auto& c : cases)
        m_yard.Entity(c.m_pType, "HitBox", { 0, 10.0f * (&c - cases + 1), 0 })
            .Set("Type", c.m_pType)
            .Set("Size", Vec3{ 2, 4, 6 })
            .Set("Owner", "Owner");
    m_yard.Entity("Owner", "Locator");
    m_yard.Add("Late").Set("EntityType", "HitBox").Set("ShowAsFriendlyTarget", true);
    EnterYard();

    for (const auto& c : cases)
    {
        HitBox& box = *Find<HitBox>(c.m_pType);
        Matrix44 moved = box.m_matrix * At({ 5, 0, 0 });
        // The x axis is stretched threefold, but the expected half extents stay as they were: a
        // hit box follows the movement and not the scale.
        moved.SetRow(0, moved.GetRow(0) * 3);
        box.SetTransform(moved);
        Step();
        const Vec3 centre = moved.GetTranslation();
        for (int axis = 0; axis < 3; ++axis)
        {
            Vec3 from = centre;
            // Starting 4 out lies beyond the largest half extent, 3, so the ray enters from
            // outside. The hit point's distance from the centre is then the half extent along that
            // axis.
            from[axis] += 4;
            const RayQueryResult hit = Cast(from, centre);
            ASSERT_EQ(hit.m_kind, PHYS_BVH) << c.m_pType;
            EXPECT_NEAR(Distance(hit.m_point, centre), c.m_half[axis], 0.01f) << c.m_pType << axis;
            EXPECT_EQ(GetEntityData(hit.m_pObject->m_owner), FindEntity("Owner"));
        }
    }

    CreateEntity("Late");
    // The three boxes made earlier do not count as friendly targets, since this setting is given
    // to Late alone.
    EXPECT_EQ(TargetMgr::GetTargets(TargetCategory::Good).GetCount(), 1);
    KillEntity(false, "Late");
    EXPECT_TRUE(TargetMgr::GetTargets(TargetCategory::Good).IsEmpty());
}

TEST_F(HazardScene, ACastingTargetRidesABoneAndPassesDirectHitsOn)
{
    AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 0, 0, 4 }).Change("Creation", "Manual");
    EnterYard();
    CreateEntity("Gate"); // owners attach them before they have a pose
    AnimPhysObj& gate = *Find<AnimPhysObj>("Gate");
    GDBHandle handles[2];
    for (const int i : { 0, 1 })
    {
        SpellCastingTarget::Create(nullptr, &handles[i]);
        // The two targets ride bones 1 and 2, so handles[1] belongs to bone 2, whose place is
        // checked below.
        EntityRef<SpellCastingTarget>(handles[i]).Get()->Attach(gate.m_handle, gate.m_pAnimObj, i + 1);
    }
    gate.SetTransform(At({ 0, 5, 0 }));
    Step();
    Vec3 point = {};
    TargetMgr::GetTargetAimPoint(&handles[1], &point);
    EXPECT_LT(Distance(point, { 1.5f, 5, 0 }), 0.01f);
    EXPECT_EQ(Cast({ 1.5f, 5, -3 }, point).m_pObject->m_owner.m_id, handles[1].m_id);

    for (const HitMode mode : { HIT_DIRECT, HIT_AREA })
    {
        HitMessage hit = MakeHit();
        hit.m_mode = mode;
        EventSys::Send(&handles[1], &hit);
        Step();
        // The comparison turns into 1 or 0: a direct hit reaches the gate once, an area hit not at
        // all.
        EXPECT_EQ(CountHits(gate.m_handle), mode == HIT_DIRECT);
    }

    KillEntity(false, "Gate");
    // The targets do not outlive what they are attached to, and they also leave the target
    // manager's list.
    Step(2);
    EXPECT_FALSE(GetEntityData(handles[0]) || GetEntityData(handles[1]));
    EXPECT_TRUE(TargetMgr::GetTargets(TargetCategory::Evil).IsEmpty());
}
