/*
 * Checks how squads bind their members, share out attacks, keep apart and follow a leader, and how
 * a walker's selector picks a place to stand. Squads know their members by name, so walkers are
 * spawned under those names and SquadMgr::Update joins the two; changes in who belongs often show
 * only after another update. The position tests share a walker, his wishes and a centre, which
 * they alter in place before asking the selector again. Expected spots follow from a default grid
 * of ten by ten places around the centre.
 */
#include "AI/tests/Walker.h"
#include "Nav/tests/NavTest.h"

namespace
{
class Squads : public NavTest
{
protected:
    // Of Anton, Berta and Caesar, 10 apart along x.
    Squad& Form(const std::function<void(LevelData::Node&)>& describe = [](LevelData::Node&) {})
    {
        const std::vector<std::string> names = { "Anton", "Berta", "Caesar" };
        for (int i = 0; i < 3; ++i)
            m_pMembers[i] = Walker::Spawn(names[i].c_str(), { 10.0f * i, 0, 0 });
        Squad& squad =
            *Make<Squad>("Guards", [&](LevelData::Node& node) { describe(node.SetItems("Member", names)); });
        SquadMgr::Update();
        return squad;
    }
    // Points into the walker, so copy the handle before removing him if it is still needed.
    const GDBHandle* Member(int index) const { return &m_pMembers[index]->m_handle; }

    Walker* m_pMembers[3];
};

// He stands on open ground and wants to be 2.5 to 6 from the centre.
class Positions : public NavTest
{
protected:
    void SetUp() override
    {
        NavTest::SetUp();
        // The picture's middle row lies at z = 0. The low places are at x = -6 and -5, the walls
        // at -4 and -3, and the rest is open.
        std::vector<std::string> picture(21, std::string(21, '.'));
        picture[10].replace(4, 4, "__##");
        LoadGrid(DrawGrid(picture, { -10, 0, -10 }));
        m_pWalker = Walker::Spawn("Walker", { 0.3f, 0, -9 });
        // The assignment yields the walker's own wishes, so changes through m_pWishes reach him.
        // The centre is held by pointer as well, and moving m_centre moves the wanted ring.
        m_pWishes =
            &(m_pWalker->m_wishes = { .m_pCentre = &m_centre, .m_minDistance = 2.5f, .m_maxDistance = 6 });
        m_pSelector = &m_pWalker->m_selector;
    }
    // Each call moves the clock, which decides when a new place may be chosen.
    SelectorResult Update(float seconds = 0.1f)
    {
        PassTime(seconds);
        return m_pSelector->Update(CELL_ANY);
    }

    Vec3 m_centre = {};
    Walker* m_pWalker;
    PositionSelectorSettings* m_pWishes;
    PositionSelector* m_pSelector;
};
}

TEST_F(Squads, EachLossMakesLaterMembersTougher)
{
    Squad& squad = Form([](LevelData::Node& node)
                        { node.Set("HealthMultiplierInitial", 1.5f).Set("HealthMultiplierIncrease", 1); });
    EXPECT_EQ(m_pMembers[0]->m_pSquad, &squad);
    // One member is dead but still there, the other is taken away while he counts as an attacker.
    m_pMembers[1]->m_health = 0;
    squad.AddAttacker(Member(2));
    m_pMembers[2]->Remove();
    EXPECT_FALSE(squad.IsInCombat()) << "the one who has gone is not asked";
    SquadMgr::Update();
    SquadMgr::Update();
    // The updates clear away the attacker who left without signing off.
    EXPECT_EQ(squad.m_meleeAttackerCount, 0);

    // The name is free again, so the newcomer can take that place.
    const Walker* const fresh = Walker::Spawn("Caesar", {});
    SquadMgr::Update();
    // The first ones got 100 * 1.5 = 150 and keep it. After the losses the increase is added, so
    // the newcomer gets 100 * (1.5 + 1) = 250.
    EXPECT_EQ(m_pMembers[0]->m_health, 150);
    EXPECT_EQ(fresh->m_health, 250);
}

TEST_F(Squads, ShareOutTheirRates)
{
    Squad& squad =
        Form([](LevelData::Node& node) { node.Set("DesiredAttackRate", 1.5f).Set("DesiredHitRate", 0.75f); });
    // The squad may change all three numbers. They are copies here, and a refusal comes out as
    // zeros.
    const auto request = [&](int member, int attacks, float interval, int hits)
    {
        const bool granted = squad.RequestAttackSlot(Member(member), &attacks, &interval, &hits);
        return granted ? std::tuple(attacks, interval, hits) : std::tuple(0, 0.0f, 0);
    };
    EXPECT_EQ(request(0, 0, 1, 0), std::tuple(0, 0, 0));
    // One attack a second uses 1 of the 1.5, and 2 hits in 4 seconds use 0.5 of the 0.75.
    EXPECT_EQ(request(0, 4, 1, 2), std::tuple(4, 1, 2));
    // That leaves 0.5 attacks a second, so the interval becomes 2. Six attacks then take 12
    // seconds, and 0.25 hits a second allow 3. Nothing is left for the third member.
    EXPECT_EQ(request(1, 6, 0, 6), std::tuple(6, 2, 3));
    EXPECT_EQ(request(2, 1, 1, 1), std::tuple(0, 0, 0));
    // The first member's 4 attacks are over after 4 seconds, and the update gives his share back.
    PassTime(4);
    SquadMgr::Update();
    EXPECT_EQ(squad.m_attackRate, 0.5f);
    // The hit rate has 0.5 to spare, which over one second isn't a whole hit, so the attack is
    // granted without one.
    EXPECT_EQ(request(2, 1, 1, 1), std::tuple(1, 1, 0));

    squad.AddAttacker(Member(0));
    squad.AddAttacker(Member(0));
    squad.RemoveAttacker(Member(0));
    squad.RemoveAttacker(Member(0));
    EXPECT_EQ(squad.m_meleeAttackerCount, 1);
}

TEST_F(Squads, AtMostFiveAreOffensiveAndTheNextStepsIn)
{
    std::vector<std::string> names;
    // Each name is one letter four times over, so its first letter is enough to tell the members
    // apart in the results.
    for (char letter = 'a'; letter <= 'h'; ++letter)
        Walker::Spawn(names.emplace_back(4, letter).c_str(), {});
    // The squad asks for seven and names all eight as offensive, but five is the upper limit.
    Squad& squad = *Make<Squad>("Swarm",
                                [&](LevelData::Node& node)
                                {
                                    node.Set("Type", "HoldAndAttack")
                                        .Set("MaxOffensiveMembers", 7)
                                        .SetItems("Member", names)
                                        .SetItems("OffensiveMember", names);
                                });
    const auto getOffensive = [&]
    {
        SquadMgr::Update();
        std::string letters;
        // The flag serves as the number of letters to insert, 0 or 1. The list runs from the
        // newest member to the oldest, so putting each in front gives the order of joining.
        for (const SquadMember& member : squad.m_lstMembers)
            letters.insert(0, member.m_offensive, member.m_name.GetText()[0]);
        return letters;
    };
    EXPECT_EQ(getOffensive(), "abcde");
    *squad.m_lstMembers.GetLast()->m_pCallbacks->m_pHealth = 0;
    EXPECT_EQ(getOffensive(), "bcdef");
    squad.RemoveMemberByName("cccc");
    squad.RemoveMemberByName("gggg");
    squad.AddMember("Latecomer"); // in the place of one of them
    Walker::Spawn("Latecomer", {});
    // With c gone the next in line would be g, but he has left too, so h steps in.
    EXPECT_EQ(getOffensive(), "bdefh");
}

TEST_F(Squads, KeepTheirMembersApartAndOutOfEachOthersFire)
{
    Squad& squad = Form();
    // Berta stands at 10. A distance of 2.4 is too close and 2.6 is far enough.
    EXPECT_FALSE(squad.IsPositionValidForMember(Member(0), { 7.6f, 0, 0 }));
    EXPECT_TRUE(squad.IsPositionValidForMember(Member(0), { 7.4f, 0, 0 }));

    // Where one is going counts, with his radius.
    m_pMembers[1]->m_path.m_hasRoute = true;
    // Berta still stands at 10, but her goal is 2.4 from Anton at 0.
    m_pMembers[1]->m_path.m_target = { 2.4f, 0, 0 };
    EXPECT_FALSE(squad.IsCurrentPositionValidForMember(Member(0)));
    m_pMembers[1]->m_path.Reset();
    EXPECT_TRUE(squad.IsCurrentPositionValidForMember(Member(0)));

    // He is straight ahead of Berta, so her line of fire runs along x = 10.
    Walker::Spawn("Hero", { 10, 0, 15 }, TargetCategory::Good);
    for (Walker* member : m_pMembers)
    {
        member->m_member.m_corridorWidth = 1;
        // The squad checks lines of fire towards sensed targets, so the sensors have to find him
        // first.
        member->m_sensor.Update(CELL_ANY);
    }
    EXPECT_TRUE(squad.IsInCombat());
    // The place is 1.4 beside her line, and the next one, at 1.6, is clear of it.
    EXPECT_FALSE(squad.IsPositionValidForMember(Member(0), { 8.6f, 0, 6 })) << "in Berta's fire";
    EXPECT_TRUE(squad.IsPositionValidForMember(Member(0), { 8.4f, 0, 6 }));
    EXPECT_FALSE(squad.IsPositionValidForMember(Member(0), { 10, 0, -6 })) << "Berta would be in his";
}

TEST_F(Squads, FollowTheirLeaderOrTheLatestMemberOnceHeIsGone)
{
    Squad& squad = Form(
        [](LevelData::Node& node) {
            node.Set("Type", "Leader")
                .Set("SquadLeader", "Berta")
                .Set("IdleMaxDist", 4)
                .Set("CombatMaxDist", 9);
        });
    SquadGoal goal;
    // The leader has nobody to follow.
    EXPECT_FALSE(squad.GetLeaderFollowGoal(Member(1), &goal));
    ASSERT_TRUE(squad.GetLeaderFollowGoal(Member(0), &goal));
    // No one is fighting yet, so the idle distance of 4 applies.
    EXPECT_EQ(std::pair(goal.m_position.x, goal.m_maxDistance), std::pair(10.0f, 4.0f));
    EXPECT_FALSE(squad.IsTooClose(Member(0), { 10, 0, 0 }, 0));

    // Copied because the walker that holds it is about to go.
    const GDBHandle leader = *Member(1);
    m_pMembers[1]->Remove();
    // There is no goal while the squad has no leader. A new one is found in the updates, not by
    // the question itself.
    EXPECT_FALSE(squad.GetLeaderFollowGoal(Member(0), &goal));
    squad.RemoveMember(&leader);
    EXPECT_FALSE(squad.GetLeaderFollowGoal(Member(0), &goal));
    SquadMgr::Update();
    SquadMgr::Update();
    // A target for Caesar is enough to put the combat distance in place of the idle one. The track
    // is set by hand, so no enemy is needed.
    m_pMembers[2]->m_sensor.m_targetTrack.m_mode = TrackMode::Target;
    ASSERT_TRUE(squad.GetLeaderFollowGoal(Member(0), &goal));
    EXPECT_EQ(std::pair(goal.m_position.x, goal.m_maxDistance), std::pair(20.0f, 9.0f));
}

TEST_F(Squads, OneThatEndsEarlyTakesItsMembersAlongAndIsForgotten)
{
    Squad& squad = Form();
    SquadMgr::SetPlayerSquad(squad.m_handle);
    // He has left before the squad ends, so he must outlive it.
    squad.RemoveMember(Member(0));
    EXPECT_EQ(m_pMembers[0]->m_pSquad, nullptr);
    // This one is gone already when the squad ends, and that must not disturb it.
    m_pMembers[1]->Remove();
    GameDB::Terminate(&squad.m_handle);
    SquadMgr::Update();
    // Anton is left: Caesar was still a member and went with the squad.
    EXPECT_EQ(EntityMgr::GetEntities().GetCount(), 1);
    EXPECT_EQ(SquadMgr::GetPlayerSquad(), nullptr);
}

TEST_F(Positions, EachModeChoosesAmongThePlacesThatWillDo)
{
    const char* reason = "";
    // The ring is narrower than the wishes by a margin at both ends: 5.6 fails although it is
    // below 6, and 2.9 although it is above 2.5. The reason names the demand that failed, so too
    // far out reads "inside".
    EXPECT_FALSE(m_pSelector->IsPositionValid({ 5.6f, 0, 0 }, &reason));
    EXPECT_STREQ(reason, "inside");
    EXPECT_FALSE(m_pSelector->IsPositionValid({ 2.9f, 0, 0 }, &reason));
    EXPECT_STREQ(reason, "outside");

    m_pSelector->m_pOwnerTransform = m_pWishes->m_pFrameTransform = &MatrixIdentity;
    using enum SelectionMode;
    // Places lie 1.2 apart, at 0.6, 1.8, 3, 4.2 and 5.4 to each side. The owner is at (0.3, -9),
    // so (0.6, -5.4) is nearest to him and (-0.6, 5.4) farthest. The behind check moves the
    // farthest place over to his side of the centre.
    const struct
    {
        SelectionMode mode;
        bool behindCheck;
        Vec3 spot;
    } cases[] = {
        { NearestToOwner, false, { 0.6f, 0, -5.4f } },     { FarthestFromOwner, false, { -0.6f, 0, 5.4f } },
        { FarthestFromOwner, true, { -5.4f, 0, -0.6f } },  { AlongOwnerRight, false, { -4.2f, 0, -3 } },
        { AlongFrameForward, false, { -0.6f, 0, -5.4f } },
    };
    for (const auto& c : cases)
    {
        m_pWishes->m_selectionMode = c.mode;
        m_pWishes->m_behindCheck = c.behindCheck;
        ASSERT_TRUE(m_pSelector->SearchNewPosition(false));
        // The spot in the table isn't compared for this mode, which needs only a place at least as
        // far to the side as along z.
        if (c.mode == AlongOwnerRight) // the diagonal before it lies on the very edge
            EXPECT_GE(std::abs(m_pSelector->m_spot.x), std::abs(m_pSelector->m_spot.z) - 0.001f);
        else
            EXPECT_TRUE(IsAt(m_pSelector->m_spot, c.spot)) << &c - cases;
    }

    // More than the shortlist can hold, so it fills up to its ten places. The nearest lie 3.06 or
    // 3.50 from the centre, the farthest 5.43 or 5.16.
    m_pWishes->m_maxCandidates = 99;
    for (const auto& [mode, least, most] :
         { std::tuple{ NearestToCentre, 3.0f, 3.6f }, { FarthestFromCentre, 5.1f, 5.5f } })
    {
        m_pWishes->m_selectionMode = mode;
        m_pSelector->SearchNewPosition(false);
        ASSERT_EQ(m_pSelector->m_shortlistCount, 10);
        for (const Vec3& spot : m_pSelector->m_shortlist)
            EXPECT_TRUE(spot.Length() > least && spot.Length() < most) << spot.Length();
    }
    // A value without a way to choose makes the search fail.
    m_pWishes->m_selectionMode = static_cast<SelectionMode>(6);
    EXPECT_FALSE(m_pSelector->SearchNewPosition(false));
}

TEST_F(Positions, OfEqualPlacesTheNearestKeepTheFirstAndTheFarthestTheLast)
{
    // Four places at 3 to each side, all equally far from the centre. With room for three, one of
    // the two that tie for the last place has to go.
    m_pSelector->m_gridSettings = { .m_columns = 2, .m_rows = 2, .m_spacing = 6 };
    m_pWishes->m_maxCandidates = 3;
    for (const auto& [mode, ownerZ, keptX] : { std::tuple{ SelectionMode::NearestToOwner, 9.0f, -3.0f },
                                               { SelectionMode::FarthestFromOwner, -9.0f, 3.0f } })
    {
        m_pWishes->m_selectionMode = mode;
        m_pWalker->MoveTo({ 0, 0, ownerZ });
        ASSERT_TRUE(m_pSelector->SearchNewPosition(false));
        // Both places with z above 0 are the better pair for either owner. Of the other two the
        // shortlist keeps x = -3 when nearest counts and x = 3 when farthest does.
        for (const Vec3& spot : std::span(m_pSelector->m_shortlist, 3))
            EXPECT_TRUE(spot.z > 0 || spot.x == keptX) << ownerZ;
    }
}

TEST_F(Positions, NoSpotLiesInAWallOrUnderALowCeiling)
{
    // Moves the fifth row of places, at -0.6 from the centre, onto z = 0, where the low places and
    // the walls are.
    m_centre = { 0, 0, 0.6f };
    m_pSelector->SearchNewPosition(false);
    // The row runs from x = -5.4 to 5.4. Its first place is under the low ceiling, and the second,
    // at -4.2, is in the wall and gets no label at all.
    const auto row = m_pSelector->m_grid.GetCells().subspan(40, 10);
    EXPECT_STREQ(row[0].m_pLabel, "inv. nav off");
    EXPECT_EQ(row[1].m_pLabel, nullptr);
    EXPECT_STREQ(row[9].m_pLabel, "valid");

    SpatialGrid& grid = m_pSelector->m_grid;
    Vec3 picked;
    // Eleven columns are more than a grid takes.
    EXPECT_FALSE(grid.Build(CELL_ANY, {}, { .m_columns = 11, .m_rows = 1 }));
    grid.Build(CELL_ANY, { 0, 0, 5 }, { .m_columns = 5, .m_rows = 1, .m_spacing = 2 });
    ASSERT_TRUE(grid.PickRandomValidCell({ -2, 0, 5 }, 1, 3, nullptr, nullptr, &picked));
    EXPECT_EQ(picked, (Vec3{ 2, 0, 5 }));
    EXPECT_FALSE(grid.PickRandomValidCell({ 2, 0, 5 }, 1, 3, nullptr, nullptr, &picked));
}

TEST_F(Positions, HeStopsAtTheFirstGoodPlaceUnlessHeIsCommitted)
{
    using enum SelectorResult;
    // He starts 9 from the centre, outside the ring, so he needs a place.
    EXPECT_EQ(Update(), NewSpot);
    EXPECT_EQ(Update(), KeepSpot);
    m_centre.z = 0.5f;
    EXPECT_EQ(Update(), NewSpot) << "the spot has gone bad";
    // This is about 4 from the centre and good in itself, so he gives up the spot he was heading
    // for.
    m_pWalker->MoveTo({ 4, 0, 0 });
    EXPECT_EQ(Update(), NoSpot);
    EXPECT_FALSE(m_pSelector->IsSettled());

    // Now he is committed: although he already stands well, he is given a spot and keeps it until
    // he gets there.
    m_pWishes->m_rechooseEnabled = true;
    m_pWishes->m_rechooseBase = 2;
    EXPECT_EQ(Update(), NewSpot);
    EXPECT_EQ(Update(), KeepSpot);
    EXPECT_TRUE(m_pSelector->IsSettled());
    m_pWalker->MoveTo(m_pSelector->m_spot);
    // The wait of 2 begins on arrival. After 1.9 it is still running, and after 2.1 a new spot is
    // due.
    EXPECT_EQ(Update(), NoSpot);
    EXPECT_EQ(Update(1.9f), NoSpot);
    EXPECT_EQ(Update(0.2f), NewSpot);
    // Without a centre there is nothing to search around.
    m_pWishes->m_pCentre = nullptr;
    EXPECT_EQ(Update(), NoSpot);
}
