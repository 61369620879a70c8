/*
 * Sends reinforcements to a squad while it fights, built from a list of templates and set down at
 * ground or air places. Update follows the squad's combat state, clears the slots of members that
 * are gone, then spawns at most one member per frame. The first m_initialSpawn come without
 * waiting, the rest when the timer runs out. m_numSpawned counts the living, m_created those made
 * since the last fight ended, and m_spawnCount all of them. If the squad cannot be found, the
 * spawner ends itself.
 */
#include "Entity/ReinforcementSpawner.h"

#include "Base/CommsMessageData.h"
#include "Entity/EntityRecord.h"
#include "Entity/TemplateSpawn.h"
#include "GameDB/NamedDataItems.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/Wraithel.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr char OwnCreation[] = "ByReinforcementSpawner"; // the level's load leaves such templates alone

int s_spawnerCount;

ReinforcementSpawner& Of(void* owner)
{
    return *static_cast<ReinforcementSpawner*>(owner);
}

// Wraiths fly away; the others are left to fight.
void ReleaseMembers(const ReinforcementSpawner& spawner)
{
    for (const ReinforcementSpawner::Member& member : spawner.m_members)
        if (Wraithel* const wraith = EntityRef<Wraithel>(member.m_handle).Get())
            wraith->Retreat();
}

void Term(void* owner)
{
    ReinforcementSpawner* const spawner = &Of(owner);
    // Must come before the members' array is freed.
    ReleaseMembers(*spawner);
    FreeArray(&spawner->m_members);
    FreeArray(&spawner->m_templates);
    FreeArray(&spawner->m_groundPlaces);
    FreeArray(&spawner->m_airPlaces);
    FreeEntity(spawner);
}

// A change of the squad's mind counts once it has lasted.
void FollowSquad(ReinforcementSpawner& spawner, bool fights)
{
    if (fights != spawner.m_nextInCombat)
    {
        spawner.m_changePending = true;
        spawner.m_nextInCombat = fights;
        spawner.m_changeTime = UnscaledNow() + (fights ? spawner.m_initialDelay : spawner.m_cooldown);
    }
    // If the squad changes its mind back in time, the pending change is dropped: with an initial
    // delay of 3 seconds, a fight of 2 seconds brings nobody.
    spawner.m_changePending &= spawner.m_inCombat != spawner.m_nextInCombat;
    if (!spawner.m_changePending || UnscaledNow() <= spawner.m_changeTime)
        return;
    spawner.m_changePending = false;
    spawner.m_isActive = spawner.m_inCombat = spawner.m_nextInCombat;
    if (spawner.m_inCombat)
        return;
    ReleaseMembers(spawner);
    // The next fight starts again with the initial group and the first template. m_numSpawned
    // stays, since members still alive go on taking up room.
    spawner.m_created = 0;
    spawner.m_timerActive = false;
}

bool ForgetTheGone(ReinforcementSpawner& spawner, Squad& squad)
{
    bool anyWent = false;
    for (ReinforcementSpawner::Member& member : spawner.m_members)
        if (!member.m_handle.IsNone() && !GameDB::GetEntry(&member.m_handle))
        {
            // The entity no longer exists, so the squad is told by name, and that before the slot
            // and its name are cleared.
            squad.RemoveMemberByName(member.m_name);
            member = {};
            --spawner.m_numSpawned;
            anyWent = true;
        }
    return anyWent;
}

void SpawnMember(ReinforcementSpawner& spawner, Squad& squad)
{
    TemplateSpawn spawn(spawner.m_templates[spawner.GetNextMemberIdxToSpawn()]);
    NamedData* const node = spawn.GetNode();
    // From here on each early return leaves the counts as they were, so the next try picks the
    // same template.
    if (!node || !node->StringEquals("Creation", OwnCreation))
        return;
    const bool flies =
        node->StringEquals("EntityType", "Wraithel") || node->StringEquals("EntityType", "Pixlet");
    const std::span<const Vec3> places = flies ? spawner.m_airPlaces : spawner.m_groundPlaces;
    // A slot is free while its handle is none; creating the member fills the handle in and so
    // takes the slot.
    const auto free =
        std::ranges::find_if(spawner.m_members, &GDBHandle::IsNone, &ReinforcementSpawner::Member::m_handle);
    if (places.empty() || free == spawner.m_members.end())
        return;
    spawn.GiveName();
    // Places are used in turn. m_spawnCount is not reset between fights, so the turn goes on where
    // it stopped: with 3 places the fifth spawn, at count 4, takes place 1.
    spawn.Place(places[spawner.m_spawnCount % places.size()], QuatIdentity);
    // The template's own value means that it waits for a spawner, so the copy needs another one to
    // be made now.
    spawn.Override("Creation", "Immediate");
    if (!spawn.Create(&free->m_handle))
        return;
    free->m_name = spawn.GetName();
    ++spawner.m_numSpawned;
    ++spawner.m_created;
    ++spawner.m_spawnCount;
    spawner.m_timerActive = false;
    squad.AddMember(free->m_name);
}

void StartTimer(ReinforcementSpawner& spawner)
{
    // When there is no room the timer is left as it is; a later loss starts it again through
    // Update.
    if (!spawner.MaySpawn())
        return;
    spawner.m_timerActive = true;
    spawner.m_timer = UnscaledNow() + spawner.m_spawnRate;
}

void Update(void* owner)
{
    ReinforcementSpawner& spawner = Of(owner);
    Squad* const squad = spawner.GetSquad();
    if (!squad)
        return Term(&spawner);
    FollowSquad(spawner, squad->IsInCombat());
    // Done even while inactive, so that the counts are right when the next fight begins.
    const bool anyWent = ForgetTheGone(spawner, *squad);
    if (!spawner.m_isActive)
        return;
    // A loss starts the wait afresh, even if the timer was already running.
    if (anyWent)
        StartTimer(spawner);
    if (spawner.m_timerActive && spawner.m_numSpawned >= spawner.m_maximumSpawned)
        spawner.m_timerActive = false;
    const bool isDue = spawner.m_timerActive && UnscaledNow() > spawner.m_timer;
    // With an initial group of 3, a maximum of 5 and a rate of 10, three members come in three
    // successive frames, then one after each 10 seconds until five are alive. A due timer needs no
    // MaySpawn here: the maximum was just checked, and the creation limit when the timer was
    // started.
    if (!isDue && (spawner.m_created >= spawner.m_initialSpawn || !spawner.MaySpawn()))
        return;
    SpawnMember(spawner, *squad);
    StartTimer(spawner);
}

void DebugDraw(void* owner)
{
    constexpr float Size = 0.1f;
    constexpr std::uint32_t Red = 0xFFFF0000, Violet = 0xFFC80064, Cyan = 0xFF00FFFF;
    constexpr int Left = 110;
    const ReinforcementSpawner& spawner = Of(owner);
    if (!ReinforcementSpawner::ShowState)
        return;
    for (const Vec3& place : spawner.m_groundPlaces)
        DebugDrawCube(place, Size, Red);
    for (const Vec3& place : spawner.m_airPlaces)
        DebugDrawCube(place, Size, Violet);

    const auto getText = [](bool value) { return value ? "TRUE" : "FALSE"; };
    // Each spawner writes into its own block of 100 units, the first at 150, the second at 250.
    const int top = 150 + 100 * spawner.m_index;
    PlaceDebugText(Left, top, Red);
    GfxFont::Printf(" m_bIsActive = %s, Cur state = %s, Next state = %s, Timer active = %s\n",
                    getText(spawner.m_isActive), getText(spawner.m_inCombat), getText(spawner.m_nextInCombat),
                    getText(spawner.m_changePending));
    PlaceDebugText(Left, top + 14, Red);
    GfxFont::Printf(" m_numSpawned = %d, max = %d", spawner.m_numSpawned, spawner.m_maximumSpawned);

    const float timeLeft = spawner.m_changeTime - UnscaledNow();
    const bool coolsDown = spawner.m_changePending && !spawner.m_nextInCombat;
    PlaceDebugText(Left, top + 28, coolsDown ? Cyan : Red, 14);
    if (coolsDown)
        GfxFont::Printf("Cooldown - %0.2f", timeLeft);
    else if (spawner.m_changePending)
        GfxFont::Printf("Reinforcements waiting to spawn - %0.2f. In combat = %s\n", timeLeft,
                        getText(spawner.m_nextInCombat));
    else if (spawner.m_isActive)
        GfxFont::Printf("Reinforcements active. In combat - %s", getText(spawner.m_nextInCombat));
}

// The first unknown locator ends the list.
std::span<Vec3> ReadPlaces(const NamedData& node, const char* type)
{
    // Counted first, because the array is allocated at its exact size. If locators 0 to 2 are
    // known and 3 is not, a known 4 is not looked at either.
    int known = 0;
    while (LevelMgr::FindActiveNamedData(node.GetStringOrNull(NameKey::MakeIndexed("Locators", known))))
        ++known;
    const auto isOfType = [&](int i) { return node.StringEquals(NameKey::MakeIndexed("Type", i), type); };
    int count = 0;
    for (int i = 0; i < known; ++i)
        count += isOfType(i);
    const std::span<Vec3> places = AllocArray<Vec3>(count, "ReinforcementSpawner::m_lstLocators");
    int next = 0;
    for (int i = 0; i < known; ++i)
        if (isOfType(i))
            LevelMgr::FindActiveNamedData(node.GetStringOrNull(NameKey::MakeIndexed("Locators", i)))
                ->GetVector("Position", &places[next++]);
    return places;
}
}

bool SpawnerBase::Init(const NamedData& node, int templateCount)
{
    const auto readCount = [&](const char* key) { return static_cast<int>(node.GetFloat(key)); };
    // A negative value stands for as many as allowed: with 4 templates, -1 and 9 both become 4,
    // while 0 stays 0 and makes Init fail.
    const auto atMost = [](int value, int limit) { return value < 0 || value > limit ? limit : value; };
    m_templateCount = templateCount;
    m_creationLimit = readCount("CreationLimit");
    m_maximumSpawned = atMost(readCount("MaximumSpawned"), templateCount);
    if (m_creationLimit > 0)
        m_maximumSpawned = std::min(m_maximumSpawned, m_creationLimit);
    m_initialSpawn = std::min(atMost(readCount("InitialSpawn"), templateCount), m_maximumSpawned);
    m_spawnRate = std::max(node.GetFloat("SpawnRate"), 0.0f);
    m_sequence = node.StringEquals("SpawnSequence", "FavourLastX") ? Sequence::FavourLastX
                                                                   : Sequence::CycleFirstToLast;
    // Capped so that the index of the first favoured template cannot fall below 0.
    m_favouredCount = std::min(readCount("FavourLastXAmount"), templateCount);
    m_squadName = node.GetStringOrNull("Squad");
    return m_maximumSpawned > 0;
}

Squad* SpawnerBase::GetSquad()
{
    // The reference is kept and looked up by name again only when it no longer leads to a squad;
    // the result may still be null.
    if (!m_squad.Get())
        m_squad = EntityRef<Squad>::Find(m_squadName.GetText());
    return m_squad.Get();
}

int SpawnerBase::GetNextMemberIdxToSpawn() const
{
    const int first = m_templateCount - m_favouredCount;
    // Runs through the list once up to the favoured ones, then circles among those: with 5
    // templates and 2 favoured, the order is 0, 1, 2, 3, 4, 3, 4.
    if (m_sequence == Sequence::FavourLastX && m_favouredCount > 0 && m_created >= first)
        return first + (m_created - first) % m_favouredCount;
    return m_templateCount > 0 ? m_created % m_templateCount : 0;
}

bool SpawnerBase::MaySpawn() const
{
    // Bounds both the living and the number created per fight; a negative creation limit means no
    // limit.
    return m_numSpawned < m_maximumSpawned && (m_creationLimit < 0 || m_created < m_creationLimit);
}

bool ReinforcementSpawner::Create(const NamedData* node, GDBHandle* out)
{
    // Whatever it lacks, it lacks for good: then it is not made at all.
    const int templates = CountItems(*node, "Member");
    // Read into a local first, so that a refusal leaves no entity behind.
    SpawnerBase base;
    if (templates == 0 || !base.Init(*node, templates))
        return false;
    const std::span<Vec3> groundPlaces = ReadPlaces(*node, "Terrestrial");
    const std::span<Vec3> airPlaces = ReadPlaces(*node, "Aerial");
    if (groundPlaces.empty() && airPlaces.empty())
        return false;

    ReinforcementSpawner* const spawner = AllocEntity<ReinforcementSpawner>("Entity:ReinforcementSpawner");
    // Copies the base part only; the spawner's own fields are filled in below.
    static_cast<SpawnerBase&>(*spawner) = base;
    EntityFactory::AddEntity(node, spawner, &spawner->m_handle, Kind, Term);
    spawner->m_index = s_spawnerCount++;
    spawner->m_groundPlaces = groundPlaces;
    spawner->m_airPlaces = airPlaces;
    // One slot per template is enough, because Init keeps m_maximumSpawned within that number.
    spawner->m_members = AllocArray<Member>(templates, "ReinforcementSpawner::m_lstMembers");
    spawner->m_templates = AllocArray<NameKey>(templates, "ReinforcementSpawner::m_lstMemberTemplates");
    for (int i = 0; i < templates; ++i)
        spawner->m_templates[i] = node->GetStringOrNull(NameKey::MakeIndexed("Member", i));
    spawner->m_initialDelay = node->GetFloat("InitialDelay");
    spawner->m_cooldown = node->GetFloat("CooldownDuration");
    spawner->m_callbacks = { .m_pfnUpdate = Update, .m_pfnDebugDraw = DebugDraw };
    MessageHandlerTable::Register(TweakBool, &ShowState);
    return FinishEntity(spawner, out);
}
