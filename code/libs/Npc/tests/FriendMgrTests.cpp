/*
 * Checks how the friend manager hands out callbacks and answers queries, using four plain records
 * instead of real creatures. Each test starts with all four registered and without callbacks, then
 * sets the ones it needs. Callbacks append a letter to a shared string, so its content gives the
 * order of calls.
 */
#include "Npc/FriendMgr.h"

#include "tests/support/DataTest.h"

namespace
{
struct Friend
{
    char m_letter;
    GDBHandle m_handle;
    FriendCallbackRecord m_callbacks;
};

// Global, because the callbacks are plain function pointers and lambdas without captures can reach
// nothing else.
Friend s_friends[4];
std::string s_calls;

// The cast holds only because SetUp stores the address of the Friend itself as owner.
void Note(void* owner)
{
    s_calls += static_cast<Friend*>(owner)->m_letter;
}

class FriendMgrTest : public DataTest
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        FriendMgr::Init();
        s_calls.clear();
        // Letters run from a to d and handles from 0 to 3, in the order of registration.
        for (std::uint32_t i = 0; Friend & npc : s_friends)
        {
            npc = { static_cast<char>('a' + i), { i }, { .m_pOwner = &npc } };
            FriendMgr::Add(&npc.m_handle, &npc.m_callbacks);
            ++i;
        }
    }
    void TearDown() override
    {
        FriendMgr::Shutdown();
        DataTest::TearDown();
    }
};
}

TEST_F(FriendMgrTest, OneThinksInAFrameAndTheOthersUseUpNoTurn)
{
    s_friends[0].m_callbacks.m_pfnThink = s_friends[2].m_callbacks.m_pfnThink = Note;
    s_friends[1].m_callbacks.m_pfnThink = NullFunc;
    s_friends[3].m_callbacks.m_pfnThink = Note;
    // Five frames give a, c, d, a, c: b has only NullFunc and uses up no frame. With d removed,
    // the sixth turn goes to a.
    for (int frame = 0; frame < 5; ++frame)
        FriendMgr::Update();
    FriendMgr::Remove(&s_friends[3].m_handle); // whose turn it was
    FriendMgr::Update();
    EXPECT_EQ(s_calls, "acdaca");
}

TEST_F(FriendMgrTest, ACallbackMayRemoveItselfAndTheNext)
{
    for (Friend& npc : s_friends)
        npc.m_callbacks.m_pfnLateUpdate = Note;
    // The second friend removes itself and the third while the manager walks the list; the fourth
    // must still be called.
    s_friends[1].m_callbacks.m_pfnLateUpdate = [](void*)
    {
        FriendMgr::Remove(&s_friends[1].m_handle);
        FriendMgr::Remove(&s_friends[2].m_handle);
    };
    FriendMgr::LateUpdate();
    EXPECT_EQ(s_calls, "ad");
    EXPECT_EQ(FriendMgr::GetCount(), 2);
}

TEST_F(FriendMgrTest, AsksWhoFightsAndWhom)
{
    GDBHandle target;
    EXPECT_FALSE(FriendMgr::GetFirstTarget(&target));
    s_friends[1].m_callbacks.m_pfnCountQuery = [](void*, bool) { return false; };
    // This one counts only when asked for hostile ones, so the single count shows that CountNPCs
    // asks for those by default.
    s_friends[2].m_callbacks.m_pfnCountQuery = [](void*, bool hostileOnly) { return hostileOnly; };
    s_friends[2].m_callbacks.m_pfnGetTarget = [](void*, GDBHandle* out)
    {
        *out = s_friends[0].m_handle;
        return true;
    };
    EXPECT_EQ(FriendMgr::CountNPCs(), 1);
    EXPECT_TRUE(FriendMgr::IsCounted(&s_friends[2].m_handle));
    EXPECT_FALSE(FriendMgr::IsCounted(&s_friends[1].m_handle));
    EXPECT_TRUE(FriendMgr::GetFirstTarget(&target));
    EXPECT_TRUE(FriendMgr::IsTargetOfAnyNPC(&target));
    EXPECT_FALSE(FriendMgr::IsTargetOfAnyNPC(&s_friends[1].m_handle));
}
