#pragma once

#include "GameAudio/DialogueController.h"
#include "InteractionMgr/Interactable.h"
#include "Npc/NPC.h"

struct AnimPoseOverride;

// A rider whom the front end's tracks alone place. He leans with his motorbike, and can speak.
struct BramholdBikeNPC : NPC
{
    static constexpr int Kind = NPC_BRAMHOLD_BIKE;

    DialogueEntityCallbacks m_speaker = {};
    Interactable m_offer; // he never takes the focus

    static bool Create(const NamedData* node, GDBHandle* out);

    // The track's matrix faces the other way. The requests may be null.
    void SetTransformFromTrack(const Matrix44& matrix, AnimPoseOverride* requests);
    float GetBanking() const; // 0.5 upright; 0 and 1 at 30 degrees to either side
};
