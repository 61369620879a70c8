/*
 * Maps the names of mission events to handlers that act on the player, a boss, a cover or the
 * audio. Each handler gets the event's text, which may be null. Some handlers need a player and
 * end in a fatal error without one, while those that look up an entity by name do nothing when it
 * is not found.
 */
#include "BossBattles/BossBattleEvents.h"

#include "BossBattles/BossEntity.h"
#include "Entity/DestructableCover.h"
#include "GameAudio/MusicConductor.h"
#include "Player/PlayerMgr.h"
#include "Spells/HitMessage.h"

#include <cstdlib>
#include <cstring>

namespace
{
constexpr float DialogueDelay = 10;

// Null matches nothing, so handlers that compare the text treat a missing one like any other
// unknown word.
bool Is(const char* data, const char* text)
{
    return data && strcmp(data, text) == 0;
}

Player& NeedPlayer(const char* event)
{
    Player* const player = PlayerMgr::GetCurrentPlayer();
    if (!player)
        FATAL("Received %s Event, but cannot find a player.", event);
    return *player;
}

template<class Entity>
Entity* Find(const char* name)
{
    // A null name becomes an empty text before the lookup.
    return EntityRef<Entity>::Find(name ? name : "").Get();
}

void ControlPlayer(const char* data, CeScreen*)
{
    Player& player = NeedPlayer("PlayerControl");
    const bool byTimeline = Is(data, "Timeline");
    // Control is entered only on the change, so a repeated "Timeline" does not enter it again. Any
    // other text, or none, gives control back.
    if (byTimeline && !player.m_timeline.m_active)
        player.EnterTimelineControl();
    player.m_timeline.m_active = byTimeline;
}

void AllowCover(const char* data, CeScreen*)
{
    Player& player = NeedPlayer("PlayerControl");
    player.m_cover.m_disabled = Is(data, "Disabled");
    // The icon may be on the screen at this moment, so it is withdrawn at once along with the
    // cover.
    if (player.m_cover.m_disabled)
    {
        player.m_cover.m_iconWanted = false;
        player.UpdateCoverIcon();
    }
}

void AllowAiming(const char* data, CeScreen*)
{
    NeedPlayer("PlayerControlAllowAiming").m_timeline.m_allowAiming = Is(data, "Timeline");
}

// One handler serves two events: the table picks the value that is written, and the text names the
// boss.
template<bool ByCode>
void ControlBoss(const char* data, CeScreen*)
{
    if (NPC* const boss = Find<NPC>(data))
        boss->m_codeControlled = ByCode;
}

void TriggerCover(const char* data, CeScreen*)
{
    if (DestructableCover* const cover = Find<DestructableCover>(data))
        cover->HandleEvent("Trigger");
}

void PlayDialogue(const char* data, CeScreen*)
{
    DialogueController::QueueScriptedDialogue(data, DialogueDelay);
}

void QueueMusic(const char* data, CeScreen*)
{
    if (data && *data)
        MusicConductor::QueueEvent(AK::SoundEngine::GetIDFromString(data));
}

void DisableLegIK(const char* data, CeScreen*)
{
    NeedPlayer("PlayerIKDisabled").m_legIkDisabled = Is(data, "True");
}

void ShowPlayer(const char* data, CeScreen*)
{
    NeedPlayer("SetVisible").m_visible = Is(data, "True");
}

void DamageKestrin(const char* data, CeScreen*)
{
    // This takes the number straight from the health, without a hit message: "25" takes 25, and a
    // text that is no number takes 0.
    if (BossEntity* const boss = Find<BossEntity>("Kestrin"))
        boss->m_health -= data ? atoi(data) : 0;
}

void DamagePlayer(const char* data, CeScreen*)
{
    // Unlike the handlers above that use NeedPlayer, this one ignores the event when there is no
    // player.
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    if (!player)
        return;
    HitMessage hit;
    // The same damage is entered for body, head and shield, so it does not depend on where the hit
    // counts.
    hit.m_bodyDamage = hit.m_headDamage = hit.m_shieldDamage = data ? static_cast<float>(atof(data)) : 0;
    hit.m_senderType = NPC_BOSS;
    hit.m_senderSide = TargetCategory::Wild;
    hit.m_spellType = SPELL_MELEE;
    EventSys::Send(&player->m_handle, &hit);
}
}

std::span<const MissionEventEntry> BossBattleEvents::GetTable()
{
    // The table is static because the returned span only points to it.
    static constexpr MissionEventEntry table[] = {
        { "PlayerControl", ControlPlayer },          { "PlayerCover", AllowCover },
        { "PlayerControlAllowAiming", AllowAiming }, { "BossControlByTimeline", ControlBoss<false> },
        { "BossControlByCode", ControlBoss<true> },  { "DestructableCoverEvent", TriggerCover },
        { "Audio_PlayDialogue", PlayDialogue },      { "Audio_QueueMusic", QueueMusic },
        { "PlayerIKDisabled", DisableLegIK },        { "PlayerVisible", ShowPlayer },
        { "DamageKestrin", DamageKestrin },          { "DamagePlayer", DamagePlayer },
    };
    return table;
}
