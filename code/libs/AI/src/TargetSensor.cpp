/*
 * Gives one AI owner its sense of what to attend to: an enemy target or, failing that, a sight or
 * sound stimulus. Update gathers what can be perceived, lets UpdateTarget choose and sample an
 * enemy, and turns to UpdateStimulus only if no target is tracked. The outcome lives in two
 * tracks, and m_pCurrent points to the one that counts, or is null. A valid forced target bypasses
 * gathering and choice. Init must come first, because Update reads the owner's transform and
 * position through the stored pointers.
 */
#include "AI/TargetSensor.h"

#include "AI/AIGeometry.h"
#include "AI/SensorInputMgr.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <cfloat>

namespace
{
constexpr float SideSightRange = 3; // this near, a target is seen outside the cone unless it is behind
constexpr float SwitchMargin = 2;   // by which a new target must be nearer than the current one
constexpr float LostDistance = 10;
// From zero, four stimuli without decay between them bring alertness to its ceiling of 1.
constexpr float AlertnessPerStimulus = 0.25f;

// The scale stretches or shrinks the range: 20 with a visibility of 0.5 reaches 10. At zero or
// below, nothing is in range, even at distance 0.
bool IsInRange(float distance, float range, float scale)
{
    return scale > 0 && distance <= range * scale;
}

// A higher bias makes a target seem nearer: 12 away with bias 2 scores 6, the same as 6 away with
// bias 1.
float GetBiasedDistance(const Targetable& target, const Vec3& point)
{
    return Distance(point, target.GetPosition()) / target.GetBias();
}

// Dereferences the search result directly, so the handle must already have passed IsValidTarget or
// IsHostileTarget.
const Targetable& GetTargetable(const GDBHandle& registered)
{
    return *TargetMgr::FindTarget(&registered)->m_pTargetable;
}

void TakeSample(TargetTrack* track, TrackMode mode, const GDBHandle& handle, const Vec3& position,
                const Matrix44& ownerTransform)
{
    track->m_mode = mode;
    track->m_handle = handle;
    track->m_hasSample = true;
    track->m_position = position;
    track->m_direction = position - ownerTransform.GetTranslation();
    track->m_distance = track->m_direction.Normalize();
    // The owner stands exactly on the point, so there is no direction to it; taking the forward
    // row gives an angle of zero.
    if (track->m_distance == 0)
        track->m_direction = ownerTransform.GetRow(2);
    track->m_angle = AngleBetween(track->m_direction, ownerTransform.GetRow(2));
    // UpdateStimulus measures a sample's age against the same unscaled clock.
    track->m_time = UnscaledNow();
}

// The live input whose point lies nearest.
template<class Input>
Input* FindNearestInput(PooledList<SensorCandidate>& candidates, Input* (*find)(const GDBHandle*),
                        Vec3 Input::*point, const Vec3& position, GDBHandle* owner)
{
    Input* nearest = nullptr;
    for (const SensorCandidate& candidate : candidates)
    {
        // Candidates hold handles, so an input that has gone since it was gathered is looked up as
        // null and skipped. On equal distances the earlier candidate stays, and owner is written
        // only when an input is accepted.
        Input* const input = find(&candidate.m_input);
        if (input && input->IsLive() &&
            (!nearest || Distance(input->*point, position) < Distance(nearest->*point, position)))
        {
            nearest = input;
            *owner = candidate.m_owner;
        }
    }
    return nearest;
}

// A ball on the line to a target, as far along it as the target's score.
void DrawScore(const Vec3& from, const Vec3& target, float score, float radius, std::uint32_t colour)
{
    const Vec3 place = from + (target - from).Normalized() * score;
    DebugDrawBall(place, radius, colour);
    if (PlaceDebugText(place))
        GfxFont::Printf("%0.2f", score);
}
}

// A sensor with nothing current leaves this track cleared except for its own awareness and angle;
// otherwise the sensor's whole track replaces it.
void TargetTrack::CopyFromSensor(const TargetSensor& sensor)
{
    TargetSensor::ClearResult(this);
    if (sensor.m_pCurrent)
        *this = *sensor.m_pCurrent;
}

// Samples a registered target and derives its velocity from the previous sample. An unknown target
// wipes the whole track, awareness included, and returns false.
bool TargetTrack::TrackEntity(const GDBHandle& target, const Matrix44& ownerTransform)
{
    Vec3 position;
    if (!TargetMgr::GetTargetPosition(&target, &position))
    {
        *this = {};
        return false;
    }
    const float step = g_gameClock.m_scaledStepSeconds;
    if (!m_hasSample || target.m_id != m_handle.m_id) // the way from one target to another is no velocity
    {
        m_previousPosition = m_velocity = {};
        m_hasVelocity = false;
    }
    else
    {
        m_previousPosition = m_position;
        // With a step of zero the division is skipped and the last velocity stays. Otherwise a
        // move of 0.5 in a step of 0.1 gives a speed of 5.
        if (step > 0)
        {
            m_velocity = (position - m_previousPosition) * (1 / step);
            m_hasVelocity = true;
        }
    }
    // Has to follow the code above, since it overwrites the position and handle that were just
    // compared.
    TakeSample(this, TrackMode::Target, target, position, ownerTransform);
    return true;
}

void TargetSensor::Init(const GDBHandle& owner, float fieldOfView, float acquireRange,
                        const Matrix44* ownerTransform, const Vec3* ownerPosition, float keepRange, int cell,
                        bool useLineOfSight)
{
    m_owner = owner;
    m_fieldOfView = fieldOfView;
    m_acquireRange = acquireRange;
    m_keepRange = keepRange;
    // Both pointers are kept and read again on later updates, so what they point to must outlive
    // the sensor's use and be kept current by the owner.
    m_pOwnerTransform = ownerTransform;
    m_pOwnerPosition = ownerPosition;
    m_cell = cell;
    m_useLineOfSight = useLineOfSight;
    // Sets how old a stimulus must be before it fades; TakeStimulus draws a new value when
    // alertness starts again from zero.
    m_reevaluateInterval = RandFloat(m_reevaluateBase + m_reevaluateRange, m_reevaluateBase);
    m_lstAvailableTargets.Init("TargetSensor:m_availableTargets", HEAP_MISSION, 8);
    m_lstAvailableVisualInputs.Init("TaretSensor:m_availableVisualInput", HEAP_MISSION, 8);
    m_lstAvailableSoundInputs.Init("TargetSensor:m_availableSoundInput", HEAP_MISSION, 8);
}

void TargetSensor::Release()
{
    m_lstAvailableTargets.Reset();
    m_lstAvailableVisualInputs.Reset();
    m_lstAvailableSoundInputs.Reset();
    ClearResult(&m_targetTrack);
    ClearResult(&m_stimulusTrack);
}

void TargetSensor::Update(int cell)
{
    m_cell = cell;
    m_lstAvailableTargets.RemoveAll();
    m_lstAvailableVisualInputs.RemoveAll();
    m_lstAvailableSoundInputs.RemoveAll();
    // An owner that is not registered as a target has no side and so no enemies. Both tracks are
    // wiped, remembered awareness included.
    if (!TargetMgr::FindTarget(&m_owner))
    {
        m_targetTrack = m_stimulusTrack = {};
        return;
    }
    if (TrackForcedTarget())
        return;

    // An external list takes the place of gathering; UpdateTarget then chooses from that list.
    if (!m_pExternalTargets)
        GatherAvailableTargets(&m_lstAvailableTargets);
    if (m_perceptionOn && SensorInputMgr::IsEnabled())
    {
        GatherVisualInputs();
        GatherSoundInputs();
        ProcessProbes();
    }

    // Needs the lists filled above, and its result decides whether stimuli are looked at in this
    // update.
    UpdateTarget();
    if (m_targetTrack.m_mode == TrackMode::Target)
    {
        ClearResult(&m_stimulusTrack);
        m_pCurrent = &m_targetTrack;
    }
    else
    {
        UpdateStimulus();
        // A stimulus track whose alertness has run out stays current while some awareness is left,
        // so its mode may then be None.
        const bool remembers =
            m_stimulusTrack.m_mode == TrackMode::Stimulus || m_stimulusTrack.m_awareness > 0;
        m_pCurrent = remembers ? &m_stimulusTrack : nullptr;
    }
    // The next UpdateStimulus takes its elapsed time from this.
    m_previousUpdateTime = UnscaledNow();
}

void TargetSensor::SetForcedTarget(const GDBHandle* target)
{
    m_forcedTarget = target ? *target : GDBHandle();
}

// The initialiser reads the old awareness and angle before the assignment happens, so these two
// survive while the other fields return to their defaults.
void TargetSensor::ClearResult(TargetTrack* track)
{
    *track = { .m_awareness = track->m_awareness, .m_angle = track->m_angle };
}

bool TargetSensor::IsValidTarget(const GDBHandle& target) const
{
    const TargetEntry* const entry = TargetMgr::FindTarget(&target);
    return entry && target.m_id != m_owner.m_id && entry->m_pTargetable->m_isTargetable &&
           entry->m_pTargetable->GetHealth() > 0;
}

// Hostile means any valid target of another side. If the owner is unregistered, ownSide stays
// None, which no entry can have, so each valid target then counts as hostile.
bool TargetSensor::IsHostileTarget(const GDBHandle& target) const
{
    TargetCategory ownSide = TargetCategory::None;
    TargetMgr::GetTargetCategory(&m_owner, &ownSide);
    return IsValidTarget(target) && TargetMgr::FindTarget(&target)->m_category != ownSide;
}

TargetSensor::Viewpoint TargetSensor::GetViewpoint() const
{
    Viewpoint viewpoint = { *m_pOwnerPosition, *m_pOwnerPosition, m_pOwnerTransform->GetRow(2) };
    // The eye was set to the owner's position above and keeps that value if there is no top point.
    TargetMgr::GetTargetTopPoint(&m_owner, &viewpoint.m_eye);
    return viewpoint;
}

// Tests run from cheap to costly: validity, distance, view angle, then the ray. Acquiring uses
// m_acquireRange, scaled by visibility; the line of sight test then also applies m_keepRange.
bool TargetSensor::CanSeeTargetFrom(const GDBHandle& handle, const Viewpoint& viewpoint) const
{
    if (!m_targetChoiceOn || !IsValidTarget(handle))
        return false;
    const Targetable& target = GetTargetable(handle);
    const float distance = Distance(viewpoint.m_position, target.GetPosition());
    if (!IsInRange(distance, m_acquireRange, target.m_visibility))
        return false;
    Vec3 top;
    if (!target.GetTopPoint(&top))
        top = target.GetPosition();
    // A target 2 away at the owner's side is noticed though it is outside the cone; at 4 away it
    // has to be inside.
    const bool inView = IsInViewCone(top, viewpoint.m_eye, viewpoint.m_forward, m_fieldOfView) ||
                        (distance <= SideSightRange && !IsBehind(top, viewpoint.m_eye, viewpoint.m_forward));
    return inView && HasLineOfSightToTarget(handle);
}

// Also decides whether a tracked target is still seen, hence m_keepRange. An unregistered handle
// answers true, and so does a target in range when rays are switched off or it has no top point.
bool TargetSensor::HasLineOfSightToTarget(const GDBHandle& handle) const
{
    const TargetEntry* const entry = TargetMgr::FindTarget(&handle);
    if (!entry)
        return true;
    const Targetable& target = *entry->m_pTargetable;
    if (!IsInRange(Distance(*m_pOwnerPosition, target.GetPosition()), m_keepRange, target.m_visibility))
        return false;
    Vec3 top;
    return !m_useLineOfSight || !target.GetTopPoint(&top) ||
           TargetMgr::HasLineOfSight(GetViewpoint().m_eye, top, m_cell);
}

bool TargetSensor::DistanceToTarget(const Vec3& point, const GDBHandle& target, float* out)
{
    Vec3 position;
    if (!TargetMgr::GetTargetPosition(&target, &position))
        return false;
    *out = Distance(point, position);
    return true;
}

// Appends without clearing, so the caller empties the list first, as Update does. An unregistered
// owner adds nothing.
void TargetSensor::GatherAvailableTargetsFrom(PooledList<GDBHandle>* out, const Viewpoint& viewpoint) const
{
    TargetCategory ownSide;
    if (!TargetMgr::GetTargetCategory(&m_owner, &ownSide))
        return;
    for (const TargetCategory side : TargetMgr::EnemyCategories(ownSide))
        for (const TargetEntry& enemy : TargetMgr::GetTargets(side))
            if (CanSeeTargetFrom(enemy.m_handle, viewpoint))
                out->PushBack(enemy.m_handle);
}

// Picks the candidate with the lowest biased distance, and returns false when none should replace
// the current target. The current target itself is passed over, so false can simply mean that it
// should be kept.
bool TargetSensor::ChooseBestTarget(PooledList<GDBHandle>& candidates, const GDBHandle& current,
                                    const Vec3& position, GDBHandle* out, float* biasedDistanceOut) const
{
    if (!m_targetChoiceOn)
        return false;
    const bool hasCurrent = IsHostileTarget(current);
    const float currentScore = hasCurrent ? GetBiasedDistance(GetTargetable(current), position) : FLT_MAX;
    GDBHandle best;
    float bestScore = FLT_MAX;
    for (const GDBHandle& candidate : candidates)
    {
        if (candidate.m_id == current.m_id || candidate.m_id == m_excludedTarget.m_id ||
            !IsHostileTarget(candidate))
            continue;
        const Targetable& target = GetTargetable(candidate);
        const float score = GetBiasedDistance(target, position);
        // Dividing the margin by the bias makes it 2 units of real distance. If the current target
        // scores 6 and the candidate has bias 2, it needs 6 - 2 / 2 = 5 or less, which means 10
        // away or nearer. Without a current target there is no margin.
        if (score < bestScore && (!hasCurrent || score <= currentScore - SwitchMargin / target.GetBias()))
        {
            best = candidate;
            bestScore = score;
        }
    }
    *out = best;
    if (!best.IsNone() && biasedDistanceOut)
        *biasedDistanceOut = bestScore;
    return !best.IsNone();
}

bool TargetSensor::TrackForcedTarget()
{
    // An unregistered target reports health -1 and fails here like a dead one, so the sensor goes
    // back to its normal choice. Range, sight and side are not tested for a forced target.
    if (!m_targetChoiceOn || m_forcedTarget.IsNone() || !GameDB::GetEntry(&m_forcedTarget) ||
        TargetMgr::GetTargetHealth(&m_forcedTarget) <= 0)
        return false;
    m_targetTrack.TrackEntity(m_forcedTarget, *m_pOwnerTransform);
    m_pCurrent = &m_targetTrack;
    ClearResult(&m_stimulusTrack);
    return true;
}

void TargetSensor::UpdateTarget()
{
    GDBHandle target = IsHostileTarget(m_targetTrack.m_handle) ? m_targetTrack.m_handle : GDBHandle();
    // Stays at FLT_MAX when there is no current target, so whichever candidate was chosen passes
    // the comparison below.
    float distance = FLT_MAX;
    DistanceToTarget(*m_pOwnerPosition, target, &distance);
    GDBHandle best;
    // Left unset unless ChooseBestTarget returns true, so it may be read only behind that call in
    // the && chain.
    float bestScore;
    if (ChooseBestTarget(m_pExternalTargets ? *m_pExternalTargets : m_lstAvailableTargets, target,
                         *m_pOwnerPosition, &best, &bestScore) &&
        bestScore < distance)
        target = best;

    // A new target must not inherit the velocity, awareness or sample of the old one.
    if (target.m_id != m_targetTrack.m_handle.m_id)
        m_targetTrack = {};
    if (!m_targetTrack.TrackEntity(target, *m_pOwnerTransform) || !m_lostTargetCheck)
        return;
    if (HasLineOfSightToTarget(target))
        m_lastSeenPosition = m_targetTrack.m_position;
    // An unseen target is still followed until it has moved 10 or more from where it was last
    // seen: at 9.9 it is kept, at 10 the track is cleared. That drops the handle too, so the next
    // update has to choose afresh.
    if (Distance(m_targetTrack.m_position, m_lastSeenPosition) >= LostDistance)
        ClearResult(&m_targetTrack);
}

// Gates shared by sight and hearing: a common channel, a source other than the owner, and life
// left. The owner's top point is the last condition and fills eye, which may be used only after a
// true result.
bool TargetSensor::MayNotice(const SensorInput& input, Vec3* eye) const
{
    return m_perceptionOn && input.m_channels & m_channels && input.m_source.m_id != m_owner.m_id &&
           input.m_life > 0 && TargetMgr::GetTargetTopPoint(&m_owner, eye);
}

bool TargetSensor::CanSeeVisualInput(const VisualSensorInput& input) const
{
    // Filled by MayNotice, so that call must stay first in the && chain. The input's intensity
    // scales the range, and the ray comes last.
    Vec3 eye;
    return MayNotice(input, &eye) &&
           IsInRange(Distance(*m_pOwnerPosition, input.m_position), m_keepRange, input.m_intensity) &&
           IsInViewCone(input.m_position, eye, m_pOwnerTransform->GetRow(2), m_fieldOfView) &&
           (!m_useLineOfSight || TargetMgr::HasLineOfSight(eye, input.m_position, m_cell));
}

bool TargetSensor::CanHearSoundInput(const SoundSensorInput& input) const
{
    Vec3 eye;
    // Loudness is itself the hearing radius, and no ray is cast, so obstacles do not muffle a
    // sound.
    return MayNotice(input, &eye) && Distance(*m_pOwnerPosition, input.m_position) <= input.m_loudness;
}

void TargetSensor::GatherVisualInputs()
{
    // With an external list set nothing is gathered, because FindBestVisualInput reads that list
    // instead.
    for (const VisualSensorInput& input : SensorInputMgr::GetVisualInputs())
        if (!m_pExternalVisualInputs && input.IsLive() && CanSeeVisualInput(input))
            m_lstAvailableVisualInputs.PushBack({ input.m_handle, m_owner });
}

void TargetSensor::GatherSoundInputs()
{
    for (const SoundSensorInput& input : SensorInputMgr::GetSoundInputs())
        if (!m_pExternalSoundInputs && input.IsLive() && CanHearSoundInput(input))
            m_lstAvailableSoundInputs.PushBack({ input.m_handle, m_owner });
}

void TargetSensor::ProcessProbes() const
{
    for (ProbeSensorInput& probe : SensorInputMgr::GetProbeInputs())
    {
        // Dresses the probe as an ordinary input so that the same sight and hearing tests apply.
        // The FLT_MAX life gets it past the check in MayNotice, and the category below only fills
        // a field that the sight test does not read.
        const SensorInput input = { .m_source = probe.m_source,
                                    .m_channels = ProbeSensorInput::Channels,
                                    .m_position = probe.m_position,
                                    .m_life = FLT_MAX };
        if (CanSeeVisualInput({ input, TargetCategory::Good, probe.m_intensity }) ||
            CanHearSoundInput({ input, probe.m_loudness }))
        {
            probe.m_sensed = true;
            probe.m_sensedTime = UnscaledNow();
        }
    }
}

VisualSensorInput* TargetSensor::FindBestVisualInput(GDBHandle* owner)
{
    return FindNearestInput(m_pExternalVisualInputs ? *m_pExternalVisualInputs : m_lstAvailableVisualInputs,
                            SensorInputMgr::FindVisualInput, &VisualSensorInput::m_endPoint,
                            *m_pOwnerPosition, owner);
}

SoundSensorInput* TargetSensor::FindBestSoundInput(GDBHandle* owner)
{
    // The type is spelled out because m_position is inherited from SensorInput: the member pointer
    // would deduce that base while the find function deduces SoundSensorInput.
    return FindNearestInput<SoundSensorInput>(
        m_pExternalSoundInputs ? *m_pExternalSoundInputs : m_lstAvailableSoundInputs,
        SensorInputMgr::FindSoundInput, &SoundSensorInput::m_position, *m_pOwnerPosition, owner);
}

void TargetSensor::TakeStimulus(SensorInput& input, const Vec3& position)
{
    TargetTrack& track = m_stimulusTrack;
    // After a calm spell alertness resumes from remembered awareness. With 0.6 remembered, one
    // stimulus gives 0.6 + 0.25 = 0.85 and lifts awareness to 0.85 as well; a second one stops at
    // 1.
    if (track.m_alertness <= 0)
    {
        track.m_alertness = track.m_awareness;
        m_reevaluateInterval = RandFloat(m_reevaluateBase + m_reevaluateRange, m_reevaluateBase);
    }
    // Saved before TakeSample overwrites the position.
    track.m_previousPosition = track.m_position;
    // A stimulus is treated as standing still: its zero velocity is marked as known.
    track.m_velocity = {};
    track.m_hasVelocity = true;
    TakeSample(&track, TrackMode::Stimulus, input.m_handle, position, *m_pOwnerTransform);
    track.m_alertness = std::min(track.m_alertness + AlertnessPerStimulus, 1.0f);
    track.m_awareness = std::max(track.m_alertness, track.m_awareness);
    track.m_stimulusFresh = true;
    input.m_consumed = true;
}

void TargetSensor::UpdateStimulus()
{
    TargetTrack& track = m_stimulusTrack;
    // Alertness fades only once the last sample is older than the interval. Awareness fades then
    // too, or whenever alertness is already zero. With a decay of 0.1 and 0.5 elapsed, 0.05 is
    // lost.
    const bool isOld = UnscaledNow() - track.m_time > m_reevaluateInterval;
    const float elapsed = UnscaledNow() - m_previousUpdateTime;
    if (isOld)
        track.m_alertness = std::max(0.0f, track.m_alertness - m_alertnessDecay * elapsed);
    if (isOld || track.m_alertness <= 0)
        track.m_awareness = std::max(0.0f, track.m_awareness - m_awarenessDecay * elapsed);

    // True only after an update that took a stimulus.
    track.m_stimulusFresh = false;
    if (m_perceptionOn)
    {
        // Sight goes before sound: a sound is considered only if no visual input qualifies,
        // however near it is.
        if (VisualSensorInput* const visual = FindBestVisualInput(&m_lastStimulusOwner))
        {
            // The owner's entry is certain to exist, since Update returns early without one. An
            // input from the owner's own side draws attention to its origin, one from another side
            // to its end point.
            const bool ofOwnSide = TargetMgr::FindTarget(&m_owner)->m_category == visual->m_sourceCategory;
            TakeStimulus(*visual, ofOwnSide ? visual->m_originPoint : visual->m_endPoint);
        }
        else if (SoundSensorInput* const sound = FindBestSoundInput(&m_lastStimulusOwner))
            TakeStimulus(*sound, sound->m_position);
    }
    // Awareness survives this clearing, which lets Update keep the track as current until it has
    // faded as well.
    if (track.m_alertness <= 0)
        ClearResult(&track);
}

void TargetSensor::DebugDraw() const
{
    constexpr std::uint32_t Green = 0xFF00FF00;
    constexpr std::uint32_t Red = 0xFFFF0000;
    TargetCategory ownSide;
    if (!TargetMgr::GetTargetCategory(&m_owner, &ownSide))
        return;
    const Viewpoint view = GetViewpoint();
    for (const TargetCategory side : TargetMgr::EnemyCategories(ownSide))
        for (const TargetEntry& enemy : TargetMgr::GetTargets(side))
        {
            const Targetable& target = *enemy.m_pTargetable;
            const Vec3 position = target.GetPosition();
            const float score = GetBiasedDistance(target, view.m_position);
            // Green marks a target that passes the full acquire test at this moment, red one that
            // fails it.
            DrawDebugLine(view.m_eye, position, CanSeeTarget(enemy.m_handle) ? Green : Red);
            if (PlaceDebugText(position))
                GfxFont::Printf("Dist: %0.4f", Distance(view.m_position, position));
            if (PlaceDebugText(position, 0xFFFFFFFF, 10))
                GfxFont::Printf("Bias: %0.4f", target.GetBias());
            if (PlaceDebugText(position, 0xFFFFFFFF, 20))
                GfxFont::Printf("Biased dist: %0.4f", score);
            if (enemy.m_handle.m_id != m_targetTrack.m_handle.m_id)
                continue;
            // The score a rival of equal bias must reach to take over, as in ChooseBestTarget: 6
            // with bias 2 gives 5. The small ball shows the score, the larger one this threshold,
            // whose colour changes once it is zero or less.
            const float toBeat = score - SwitchMargin / target.GetBias();
            DrawScore(view.m_eye, position, score, 0.05f, 0xFF149614);
            DrawScore(view.m_eye, position, toBeat, 0.1f, toBeat > 0 ? 0xFF96DCFA : 0xFF961414);
        }

    DebugDrawCircle(view.m_position, SideSightRange, 0xFF0000FF);
    DebugDrawCircle(view.m_position, m_keepRange, Green);
    DebugDrawCircle(view.m_position, m_acquireRange, Red);
    // The mode is checked too, because a track kept only for its awareness has no sampled position
    // to draw.
    if (m_pCurrent && m_pCurrent->m_mode != TrackMode::None)
    {
        DebugDrawCube(m_pCurrent->m_position, 0.5f, Red);
        DrawDebugLine(view.m_position, m_pCurrent->m_position, Red);
    }
}
