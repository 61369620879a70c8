/*
 * Checks how targets are registered and searched for, and how a guard's sensor turns what it sees,
 * hears or is forced to take into one track. Walkers stand for friends and enemies, and a crate
 * blocks the view. In the sensing tests Sense drives one round: it lets time pass, updates the
 * sensor inputs, then the sensor, and copies the result into a track. The sensor remembers its
 * target, alertness and last sightings between rounds, so the steps within a test build on each
 * other and can't be reordered.
 */
#include "AI/tests/Walker.h"
#include "Nav/tests/NavTest.h"
#include "Physics/PhysObj.h"

namespace
{
using enum TargetCategory;

class Targets : public NavTest
{
protected:
    void TearDown() override
    {
        // The fixture owns the crate, and tests that never put one leave the pointer null. It goes
        // before the base class takes the rest down.
        if (m_pCrate)
            PhysicsMgr::DestroyDynamicObj(m_pCrate);
        NavTest::TearDown();
    }

    // Call it at most once in a test, as TearDown destroys only the crate that was put last.
    void PutCrate(const Vec3& position)
    {
        m_pCrate = PhysicsMgr::CreateDynamicObj("Crate");
        m_pCrate->SetBoxShape({ 2, 3, 0.5f });
        m_pCrate->SetTransform(position, QuatIdentity);
    }

    PhysObjDyn* m_pCrate = nullptr;
};

// A guard at the origin looks along z.
class Sensing : public Targets
{
protected:
    void SetUp() override
    {
        Targets::SetUp();
        m_pGuard = Walker::Spawn("Guard", {});
        m_pSensor = &m_pGuard->m_sensor;
    }

    // Each call is a round of its own and moves the clock. Pass 0 to sense without letting
    // anything fade.
    TargetTrack Sense(float seconds = 0.1f)
    {
        PassTime(seconds);
        SensorInputMgr::Update();
        m_pSensor->Update(CELL_ANY);
        TargetTrack track;
        track.CopyFromSensor(*m_pSensor);
        return track;
    }
    // Not a plain query: it runs a whole round of 0.1, which can change the target.
    bool Chooses(const Walker* target) { return Sense().m_handle.m_id == target->m_handle.m_id; }

    // While inputs are off the handle stays empty. Without a source the noise belongs to nobody,
    // so the guard hears it even at his own feet.
    static GDBHandle MakeNoise(const Vec3& position, float loudness, const GDBHandle& source = {})
    {
        GDBHandle noise;
        SensorInputMgr::CreateSoundInput(&noise, "Noise", &source, 1);
        SensorInputMgr::UpdateSoundInput(&noise, position, loudness);
        return noise;
    }

    Walker* m_pGuard;
    TargetSensor* m_pSensor;
};
}

TEST_F(Targets, KeepTheirFirstEntryAndNeedASide)
{
    Walker* const walker = Walker::Spawn("Walker", { 1, 2, 3 }, Wild);
    const GDBHandle handle = walker->m_handle;
    // It has no health and no aim point, which sets it apart from the walker's own entry.
    Targetable bare = { .m_pTransform = &MatrixIdentity };
    // The walker has registered itself already, so the second call hands back the entry that
    // exists, with its side and its health.
    EXPECT_EQ(TargetMgr::RegisterTarget(&handle, &bare, Good)->m_category, Wild);
    EXPECT_EQ(TargetMgr::GetTargetHealth(&handle), 100);

    // Without a side nothing is registered, and an unknown handle has a health of -1. An entry
    // that has no health to point to counts as 1, so it is alive.
    TargetMgr::UnregisterTarget(&handle);
    EXPECT_EQ(TargetMgr::RegisterTarget(&handle, &bare, None), nullptr);
    EXPECT_EQ(TargetMgr::GetTargetHealth(&handle), -1);
    TargetMgr::RegisterTarget(&handle, &bare, Good);
    EXPECT_EQ(TargetMgr::GetTargetHealth(&handle), 1);
    Vec3 point;
    EXPECT_FALSE(TargetMgr::GetTargetAimPoint(&handle, &point));
}

TEST_F(Targets, TheConeSearchTakesTheMostCentralOrTheNearestEnemy)
{
    Walker::Spawn("Friend", { 0, 0, 2 }, Good);
    Walker* const nearest = Walker::Spawn("Near", { 2, 0, 4 });
    Walker* const central = Walker::Spawn("Central", { 0, 0, 10 });
    // Central lies on the axis at 10, and a limit of 10 already leaves it out. Near is at (2, 4),
    // a cosine of at most 0.894, so it fails at 0.9. Being lockable matters only if the query asks
    // for it. The pointer into the identity matrix leads to a 0, which makes the target dead. A
    // crate owned by the target doesn't hide it.
    const struct
    {
        std::function<void(TargetConeQuery&, Targetable&)> change; // of the central one
        const Walker* found;
    } cases[] = {
        { [](auto&, auto&) {}, central },
        { [](auto& query, auto&) { query.m_preferNearest = true; }, nearest },
        { [](auto& query, auto&) { query.m_preferNearest = true, query.m_maxLateralOffset = 2.1f; },
          central },
        { [](auto& query, auto&) { query.m_maxDistance = 10; }, nearest },
        { [](auto& query, auto&) { query.m_maxDistance = 10, query.m_minCosine = 0.9f; }, nullptr },
        { [](auto&, auto& target) { target.m_isTargetable = false; }, nearest },
        { [](auto&, auto& target) { target.m_isLockable = false; }, central },
        { [](auto& query, auto& target) { query.m_needsLockable = true, target.m_isLockable = false; },
          nearest },
        { [](auto&, auto& target) { target.m_minConeDistance = 10; }, nearest },
        { [](auto&, auto& target) { target.m_pHealth = &MatrixIdentity.m[0][1]; }, nearest },
        { [](auto& query, auto&) { query.m_needsLineOfSight = true; }, nearest },
        { [&](auto& query, auto&) { query.m_needsLineOfSight = true, m_pCrate->m_owner = central->m_handle; },
          central },
    };
    // It stands between the eye and Central. The table above holds functions that run later, so
    // the last one finds the crate in place; as it changes the owner for good, it has to stay
    // last.
    PutCrate({ 0, 0, 8 });
    const Targetable plain = central->m_targetable;
    for (const auto& c : cases)
    {
        TargetConeQuery query = { { 0, 1.7f, 0 }, { 0, 0, 1 }, CELL_ANY, 50, 0.5f };
        // The assignment undoes what the case before did to the target and passes on the restored
        // one.
        c.change(query, central->m_targetable = plain);
        const TargetEntry* const found = TargetMgr::FindBestTargetInCone(query, nullptr);
        EXPECT_EQ(found ? found->m_pTargetable->m_pOwner : nullptr, c.found) << &c - cases;
    }
}

TEST_F(Sensing, SeesEnemiesInItsConeAndRangeOrCloseBeside)
{
    // Sight ends between 19 and 21, and a visibility of 0.5 makes 12 too far. Close beside him 2
    // is near enough and 4 is not, while 1 straight behind goes unnoticed. The guard's own side is
    // Evil, so Wild is an enemy too.
    const struct
    {
        Vec3 position;
        TargetCategory side;
        float visibility;
        bool seen;
    } cases[] = {
        { { 0, 0, 19 }, Good, 1, true },     { { 0, 0, 21 }, Good, 1, false },
        { { 0, 0, 12 }, Good, 0.5f, false }, { { 0, 0, 5 }, Wild, 1, true },
        { { 0, 0, 5 }, Evil, 1, false },     { { 2, 0, 0 }, Good, 1, true },
        { { 4, 0, 0 }, Good, 1, false },     { { 0, 0, -1 }, Good, 1, false },
        { { 6, 0, 10 }, Good, 1, false },
    };
    // The line to (6, 10) crosses z = 7 at x = 4.2, so this hides the last case and no other.
    PutCrate({ 4, 0, 7 });
    for (const auto& c : cases)
    {
        Walker* const other = Walker::Spawn("Other", c.position, c.side);
        other->m_targetable.m_visibility = c.visibility;
        EXPECT_EQ(Chooses(other), c.seen) << &c - cases;
        other->Remove();
        // A target that has been removed must not linger, or it would compete with the next case.
        EXPECT_EQ(Sense().m_mode, TrackMode::None);
    }
}

TEST_F(Sensing, ChangesItsTargetOnlyForOneThatIsClearlyBetter)
{
    Walker* const first = Walker::Spawn("First", { 0, 0, 10 }, Good);
    EXPECT_TRUE(Chooses(first));
    // Being 15 percent nearer isn't enough to take over from the first at 10, but 7.9 is, unless
    // that target is excluded.
    Walker* const second = Walker::Spawn("Second", { 0, 0, 8.5f }, Good);
    EXPECT_TRUE(Chooses(first));
    second->MoveTo({ 0, 0, 7.9f });
    m_pSensor->m_excludedTarget = second->m_handle;
    EXPECT_TRUE(Chooses(first));
    m_pSensor->m_excludedTarget = {};
    EXPECT_TRUE(Chooses(second));
    // The second is now the one to beat. A bias of 1.5 doesn't win the first his place back from
    // 10 against 7.9, but 2 does.
    first->m_bias = 1.5f;
    EXPECT_TRUE(Chooses(second));
    first->m_bias = 2;
    EXPECT_TRUE(Chooses(first));
    // A dead target is dropped at once, without the margin.
    first->m_health = 0;
    EXPECT_TRUE(Chooses(second));
}

TEST_F(Sensing, FollowsAHiddenTargetForTenUnits)
{
    Walker* const hero = Walker::Spawn("Hero", { 0, 0, 6 }, Good);
    // One sighting gives a position but no velocity; that takes two.
    EXPECT_FALSE(Sense().m_hasVelocity);
    PutCrate({ 0, 0, 3 });
    hero->MoveTo({ 0, 0, 15.9f });
    // He went 9.9 in 2 seconds, which makes 4.95, and the track keeps up with him although the
    // crate hides him.
    const TargetTrack track = Sense(2);
    EXPECT_TRUE(IsAt(track.m_velocity, { 0, 0, 4.95f }));
    EXPECT_NEAR(track.m_distance, 15.9f, 0.001f);
    // The limit counts from where he was last seen, at 6: 15.9 is still within 10 of it and 16 no
    // longer is.
    hero->MoveTo({ 0, 0, 16 });
    EXPECT_EQ(Sense().m_mode, TrackMode::None);
}

TEST_F(Sensing, AForcedTargetCountsWhereverItIsWhileItLives)
{
    Walker* const hero = Walker::Spawn("Hero", { 0, 0, 6 }, Good);
    // He is on the guard's side, behind him and far out of sight, so he would never be chosen by
    // himself.
    Walker* const forced = Walker::Spawn("Forced", { 0, 0, -60 });
    Sense();
    m_pSensor->SetForcedTarget(&forced->m_handle);
    const TargetTrack track = Sense();
    EXPECT_NEAR(track.m_angle, 180, 0.1f);
    // The track moves from the hero at 6 to -60, but a change of target must not be taken for
    // motion.
    EXPECT_TRUE(IsAt(track.m_velocity, {}));
    forced->m_health = 0;
    EXPECT_TRUE(Chooses(hero));
}

TEST_F(Sensing, NoInputsExistUntilTheyAreSwitchedOn)
{
    EXPECT_TRUE(MakeNoise({}, 10).IsNone());
    SensorInputMgr::SetEnabled(true);
    // No target is registered under this handle. The result starts out filled to show that a
    // failed call empties it.
    const GDBHandle stranger = { 12345 };
    GDBHandle sight = stranger;
    SensorInputMgr::CreateVisualInput(&stranger, &sight, "Flash", 1);
    EXPECT_TRUE(sight.IsNone());

    MakeNoise({ 0, 0, 90 }, 1);
    // It is 12 from the place asked about. The radius and the loudness add up: 3 + 10 reaches it,
    // while 2 + 10 only just equals 12 and doesn't count.
    const GDBHandle noise = MakeNoise({ 0, 0, 32 }, 10);
    SensorInputMgr::Update();
    EXPECT_TRUE(SensorInputMgr::IsAnyInputNear({ 0, 0, 20 }, 3));
    EXPECT_FALSE(SensorInputMgr::IsAnyInputNear({ 0, 0, 20 }, 2));
    // The call for the wrong kind of input leaves the noise alone, and destroying it twice does no
    // more than once.
    SensorInputMgr::DestroyVisualInput(&noise);
    EXPECT_NE(GameDB::GetEntry(&noise), nullptr);
    SensorInputMgr::DestroySoundInput(&noise);
    SensorInputMgr::DestroySoundInput(&noise);
    EXPECT_FALSE(SensorInputMgr::IsAnyInputNear({ 0, 0, 20 }, 3));
}

TEST_F(Sensing, ANoiseAlertsOnceAndIsSlowlyForgotten)
{
    SensorInputMgr::SetEnabled(true);
    // This one is 11 away with a reach of 10, and the next is his own, so neither alerts him.
    MakeNoise({ 0, 0, -11 }, 10);
    MakeNoise({}, 10, m_pGuard->m_handle);
    EXPECT_EQ(Sense().m_mode, TrackMode::None);

    const GDBHandle noise = MakeNoise({ 0, 0, -9 }, 10);
    TargetTrack track = Sense();
    EXPECT_TRUE(track.m_stimulusFresh);
    EXPECT_EQ(track.m_position, (Vec3{ 0, 0, -9 }));
    // Going on with the same noise is no new stimulus.
    SensorInputMgr::UpdateSoundInput(&noise, { 0, 0, -9 }, 10);
    track = Sense(0.1f);
    EXPECT_FALSE(track.m_stimulusFresh);
    // The alertness holds for a while, then fades by 0.15 in the next 3 seconds.
    EXPECT_EQ(Sense(2.5f).m_alertness, 0.25f);

    EXPECT_NEAR(Sense(3).m_alertness, 0.1f, 0.001f);
    track = Sense(3);
    EXPECT_EQ(track.m_mode, TrackMode::None);
    EXPECT_NEAR(track.m_awareness, 0.1f, 0.001f);
    // When the track has gone, 0.1 of awareness is left. A new noise adds its 0.25 to that, and
    // with no time passing none of it fades.
    MakeNoise({}, 10);
    EXPECT_NEAR(Sense(0).m_alertness, 0.35f, 0.001f);
}

TEST_F(Sensing, AFlashOutweighsANoiseAndShowsEachSideItsOwnEnd)
{
    SensorInputMgr::SetEnabled(true);
    const Vec3 end = { 1, 0, 1 };
    const Vec3 origin = { 2, 0, 2 };
    for (const TargetCategory side : { Good, Evil })
    {
        GDBHandle flash;
        SensorInputMgr::CreateVisualInput(&Walker::Spawn("Caster", { 0, 0, -50 }, side)->m_handle, &flash,
                                          "Flash", 1);
        // With an intensity of 0.5 the flash is missed at 20 and noticed at 14.
        SensorInputMgr::UpdateVisualInput(&flash, { 0, 1, 20 }, &end, &origin, 0.5f);
        EXPECT_FALSE(Sense().m_stimulusFresh) << "too faint";
        SensorInputMgr::UpdateVisualInput(&flash, { 0, 1, 14 }, &end, &origin, 0.5f);
        const GDBHandle noise = MakeNoise({}, 10);
        // One from his own side leads him to its origin, one from an enemy to its end. The noise
        // at his feet would give neither place.
        EXPECT_EQ(Sense().m_position, side == Evil ? origin : end);
        EXPECT_TRUE(SensorInputMgr::IsVisualInputIdle(&flash));
        // Taken away so that it can't count as a stimulus in the second round, which has to start
        // without one.
        SensorInputMgr::DestroySoundInput(&noise);
    }
}

TEST_F(Sensing, AProbeStaysSensedForASecond)
{
    SensorInputMgr::SetEnabled(true);
    const GDBHandle nobody;
    ProbeSensorInput* const probe = SensorInputMgr::CreateProbeInput("Probe", &nobody);
    probe->m_position = { 0, 1, 10 };
    probe->m_intensity = 1;
    // A probe is noticed without becoming a target.
    EXPECT_EQ(Sense().m_mode, TrackMode::None);
    probe->m_intensity = 0;
    // With no intensity it isn't sensed anew. After 0.9 the mark is still there, and after 1.1 it
    // has run out.
    Sense(0.9f);
    EXPECT_TRUE(probe->m_sensed);
    Sense(0.2f);
    EXPECT_FALSE(probe->m_sensed);
}
