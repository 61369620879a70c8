/*
 * Moves a group of thieves, which share one body, one health value and one m_matrix, between
 * places in the level. The states run in a ring: waiting, take-off, away, landing and waiting
 * again, each timed by Begin and IsOver. The models are hidden on entering the away state and
 * shown on leaving the landing state. ChooseNextPlace changes m_matrix while they are hidden, and
 * PostAnimUpdate carries it to the body and the models.
 */
#include "Entity/ScrumboldKT5.h"

#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "Base/CommsMessageData.h"
#include "Entity/EntityRecord.h"
#include "GameDB/NamedDataItems.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Player/PlayerMgr.h"
#include "Spells/HitMessage.h"

#include <cstring>
#include <string>

namespace
{
constexpr float BodySize[] = { 1, 1.6f, 1 }; // half extents
constexpr float DashTime = 0.4f;             // of its first and its last part
constexpr float FarFromHero = 3;

ScrumboldKT5& Of(void* owner)
{
    return *static_cast<ScrumboldKT5*>(owner);
}

void Begin(ScrumboldKT5& thieves, float duration, float range = 0)
{
    thieves.m_stateTime = g_gameClock.m_totalSeconds;
    // The range adds a random extra to the duration; left at 0 it adds nothing.
    thieves.m_stateDuration = duration + RandFloat(range, 0);
}

bool IsOver(const ScrumboldKT5& thieves)
{
    return g_gameClock.m_totalSeconds - thieves.m_stateTime > thieves.m_stateDuration;
}

void Show(ScrumboldKT5& thieves, bool on)
{
    for (EntityModels& thief : thieves.m_thieves)
        thief.SetVisible(on);
}

// The first one that is far from the hero, or else the farthest; without a hero the first that comes.
void ChooseNextPlace(ScrumboldKT5& thieves)
{
    const std::size_t count = thieves.m_places.size();
    if (count == 0)
        return;
    const Player* const hero = PlayerMgr::GetFirstPlayer();
    // A random start keeps the group from preferring the same place when several are far enough.
    const std::size_t start = static_cast<std::size_t>(rand()) % count;
    // Starts as the present place, so with no other one to go to they land where they were.
    std::size_t best = thieves.m_place;
    float bestDistance = -1;
    for (std::size_t i = 0; i < count; ++i)
    {
        const std::size_t place = (start + i) % count;
        if (place == thieves.m_place)
            continue;
        const Vec3 position = thieves.m_places[place].GetTranslation();
        // Without a hero each place counts as just far enough, which ends the search at the first
        // one tried.
        const float distance = hero ? Distance(position, hero->GetPosition()) : FarFromHero + 1;
        if (distance > bestDistance)
        {
            best = place;
            bestDistance = distance;
        }
        // A place this far is already the best so far, since those before it were all nearer.
        // Distances of 1, 5 and 9 give the 5; with 1, 2.5 and 2 nothing is far enough and the 2.5
        // is taken.
        if (distance > FarFromHero)
            break;
    }
    thieves.m_place = best;
    thieves.m_matrix = thieves.m_places[best];
}

int StateWaiting(void* owner, std::int32_t phase)
{
    ScrumboldKT5& thieves = Of(owner);
    // Waits either 1.5 to 2.5 or 3.5 to 4.5 seconds, with even odds.
    if (phase == STATE_ENTER)
        Begin(thieves, rand() % 2 ? 1.5f : 3.5f, 1);
    else if (phase == STATE_UPDATE && IsOver(thieves) && ScrumboldKT5::Teleporting)
        thieves.m_states.SetState(ScrumboldKT5::TAKE_OFF);
    return 0;
}

int StateTakeOff(void* owner, std::int32_t phase)
{
    ScrumboldKT5& thieves = Of(owner);
    if (phase == STATE_ENTER)
    {
        // The effect plays at the old place while the thieves are still to be seen; they vanish
        // when the next state begins.
        StartFlitstrideEffect("Flitstride_Take_Off", thieves.m_matrix);
        Begin(thieves, DashTime);
    }
    else if (phase == STATE_UPDATE && IsOver(thieves))
        thieves.m_states.SetState(ScrumboldKT5::AWAY);
    return 0;
}

int StateAway(void* owner, std::int32_t phase)
{
    ScrumboldKT5& thieves = Of(owner);
    if (phase == STATE_ENTER)
    {
        // Hides the models only; the body stays at the old place until the landing state picks a
        // new one.
        Show(thieves, false);
        Begin(thieves, 0.5f, 1);
    }
    else if (phase == STATE_UPDATE && IsOver(thieves))
        thieves.m_states.SetState(ScrumboldKT5::LANDING);
    return 0;
}

int StateLanding(void* owner, std::int32_t phase)
{
    ScrumboldKT5& thieves = Of(owner);
    if (phase == STATE_ENTER)
    {
        // The place must be chosen before the effect starts, which is put at the new m_matrix. The
        // thieves themselves appear on leaving this state, when the effect has run for 0.4
        // seconds.
        ChooseNextPlace(thieves);
        StartFlitstrideEffect("Flitstride_Landing", thieves.m_matrix);
        Begin(thieves, DashTime);
    }
    else if (phase == STATE_UPDATE && IsOver(thieves))
        thieves.m_states.SetState(ScrumboldKT5::WAITING);
    else if (phase == STATE_EXIT)
        Show(thieves, true);
    return 0;
}

// Indexed by the state's number, so the order must be that of the enum; the assertion below checks
// only the length.
constexpr StateFunction States[] = { StateWaiting, StateTakeOff, StateAway, StateLanding };
static_assert(std::size(States) == ScrumboldKT5::STATE_COUNT);

void Update(void* owner)
{
    ScrumboldKT5& thieves = Of(owner);
    thieves.m_states.Update();
    // Damage beyond the health left is cut off at 0, so m_target, which points at this field, does
    // not see a negative value.
    for (HitMessage hit; ReceiveHit(&thieves.m_handle, &hit);)
        thieves.m_health = std::max(thieves.m_health - hit.m_bodyDamage, 0.0f);
}

void PostAnimUpdate(void* owner)
{
    ScrumboldKT5& thieves = Of(owner);
    // Body and models are moved together here, so a state needs to change only m_matrix.
    thieves.m_pBody->MoveTo(thieves.m_matrix);
    for (EntityModels& thief : thieves.m_thieves)
        thief.SetModelTransform(thieves.m_matrix);
}

void Term(void* owner)
{
    ScrumboldKT5* const thieves = &Of(owner);
    PhysicsMgr::DestroyBVHObj(thieves->m_pBody);
    TargetMgr::UnregisterTarget(&thieves->m_handle);
    for (EntityModels& thief : thieves->m_thieves)
        thief.ReleaseModels();
    FreeArray(&thieves->m_places);
    FreeEntity(thieves);
}

// The people's models face the other way.
Matrix44 ReadStand(const NamedData& node)
{
    return GetPoseFrame(ReadPlacement(node));
}

void CreateThief(EntityModels& thief, const NamedData& node, const std::string& name, const Matrix44& place)
{
    // The prefix makes the keys: Grubble is read from GrubbleSkin, GrubbleMoveTree and
    // GrubbleAnim.
    const char* const skin = node.GetStringText((name + "Skin").c_str());
    const char* const moves = node.GetStringText((name + "MoveTree").c_str());
    const char* const animations = node.GetStringText((name + "Anim").c_str());
    thief.CreateModel(skin ? skin : "");
    // An animation needs all three names; otherwise the model stands without one.
    if (skin && moves && animations)
    {
        std::string tree = std::string(animations) + "/" + moves;
        // Lowers the path in place, so the object is created and its move tree bound under the
        // same spelling.
        _strlwr(tree.data());
        AnimObj* const animation = AnimMgr::CreateAnimObj(tree.c_str());
        animation->BindMoveTree(tree.c_str(), EntityModels::FindSkeleton(skin));
        thief.AttachAnimation(animation, node, skin);
    }
    thief.EnterCell(ReadCell(node, place), place);
    thief.SetModelTransform(place);
}

void CreateBody(ScrumboldKT5& thieves)
{
    BVHObj* const body = thieves.m_pBody = PhysicsMgr::CreateBVHObj("ScrumboldKT5", false);
    body->m_owner = thieves.m_handle;
    body->m_collisionGroup = COLLISION_GROUP_NPC;
    body->m_collisionMask = COLLISION_NOT_GROUND | COLLISION_CREATURE;
    body->m_infiniteMass = false;
    body->m_inverseMass = 1;
    body->SetShape(PRIM_BOX, BodySize);
    body->MoveTo(thieves.m_matrix);
}

void ReadPlaces(ScrumboldKT5& thieves, const NamedData& node)
{
    // Allocated for all listed points; those that are found are packed at the front and the span
    // is cut to them below.
    thieves.m_places = AllocArray<Matrix44>(CountItems(node, "Point"), "ScrumboldKT5:m_spawnPos");
    std::size_t found = 0;
    for (std::size_t i = 0; i < thieves.m_places.size(); ++i)
        if (const NamedData* const place = LevelMgr::FindActiveNamedData(
                node.GetStringOrNull(NameKey::MakeIndexed("Point", static_cast<int>(i)))))
            thieves.m_places[found++] = ReadStand(*place);
    // With no places left ChooseNextPlace does nothing, and the group lands where it took off.
    if (found == 0)
        return FreeArray(&thieves.m_places);
    thieves.m_places = thieves.m_places.first(found); // an unknown one is none
}
}

bool ScrumboldKT5::Create(const NamedData* node, GDBHandle* out)
{
    ScrumboldKT5* const thieves = AllocEntity<ScrumboldKT5>("Entity:ScrumboldKT5");
    EntityFactory::AddEntity(node, thieves, &thieves->m_handle, Kind, Term);
    thieves->m_matrix = ReadStand(*node);
    thieves->m_health = node->GetFloat("Health");
    ReadPlaces(*thieves, *node);
    CreateBody(*thieves);
    // The -1 means no state yet, so that the first SetState has none to leave.
    thieves->m_states = { .m_pOwner = thieves,
                          .m_previousState = -1,
                          .m_currentState = -1,
                          .m_stateCount = STATE_COUNT,
                          .m_pStates = States };
    // Entering this state only sets the timer, so it can come before the models are made.
    thieves->m_states.SetState(WAITING);
    constexpr const char* names[] = { "Scrumbold", "Grubble", "Pimble" };
    for (int i = 0; i < Thieves; ++i)
        CreateThief(thieves->m_thieves[i], *node, names[i], thieves->m_matrix);
    thieves->m_target = { .m_pOwner = thieves,
                          .m_pHealth = &thieves->m_health,
                          .m_pTransform = &thieves->m_matrix };
    TargetMgr::RegisterTarget(&thieves->m_handle, &thieves->m_target, TargetCategory::Evil);
    MessageHandlerTable::Register(TweakBool, &Teleporting);
    thieves->m_callbacks = { .m_pfnUpdate = Update, .m_pfnPostAnimUpdate = PostAnimUpdate };
    return FinishEntity(thieves, out);
}
