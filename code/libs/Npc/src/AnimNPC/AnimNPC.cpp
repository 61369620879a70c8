/*
 * Makes scene figures that do nothing but hold one named pose. Each creation function describes
 * its figure and gives it to MakeFigure, which allocates the record, sets it up and starts its
 * single state. From then on the update callback runs that state, which asks the animation for the
 * pose. MalgrithAnimNPC also owns an eye effect, which it begins after this common set-up and ends
 * before the common shutdown.
 */
#include "Npc/AnimNPC.h"

#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "LevelMgr/LevelMgr.h"

namespace
{
constexpr float BlendMilliseconds = 200;

struct Figure
{
    const char* m_pTag;
    NPCType m_type;
    const char* m_pPose;
    void (*m_pfnUpdate)(void* figure);
    GameDB::TerminateFunction m_pfnDestroy = NPC::DestroyWithStates;
};

// The move tree ignores a request for the state that it is in.
int StateHoldPose(void* owner, std::int32_t phase)
{
    const AnimNPC* figure = static_cast<AnimNPC*>(owner);
    // Asked in each update and not only on entering, so a figure that was moved to another
    // animation state is sent back to its pose. Without an animation there is nothing to do.
    if (phase == STATE_UPDATE && figure->m_pAnimObj)
        figure->m_pAnimObj->RequestState(-1, figure->m_pPose, BlendMilliseconds, 0);
    return 0;
}

constexpr StateFunction States[] = { StateHoldPose };

// The type parameter makes AllocEntity reserve a whole derived record, while the set-up stays the
// same.
template<class Record = AnimNPC>
Record* MakeFigure(const NamedData& node, const Figure& figure)
{
    Record* const record = AllocEntity<Record>(figure.m_pTag);
    record->Init(node, { .m_type = figure.m_type,
                         .m_bodySize = { 0.75f, 0.5f, 0.75f },
                         .m_pfnDestroy = figure.m_pfnDestroy });
    record->m_pPose = figure.m_pPose;
    record->StartStates(States, 0);
    record->m_callbacks.m_pfnUpdate = figure.m_pfnUpdate;
    return record;
}
}

bool AnimNPC::CreateSnarlock(const NamedData* node, GDBHandle* out)
{
    return FinishEntity(
        MakeFigure(*node, { "Entity:SnarlockAnimNPC", NPC_SNARLOCK, "StandWithVelmira", UpdateAndRunStates }),
        out);
}

bool AnimNPC::CreateVelmira(const NamedData* node, GDBHandle* out)
{
    return FinishEntity(
        MakeFigure(*node, { "Entity:VelmiraAnimNPC", NPC_VELMIRA, "Prone", UpdateAndRunStates }), out);
}

bool AnimNPC::CreateTobbin(const NamedData* node, GDBHandle* out)
{
    return FinishEntity(MakeFigure(*node, { "Entity:TobbinAnimNPC", NPC_TOBBIN, "Prone", RunStates }), out);
}

bool AnimNPC::CreateOberwyn(const NamedData* node, GDBHandle* out)
{
    return FinishEntity(MakeFigure(*node, { "Entity:OberwynAnimNPC", NPC_OBERWYN, "Idle", RunStates }), out);
}

// Runs the pose state and nothing else of the NPC.
void AnimNPC::RunStates(void* figure)
{
    static_cast<AnimNPC*>(figure)->m_states.Update();
}

bool MalgrithAnimNPC::Create(const NamedData* node, GDBHandle* out)
{
    MalgrithAnimNPC* const figure = MakeFigure<MalgrithAnimNPC>(
        *node, { "Entity:MalgrithAnimNPC", NPC_MALGRITH, "Hover", RunStates, Destroy });
    // Needs the world matrix of the finished record, so it can't come before MakeFigure.
    figure->m_eyes.InitFromNode(figure->m_worldMatrix,
                                LevelMgr::FindActiveNamedData("VFX_GloomshardMalgrith_Eyes"));
    return FinishEntity(figure, out);
}

void MalgrithAnimNPC::Destroy(void* data)
{
    MalgrithAnimNPC* const figure = static_cast<MalgrithAnimNPC*>(data);
    // The eyes are a part of the record and must end before Shutdown takes it down.
    figure->m_eyes.Term();
    figure->Shutdown();
}
