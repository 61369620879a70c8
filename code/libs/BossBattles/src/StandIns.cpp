// Bodies for what others call already, until the boss fights are here.
#include "Base/Log.h"
#include "BossBattles/BossBattleEvents.h"
#include "BossBattles/BossEntity.h"
#include "GameDB/NamedData.h"

// Gives BossEntity bodies that do nothing, with both queries answering false, and a mission event
// table in which each name leads to NullFunc.
void BossEntity::SelectMode(const char*, const NamedDataHeader*, std::span<const NamedDataElement>) {}
bool BossEntity::IsModeFinished() const
{
    return false;
}
void BossEntity::SaveState(PersistentDataChunk*, const char*) {}
void BossEntity::RestoreState(const PersistentDataChunk*, const char*) {}
void BossEntity::PlaceFromTrack(bool, const Matrix44&, AnimPoseOverride*) {}
bool BossEntity::DeflectsFront() const
{
    return false;
}
void BossEntity::HandleEvent(const EventRecord&) {}

std::span<const MissionEventEntry> BossBattleEvents::GetTable()
{
    // Static, because the returned span only points at the entries, and they must outlive the
    // call.
    static constexpr MissionEventEntry table[] = {
        { "PlayerControl", NullFunc },
        { "PlayerCover", NullFunc },
        { "PlayerControlAllowAiming", NullFunc },
        { "BossControlByTimeline", NullFunc },
        { "BossControlByCode", NullFunc },
        { "DestructableCoverEvent", NullFunc },
        { "Audio_PlayDialogue", NullFunc },
        { "Audio_QueueMusic", NullFunc },
        { "PlayerIKDisabled", NullFunc },
        { "PlayerVisible", NullFunc },
        { "DamageKestrin", NullFunc },
        { "DamagePlayer", NullFunc },
    };
    return table;
}
