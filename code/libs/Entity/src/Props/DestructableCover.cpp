/*
 * Takes a cover through a series of stages, each with its own look, body, events and rule for
 * moving on. Create loads the stages hidden, and ChangeStage leaves one and enters the next.
 * ProcessHits only lowers counters after the physics step; Update compares them with the stage's
 * rule and calls FinishStage, which starts the exit effect, repairs the navigation grid, fires the
 * events and moves on, at once or after a delay. An event may remove the cover or send it
 * elsewhere, so callers must not touch it after FinishStage. A current stage equal to the stage
 * count means the end.
 */
#include "Entity/DestructableCover.h"

#include "AnimMgr/AnimObj.h"
#include "Audio/AudioManager.h"
#include "Entity/EntityRecord.h"
#include "Entity/GameEffect.h"
#include "Entity/src/Props/PropParts.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "InteractionMgr/InteractionMgr.h"
#include "Nav/NavMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/PolySoup.h"
#include "Physics/SpPortalMgr.h"
#include "Region/EventRegion.h"
#include "Spells/HitMessage.h"
#include "gfx/Gfx.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>

// An event of a stage, with a flag that ties it to hits. The records are built in raw memory by
// ReadStageEvents, and Term frees each record before the array.
struct TriggerBoxEvent
{
    EventRecord m_record;
    bool m_hitTriggeredOnly;
};

namespace
{
// All ignores the events' hit flag; the other two each pick one half of the events by it.
enum class EventFilter
{
    All,
    NotHitOnly,
    HitOnly,
};

NameKey Item(const char* key, int index)
{
    return NameKey::MakeIndexed(key, index);
}

// Of the current stage.
NameKey StageKey(const DestructableCover& cover, const char* key)
{
    return Item(key, cover.m_currentStage);
}

std::string_view GetStageText(const DestructableCover& cover, const char* key)
{
    // Returned as a view, so that callers compare the text with == and not the pointers.
    return cover.m_pNode->GetText(StageKey(cover, key));
}

bool HasStage(const DestructableCover& cover, int stage)
{
    // False both before the first stage, when the number is negative, and at the end, when it
    // equals the count.
    return stage >= 0 && stage < cover.m_stageCount;
}

std::span<CoverStage> GetStages(DestructableCover& cover)
{
    // The array has a fixed size; only its loaded part may be visited.
    return std::span(cover.m_stages).first(cover.m_stageCount);
}

std::span<TriggerBoxEvent> GetEvents(const CoverStage& stage)
{
    return { stage.m_pEvents, static_cast<std::size_t>(stage.m_eventCount) };
}

// In the world; null without one.
const Box* GetStageBox(const DestructableCover& cover, int stage)
{
    RenderMgrModel* const model = HasStage(cover, stage) ? cover.m_stages[stage].m_pModel : nullptr;
    if (!model || !model->m_pMeshBoxes[0])
        return nullptr;
    // The model keeps two boxes and the frame's parity picks one. It will be written again, so use
    // the result at once and do not keep the pointer.
    const int parity = frameCounter & 1;
    model->ComputeBounds(parity); // the renderer has not, if it was hidden until now
    return &model->m_box[parity];
}

// ---- Loading the stages

void SetUpSheen(DestructableCover& cover, int index)
{
    const NamedData& node = *cover.m_pNode;
    // Stages from SheenStageCount on have no sheen: a count of 2 covers stages 0 and 1.
    if (index >= node.GetInt("SheenStageCount") || NameKey(node.GetText("ApplySheen", "None")).IsNone())
        return;
    RenderMgrModel& model = *cover.m_stages[index].m_pModel;
    // Only the first stage registers a sheen and the later ones share its number. If the first
    // stage has no model, there is none to share.
    if (index == 0)
    {
        cover.m_sheenIsAutomatic = node.StringEquals("ApplySheen", "Automatic");
        model.m_sheen = GfxSheen::RegisterSheenObject(
            node.GetInt("SheenColour"), node.GetFloat("SheenDisplayTime"), node.GetFloat("SheenShininess"),
            node.StringEquals("HighlightType", "Animated"));
    }
    else if (const RenderMgrModel* const first = cover.m_stages[0].m_pModel)
        model.m_sheen = first->m_sheen;
    // Here -1 stands for no sheen; only meshes with one get the flag.
    if (model.m_sheen != -1)
        ForEachMesh(model, [](GfxMesh& mesh) { mesh.m_flags |= GFX_MESH_SHEEN; });
}

void LoadLook(DestructableCover& cover, int index)
{
    const NamedData& node = *cover.m_pNode;
    const bool isStatic = node.GetBool(Item("StaticMesh", index));
    const char* const mesh = node.GetText(Item(isStatic ? "RenderMesh" : "SkinMesh", index));
    // Such a stage has no model at all, so code that uses m_pModel has to reckon with null.
    if (!*mesh || !node.Has(Item("StaticMesh", index)))
        return;
    CoverStage& stage = cover.m_stages[index];
    stage.CreateModel(mesh);
    if (isStatic)
        SetUpSheen(cover, index);
    else
        stage.AttachAnimation(EntityModels::CreateSingleAnimation(mesh,
                                                                  node.GetText(Item("AnimatedGFF", index)),
                                                                  node.GetBool(Item("Loop", index))),
                              node, mesh);
    // Hidden until EnterStage shows it.
    stage.SetVisible(false);
}

void ReadStageEvents(CoverStage& stage, const NamedData& node, int index)
{
    // The path names a stage and an event in it, and -1 ends it. Since event refers to the middle
    // entry, raising it changes the key that is looked up.
    int path[] = { index, 0, -1 };
    int& event = path[1];
    // Counts up to the first gap: with events 0, 1 and 2 in the data it stops at 3, which is the
    // count. The second loop starts again at 0 to read them.
    while (node.Has(NameKey::MakeIndexed("Event", path)))
        ++event;
    stage.m_eventCount = event;
    stage.m_pEvents = static_cast<TriggerBoxEvent*>(
        MemMgr::AllocChecked(event * sizeof(TriggerBoxEvent), "Entity:TriggerBoxEvent", HEAP_MISSION));
    for (event = 0; event < stage.m_eventCount; ++event)
    {
        // The memory is raw, so each event has to be constructed before ReadEvent fills its
        // record.
        new (&stage.m_pEvents[event])
            TriggerBoxEvent{ {}, node.GetBool(NameKey::MakeIndexed("HitTriggeredOnly", path)) };
        EventRegion::ReadEvent(node, &stage.m_pEvents[event].m_record, path, 1);
    }
}

void LoadStage(DestructableCover& cover, int index)
{
    const NamedData& node = *cover.m_pNode;
    CoverStage& stage = cover.m_stages[index];
    LoadLook(cover, index);
    ReadStageEvents(stage, node, index);
    // Made for each stage at load; EnterStage enters it in the world when its turn comes.
    stage.m_pBody = CreateStaticBody(node.GetText(Item("PolysoupMesh", index)), cover.m_handle,
                                     COLLISION_GROUP_STURDY_PROP, cover.m_matrix);
    if (stage.m_pBody && node.StringEquals(Item("TargetingStyle", index), "NoSpellCollision"))
        stage.m_pBody->m_collisionMask = COLLISION_NO_SPELLS;
}

void PlaceStages(DestructableCover& cover)
{
    // Hidden stages move too, so that each is in the right place when it is shown later.
    for (CoverStage& stage : GetStages(cover))
    {
        stage.SetModelTransform(cover.m_matrix);
        stage.EnterCell(cover.m_cell, cover.m_matrix);
        if (stage.m_pBody)
            stage.m_pBody->SetTransform(cover.m_matrix);
    }
    SpPortalMgr::UpdateObject(&cover.m_handle, cover.m_matrix);
    if (cover.m_isEmitter)
        AudioManager::SetPosition({ 0, 0, 1 }, cover.m_matrix.GetTranslation(), cover.m_handle.m_id);
}

// ---- The navigation grid

// The data need not name a cell, but rays and grids want the real one.
int FindCell(const DestructableCover& cover)
{
    return cover.m_cell >= 0 ? cover.m_cell : SpPortalMgr::GetCellOfPoint(cover.m_matrix.GetTranslation());
}

void SetNavCut(DestructableCover& cover, bool cut)
{
    // A repeated cut or repair does nothing, so End can ask for a repair without knowing whether
    // the grid was ever cut.
    if (std::exchange(cover.m_navCut, cut) == cut)
        return;
    // The box was stored at the time of the cut, so the repair opens the same area even if the
    // body is gone by then.
    const Box& box = cover.m_cutBox;
    // The grid is told whether the cells are open, hence the reversed flag.
    if (NavData* const grid = NavMgr::FindNavDataNear(box.m_centre, FindCell(cover), true))
        grid->MarkRectCells(box.GetMin(), box.GetMax(), !cut);
}

bool StageChangesNav(const DestructableCover& cover, std::string_view change)
{
    const std::string_view setting = GetStageText(cover, "NavMesh");
    // The combined setting answers yes to both questions, for the cut on entry and for the repair
    // on leaving.
    return setting == change || setting == "CutAndRepairNavMesh";
}

// ---- From stage to stage

CoverStepMode ReadStepMode(const DestructableCover& cover)
{
    constexpr std::pair<std::string_view, CoverStepMode> Modes[] = {
        { "AfterHits", COVER_STEP_AFTER_HITS },
        { "WhenAnimationFinishes", COVER_STEP_WHEN_ANIMATION_FINISHES },
        { "OnEvent", COVER_STEP_ON_EVENT },
        { "HealthLessThan", COVER_STEP_HEALTH_LESS_THAN },
        { "AfterHitsOrEvent", COVER_STEP_AFTER_HITS_OR_EVENT },
    };
    for (const auto& [name, mode] : Modes)
        if (GetStageText(cover, "StepToNextStage") == name)
            return mode;
    // An empty or unknown setting leaves the cover in its stage until GoToStage or End is called.
    return COVER_STEP_NEVER;
}

void ReadRule(DestructableCover& cover)
{
    const NamedData& node = *cover.m_pNode;
    const CoverStepMode mode = cover.m_stepMode = ReadStepMode(cover);
    if (mode == COVER_STEP_HEALTH_LESS_THAN)
        cover.m_healthThreshold = static_cast<float>(node.GetInt(StageKey(cover, "Health")));
    else if (mode == COVER_STEP_AFTER_HITS || mode == COVER_STEP_AFTER_HITS_OR_EVENT)
        cover.m_hitsLeft = node.GetInt(StageKey(cover, "HitCount"));
    else
        return;
    // Reached by the rules about hits and health only. A side that is neither of the two becomes
    // None, which lets hits from both through.
    const std::string_view side = GetStageText(cover, "SpellType");
    cover.m_hitSide = side == "PlayerSpells"  ? TargetCategory::Good
                      : side == "EnemySpells" ? TargetCategory::Evil
                                              : TargetCategory::None;
    cover.m_specificSpell = SpellTypeByName(node.GetText(StageKey(cover, "SpecificSpell")));
}

void OfferAsTarget(DestructableCover& cover)
{
    // It captures nothing, so it can serve as a plain function pointer. It asks for the current
    // stage in each call, so the aim moves along with the stages.
    const auto getCentre = [](void* owner, Vec3* out)
    {
        const DestructableCover& self = *static_cast<DestructableCover*>(owner);
        *out = self.GetStageCentre(self.m_currentStage);
        return true;
    };
    // The target points into the cover itself, so it must be unregistered before the cover is
    // freed, as Term does.
    cover.m_target = { .m_pOwner = &cover,
                       .m_pHealth = &cover.m_health,
                       .m_pTransform = &cover.m_matrix,
                       .m_visibility = 0,
                       .m_pfnGetTopPoint = getCentre,
                       .m_pfnGetAimPoint = getCentre };
    TargetMgr::RegisterTarget(&cover.m_handle, &cover.m_target, TargetCategory::Evil);
}

void EnterBody(DestructableCover& cover, StaticObj* body)
{
    EnterStaticBody(body, FindCell(cover), cover.m_cutSceneControlled);
    // If an earlier stage has cut the grid, its box is kept, because the later repair must open
    // just those cells.
    if (cover.m_navCut || !StageChangesNav(cover, "CutNavMesh"))
        return;
    // The mesh's bounds are relative to the cover, while the grid needs a box in the world.
    Intersect::TransformAABB(cover.m_matrix, body->m_pMesh->GetBounds(), &cover.m_cutBox);
    SetNavCut(cover, true);
}

void EnterStage(DestructableCover& cover)
{
    cover.m_usefulCover = cover.m_pNode->GetBool(StageKey(cover, "UsefulCover"));
    ReadRule(cover);
    // Done in any case, since the stage before may have been a target and this one need not be.
    TargetMgr::UnregisterTarget(&cover.m_handle);
    if (GetStageText(cover, "TargetingStyle") == "ShowAsEnemy")
        OfferAsTarget(cover);

    CoverStage& stage = cover.m_stages[cover.m_currentStage];
    stage.SetVisible(true);
    if (stage.m_pAnimObj)
    {
        // Without both flags an animation that had already finished would end a stage that waits
        // for it in the next update.
        stage.m_pAnimObj->m_animRestart = true;
        stage.m_pAnimObj->m_animFinished = false;
    }
    if (stage.m_pBody && stage.m_pBody->m_pMesh)
        EnterBody(cover, stage.m_pBody);
}

void DestroyBody(CoverStage& stage)
{
    if (stage.m_pBody)
        PhysicsMgr::DestroyStaticObj(std::exchange(stage.m_pBody, nullptr));
}

// The stage count stands for the end.
void ChangeStage(DestructableCover& cover, int next)
{
    // On the first change there may be no stage to leave.
    if (HasStage(cover, cover.m_currentStage))
    {
        // The body is gone for good, while the model is only hidden and can be shown again.
        DestroyBody(cover.m_stages[cover.m_currentStage]);
        cover.m_stages[cover.m_currentStage].SetVisible(false);
    }
    cover.m_currentStage = next;
    if (HasStage(cover, next))
        return EnterStage(cover);
    // Update sees this mode and removes the cover, so ending it frees nothing yet.
    cover.m_stepMode = COVER_STEP_ENDED;
    cover.m_usefulCover = false;
}

void StartExitEffect(DestructableCover& cover)
{
    Matrix44 place = cover.m_matrix;
    place.SetTranslation(cover.GetStageCentre(cover.m_currentStage));
    // Kept in the stage, so that Update can wait for the effect and Term can stop it.
    GDBHandle& handle = cover.m_stages[cover.m_currentStage].m_exitEffect;
    if (!CreateEntityFromNode(FindEffectNode(cover.m_pNode->GetText(StageKey(cover, "ExitVFX"))), place,
                              &handle))
        return;
    if (GameEffect* const effect = EntityRef<GameEffect>(handle).Get())
        effect->Start();
}

// False when one of them has ended the cover, or has sent it to another stage.
bool FireEvents(DestructableCover& cover, EventFilter filter)
{
    // An event may free the cover, so it is looked up by handle, and the stage number is copied
    // while the cover surely exists.
    const EntityRef<DestructableCover> self = cover.m_handle;
    const int stage = cover.m_currentStage;
    for (TriggerBoxEvent& event : GetEvents(cover.m_stages[stage]))
    {
        // HitOnly fires the events that have the flag, NotHitOnly those that lack it.
        if (filter == EventFilter::All || event.m_hitTriggeredOnly == (filter == EventFilter::HitOnly))
            EventRegion::TriggerEvent(&event.m_record);
        // Tested after each event, because the list of events is freed together with the cover.
        if (!self.Get())
            return false;
    }
    // A change of stage does not stop the remaining events; it is only reported here, so that the
    // caller does not step on a second time.
    return cover.m_currentStage == stage;
}

// The cover may be gone afterwards.
void FinishStage(DestructableCover& cover, EventFilter filter = EventFilter::All)
{
    // Needs the old stage to be current, both for its centre and for its ExitVFX key.
    StartExitEffect(cover);
    if (StageChangesNav(cover, "RepairNavMesh"))
        SetNavCut(cover, false);
    if (!FireEvents(cover, filter))
        return;
    // During the delay the stage stays visible and solid. With the clock at 40 and a delay of 1.5,
    // the change comes in the first update after 41.5.
    const float delay = cover.m_pNode->GetFloat(StageKey(cover, "PostVFXDelay"));
    if (delay == 0)
        return ChangeStage(cover, cover.m_currentStage + 1);
    cover.m_delayEnd = g_gameClock.m_totalSeconds + delay;
    // Replaces the stage's own rule, or the stage would finish again in the next update.
    cover.m_stepMode = COVER_STEP_AFTER_DELAY;
}

EventFilter ChooseEventFilter(const DestructableCover& cover)
{
    // Without an event that is tied to hits there is nothing to tell apart, so they all fire.
    if (std::ranges::none_of(GetEvents(cover.m_stages[cover.m_currentStage]),
                             &TriggerBoxEvent::m_hitTriggeredOnly))
        return EventFilter::All;
    // Used-up hits come first: if an event arrives in the same frame as the last hit, the events
    // for hits are fired.
    return cover.m_hitsLeft <= 0 ? EventFilter::HitOnly : EventFilter::NotHitOnly;
}

// ---- In each frame

void StartSheen(DestructableCover& cover)
{
    const RenderMgrModel* const model =
        HasStage(cover, cover.m_currentStage) ? cover.m_stages[cover.m_currentStage].m_pModel : nullptr;
    // The exchange comes last, so the one start is not spent on a stage without a sheen.
    if (model && model->m_sheen != -1 && !std::exchange(cover.m_sheenStarted, true))
        GfxSheen::Start(model->m_sheen);
}

void UpdateAutomaticSheen(DestructableCover& cover)
{
    constexpr float NearSquared = 36;
    const RenderMgrModel* const model = cover.m_stages[0].m_pModel;
    // The limit is a squared distance: 36 is reached at 6 units. The automatic flag is set only
    // for a first stage with a model, so testing it first keeps a null model from being read.
    if (cover.m_sheenIsAutomatic && cover.m_currentStage == 0 && !model->m_culled && model->m_pCameraDistSq &&
        model->m_pCameraDistSq[0] < NearSquared)
        StartSheen(cover);
}

void Term(void* data)
{
    DestructableCover* const cover = static_cast<DestructableCover*>(data);
    if (cover->m_isEmitter)
    {
        AK::SoundEngine::StopAll(cover->m_handle.m_id);
        AK::SoundEngine::UnregisterGameObj(cover->m_handle.m_id);
    }
    InteractionMgr::Unregister(&cover->m_handle);
    TargetMgr::UnregisterTarget(&cover->m_handle);
    // Goes through all loaded stages, since effects of earlier ones may still be playing and later
    // ones still have their bodies.
    for (CoverStage& stage : GetStages(*cover))
    {
        stage.ReleaseModels();
        StopGameEffect(stage.m_exitEffect);
        DestroyBody(stage);
        for (TriggerBoxEvent& event : GetEvents(stage))
            event.m_record.Free();
        if (stage.m_pEvents)
            MemMgr::Free(stage.m_pEvents, HEAP_MISSION);
    }
    FreeEntity(cover);
}

void Update(void* owner)
{
    DestructableCover& cover = *static_cast<DestructableCover*>(owner);
    UpdateAutomaticSheen(cover);
    // FinishStage and Term may free the cover, so each case returns without reading it again.
    switch (cover.m_stepMode)
    {
    case COVER_STEP_AT_ONCE:
        return ChangeStage(cover, 0);
    case COVER_STEP_NEVER:
        return;
    case COVER_STEP_AFTER_HITS:
        // More hits than needed may come in one frame and take the count below zero, hence no test
        // for exactly zero.
        if (cover.m_hitsLeft > 0)
            return;
        ++DestructableCover::HitStageCount;
        return FinishStage(cover);
    case COVER_STEP_WHEN_ANIMATION_FINISHES:
        if (const AnimObj* const animation = cover.m_stages[cover.m_currentStage].m_pAnimObj;
            animation && animation->m_animFinished)
            FinishStage(cover);
        return;
    case COVER_STEP_ON_EVENT:
        // Taken and cleared together, so one event finishes one stage. The flag is not cleared on
        // a change of stage, so an event that came under another rule still counts here.
        if (std::exchange(cover.m_eventPending, false))
            FinishStage(cover);
        return;
    case COVER_STEP_HEALTH_LESS_THAN:
        // Health is not refilled between stages, so thresholds usually fall from one to the next.
        // From 100, a hit of 40 leaves 60, which is not below a threshold of 60; any further
        // damage finishes the stage.
        if (cover.m_health < cover.m_healthThreshold)
            FinishStage(cover);
        return;
    case COVER_STEP_AFTER_HITS_OR_EVENT:
        // The exchange runs first, so a pending event is used up even when the hits alone would
        // do.
        if (std::exchange(cover.m_eventPending, false) || cover.m_hitsLeft <= 0)
            FinishStage(cover, ChooseEventFilter(cover));
        return;
    case COVER_STEP_AFTER_DELAY:
        if (g_gameClock.m_totalSeconds > cover.m_delayEnd)
            ChangeStage(cover, cover.m_currentStage + 1);
        return;
    case COVER_STEP_ENDED:
        // Term stops the exit effects. A cover that has to wait therefore lives on, without a
        // visible stage, until none of them is playing.
        if (!cover.m_waitsForEffects ||
            std::ranges::none_of(GetStages(cover), IsGameEffectPlaying, &CoverStage::m_exitEffect))
            Term(&cover);
        return;
    }
}

// To one of the connected entities that exist.
void Forward(const DestructableCover& cover, const HitMessage& hit)
{
    const char* names[DestructableCover::MaxConnected];
    const int count = cover.GetConnectedNames(names, std::size(names));
    // Starts at a random name and goes round from there. With three names and a start at 2 the
    // order is 2, 0, 1, and the first that exists gets the hit.
    const int first = count > 1 ? rand() % count : 0;
    for (int i = 0; i < count; ++i)
        if (GDBHandle receiver; FindEntityHandle(&receiver, names[(first + i) % count]))
        {
            if (receiver.m_id != cover.m_handle.m_id) // it would never get to the end of its mail
                EventSys::Send(&receiver, &hit);
            // Only one receiver is served. If that is the cover itself, the hit goes to nobody.
            return;
        }
}

void ProcessHits(void* owner)
{
    DestructableCover& cover = *static_cast<DestructableCover*>(owner);
    for (HitMessage hit; ReceiveHit(&cover.m_handle, &hit);)
    {
        // Hits are passed on even if the filter below does not count them.
        if (cover.m_forwardsHits)
            Forward(cover, hit);
        // None stands for either side, and SPELL_MELEE here stands for any spell.
        if ((cover.m_hitSide == TargetCategory::None || cover.m_hitSide == hit.m_senderSide) &&
            (cover.m_specificSpell == SPELL_MELEE || cover.m_specificSpell == hit.m_spellType))
        {
            // Both counters fall whatever the stage's rule is; Update looks at the one that
            // matters.
            --cover.m_hitsLeft;
            cover.m_health -= hit.m_bodyDamage;
        }
    }
}
}

bool DestructableCover::Create(const NamedData* node, GDBHandle* out)
{
    const int difficulty = g_gameSettings.GetDifficulty();
    // A cover that is not active at this difficulty is not created at all. Whatever is neither
    // easy nor medium counts as hard.
    if (!node->GetBool(difficulty == DIFFICULTY_EASY     ? "EasyActive"
                       : difficulty == DIFFICULTY_MEDIUM ? "MediumActive"
                                                         : "HardActive"))
        return false;

    DestructableCover* const cover = AllocEntity<DestructableCover>("Entity:DestructableCover");
    cover->m_name = node->GetStringOrNull("Name");
    cover->m_pNode = node;
    EntityFactory::AddEntity(node, cover, &cover->m_handle, Kind, Term);
    cover->m_matrix = ReadScaledPlacement(*node, &cover->m_scale);
    cover->m_cell = ReadCell(*node, cover->m_matrix);
    cover->m_health = static_cast<float>(node->GetInt("Health"));
    cover->m_cutSceneControlled = node->GetBool("CutSceneControlled");
    cover->m_waitsForEffects = node->GetBool("WaitForVFXToFinished");
    cover->m_forwardsHits = node->GetBool("ForwardSpellImpacts");
    cover->m_isEmitter = node->GetFloat("IsEmitter") != 0;
    if (cover->m_isEmitter)
        AK::SoundEngine::RegisterGameObj(cover->m_handle.m_id, cover->m_name.GetText());

    // The first stage is loaded even if its StaticMesh key is missing; later ones need the key.
    // With keys 0, 1 and 3 the loop ends with two stages.
    do
        LoadStage(*cover, cover->m_stageCount++);
    while (cover->m_stageCount < MaxStages && node->Has(Item("StaticMesh", cover->m_stageCount)));
    // After the loop, since it moves only the stages that have been counted.
    PlaceStages(*cover);

    cover->m_callbacks = { .m_pfnUpdate = Update, .m_pfnPostPhysicsUpdate = ProcessHits };
    return FinishEntity(cover, out);
}

void DestructableCover::GoToStage(int stage)
{
    if (stage >= m_stageCount)
        FATAL("Can't go to stage %d of %d in %s", stage, m_stageCount, m_name.GetText());
    // A negative number or the current stage changes nothing. Otherwise the change is direct,
    // without the exit effect, the events or the delay.
    if (stage >= 0 && stage != m_currentStage)
        ChangeStage(*this, stage);
}

void DestructableCover::End()
{
    // The grid is opened whatever the stage's NavMesh setting says, because after the end no stage
    // is left to do it.
    SetNavCut(*this, false);
    ChangeStage(*this, m_stageCount);
}

void DestructableCover::HandleEvent(const NameKey& event)
{
    // The one name with a meaning of its own. Others are only noted, and Update acts on them if
    // the stage's rule waits for an event.
    if (event == "FCAHighlight")
        StartSheen(*this);
    else
        m_eventPending = true;
}

void DestructableCover::SetTransform(const Matrix44& matrix)
{
    // m_matrix is thus not the matrix that was passed in, but that one turned half round.
    m_matrix = TurnHalfRound(matrix);
    PlaceStages(*this);
}

int DestructableCover::GetConnectedNames(const char** names, int capacity) const
{
    int count = 0;
    // Stops at the first gap or when the list is full: Connected 0, 1 and 3 give two names.
    for (; count < capacity && m_pNode->Has(Item("Connected", count)); ++count)
        names[count] = m_pNode->GetText(Item("Connected", count));
    return count;
}

Vec3 DestructableCover::GetStageCentre(int stage) const
{
    const Box* const box = GetStageBox(*this, stage);
    // A stage without a model or a mesh box, or a number out of range, falls back on the cover's
    // own position.
    return box ? box->m_centre : m_matrix.GetTranslation();
}

float DestructableCover::GetStageRadius() const
{
    const Box* const box = GetStageBox(*this, m_currentStage);
    // Half the length of the box's half diagonal: half sides of 2, 1 and 2 have length 3 and give
    // 1.5. Without a box the scale stands in.
    return (box ? box->m_half : m_scale).Length() / 2;
}
