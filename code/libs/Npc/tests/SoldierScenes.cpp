#include "Npc/src/Grimcloak2/Soldier.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/People.h"
#include "Spells/HitMessage.h"
#include "tests/scene/SceneTest.h"

namespace
{
const PersonLook Grey = { .m_robe = 0x40434C, .m_trim = 0xA02020, .m_hasCape = false, .m_hasHood = true };

class SoldierScene : public SceneTest
{
protected:
    static LevelData::Node& AddSoldier(Location& location, const char* name, const Vec3& position,
                                       float degrees = 180)
    {
        return AddCharacter(location.m_pack, location.m_level, name, "Grimcloak2", Grey, position, degrees)
            .Set("Health", 100.0f);
    }
    static Soldier& Get(const char* name) { return Soldier::Of(Find<Grimcloak2>(name)); }
    static bool IsSeen(const char* name) { return Get(name).m_pModel->m_visible; }

    static void Hit(const char* name, float damage, SpellType spell = SPELL_TORPEX, std::uint32_t flags = 0,
                    HitMode mode = HIT_DIRECT)
    {
        const Player& hero = *PlayerMgr::GetCurrentPlayer();
        HitMessage hit;
        hit.m_bodyDamage = hit.m_headDamage = damage;
        hit.m_impulse = (Get(name).GetPosition() - hero.m_worldMatrix.GetTranslation()).Normalized();
        hit.m_duration = 4;
        hit.m_point = Get(name).GetHeadPosition();
        hit.m_sender = hero.m_handle;
        hit.m_senderType = 16;
        hit.m_spellType = spell;
        hit.m_flags = flags;
        hit.m_mode = mode;
        EventSys::Send(&Get(name).m_handle, &hit);
    }
};
}

TEST_F(SoldierScene, HeArrivesDiesAndLeaves)
{
    Location yard;
    yard.Floor(30, 30).Hero({ 0, 0, -4 });
    AddSoldier(yard, "Here", { -2, 0, 3 });
    AddSoldier(yard, "Lands", { 2, 0, 3 }).Set("FlitstrideType", "Land");
    AddSoldier(yard, "Waits", { 0, 0, -4 }).Set("FlitstrideType", "Land");
    Enter(yard);
    EXPECT_EQ(g_grimcloakCount, 3);

    Step(2);
    EXPECT_TRUE(IsSeen("Here"));
    EXPECT_FALSE(IsSeen("Lands"));
    Run(0.4f);
    EXPECT_FALSE(IsSeen("Lands"));
    TakePicture("soldier arrives");
    Run(0.4f);
    EXPECT_TRUE(IsSeen("Lands"));
    EXPECT_FALSE(IsSeen("Waits"));
    Run(2);
    TakePicture("soldiers");
    EXPECT_EQ(Get("Waits").GetState(), GC2_STATE_PRE_FLITSTRIDE);
    EXPECT_EQ(Get("Here").GetState(), GC2_STATE_COMBAT);

    Get("Here").StartDisflitstride();
    Run(0.3f);
    TakePicture("soldier leaves");
    EXPECT_TRUE(RunUntil([] { return !Exists("Here"); }, 5));
    EXPECT_EQ(g_grimcloakCount, 2);
}
