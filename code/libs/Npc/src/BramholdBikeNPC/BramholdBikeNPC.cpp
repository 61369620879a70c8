/*
 * Keeps a rider on a bike that a track moves, and leans him by his own matrix. The track sets the
 * matrix and the pose overrides from outside, and his only state passes the lean on to the
 * animation in each update. He is also known to the dialogue as a speaker and to the interactions
 * as somebody to talk to, though his offer never takes the focus.
 */
#include "Npc/BramholdBikeNPC.h"

#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "InteractionMgr/InteractionMgr.h"
#include "RenderMgr/RenderMgrModel.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float FullLean = 30; // degrees
constexpr float TalkRadius = 4;

int StateRiding(void* owner, std::int32_t phase)
{
    const BramholdBikeNPC* rider = static_cast<BramholdBikeNPC*>(owner);
    if (AnimObj* animation = rider->m_pAnimObj; animation && phase == STATE_UPDATE)
        animation->SetParamValue(animation->GetParamIndex("Banking"), rider->GetBanking());
    return 0;
}

constexpr StateFunction States[] = { StateRiding };

void Destroy(void* data)
{
    BramholdBikeNPC* const rider = static_cast<BramholdBikeNPC*>(data);
    // Both were given addresses inside this record, so they must let go of it before it is shut
    // down.
    DialogueController::RemoveEntity(&rider->m_handle);
    InteractionMgr::Unregister(&rider->m_handle);
    rider->Shutdown();
}
}

bool BramholdBikeNPC::Create(const NamedData* node, GDBHandle* out)
{
    BramholdBikeNPC* const rider = AllocEntity<BramholdBikeNPC>("Entity:BramholdBikeNPC");
    rider->Init(*node, { .m_type = NPC_BRAMHOLD_BIKE, .m_pfnDestroy = Destroy });
    rider->StartStates(States, 0);
    rider->m_callbacks.m_pfnUpdate = UpdateAndRunStates;
    // With no name, or an empty one, the speaker keeps the voice it has.
    if (const char* voice = node->GetStringText("Character"); voice && *voice)
        rider->m_speaker.m_voice = AK::SoundEngine::GetIDFromString(voice);
    DialogueController::AddEntity(&rider->m_handle, &rider->m_speaker);
    rider->m_offer = { .m_type = IT_TALK,
                       .m_pOwner = rider,
                       .m_pPosition = rider->m_worldMatrix.GetTranslationAddress(),
                       .m_radius = TalkRadius,
                       .m_pfnCanFocus = [](void*) { return false; } };
    InteractionMgr::Register(&rider->m_handle, &rider->m_offer);
    if (rider->m_pModel)
        rider->m_pModel->m_cullByFrustum = false;
    return FinishEntity(rider, out);
}

// The overrides are handed on by pointer, so the caller must keep them alive while the animation
// may read them. Each call replaces those before, and null takes them away.
void BramholdBikeNPC::SetTransformFromTrack(const Matrix44& matrix, AnimPoseOverride* requests)
{
    m_worldMatrix = GetPoseFrame(matrix);
    if (m_pAnimObj)
        m_pAnimObj->m_pPoseOverrides = requests;
}

float BramholdBikeNPC::GetBanking() const
{
    // The angle between his up axis and the world's. Rounding may bring the value a little over 1,
    // where acos gives no number, hence the clamp.
    const float lean = std::acos(std::clamp(m_worldMatrix.GetRow(1).y, -1.0f, 1.0f)) * RadiansToDegrees;
    // The angle has no sign of its own; the height of his side axis supplies it. Upright gives
    // 0.5, a roll of 15 degrees gives 45 / 60 = 0.75, and 30 or more to the other side gives 0.
    const float roll = m_worldMatrix.GetRow(0).y >= 0 ? -lean : lean;
    return std::clamp((roll + FullLean) / (2 * FullLean), 0.0f, 1.0f);
}
