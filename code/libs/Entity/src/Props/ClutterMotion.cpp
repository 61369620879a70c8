/*
 * Turns the contacts of a prop's body into sounds and impact effects. Update sorts the motion into
 * resting, rolling, sliding or impact, and a change of state starts the matching sound, chosen by
 * both materials, the size and the motion. SetState is the gate: it reports whether the state is
 * new, so that a sound starts once, and it ends a rolling sound that is still held. Init has to
 * register the sound object first, and Classify has to supply the size before a sound is played.
 */
#include "Entity/ClutterMotion.h"

#include "Audio/AudioManager.h"
#include "Physics/CompdObj.h"
#include "Physics/Contact.h"
#include "Physics/PhysObj.h"
#include "Vfx/CollisionImpactMgr.h"

#include <algorithm>
#include <cmath>
#include <utility>

using AK::SoundEngine::GetIDFromString;

namespace
{
constexpr float ImpactSpeedChange = 2;
constexpr float RollingSpeed = 0.1f; // radians a second
constexpr float SlidingSpeed = 0.25f;
constexpr float ParameterScale = 10;

// What a prop stirs up in the thing that it touches, beside its own sound.
struct MaterialEvent
{
    // Worked out at compile time for the table below, so a lookup compares numbers and not text.
    constexpr MaterialEvent(const char* material, const char* event)
        : m_material(GetIDFromString(material)), m_event(GetIDFromString(event))
    {
    }

    AkUniqueID m_material;
    AkUniqueID m_event;
};

constexpr MaterialEvent MaterialEvents[] = {
    { "COL_Water", "Play_Clutter_Water" },   { "COL_Puddle", "Play_Clutter_Water" },
    { "COL_Mud", "Play_Clutter_Mud" },       { "COL_Marsh", "Play_Clutter_Mud" },
    { "COL_Gravel", "Play_Clutter_Gravel" }, { "COL_Rubble", "Play_Clutter_Gravel" },
    { "COL_Dirt", "Play_Clutter_Earth" },    { "COL_Sand", "Play_Clutter_Earth" },
    { "COL_Grass", "Play_Clutter_Leaves" },  { "COL_Leaves", "Play_Clutter_Leaves" },
    { "COL_Hedge", "Play_Clutter_Leaves" },  { "COL_Snow", "Play_Clutter_Snow" },
    { "COL_Ice", "Play_Clutter_Snow" },      { "COL_Glass", "Play_Clutter_Glass" },
    { "COL_Pottery", "Play_Clutter_Glass" }, { "COL_Metal", "Play_Clutter_Metal" },
    { "COL_Grate", "Play_Clutter_Metal" },   { "COL_Chain", "Play_Clutter_Metal" },
    { "COL_Carpet", "Play_Clutter_Cloth" },  { "COL_Cloth", "Play_Clutter_Cloth" },
    { "COL_Paper", "Play_Clutter_Paper" },   { "COL_Books", "Play_Clutter_Paper" },
    { "COL_Boards", "Play_Clutter_Boards" },
};

const char* GetMaterial(const Contact& contact, int side)
{
    const char* const name = GameDB::GetDataMgr().GetName(contact.m_sides[side].m_material);
    // A material without a name becomes an empty string, which callers can pass on without a test.
    return name ? name : "";
}

// A contact that has opened, as those behind a rolling barrel, strikes nothing.
float GetSpeedChange(const Contact* contact)
{
    const ContactResolveData& resolve = contact->m_resolve;
    // The size counts and not the sign: a change of -3 is as hard as one of 3.
    return resolve.m_freeSpeed > 0 ? 0 : std::fabs(resolve.m_desiredVelocityChange);
}

bool IsSliding(const Contact* contact)
{
    // Only x and y count. A velocity of (0.2, 0.2) is about 0.28 long and slides, although neither
    // part reaches 0.25 alone.
    return std::hypot(contact->m_velocity.x, contact->m_velocity.y) > SlidingSpeed;
}

void SpawnImpactEffect(const Contact& contact)
{
    CollisionImpactRequest request = { GetMaterial(contact, Contact::A), GetMaterial(contact, Contact::B),
                                       MatrixIdentity };
    request.m_placement.SetTranslation(contact.m_sides[Contact::A].m_point);
    CollisionImpactMgr::SpawnImpact(request, nullptr);
}
}

void ClutterMotion::Init(AkGameObjectID object, ClutterMotionState state)
{
    m_object = object;
    m_state = state;
    AK::SoundEngine::RegisterGameObj(object, "Clutter");
}

void ClutterMotion::Term()
{
    SetState(CLUTTER_RESTING); // or it would roll on for ever
    // After the state change, which needs the object to stop its sequence.
    AK::SoundEngine::UnregisterGameObj(m_object);
}

void ClutterMotion::Classify(const PhysObjDyn& object)
{
    const float radius = object.m_pBody->m_boundingRadius;
    // Both limits belong to the middle: a radius of exactly 0.2 or 2 is Medium.
    m_pSize = radius < 0.2f ? "Small" : radius > 2 ? "Large" : "Medium";
    // Reset first, since a fracture may have taken the cylinder away. Without a compound it stays
    // false, so such a prop has no rolling sound.
    m_canRoll = false;
    if (object.m_pCompound)
        for (const CompdObjGroup* const group : object.m_pCompound->m_lstGroups)
            for (const CompdObjPart& part : group->m_parts)
                m_canRoll |= part.m_shape == PRIM_CYLINDER;
}

void ClutterMotion::Update(const RigidBody& body)
{
    // A body in the air counts as resting here, which also ends a rolling sound.
    if (body.m_awake && body.m_hasContact && body.m_pContacts)
        FollowContacts(body);
    else
        SetState(CLUTTER_RESTING);
    // Set in each update while rolling, so the sound follows the spin: 3 radians a second are
    // passed as 30.
    if (m_state == CLUTTER_ROLLING && m_canRoll)
        AudioManager::SetRTPCValue(m_object, GetIDFromString(RollingParameter),
                                   body.m_angularVelocity.Length() * ParameterScale);
}

const char* ClutterMotion::GetStateName() const
{
    constexpr const char* Names[] = { "RESTING", "ROLLING", "SLIDING", "IMPACT", "FLYING" };
    // Guards the length only; the names must be kept in the order of the states by hand.
    static_assert(std::size(Names) == CLUTTER_FLYING + 1);
    return Names[m_state];
}

bool ClutterMotion::SetState(ClutterMotionState state)
{
    // The old state comes back from the exchange. Rolling after rolling thus returns false and
    // leaves the sequence playing, while a real change goes on to end it.
    if (std::exchange(m_state, state) == state)
        return false;
    if (const AkPlayingID sequence = std::exchange(m_rollingSequence, AK_INVALID_PLAYING_ID))
    {
        AK::SoundEngine::DynamicSequence::Stop(sequence);
        AK::SoundEngine::DynamicSequence::Close(sequence);
    }
    return true;
}

void ClutterMotion::FollowContacts(const RigidBody& body)
{
    bool isMoving = false;
    for (const RBResolveData& pair : body.m_pContacts->m_lstPairs)
    {
        const auto contacts = pair.GetContacts();
        // A pair without contacts would give max nothing to choose from.
        if (contacts.empty())
            continue;
        // The hardest contact speaks for the whole pair, so one sharp blow is not lost among
        // gentle ones.
        const Contact& hardest = *std::ranges::max(contacts, {}, GetSpeedChange);
        if (GetSpeedChange(&hardest) > ImpactSpeedChange)
        {
            // Of two props that meet, only one sounds.
            if (SetState(CLUTTER_IMPACT) && hardest.m_sides[Contact::A].m_pBody == &body)
            {
                SpawnImpactEffect(hardest);
                PlayMotionSound("Impact", hardest);
                AudioManager::SetRTPCValue(m_object, GetIDFromString(ImpactParameter),
                                           body.m_velocity.Length() * ParameterScale);
                // Leaves at once, or a later pair could replace the impact state in the same
                // update.
                return;
            }
        }
        else if (body.m_angularVelocity.Length() > RollingSpeed)
        {
            // The state is set even for a prop that cannot roll; it is then merely silent. Only
            // the rolling sequence is kept, because it has to be stopped later.
            if (SetState(CLUTTER_ROLLING) && m_canRoll)
                m_rollingSequence = PlayMotionSound("Rolling", *contacts.back());
        }
        else if (!std::ranges::any_of(contacts, IsSliding))
            continue;
        else if (SetState(CLUTTER_SLIDING))
            PlayMotionSound("Scrape", *contacts.back());
        // One pair that strikes, rolls or slides is enough to keep the prop from resting.
        isMoving = true;
    }
    if (!isMoving)
        SetState(CLUTTER_RESTING);
}

AkPlayingID ClutterMotion::PlayMotionSound(const char* motion, const Contact& contact) const
{
    const AkUniqueID secondMaterial = GetIDFromString(GetMaterial(contact, Contact::B));
    // The order is part of the lookup: first material, second material, size, motion.
    const AkUniqueID arguments[] = { GetIDFromString(GetMaterial(contact, Contact::A)), secondMaterial,
                                     GetIDFromString(m_pSize), GetIDFromString(motion) };
    const AkPlayingID sequence = AudioManager::OpenDialogueSequence(
        nullptr, std::size(arguments), GetIDFromString(SoundEvent), arguments, m_object);
    // Comes on top of the sequence, and only if the second material has a row in the table.
    if (const auto row = std::ranges::find(MaterialEvents, secondMaterial, &MaterialEvent::m_material);
        row != std::end(MaterialEvents))
        AK::SoundEngine::PostEvent(row->m_event, m_object);
    return sequence;
}
