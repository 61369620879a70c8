/*
 * Runs a conversation described by a level data node. Init reads the lines and the limits on the
 * player, Start finds the actors and posts the first line, and the owner calls NextLine each time
 * a line has ended. Finish gives the player back what was taken and holds off companion dialogue
 * for a while; it is reached at the last line, on a cancel, when a line can't be posted, or
 * through Free.
 */
#include "ScriptedDialogue.h"

#include "GameAudio/CompanionDialogueManager.h"
#include "GameAudio/DialogueController.h"
#include "GameDB/NamedDataItems.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/PlayerMgr.h"

namespace
{
constexpr float UsualCompanionPause = 5;

bool IsTrueBool(const NamedData& node, const char* key)
{
    const NamedDataElement* const element = node.FindElement(key);
    return element && element->m_type == NAMED_DATA_BOOL && node.GetBool(key);
}
}

bool ScriptedDialogue::Init(const NameKey& name, PlayLineFunction playLine)
{
    // Must come before the flags below are read: if a dialogue is still running, its own flags
    // decide which permissions are given back.
    Free();
    const NamedData* const node = LevelMgr::FindActiveNamedData(name);
    if (!node)
        return false;

    m_pfnPlayLine = playLine;
    m_isCancelDeferred = false;
    m_playerWalks = node->GetFloat("PlayerWalks") != 0;
    m_playerFreezes = IsTrueBool(*node, "PlayerFreeze");
    m_playerCastsNoSpells = IsTrueBool(*node, "PlayerNoSpells");
    m_companionPause = node->GetFloatDefault("TimeBeforeRenable", UsualCompanionPause);

    m_Lines.Init("ScriptedDialogue:m_Lines", HEAP_MISSION, 4, 1);
    for (int i = 0, count = CountItems(*node, "Actor"); i < count; ++i)
    {
        const char* const speech = node->GetText(NameKey::MakeIndexed("SpeechLine", i));
        m_Lines.PushBack({ node->GetText(NameKey::MakeIndexed("Actor", i)),
                           {},
                           AK::SoundEngine::GetIDFromString(speech) });
    }
    return true;
}

// All actors are found before anything changes, so a missing one leaves the player untouched. The
// permissions are taken before NextLine, which may finish at once and give them back.
void ScriptedDialogue::Start()
{
    for (Line& line : m_Lines)
        if (!DialogueController::ResolveActor(line.m_actor, &line.m_handle))
            return;
    m_isFinished = false;
    SetPlayerPermissions(false);
    NextLine();
}

// With speeches 5, 0 and 7, successive calls play the first, pass over the second to play the
// third, then finish.
void ScriptedDialogue::NextLine()
{
    if (m_isFinished)
        return;
    do
        m_pCurrentLine = m_pCurrentLine ? m_Lines.GetNext(m_pCurrentLine) : m_Lines.GetFirst();
    while (m_pCurrentLine && m_pCurrentLine->m_speech == 0);

    if (m_isCancelDeferred || !m_pCurrentLine ||
        !m_pfnPlayLine(m_pCurrentLine->m_speech, m_pCurrentLine->m_handle.m_id))
        Finish();
}

// Does its work once per Start, so Free and a cancel may both call it. A pause of 0 or less leaves
// companion dialogue alone.
void ScriptedDialogue::Finish()
{
    if (m_isFinished)
        return;
    m_isFinished = true;
    m_pCurrentLine = nullptr;
    SetPlayerPermissions(true);
    if (m_companionPause > 0)
        CompanionDialogueManager::DisableFor(m_companionPause);
}

void ScriptedDialogue::Free()
{
    Finish();
    m_Lines.Reset();
}

void ScriptedDialogue::SetPlayerPermissions(bool allowed) const
{
    Player* const player = PlayerMgr::GetCurrentPlayer();
    if (!player)
        return;
    if (m_playerWalks)
        player->m_permissions.m_run = allowed;
    if (m_playerFreezes)
        player->m_permissions.m_move = allowed;
    if (m_playerCastsNoSpells)
        player->m_permissions.m_cast = allowed;
}

const GDBHandle* ScriptedDialogue::GetCurrentActor() const
{
    return m_pCurrentLine ? &m_pCurrentLine->m_handle : nullptr;
}

bool ScriptedDialogue::HasActor(const GDBHandle& handle)
{
    for (const Line& line : m_Lines)
        if (line.m_handle.m_id == handle.m_id)
            return true;
    return false;
}

// Reads the level data directly, so the dialogue needs no Init. Squares are compared to spare a
// root: for a distance of 10, an actor at a squared distance of exactly 100 still counts as near.
// An actor that can't be found or placed makes it false.
bool ScriptedDialogue::AreActorsInRange(float distance, const Vec3& position, const NameKey& name)
{
    const NamedData* const node = LevelMgr::FindActiveNamedData(name);
    if (!node)
        return false;
    for (int i = 0, count = CountItems(*node, "Actor"); i < count; ++i)
    {
        const NameKey actor = node->GetText(NameKey::MakeIndexed("Actor", i));
        if (actor == PlayerActor)
            continue;
        GDBHandle handle;
        Matrix44 place;
        if (!DialogueController::ResolveActor(actor, &handle) || !GameDB::GetTransform(&handle, &place) ||
            (place.GetTranslation() - position).LengthSquared() > distance * distance)
            return false;
    }
    return true;
}
