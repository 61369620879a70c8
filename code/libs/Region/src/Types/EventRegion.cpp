/*
 * Runs the events listed in a region's data when something enters, stays in or leaves it, or when
 * enough spells hit it. Update first counts down the delayed events, then works out whether the
 * region is occupied, and compares that with the previous result to choose a trigger. Spell hits
 * take a separate path, which tracks the spells inside so that each arrival counts once. Both
 * paths end in Fire, which triggers an event at once or queues it with its delay. One-shot events
 * are marked as spent, and an inactive region still finishes the delays it has queued.
 */
#include "Region/EventRegion.h"

#include "Base/Log.h"
#include "Entity/DestructableCover.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedDataItems.h"
#include "Player/Player.h"
#include "Region/src/EventLocal.h"
#include "Region/src/RegionLocal.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr int MaxDelayed = 8;
// The size of the spell table, and also the number of matching entities above which
// HoldsAnyOfTriggerKind logs.
constexpr int MaxTracked = 16;
constexpr int UnknownKind = -1;

// The hits that arrived in one update. m_all is the sum of the other two.
struct SpellHits
{
    int m_byPlayer = 0;
    int m_byOthers = 0;
    int m_all = 0;

    int Get(EventSpellFilter filter) const
    {
        if (filter == EventSpellFilter::AnyPlayer)
            return m_byPlayer;
        if (filter == EventSpellFilter::AnyEnemy)
            return m_byOthers;
        // A filter that is none of the three gives 0, so its event comes no nearer to firing.
        return filter == EventSpellFilter::Any ? m_all : 0;
    }
};

// Only these count as hits.
bool FiresShots(const LiveSpell& spell)
{
    return spell.m_type == SPELL_TORPEX || spell.m_type == SPELL_DISARMIS || spell.m_type == SPELL_IGNIVEX ||
           spell.m_type == SPELL_DOLORIX;
}

struct EventRegionState : EventRegion
{
    // A slot is free when m_pEvent is null. The pointer leads into m_events, which must therefore
    // stay in place while a delay runs.
    struct Delayed
    {
        EventRecord* m_pEvent = nullptr;
        float m_secondsLeft = 0;
    };
    // A slot is free when its handle has the id NoId. m_seen is set when the spell is found in the
    // region and cleared by the sweep in CountArrivals.
    struct TrackedSpell
    {
        GDBHandle m_spell;
        bool m_seen = false;
    };

    // Kept because repeating spell events read their needed hits from it again.
    const NamedData* m_pNode = nullptr;
    std::span<EventRecord> m_events;
    Delayed m_delayed[MaxDelayed];
    // Must equal the number of slots with an event, as both the early test in Update and the room
    // test in Fire rely on it.
    int m_delayedCount = 0;
    // Whether the region was occupied at the last full update. It keeps its value while Update
    // returns early, for instance when inactive.
    bool m_entryHandled = false;

    bool m_hasSpellEvents = false;
    TrackedSpell m_spells[MaxTracked];

    bool m_anyByType = false; // any entity of its trigger's kind will do
    int m_triggerKind = UnknownKind;

    ~EventRegionState();
    bool Init(const NamedData& node);
    void Update();

    void RunDelays();
    void Fire(EventRecord& event);
    void FireAll(EventTrigger trigger);
    bool HasUnspent(EventTrigger trigger) const;

    bool IsHitBy(const LiveSpell& spell) const;
    bool Track(const LiveSpell& spell); // true: it is new
    SpellHits CountArrivals();
    void UpdateSpellEvents();

    void ResolveTriggerKind();
    bool Touches(const GDBEntry& entity) const;
    bool HoldsAnyOfTriggerKind();
};

EventRegionState::~EventRegionState()
{
    for (EventRecord& event : m_events)
        event.Free();
    FreeArray(&m_events);
}

bool EventRegionState::Init(const NamedData& node)
{
    m_pNode = &node;
    m_active = node.GetBool("StartActive");
    m_anyByType = node.GetBool("AnyByType");
    // One record for each "Event" item, at the same index, which UpdateSpellEvents later uses to
    // find the item again.
    m_events = AllocArray<EventRecord>(CountItems(node, "Event"), "EventRegion::m_pEvents");
    for (int i = 0; i < std::ssize(m_events); ++i)
        ReadEvent(node, &m_events[i], i);
    // Must follow the loop above, because it looks at the records just read.
    m_hasSpellEvents = HasUnspent(EventTrigger::SpellHits);
    if (m_hasSpellEvents && m_anyByType)
        LogHook("Spell test events not valid with AnyByType flag!\n");
    return true;
}

void EventRegionState::Update()
{
    // Comes before the active test, so an event that was queued before the region went inactive
    // still fires.
    if (m_delayedCount > 0)
        RunDelays();
    if (!m_active || m_removed)
        return;
    BaseRegion::Update();
    // With an empty event list all_of is true, so a region without events stops here as well.
    if (RegionMgr::IsDashProbeOn() || std::ranges::all_of(m_events, [](const EventRecord& event)
                                                          { return event.m_shot == EventShot::Spent; }))
        return;
    if (m_hasSpellEvents)
        UpdateSpellEvents();

    // The entity search comes last, so it is skipped when the cheaper flags already say yes.
    const bool inside = m_inside || m_forcedInside || (m_anyByType && HoldsAnyOfTriggerKind());
    // Stores the new state and gets the old one. False then true gives OnEnter, true then true
    // gives OnInside, and true then false gives OnExit.
    const bool wasInside = std::exchange(m_entryHandled, inside);
    if (inside)
        FireAll(wasInside ? EventTrigger::OnInside : EventTrigger::OnEnter);
    else if (wasInside)
        FireAll(EventTrigger::OnExit);
}

void EventRegionState::RunDelays()
{
    // m_removed is tested for each slot, so once an event removes the region the remaining delays
    // stop. A delay of 1 with steps of 0.25 fires at the fourth call.
    for (Delayed& slot : m_delayed)
        if (slot.m_pEvent && !m_removed && (slot.m_secondsLeft -= RegionMgr::GetStepSeconds()) <= 0)
        {
            // The slot and the count are cleared before the event runs, so an event that leads
            // back to Fire finds them in agreement.
            --m_delayedCount;
            TriggerEvent(std::exchange(slot.m_pEvent, nullptr));
        }
}

void EventRegionState::Fire(EventRecord& event)
{
    if (m_removed)
        return;
    if (event.m_delay == 0)
        return TriggerEvent(&event);
    // An event that is already waiting keeps its running delay and is not queued twice.
    if (std::ranges::count(m_delayed, &event, &Delayed::m_pEvent) > 0)
        return;
    // Past this test a slot is free, so the search below cannot return the end of the array.
    if (m_delayedCount == MaxDelayed)
        return LogHook("No room for delayed event %s!\n", event.m_action.GetText());
    *std::ranges::find(m_delayed, nullptr, &Delayed::m_pEvent) = { &event, event.m_delay };
    ++m_delayedCount;
}

void EventRegionState::FireAll(EventTrigger trigger)
{
    for (EventRecord& event : m_events)
    {
        if (event.m_trigger != trigger || event.m_shot == EventShot::Spent)
            continue;
        Fire(event);
        if (event.m_shot != EventShot::OneShot)
            continue;
        // Marking it as spent does not cancel a queued delay, since RunDelays does not look at
        // m_shot.
        event.m_shot = EventShot::Spent;
        // Once a one-shot event has been handled here, the region stays active only if an unspent
        // OnEnter event is left.
        if (!HasUnspent(EventTrigger::OnEnter)) // whichever trigger this one had
            m_active = false;
    }
}

bool EventRegionState::HasUnspent(EventTrigger trigger) const
{
    return std::ranges::any_of(m_events, [=](const EventRecord& event)
                               { return event.m_trigger == trigger && event.m_shot != EventShot::Spent; });
}

// Spells that fire shots are tested by the path of each shot since its previous position, so a
// fast one cannot jump across the region between two updates. A shot that has not moved has no
// path and is tested as a point.
bool EventRegionState::IsHitBy(const LiveSpell& spell) const
{
    if (!FiresShots(spell))
        return ContainsPoint(spell.GetPosition());
    return std::ranges::any_of(spell.GetShots(),
                               [this](const SpellShot& shot)
                               {
                                   return shot.m_position == shot.m_previousPosition
                                              ? ContainsPoint(shot.m_position)
                                              : IsPathInRegion(shot.m_position, shot.m_previousPosition);
                               });
}

// Marks the spell as seen, in its own slot or in a free one. A full table gives false, so that
// spell is not counted.
bool EventRegionState::Track(const LiveSpell& spell)
{
    const auto findSlot = [this](std::uint32_t id)
    { return std::ranges::find(m_spells, id, [](const TrackedSpell& slot) { return slot.m_spell.m_id; }); };

    TrackedSpell* slot = findSlot(spell.m_handle.m_id);
    const bool isNew = slot == std::end(m_spells);
    if (isNew && (slot = findSlot(GDBHandle::NoId)) == std::end(m_spells))
    {
        LogHook("EventRegion::AddSpell - No room for spell in region %s!\n", m_name.GetText());
        return false;
    }
    *slot = { spell.m_handle, true };
    return isNew;
}

// A spell counts when it gets a slot, so one that stays for three updates adds 1, 0 and 0. Spells
// without shots take slots too but add nothing.
SpellHits EventRegionState::CountArrivals()
{
    SpellHits arrivals;
    for (const LiveSpell& spell : SpellsMgr::GetSpells())
        if (IsHitBy(spell) && Track(spell) && FiresShots(spell))
        {
            ++arrivals.m_all;
            ++(spell.m_casterKind == PLAYER_ON_FOOT ? arrivals.m_byPlayer : arrivals.m_byOthers);
        }
    // Frees the slots of spells not found in this update and clears the mark for the next one. A
    // spell that leaves and returns thus counts again.
    for (TrackedSpell& slot : m_spells)
        if (!std::exchange(slot.m_seen, false))
            slot.m_spell = {};
    return arrivals;
}

void EventRegionState::UpdateSpellEvents()
{
    const SpellHits hits = CountArrivals();
    // Without this, an event that needs 0 hits would fire at each update.
    if (hits.m_all == 0)
        return;
    for (int i = 0; i < std::ssize(m_events); ++i)
    {
        EventRecord& event = m_events[i];
        // The subtraction is part of the test and must come last, so that only unspent spell
        // events lose hits. With 3 needed, 2 hits leave 1, and 2 more leave -1, which fires.
        if (event.m_trigger != EventTrigger::SpellHits || event.m_shot == EventShot::Spent ||
            (event.m_hitsNeeded -= hits.Get(event.m_spellFilter)) > 0)
            continue;
        Fire(event);
        if (event.m_shot == EventShot::OneShot)
            event.m_shot = EventShot::Spent;
        // A repeating event starts from its full number again, so surplus hits are not carried
        // over.
        event.m_hitsNeeded = event.m_shot == EventShot::Spent ? 0 : ReadHitsNeeded(*m_pNode, i);
    }
}

// Runs when the kind is first needed. A failure leaves UnknownKind, so the next search tries and
// logs again.
void EventRegionState::ResolveTriggerKind()
{
    if (m_trigger.IsNone())
        LogHook("EventRegion::Init - %s trigger entity %s not valid!\n", m_name.GetText(),
                m_triggeredBy.GetText());
    else
        GameDB::GetData(&m_trigger, nullptr, &m_triggerKind);
    if (m_triggerKind == UnknownKind)
        LogHook("EventRegion::Init - %s trigger type not valid!\n", m_name.GetText());
}

bool EventRegionState::Touches(const GDBEntry& entity) const
{
    if (!IsEntityOfType<DestructableCover>(entity))
        return ContainsPoint(entity.m_transform.GetTranslation());
    // The cast relies on the type test above.
    const DestructableCover& cover = *static_cast<const DestructableCover*>(entity.m_pData);
    const Vec3 point = cover.GetStageCentre(cover.m_currentStage);
    const Vec3 towardsCentre = GetPosition() - point;
    if (m_shape == RegionShapeType::Sphere)
        return cover.GetStageRadius() > towardsCentre.Length();
    // Tests the cover's edge on the side of the region's centre. With the centre 5 away and a
    // radius of 2, the tested point lies 3 from it.
    return ContainsPoint(point + towardsCentre.Normalized() * cover.GetStageRadius());
}

bool EventRegionState::HoldsAnyOfTriggerKind()
{
    if (m_triggerKind == UnknownKind)
        ResolveTriggerKind();
    if (m_triggerKind == UnknownKind)
        return false;
    int count = 0;
    // The limit affects only the log: the 17th match and later ones are reported, but the result
    // stays true.
    for (const GDBEntry& entity : GameDB::GetEntries(RESTYPE_ENTITY))
        if (entity.m_subtype == m_triggerKind && Touches(entity) && ++count > MaxTracked)
            LogHook("EventRegion::UpdateMatchingEntities - No room for entity in region %s!\n",
                    m_name.GetText());
    return count > 0;
}
}

bool EventRegion::Create(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<EventRegionState>(node, out);
}

// Only m_active changes. m_entryHandled and the queued delays are left as they are.
void EventRegion::HandleEvent(const EventRecord& event)
{
    if (event.m_action == "Activate")
        m_active = true;
    else if (event.m_action == "Deactivate")
        m_active = false;
    else
        LogHook("Unknown event %s sent to %s!\n", event.m_action.GetText(), m_name.GetText());
}
