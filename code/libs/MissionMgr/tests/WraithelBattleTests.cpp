/*
 * Checks how a battle target is chosen, held, beaten and lost, with plain structs in place of the
 * hero and two wraithels. The manager reaches them only through callbacks and pointers to their
 * place and countdown, so a test steers it by changing those fields and reads the outcome from the
 * flags that the callbacks set.
 */
#include "GameSys/GameTimer.h"
#include "MissionMgr/WraithelBattleMgr.h"
#include "tests/support/DataTest.h"

#include <cmath>

namespace
{
// Either side of a battle.
struct Party
{
    GDBHandle m_handle;
    Matrix44 m_place = MatrixIdentity;
    // Lasts two updates at the 0.1 s step used below: 0.2 to 0.1 is still held, 0.1 to 0 is
    // beaten.
    float m_countdown = 0.2f;
    bool m_available = true;
    bool m_selected = false;
    bool m_attacking = false;
    // Points into this very object, so a copied party would still report to the one it was copied
    // from.
    WraithelTargetCallbacks m_callbacks = { this, &m_place, &m_countdown, OnSelected, IsAvailable, OnAttack };

    static void OnSelected(void* party, bool on) { static_cast<Party*>(party)->m_selected = on; }
    static void OnAttack(void* party, bool on) { static_cast<Party*>(party)->m_attacking = on; }
    static bool IsAvailable(void* party) { return static_cast<Party*>(party)->m_available; }
};

// Degrees turn from +z towards +x: At(90, 5) is about (5, 0, 0), and 180 lies behind the view that
// Select uses.
Vec3 At(float degrees, float distance, float height = 0)
{
    return { std::sin(degrees * DegreesToRadians) * distance, height,
             std::cos(degrees * DegreesToRadians) * distance };
}
}

class WraithelBattleTest : public DataTest
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        WraithelBattleMgr::Init();
        GameDB::Add(&m_hero.m_handle, RESTYPE_ENTITY, "ENT:Hero", &m_hero);
        WraithelBattleMgr::SetBattleEntity(&m_hero.m_handle, &m_battle);
        for (Party& wraithel : m_wraithels)
        {
            GameDB::Add(&wraithel.m_handle, RESTYPE_ENTITY, "ENT:Wraithel", &wraithel);
            WraithelBattleMgr::AddTarget(&wraithel.m_handle, &wraithel.m_callbacks);
        }
    }
    void TearDown() override
    {
        WraithelBattleMgr::Shutdown();
        // Checked after the shutdown, which must have given back everything taken from the mission
        // heap.
        EXPECT_EQ(MemMgr::GetUsed(HEAP_MISSION), 0u);
        DataTest::TearDown();
    }

    int Select() // -1 for none
    {
        if (!WraithelBattleMgr::SelectTarget({}, { 0, 0, 2 }))
            return -1;
        // The comparison gives the index: 1 for the second wraithel, 0 otherwise.
        return WraithelBattleMgr::GetSelected().m_id == m_wraithels[1].m_handle.m_id;
    }

    Party m_hero;
    Party m_wraithels[2];
    const WraithelBattleCallbacks m_battle = { &m_hero, Party::OnSelected, Party::OnAttack };
};

TEST_F(WraithelBattleTest, TakesOneThatIsCloseOrElseTheBestAhead)
{
    // The rows close in on the limits: 2.4 is near enough even from behind and 2.6 is not; 35
    // degrees is still ahead and 40 is not; 14.9 is in reach and 15.1 is not. In the sixth, 10
    // degrees beats 20 although it is farther away and 30 higher.
    const struct
    {
        Vec3 first;
        Vec3 second;
        bool firstAvailable;
        int selected;
    } cases[] = {
        { At(180, 2.4f), At(0, 10), true, 0 },  { At(180, 2.6f), At(0, 10), true, 1 },
        { At(180, 2.4f), At(0, 10), false, 1 }, { At(35, 5), At(40, 4), true, 0 },
        { At(40, 5), At(-40, 5), true, -1 },    { At(20, 4), At(10, 14.9f, 30), true, 1 },
        { At(0, 15.1f), At(90, 5), true, -1 },
    };
    for (const auto& c : cases)
    {
        m_wraithels[0].m_place.SetTranslation(c.first);
        m_wraithels[1].m_place.SetTranslation(c.second);
        m_wraithels[0].m_available = c.firstAvailable;
        EXPECT_EQ(Select(), c.selected) << &c - cases;
    }
}

TEST_F(WraithelBattleTest, TellsBothSidesAndCountsDownWhileBothAreThere)
{
    g_gameClock.m_stepSeconds = 0.1f;
    EXPECT_EQ(WraithelBattleMgr::UpdateTarget(), WraithelBattleMgr::TARGET_LOST);
    // Both wraithels still stand at the origin, so the first one added wins the tie.
    ASSERT_EQ(Select(), 0);
    // The attacker need not be the selected target: the attack is told to the hero and to this
    // one.
    WraithelBattleMgr::SetAttacker(m_wraithels[1].m_handle);
    WraithelBattleMgr::NotifyAttack(true);
    EXPECT_TRUE(m_hero.m_selected && m_wraithels[0].m_selected && !m_wraithels[1].m_selected);
    EXPECT_TRUE(m_hero.m_attacking && !m_wraithels[0].m_attacking && m_wraithels[1].m_attacking);
    EXPECT_EQ(WraithelBattleMgr::UpdateTarget(), WraithelBattleMgr::TARGET_HELD);
    EXPECT_EQ(WraithelBattleMgr::UpdateTarget(), WraithelBattleMgr::TARGET_BEATEN);

    WraithelBattleMgr::RemoveTarget(m_wraithels[0].m_handle);
    EXPECT_EQ(WraithelBattleMgr::UpdateTarget(), WraithelBattleMgr::TARGET_LOST);
    EXPECT_EQ(Select(), 1);
    // The second wraithel is still a target, but without the hero's entity nothing can be
    // selected.
    GameDB::Remove(&m_hero.m_handle);
    EXPECT_EQ(Select(), -1);
}
