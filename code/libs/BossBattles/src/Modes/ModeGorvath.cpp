/*
 * Adds a squad of soldiers to the shared duel: sub-modes of the settings define a wave or its
 * members, spawn the wave or send the squad home, and all other sub-modes go to the base class.
 * What is read stays in m_squad, so a wave has to be defined before it is spawned.
 */
#include "BossBattles/src/SquadSettings.h"
#include "BossModes.h"
#include "ModeSevrineGorvathShared.h"

#include <cstring>

namespace
{
// The same duel, to which he calls soldiers.
class ModeGorvath : public ModeSevrineGorvathShared
{
public:
    ModeGorvath() : ModeSevrineGorvathShared(GORVATH) {}
    const char* GetName() const override { return "Gorvath"; }
    bool IgnoresSelfHits() const override { return true; }
    bool SetSquadType(GC2_TYPE type) override
    {
        m_squad.SetType(type);
        return true;
    }

private:
    void StartSubMode(const BossSettings& settings) override
    {
        const char* const name = settings.GetText("SubMode");
        // A missing name matches no order and so goes to the base class as well.
        const auto is = [name](const char* order) { return name && strcmp(name, order) == 0; };
        if (is("SetSquadWave"))
            m_squad.ReadWave(settings);
        else if (is("SetSquadMembers"))
            m_squad.ReadMembers(settings);
        else if (is("SpawnSquadWave"))
            SpawnSquadWave();
        else if (is("RemoveSquad"))
            m_squad.SendHome();
        else
            return ModeSevrineGorvathShared::StartSubMode(settings);
        // The squad orders are done at once and end here; the base class is left to end its own.
        FinishSubMode();
    }

    // Neither beside the hero nor beside himself.
    void SpawnSquadWave()
    {
        const Vec3 own = m_pContext->GetPosition();
        // Starts as his own position, so that there is a usable point even if no aim point is
        // written.
        Vec3 hero = own;
        TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &hero);
        // The places must be marked as used before SpawnWave chooses among them.
        m_squad.AddUsedPlace(hero);
        m_squad.AddUsedPlace(own);
        m_squad.AddSoldiersPlaces();
        m_squad.SpawnWave(hero);
    }

    SquadSettings m_squad;
};
}

BossMode* BossModes::MakeGorvath()
{
    return Make<ModeGorvath>();
}
