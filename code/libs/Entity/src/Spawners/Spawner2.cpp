/*
 * Runs a spawner that sends out its members in waves, with music and dialogue cues along the way.
 * Create makes the entity and keeps its level data, Start builds the waves from that data once,
 * and Update then spawns members, fires cues and moves from wave to wave, unless a script is in
 * control. These steps share m_pCurrentWave, a pointer into m_waves that is null both before Start
 * and after the last wave. Whether a wave is over is judged from its members' handles and health.
 * Term removes the members that came and then frees the arrays that held them.
 */
#include "Entity/Spawner2.h"

#include "AI/Squad.h"
#include "Audio/AudioManager.h"
#include "Base/CommsMessageData.h"
#include "Entity/EntityRecord.h"
#include "GameAudio/CompanionDialogueManager.h"
#include "GameAudio/MusicConductor.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/Grimcloak2.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <array>

namespace
{
constexpr int All = -1;
constexpr float DismissalInterval = 0.5f;

// Waves, their members and the members' regions are items of nested arrays.
NameKey MakeItem(const char* key, std::initializer_list<int> indices, int last = -1)
{
    // Unused places must hold -1, as the whole list is handed on without a length. The indices
    // must leave one place free for the last one: { 2, 1 } with last 0 gives 2, 1, 0 and then -1
    // to the end.
    std::array<int, NameKey::MaxIndices> list;
    list.fill(-1);
    *std::ranges::copy(indices, list.begin()).out = last;
    return NameKey::MakeIndexed(key, list.data());
}

int CountItems(const NamedData& node, const char* key, std::initializer_list<int> indices)
{
    // Items are numbered from 0 without gaps, since the count ends at the first missing one: with
    // items 0, 1 and 3 present it is 2, and item 3 is never read.
    int count = 0;
    while (node.Has(MakeItem(key, indices, count)))
        ++count;
    return count;
}

std::span<NameKey> ReadNames(const NamedData& node, const char* key, std::initializer_list<int> indices)
{
    // The array belongs to the caller, who has to give it to FreeArray. It is empty when the node
    // has no item 0.
    const std::span<NameKey> names = AllocArray<NameKey>(CountItems(node, key, indices), "Spawner2:Names");
    for (std::size_t i = 0; i < names.size(); ++i)
        names[i] = node.GetStringOrNull(MakeItem(key, indices, static_cast<int>(i)));
    return names;
}

// ---- Cues

struct CueKeys
{
    const char* m_pMusic;
    const char* m_pMoment; // at which companions begin or stop to talk of the fight
};
constexpr CueKeys WaveStart = { "WaveStartMusicEvent", "OnWaveStart" };
constexpr CueKeys MembersAware = { "MemberAwareMusicEvent", "OnMemberAware" };
// With no moment to compare against, this cue can neither begin nor stop the companions' talk,
// whatever the wave's data says.
constexpr CueKeys MidWave = { "MidWaveMusicEvent", nullptr };
constexpr CueKeys WaveEnd = { "WaveEndMusicEvent", "OnWaveEnd" };

std::int32_t ReadMusicEvent(const NamedData& node, const NameKey& key)
{
    // -1 stands for no event, and Fire tests for it. The ids are unsigned, so the cast only
    // changes how the same bits are held.
    const NameKey event = node.GetStringOrNull(key);
    return event.IsNone() ? -1 : static_cast<std::int32_t>(AudioManager::GetIDFromString(event.GetText()));
}

Spawner2Cue ReadWaveCue(const NamedData& node, const CueKeys& keys, int wave)
{
    // The data names one moment per wave at which talk begins or stops, so a flag is set only in
    // the cue of that moment. If EnableCombatDialogue of wave 1 is "OnMemberAware", only the aware
    // cue of wave 1 gets m_enableDialogue.
    const auto isMoment = [&](const char* key)
    { return keys.m_pMoment && node.StringEquals(MakeItem(key, { wave }), keys.m_pMoment); };
    return { .m_musicEvent = ReadMusicEvent(node, MakeItem(keys.m_pMusic, { wave })),
             .m_enableDialogue = isMoment("EnableCombatDialogue"),
             .m_disableDialogue = isMoment("DisableCombatDialogue"),
             .m_enableValue = static_cast<int>(node.GetFloat(MakeItem("TriggerDialogueOnEnable", { wave }))),
             .m_disableValue =
                 static_cast<int>(node.GetFloat(MakeItem("TriggerDialogueOnDisable", { wave }))) };
}

// ---- Members

void InitMember(Spawner2Member& member, const NamedData& node, int wave, int index, const char* list)
{
    const std::initializer_list<int> item = { wave, index };
    const auto getText = [&](const char* key) { return node.GetStringOrNull(MakeItem(key, item)); };
    // A missing element, or one of another type than bool, counts as false.
    const auto getBool = [&](const char* key)
    {
        const NamedDataElement* const element = node.FindElement(MakeItem(key, item));
        return element && element->m_type == NAMED_DATA_BOOL && element->m_value;
    };
    member.m_template = getText(list);
    const NamedData* const creation =
        member.m_template.IsNone() ? nullptr : LevelMgr::FindActiveNamedData(member.m_template);
    if (creation && creation->StringEquals("EntityType", "Spawner2"))
        member.m_template = {}; // no spawner sends spawners

    // The same function fills a wave's own members and the children spawned on its completion; the
    // name of the list tells which. A child has no locator and takes its place from its template.
    const bool isChild = strcmp(list, "Template") != 0;
    const NameKey locator = isChild ? NameKey() : getText("Locator");
    // The template's transform is the fallback, both when no locator is named and when the named
    // one gives no transform.
    if (locator.IsNone() || !GetCreationTransform(locator, &member.m_position, &member.m_rotation))
        GetCreationTransform(member.m_template, &member.m_position, &member.m_rotation);

    const NameKey death = getText("DeathOverride");
    member.m_death = death == "COWBOY_DEATH"         ? Spawner2Member::Death::Cowboy
                     : death == "COWBOY_DEATH_SHORT" ? Spawner2Member::Death::CowboyShort
                                                     : Spawner2Member::Death::Usual;
    member.m_closeObjective = getBool("CloseObjectiveType");
    member.m_notTargetable = getBool("SetNonTargetableByAI");
    member.m_noReaction = getBool("DontUseKOGetHit");
    // A child ends here, so its objective, its flitstride type and its regions stay unset, and
    // Spawn overrides nothing for it.
    if (isChild)
        return;
    member.m_objectivePosition = getText("ObjectivePosition");
    member.m_flitstrideType = getText("FlitstrideType");
    // The region names count only when this number is exactly 1; otherwise the member's span stays
    // empty and Spawn has no region to set.
    if (node.GetFloat(MakeItem("TriggersRegion", item)) != 1)
        return;
    member.m_triggeredRegions = ReadNames(node, "TriggersRegionName", { wave, index });
}

std::span<Spawner2Member> MakeMembers(const NamedData& node, int wave, const char* list, const char* tag)
{
    // The array has its final size from the start, so pointers to its members hold until
    // FreeMembers.
    const std::span<Spawner2Member> members =
        AllocArray<Spawner2Member>(CountItems(node, list, { wave }), tag);
    for (std::size_t i = 0; i < members.size(); ++i)
        InitMember(members[i], node, wave, static_cast<int>(i), list);
    return members;
}

void FreeMembers(std::span<Spawner2Member>* members)
{
    // Each member owns its array of regions, so those have to go before the array of members that
    // holds the spans to them.
    for (Spawner2Member& member : *members)
        FreeArray(&member.m_triggeredRegions);
    FreeArray(members);
}

// Whoever has come and is still there: soldiers by that order, others at once.
template<class Order> // void(Grimcloak2&)
void RemoveMember(const Spawner2Member& member, Order order)
{
    if (Grimcloak2* const soldier = member.GetGrimcloak2())
        order(*soldier);
    else if (void* const entity = GetEntityData(member.m_handle))
    {
        // The front end must let go of the entity while the pointer is still good, hence before
        // Terminate.
        CeFrontEndMgr::UnlinkGameObject(entity);
        GameDB::Terminate(&member.m_handle);
    }
}

void SendHome(Grimcloak2& soldier)
{
    soldier.SetType(GC2_TYPE_SCRIPTED); // no other heeds a request
    soldier.RequestDisflitstrideAway();
}

// ---- Waves

void InitWave(Spawner2Wave& wave, const NamedData& node, const Spawner2SquadSettings& settings, int index)
{
    const auto getNumber = [&](const char* key) { return node.GetFloat(MakeItem(key, { index })); };
    // A pointer into the spawner itself, which outlives its waves. Start fills the settings before
    // it makes the waves.
    wave.m_pSettings = &settings;
    wave.m_initialDelay = getNumber("InitialDelay");
    wave.m_initial = static_cast<int>(getNumber("Initial"));
    wave.m_maximumSpawned = static_cast<int>(getNumber("MaximumSpawned"));
    wave.m_rate = getNumber("Rate");
    wave.m_members = MakeMembers(node, index, "Template", "Spawner2Wave::m_members");
    // The children are kept apart from m_members, so they count neither as spawned nor as
    // remaining and cannot hold up the end of the wave.
    wave.m_onCompleteChildren =
        MakeMembers(node, index, "WaveCompleteTemplate", "Spawner2Wave::m_onCompleteChildren");
    wave.m_tetherRegions = ReadNames(node, "Tether", { index });
    wave.m_startCue = ReadWaveCue(node, WaveStart, index);
    wave.m_awareCue = ReadWaveCue(node, MembersAware, index);
    wave.m_midWaveCue = ReadWaveCue(node, MidWave, index);
    wave.m_endCue = ReadWaveCue(node, WaveEnd, index);
    wave.m_midWaveMemberNumber = node.GetInt(MakeItem("MidWaveMemberNumber", { index }));

    // After this m_initial lies within the member count. With 5 members, both -1 and 9 become 5,
    // so the whole wave comes in the first batch.
    const int count = wave.GetMemberCount();
    if (wave.m_initial == All || wave.m_initial > count)
        wave.m_initial = count;
}

void Activate(Spawner2Wave& wave)
{
    // Only the progress of spawning is set back here. That makes a wave usable again when a
    // spawner that never dies returns to its first one.
    wave.m_initialBatchPending = true;
    wave.m_nextSpawnTime = ScaledNow() + wave.m_initialDelay;
    wave.m_nextMember = 0;
    wave.m_startCue.Fire();
}

std::span<Spawner2Member> GetSpawned(const Spawner2Wave& wave)
{
    // Members are sent in array order, so the first m_nextMember of them are those whose turn has
    // come. One sent out of turn by a script is not among them until the wave reaches it.
    return wave.m_members.first(wave.m_nextMember);
}

void SpawnNext(Spawner2Wave& wave)
{
    // The index moves on before Spawn runs, so a member is tried once even if nothing could be
    // created for it. Past the end this does nothing.
    if (wave.m_nextMember < wave.m_members.size())
        wave.m_members[wave.m_nextMember++].Spawn(*wave.m_pSettings, wave.m_tetherRegions);
}

// The first batch comes together after the initial delay, the others one by one at the wave's
// rate. With a delay of 5, an initial 2 and a rate of 3, a wave activated at time 100 sends two
// members at 105, the third at 108 and the fourth at 111.
void UpdateSpawning(Spawner2Wave& wave)
{
    if (wave.m_initialBatchPending)
    {
        if (ScaledNow() < wave.m_nextSpawnTime)
            return;
        // Neither the maximum nor m_stopSpawning is asked here, so the first batch always comes
        // whole.
        for (int i = 0; i < wave.m_initial; ++i)
            SpawnNext(wave);
        // Counted from the planned time and not from now, so a late frame does not shift the
        // rhythm.
        wave.m_nextSpawnTime += wave.m_rate;
        wave.m_initialBatchPending = false;
    }
    // A loop, since one long frame may cover several turns. With the next turn at 108, a rate of 3
    // and the time at 115, the turns of 108, 111 and 114 are all taken now and the next is 117.
    while (wave.m_nextMember < wave.m_members.size() && ScaledNow() >= wave.m_nextSpawnTime)
    {
        wave.m_nextSpawnTime += wave.m_rate; // one who is refused is tried again after that time
        // A fighter keeps its place under the maximum until its entity is gone, so one that lies
        // dead still counts. IsHealthZero would free the place sooner.
        const auto isThere = [](const Spawner2Member& member) { return !member.IsGone(false); };
        if (wave.m_stopSpawning ||
            (wave.m_maximumSpawned != All &&
             std::ranges::count_if(GetSpawned(wave), isThere) >= wave.m_maximumSpawned))
            return;
        SpawnNext(wave);
    }
}

bool AreMembersAware(const Spawner2Wave& wave)
{
    return std::ranges::any_of(wave.m_members,
                               [](const Spawner2Member& member)
                               {
                                   // Only soldiers can show awareness, by shooting. Any other kind
                                   // counts as aware as soon as it has come.
                                   if (member.m_kind != NPC_GRIMCLOAK2)
                                       return !member.m_handle.IsNone();
                                   const Grimcloak2* const soldier = member.GetGrimcloak2();
                                   return soldier && soldier->IsActionRunning(GC2_ACTION_SHOOTING);
                               });
}

bool IsMidWaveReached(const Spawner2Wave& wave)
{
    // Members still to be spawned count as left too. With 8 members and a number of 3 the cue is
    // due once five are dead, however many have come. A number of 0 switches it off.
    const auto isLeft = [](const Spawner2Member& member) { return !member.IsDead(); };
    return wave.m_midWaveMemberNumber > 0 &&
           std::ranges::count_if(wave.m_members, isLeft) <= wave.m_midWaveMemberNumber;
}

// ---- The spawner

// Once, when whatever it names exists.
void Start(void* owner)
{
    // Create, the post-load callback and Update all lead here; the flag lets only the first call
    // through, so the arrays are allocated once and m_memberCount is summed once.
    Spawner2& spawner = *static_cast<Spawner2*>(owner);
    if (std::exchange(spawner.m_started, true))
        return;
    const NamedData& node = *spawner.m_pNode;
    // The settings have to be complete before the first wave is activated, as each Spawn reads the
    // squad and the target from them.
    spawner.m_settings.m_name = node.GetStringOrNull("Name");
    spawner.m_settings.m_squad = EntityRef<Squad>::Find(node.GetText("Squad"));
    FindEntityHandle(&spawner.m_settings.m_spawnedTarget, node.GetText("SetSpawnedTarget"));

    // A wave exists if it has an "Initial" item, so that key is needed even in a wave that starts
    // with nobody.
    spawner.m_waves = AllocArray<Spawner2Wave>(CountItems(node, "Initial", {}), "Spawner2::m_waves");
    for (std::size_t i = 0; i < spawner.m_waves.size(); ++i)
    {
        InitWave(spawner.m_waves[i], node, spawner.m_settings, static_cast<int>(i));
        spawner.m_memberCount += spawner.m_waves[i].GetMemberCount();
    }
    // With no waves this is null, and since m_started is set IsFinished then holds at once.
    spawner.m_pCurrentWave = spawner.GetWave(0);
    if (spawner.m_pCurrentWave)
        Activate(*spawner.m_pCurrentWave);
}

void EnterWave(Spawner2& spawner, int index)
{
    // The turn-by-turn dismissal has to begin with the first member of the new wave, without
    // waiting out the old interval.
    spawner.m_dismissal = {};
    spawner.m_pCurrentWave = spawner.GetWave(index);
    // Past the last wave the pointer stays null, which is how IsFinished knows the end.
    // m_currentWaveIndex keeps the number of the last wave entered.
    if (!spawner.m_pCurrentWave)
        return spawner.m_endCue.Fire();
    spawner.m_currentWaveIndex = index;
    Activate(*spawner.m_pCurrentWave);
}

void Update(void* owner)
{
    Start(owner); // nobody else has, when it is killed and made again after the load
    Spawner2& spawner = *static_cast<Spawner2*>(owner);
    if (spawner.m_scriptControlled || !spawner.m_pCurrentWave || spawner.m_finished)
        return;
    Spawner2Wave& wave = *spawner.m_pCurrentWave;
    UpdateSpawning(wave);
    // The flags belong to the wave, so each of these cues sounds once however long its condition
    // holds.
    const auto fireOnce = [](bool* fired, bool now, const Spawner2Cue& cue)
    {
        if (!*fired && now)
        {
            *fired = true;
            cue.Fire();
        }
    };
    // Taken after UpdateSpawning, so that members who came in this very call are counted.
    const bool allDead = wave.AreAllMembersHealthZero();
    // The flag is tested before the call as well, to save the walk over the members once the cue
    // has fired.
    fireOnce(&wave.m_awareFired, !wave.m_awareFired && AreMembersAware(wave), wave.m_awareCue);
    fireOnce(&wave.m_midWaveFired, !wave.m_midWaveFired && IsMidWaveReached(wave), wave.m_midWaveCue);
    fireOnce(&wave.m_healthZeroFired, allDead && !spawner.m_neverDies, wave.m_endCue);
    if (!allDead && !wave.AreAllMembersGone())
        return;

    // The children come before the wave changes, because they use this wave's tether regions. A
    // spawner that never dies skips them, as it skips the end cue above.
    if (!spawner.m_neverDies)
        for (Spawner2Member& child : wave.m_onCompleteChildren)
            child.Spawn(spawner.m_settings, wave.m_tetherRegions);
    // The spawner stops where it is: m_pCurrentWave stays on the finished wave, no further wave is
    // entered, and the spawner's end cue is not fired here.
    if (spawner.m_stopAfterWave)
    {
        spawner.m_finished = true;
        return;
    }
    // The number comes from the wave's place in the array. With three waves, the last gives 3: a
    // spawner that never dies goes back to 0, another gets null from GetWave and ends.
    const int next = static_cast<int>(&wave - spawner.m_waves.data()) + 1;
    EnterWave(spawner, spawner.m_neverDies && next == std::ssize(spawner.m_waves) ? 0 : next);
}

constexpr int LineHeight = 10; // of the debug view's texts

void PrintProgress(const Spawner2Wave& wave)
{
    constexpr std::uint32_t Faint = 0x80FFFFFF;
    const int total = wave.GetMemberCount();
    PlaceDebugText(20, 10, Faint);
    GfxFont::Printf("spawned:%d dead:%d total:%d", static_cast<int>(wave.m_nextMember),
                    total - wave.GetRemainingCount(), total);
    PlaceDebugText(20, 20, Faint, 12);
    GfxFont::Printf("remaining: %f%%", wave.GetRemainingFraction());
}

void PrintNextSpawn(const Spawner2Wave& wave)
{
    // Held at 0, since a turn that is due lies in the past until the next update takes it.
    const float timeLeft = std::max(wave.m_nextSpawnTime - ScaledNow(), 0.0f);
    if (wave.m_initialBatchPending)
        GfxFont::Printf("Initial delay left: %f", timeLeft);
    else if (wave.m_nextMember < wave.m_members.size())
        GfxFont::Printf("Time to next spawn: %f", timeLeft);
    else
        GfxFont::Printf("No more members to spawn.");
}

void DrawMembers(const Spawner2& spawner, int waveIndex)
{
    constexpr std::uint32_t Colours[] = { 0xFFFF8028, 0xFF80FF80, 0xFF80FFFF, 0xFF8080FF,
                                          0xFF008000, 0xFFFF0080, 0xFF408080, 0xFF804000 };
    constexpr std::uint32_t LabelColour = 0xFF96DCFA;
    const std::span<const Spawner2Member> members = spawner.m_waves[waveIndex].m_members;
    for (int i = 0; i < std::ssize(members); ++i)
    {
        const Vec3 way = members[i].m_position - spawner.m_position;
        // Labels sit further along the line with each wave, so they don't cover each other where
        // waves share a place: wave 0 at 0.25 of the way, wave 4 at 0.625, wave 8 on the member
        // itself.
        const Vec3 label = spawner.m_position + way * (0.25f + 0.09375f * waveIndex);
        DrawDebugLine(spawner.m_position, members[i].m_position, Colours[waveIndex % std::size(Colours)]);
        if (PlaceDebugText(label, LabelColour))
            GfxFont::Printf("wave: %d", waveIndex);
        if (PlaceDebugText(label, LabelColour, LineHeight))
            GfxFont::Printf("member: %d", i);
    }
}

void DebugDraw(void* owner)
{
    constexpr std::uint32_t Green = 0xFF00FF00, Yellow = 0xFFFFFF00;
    const Spawner2& spawner = *static_cast<Spawner2*>(owner);
    if (!Spawner2::ShowWaves)
        return;
    const bool isFinished = spawner.IsFinished();
    DebugDrawCube(spawner.m_position, 0.15f, isFinished ? Green : Yellow);
    if (PlaceDebugText(spawner.m_position, Green))
        GfxFont::Printf("%s", spawner.m_settings.m_name.GetText());
    // The result is kept because it decides both branches: text is printed only if its place could
    // be set.
    if (const bool isInView = PlaceDebugText(spawner.m_position, Green, LineHeight); isInView && isFinished)
        GfxFont::Printf("Finished");
    else if (isInView && spawner.m_pCurrentWave)
        PrintNextSpawn(*spawner.m_pCurrentWave);
    if (!isFinished && spawner.m_pCurrentWave)
        PrintProgress(*spawner.m_pCurrentWave);
    for (int i = 0; i < std::ssize(spawner.m_waves); ++i)
        DrawMembers(spawner, i);
}
}

void Spawner2Cue::Fire() const
{
    if (m_musicEvent != -1)
        MusicConductor::QueueEvent(m_musicEvent);
    CompanionDialogueFlags& dialogue = CompanionDialogueManager::GetFlags();
    // Beginning wins if a cue is marked for both. The value only decides whether a line is asked
    // for; m_inCombat changes either way.
    if (m_enableDialogue)
    {
        dialogue.m_enterLineRequest = m_enableValue != 0;
        dialogue.m_inCombat = true;
    }
    else if (m_disableDialogue)
    {
        dialogue.m_exitLineRequest = m_disableValue != 0;
        dialogue.m_inCombat = false;
    }
}

bool Spawner2Wave::IsFullySpawned() const
{
    // While the first batch is pending nobody has come, so the wave can't be over. After
    // m_stopSpawning those still missing are no longer waited for.
    return !m_initialBatchPending && (m_stopSpawning || m_nextMember == m_members.size());
}

bool Spawner2Wave::AreAllMembersGone() const
{
    // m_stopSpawning is also the answer for members who never came: they count as gone only once
    // nobody else is to come. An empty wave is gone as soon as its initial delay has passed.
    return IsFullySpawned() && std::ranges::all_of(m_members, [this](const Spawner2Member& member)
                                                   { return member.IsGone(m_stopSpawning); });
}

bool Spawner2Wave::AreAllMembersHealthZero() const
{
    return IsFullySpawned() && std::ranges::all_of(m_members, [this](const Spawner2Member& member)
                                                   { return member.IsHealthZero(m_stopSpawning); });
}

int Spawner2Wave::GetRemainingCount() const
{
    // The dead are sought among the spawned only, and everyone else counts as remaining, those
    // still to come included.
    return GetMemberCount() -
           static_cast<int>(std::ranges::count_if(GetSpawned(*this), &Spawner2Member::IsDead));
}

float Spawner2Wave::GetRemainingFraction() const
{
    // An empty wave gives 0 instead of a division by zero.
    return m_members.empty() ? 0 : static_cast<float>(GetRemainingCount()) / m_members.size();
}

Spawner2Member* Spawner2Wave::GetLastRemainingMember()
{
    // The one who remains may not have been sent yet. Then all the spawned are dead, the search
    // finds nobody and the result is null as well.
    if (GetRemainingCount() != 1)
        return nullptr;
    const std::span<Spawner2Member> spawned = GetSpawned(*this);
    const auto last = std::ranges::find_if_not(spawned.rbegin(), spawned.rend(), &Spawner2Member::IsDead);
    return last == spawned.rend() ? nullptr : &*last;
}

bool Spawner2Wave::IsMemberDead(int index) const
{
    // An index outside the wave gives false, so callers may ask for a member that the wave lacks.
    return index >= 0 && index < GetMemberCount() && m_members[index].IsDead();
}

bool Spawner2::Create(const NamedData* node, GDBHandle* out)
{
    Spawner2* const spawner = AllocEntity<Spawner2>("Entity:Spawner2");
    EntityFactory::AddEntity(node, spawner, &spawner->m_handle, Kind, Term);
    // Only the pointer is kept, and Start reads from it later, so the node has to live at least
    // until then.
    spawner->m_pNode = node;
    spawner->m_neverDies = node->GetFloat("NeverDies") != 0;
    spawner->m_scriptControlled = node->GetFloat("ScriptControlledSpawner") != 0;
    node->GetVector("Position", &spawner->m_position);
    spawner->m_startCue = { .m_musicEvent = ReadMusicEvent(*node, "SpawnerStartMusicEvent"),
                            .m_enableDialogue = node->StringEquals("EnableCombatDialogue", "OnSpawnerStart"),
                            .m_enableValue = static_cast<int>(node->GetFloat("TriggerDialogueOnEnable")) };
    spawner->m_endCue = { .m_disableDialogue = node->StringEquals("DisableCombatDialogue", "OnSpawnerEnd"),
                          .m_disableValue = static_cast<int>(node->GetFloat("TriggerDialogueOnDisable")) };
    // The start cue belongs to the creation of the spawner and sounds before any wave's own cue.
    spawner->m_startCue.Fire();

    spawner->m_callbacks = { .m_pfnPostLoad = Start, .m_pfnUpdate = ::Update, .m_pfnDebugDraw = DebugDraw };
    MessageHandlerTable::Register(TweakBool, &ShowWaves);
    FinishEntity(spawner, out);
    // With "Immediate", Start is left to the post-load callback or the first Update, when the
    // things named in the data can be found.
    if (!node->StringEquals("Creation", "Immediate"))
        Start(spawner);
    return true;
}

void Spawner2::Term(void* owner)
{
    Spawner2* const spawner = static_cast<Spawner2*>(owner);
    for (Spawner2Wave& wave : spawner->m_waves)
    {
        for (const Spawner2Member& member : wave.m_members) // also whom a script has sent out of turn
            RemoveMember(member, [](Grimcloak2& soldier) { soldier.StartDisflitstride(); });
        // The handles used by the loop above lie in this array, so the members must be removed
        // before it is freed.
        FreeMembers(&wave.m_members);
        FreeMembers(&wave.m_onCompleteChildren);
        FreeArray(&wave.m_tetherRegions);
    }
    FreeArray(&spawner->m_waves);
    spawner->m_endCue.Fire();
    FreeEntity(spawner);
}

bool Spawner2::IsFinished() const
{
    // A null wave alone proves nothing, since it is null before Start too; m_started tells the two
    // cases apart.
    return m_finished || (m_started && !m_pCurrentWave);
}

bool Spawner2::IsCurrentWaveGone() const
{
    // False before Start: there is no wave yet, and the spawner isn't finished either.
    return IsFinished() || (m_pCurrentWave && m_pCurrentWave->AreAllMembersGone());
}

bool Spawner2::IsCurrentWaveDead() const
{
    return IsFinished() || (m_pCurrentWave && m_pCurrentWave->AreAllMembersHealthZero());
}

Spawner2Wave* Spawner2::GetWave(int index)
{
    // Null outside the range is relied upon: EnterWave takes it as the end of the waves and Start
    // as a spawner without any.
    return index >= 0 && index < std::ssize(m_waves) ? &m_waves[index] : nullptr;
}

int Spawner2::GetRemainingCount() const
{
    int count = 0;
    for (const Spawner2Wave& wave : m_waves)
        count += wave.GetRemainingCount();
    return count;
}

float Spawner2::GetCurrentWaveRemainingFraction() const
{
    return m_pCurrentWave ? m_pCurrentWave->GetRemainingFraction() : 0;
}

bool Spawner2::IsFirstWaveThirdMemberDead() const
{
    // The index counts from 0, so 2 is the third member. A first wave with fewer than three gives
    // false.
    return !m_waves.empty() && m_waves[0].IsMemberDead(2);
}

void Spawner2::KillCurrentWaveMembers(bool atOnce)
{
    if (!m_pCurrentWave)
        return;
    // The choice concerns soldiers only: they are terminated or sent home. Members of other kinds
    // are terminated in both cases, and those who haven't come are passed over.
    for (const Spawner2Member& member : m_pCurrentWave->m_members)
        RemoveMember(member,
                     [&](Grimcloak2& soldier)
                     {
                         if (atOnce)
                             GameDB::Terminate(&member.m_handle);
                         else
                             SendHome(soldier);
                     });
}

void Spawner2::RequestKillForCurrentWave()
{
    if (!m_pCurrentWave)
        return;
    for (const Spawner2Member& member : m_pCurrentWave->m_members)
        RemoveMember(member,
                     [](Grimcloak2& soldier)
                     {
                         // The type has to be set before the request, as in SendHome.
                         soldier.SetType(GC2_TYPE_SCRIPTED);
                         soldier.RequestKill();
                     });
}

// Meant to be called again and again: each call deals with one member at most, and does nothing
// until the interval is over or when all have had their turn.
void Spawner2::DismissCurrentWaveInTurn()
{
    if (!m_pCurrentWave || ScaledNow() < m_dismissal.m_time)
        return;
    const Spawner2Member* const member = m_pCurrentWave->GetMember(static_cast<int>(m_dismissal.m_next));
    if (!member)
        return;
    ++m_dismissal.m_next;
    const Grimcloak2* const soldier = member->GetGrimcloak2();
    const bool liesDead = soldier && soldier->m_health <= 0;
    // A dead soldier costs no time. If the first of three lives and the second lies dead, the
    // first goes at time 0, the second at 0.5, and the third on the next call after that. Anyone
    // else, even a member who hasn't come, takes the full interval.
    m_dismissal.m_time = ScaledNow() + (liesDead ? 0 : DismissalInterval);
    RemoveMember(*member, SendHome);
}

void Spawner2::ClearCurrentWaveTethers()
{
    if (!m_pCurrentWave)
        return;
    for (const Spawner2Member& member : m_pCurrentWave->m_members)
        if (Grimcloak2* const soldier = member.GetGrimcloak2())
            soldier->ClearCoverTetherRegions();
}
