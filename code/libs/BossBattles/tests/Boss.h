/*
 * Builds a test boss and the script of his fight. AddBoss writes his model, animations and layers
 * into the yard's pack and returns his level node, to which a caller can add more. In FightScript,
 * Mode and WaitUntilFinished each begin a script line, and With adds parameters to the line begun
 * last.
 */
#pragma once

#include "BossBattles/BossEntity.h"
#include "SampleData/Content/Person.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "SampleData/Formats/ScriptData.h"
#include "tests/scene/Location.h"

#include <functional>

// A boss of 400 health who stands, walks and runs. The caller may give his motion layer more states.
inline LevelData::Node& AddBoss(Location& yard, const std::string& name, const Vec3& position,
                                const std::function<void(MoveTreeData&)>& addStates = {})
{
    AddPerson(yard.m_pack, name);
    AnimInfoData info("boss/info", name);
    info.AddEvent("Generic_Event");
    for (const char* param : { "bIdle", "Strafe_LeftRight", "bStopCycle", "bStopSoon", "bStopChargeCycle" })
        info.AddParam(param);
    MoveTreeData motion(info);
    motion.AddRows({ { "Idle", "person/idle", "bIdle" },
                     { "Walk", "person/walk", "bWalk" },
                     { "Run", "person/run", "bRun" } });
    // The caller's states have to be in before the tree is written.
    if (addStates)
        addStates(motion);
    motion.Write(yard.m_pack, "boss/motion");
    AnimLayersWriter layers(info);
    layers.AddTree("MotionMoveTree", "boss/motion", GetPersonSkeleton().GetMask("Root"));
    layers.Write(yard.m_pack, "boss/layers");
    info.Write(yard.m_pack);

    return yard.Entity(name, "BossEntity", position)
        .SetText("SkinMesh", name)
        .SetText("AnimFile", "boss")
        .SetText("LayersName", "layers")
        .Set("BossTargetable", true)
        .Set("Health", 400.0f);
}

// Scripts the fight of one boss:
//
//     FightScript(yard, "Gorvath").Mode("Idle").With("FeetVFX", "").With("WandVFX", "");
class FightScript
{
public:
    FightScript(Location& yard, const std::string& boss) : m_boss(boss), m_script(yard.m_level, "Fight") {}
    // Closes the last mode line. m_script still exists here, as members are destroyed after the
    // destructor's body.
    ~FightScript() { End(); }

    FightScript& Mode(const std::string& name)
    {
        End();
        m_open = true;
        m_script.Line("SetBossMode", name);
        return *this;
    }
    template<class Value>
    FightScript& With(const char* key, const Value& value)
    {
        m_script.With(key, value);
        return *this;
    }
    FightScript& WaitUntilFinished()
    {
        End();
        m_script.Line("WaitForBossModeFinished", m_boss);
        return *this;
    }

private:
    // A mode line gets its "Boss" once, when the next line or the destructor closes it, so its
    // other parameters must be given before that. At the first Mode nothing is open yet and
    // nothing is added.
    void End()
    {
        if (std::exchange(m_open, false))
            m_script.With("Boss", m_boss);
    }

    std::string m_boss;
    ScriptData m_script;
    bool m_open = false;
};
