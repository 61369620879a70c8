// Game objects and the listener: places, switches, states and parameters.
#include "Engine.h"
#include "Rumble.h"

#include <algorithm>
#include <cmath>

using namespace AK::Internal;

namespace
{
// An unknown id gives AK_Fail without running the call; no object is made on the way.
template<class Call>
AKRESULT ChangeObject(AkGameObjectID id, Call call)
{
    return WithEngine(AK_Fail,
                      [&](Engine& engine)
                      {
                          const auto* const object = FindIn(engine.m_objects, id);
                          if (!object)
                              return AK_Fail;
                          call(**object);
                          return AK_Success;
                      });
}

// One number that is none would poison the whole mix.
bool IsFinite(const AkVector& v)
{
    // One test covers all three: infinity or NaN in any of them survives the sum of squares. A
    // coordinate so large that its square overflows is refused as well.
    return std::isfinite(v.X * v.X + v.Y * v.Y + v.Z * v.Z);
}
}

AKRESULT AK::SoundEngine::RegisterGameObj(AkGameObjectID id, const char*)
{
    if (id == AK_INVALID_GAME_OBJECT)
        return AK_InvalidParameter;
    return Change(
        [&](Engine& engine)
        {
            // Registering an id again keeps the object as it is, with its positions, switches and
            // parameters.
            if (!engine.m_objects.contains(id))
                engine.m_objects.emplace(id, MakeShared<GameObject>(GameObject{ id }));
        });
}

AKRESULT AK::SoundEngine::UnregisterGameObj(AkGameObjectID id)
{
    // Drops only the map's share of the object; whoever else holds one keeps it alive. From here
    // on ChangeObject fails for the id.
    return WithEngine(AK_Fail,
                      [&](Engine& engine) { return engine.m_objects.erase(id) ? AK_Success : AK_Fail; });
}

AKRESULT AK::SoundEngine::SetPosition(AkGameObjectID id, const AkSoundPosition& position)
{
    return SetMultiplePositions(id, &position, 1);
}

AKRESULT AK::SoundEngine::SetMultiplePositions(AkGameObjectID id, const AkSoundPosition* first,
                                               std::uint16_t count, MultiPositionType)
{
    const std::span positions(first, count);
    // Checked before anything changes, so one bad position rejects the whole list and the old ones
    // stay.
    if (!std::ranges::all_of(positions, IsFinite, &AkSoundPosition::Position))
        return AK_InvalidParameter;
    return ChangeObject(id,
                        [&](GameObject& object)
                        {
                            // A count of 0 empties the list, and FindNearestPosition then gives
                            // null.
                            object.m_positions.resize(count);
                            std::ranges::transform(positions, object.m_positions.begin(),
                                                   &AkSoundPosition::Position);
                        });
}

AKRESULT AK::SoundEngine::SetAttenuationScalingFactor(AkGameObjectID id, float factor)
{
    // The factor multiplies a sound's range in UpdateVoice, which must stay above 0.
    if (!std::isfinite(factor) || factor <= 0)
        return AK_InvalidParameter;
    return ChangeObject(id, [&](GameObject& object) { object.m_rangeScale = factor; });
}

AKRESULT AK::SoundEngine::SetObjectObstructionAndOcclusion(AkGameObjectID id, std::uint32_t listener,
                                                           float obstruction, float occlusion)
{
    // The sum tests both at once: a NaN or an infinity in either carries over, and opposite
    // infinities make NaN.
    if (listener != 0 || !std::isfinite(obstruction + occlusion))
        return AK_InvalidParameter;
    // Only the larger one counts: 0.2 and 0.6 store 0.6, which UpdateVoice turns into a factor of
    // 1 - 0.75 * 0.6 = 0.55.
    return ChangeObject(id, [&](GameObject& object)
                        { object.m_occlusion = std::clamp(std::max(obstruction, occlusion), 0.0f, 1.0f); });
}

AKRESULT AK::SoundEngine::SetGameObjectEnvironmentsValues(AkGameObjectID id, const AkEnvironmentValue*,
                                                          std::uint32_t)
{
    // The values are not used; the result only tells whether the object is registered.
    return ChangeObject(id, [](GameObject&) {});
}

AKRESULT AK::SoundEngine::SetListenerPosition(const AkListenerPosition& place, std::uint32_t listener)
{
    if (listener != 0 || !IsFinite(place.Position) || !IsFinite(place.OrientationFront) ||
        !IsFinite(place.OrientationTop))
        return AK_InvalidParameter;
    return Change(
        [&](Engine& engine)
        {
            const ma_vec3f position = ToMixerSpace(place.Position);
            const ma_vec3f front = ToMixerSpace(place.OrientationFront);
            const ma_vec3f top = ToMixerSpace(place.OrientationTop);
            ma_engine_listener_set_position(&engine.m_mixer, 0, position.x, position.y, position.z);
            ma_engine_listener_set_direction(&engine.m_mixer, 0, front.x, front.y, front.z);
            ma_engine_listener_set_world_up(&engine.m_mixer, 0, top.x, top.y, top.z);
            // Kept unconverted, because FindNearestPosition compares it with object positions,
            // which are stored as the host gave them.
            engine.m_listenerPosition = place.Position;
        });
}

AKRESULT AK::SoundEngine::SetListenerPipeline(std::uint32_t listener, bool audio, bool motion)
{
    if (listener != 0)
        return AK_InvalidParameter;
    // Turning audio off sets the mixer's volume to 0 and stops no voice.
    const AKRESULT result =
        Change([&](Engine& engine) { ma_engine_set_volume(&engine.m_mixer, audio ? 1 : 0); });
    // Outside the lambda, since rumble must not be touched under the engine's lock.
    if (result == AK_Success)
        EnableRumble(motion);
    return result;
}

AKRESULT AK::SoundEngine::SetRTPCValue(AkUniqueID parameter, float value, AkGameObjectID id)
{
    if (parameter == 0 || !std::isfinite(value))
        return AK_InvalidParameter;
    // The invalid object id selects the engine-wide value, which serves objects that have none of
    // their own for this parameter.
    if (id == AK_INVALID_GAME_OBJECT)
        return Change([&](Engine& engine) { engine.m_parameters[parameter] = value; });
    return ChangeObject(id, [&](GameObject& object) { object.m_parameters[parameter] = value; });
}

AKRESULT AK::SoundEngine::SetSwitch(AkUniqueID group, AkUniqueID state, AkGameObjectID id)
{
    return ChangeObject(id, [&](GameObject& object) { object.m_switches[group] = state; });
}

AKRESULT AK::SoundEngine::SetState(AkUniqueID group, AkUniqueID state)
{
    return Change([&](Engine& engine) { FollowState(engine, group, state); });
}
