/*
 * Checks how BossMode shares a channel among behaviours by reading a log of their calls. Noted
 * writes its name into s_log, with "+" on Enter, "-" on Exit and bare on Update. The test empties
 * the log before a pass and compares the whole string, which pins down the order of the calls as
 * well as their number.
 */
#include "BossBattles/src/BossMode.h"
#include "tests/support/TestSupport.h"

#include <string>

namespace
{
std::string s_log;

// Notes each of its calls as a letter after its name, and finishes after so many updates.
class Noted : public BossBehaviour
{
public:
    Noted(const char* name, int updates) : m_name(name), m_updates(updates) {}
    void Enter() override
    {
        s_log += m_name + "+ ";
        m_left = m_updates;
    }
    void Exit() override { s_log += m_name + "- "; }
    bool Update(BossPhase) override
    {
        s_log += m_name + " ";
        // With 3 updates the answers are true, true, false. Enter sets the count anew.
        return --m_left > 0;
    }

private:
    std::string m_name;
    int m_updates;
    int m_left = 0;
};

class OpenMode : public BossMode
{
public:
    using BossMode::AddBehaviour;
    using BossMode::ClearBehaviours;
    using BossMode::IsBehaviourFinished;
    using BossMode::ResetBehaviour;
    using BossMode::UpdateBehaviours;
    const char* GetName() const override { return "Open"; }
};

bool s_mayInterrupt;
}

TEST(BossMode, BehavioursTakeTheirChannelByPriorityAndCondition)
{
    OpenMode mode;
    BossContext context;
    mode.Init(&context);
    Noted calm("calm", 3);
    Noted equal("equal", 1);
    Noted urgent("urgent", 1);
    Noted other("other", 9);
    mode.AddBehaviour(&calm, 1, 0);
    mode.AddBehaviour(&equal, 1, 0);
    mode.AddBehaviour(&urgent, 2, 0, [](const BossContext&) { return s_mayInterrupt; });
    mode.AddBehaviour(&other, 1, 1);
    const auto update = [&]
    {
        s_log.clear();
        mode.UpdateBehaviours();
        return s_log;
    };
    s_mayInterrupt = false;
    // equal has to wait, as its priority is no higher than that of calm.
    EXPECT_EQ(update(), "calm+ calm other+ other ");
    s_mayInterrupt = true; // it has had its turn in this pass
    EXPECT_EQ(update(), "calm calm- urgent+ urgent urgent- other ");
    EXPECT_TRUE(mode.IsBehaviourFinished(&urgent));
    EXPECT_EQ(update(), "calm+ calm other "); // anew
    // The second of calm's three updates. The third, in the next pass, ends it and lets equal
    // begin at once.
    update();
    EXPECT_EQ(update(), "calm calm- equal+ equal equal- other ");
    mode.ResetBehaviour(&urgent);
    EXPECT_EQ(update(), "urgent+ urgent urgent- other ");
    s_log.clear();
    mode.ClearBehaviours();
    // Of the four, other alone is still running, with 6 of its 9 updates done.
    EXPECT_EQ(s_log, "other- ");
}
