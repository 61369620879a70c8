// Tracks that write one field: from their keys, or from another field.
#include "TrackHandlers.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/CeScreen.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <optional>

using CeMath::Blend;

namespace
{
// The flag is passed on as masked bits, to be read only as zero or not zero.
template<class Track>
float GetWeight(const Track& track, const TrackEvalState& state)
{
    return GetTrackWeight(track, track.m_weight, state, track.m_flags & CE_FULL_WEIGHT);
}

// A target is a bare address, so the caller must know from the track or its value type what is
// stored there.
template<class T>
T& As(void* field)
{
    return *static_cast<T*>(field);
}

// Damaged times give any fraction, and no number at all; whole numbers must not overflow with it.
float Limit(float fraction)
{
    // fmax and fmin return the other operand when one is not a number, so such a fraction becomes
    // -256. The bound leaves room: 256 * 256 times a channel difference of 255 still fits an int.
    constexpr float Most = 256;
    return std::fmin(std::fmax(fraction, -Most), Most);
}

// `mix` takes the channel's shift and its two values.
template<class Mix>
std::uint32_t MixColours(std::uint32_t a, std::uint32_t b, Mix mix)
{
    // Each channel is clamped before it is shifted into place, as a fraction outside 0 to 1 can
    // overshoot and would otherwise spill into its neighbours.
    std::uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8)
        result |= std::uint32_t(std::clamp(mix(shift, int(a >> shift & 255), int(b >> shift & 255)), 0, 255))
                  << shift;
    return result;
}

// Works in 256ths, so that a fraction of 1 gives exactly `to`. Halfway from 0 to 255 the share is
// 128 and the channel 255 * 128 >> 8 = 127.
std::uint32_t BlendColours(std::uint32_t from, std::uint32_t to, float fraction)
{
    const int share = static_cast<int>(Limit(fraction) * 256);
    return MixColours(from, to, [share](int, int a, int b) { return a + ((b - a) * share >> 8); });
}

// Modulation multiplies with what the target holds now, and the product is then blended in by
// weight like a plain colour.
void WriteColour(std::uint32_t& target, std::uint32_t colour, std::uint32_t flags, float weight)
{
    // In the three lower channels 128 is neutral: 100 * 128 >> 7 stays 100, and 100 * 255 >> 7
    // gives 199. The top channel is divided by 256 instead, so it can only shrink.
    if (flags & CE_MODULATE)
        colour = MixColours(target, colour,
                            [](int shift, int a, int b) { return a * b >> (shift == 24 ? 8 : 7); });
    target = BlendColours(target, colour, weight);
}

// The ends come in as 64 bits because the difference of two 32-bit numbers may not fit 32.
std::int32_t BlendInts(std::int64_t from, std::int64_t to, float fraction)
{
    // At exactly 1 `to` is taken as it is, since a float product would round large differences:
    // 16777217 would become 16777216.
    fraction = Limit(fraction);
    return static_cast<std::int32_t>(
        fraction == 1 ? to : from + static_cast<std::int64_t>((to - from) * fraction));
}

// Reads the target in its own width, blends in 32 bits and narrows again, so a byte target keeps
// the low eight bits.
template<class Int>
void WriteInt(void* target, std::int32_t value, float weight)
{
    As<Int>(target) = static_cast<Int>(BlendInts(As<Int>(target), value, weight));
}

// Needs the three channels to follow one another in the enumeration; their distance from X is also
// the index into the angles.
bool IsEulerChannel(CeValueType type)
{
    return type >= CE_VALUE_EULER_X && type <= CE_VALUE_EULER_Z;
}

// The angles are kept while nobody else turns the object: a rotation alone would not tell 200 from -160.
float ReadEuler(CeEulerRecord& record, CeValueType channel)
{
    // Compares bits, not values: any write to the rotation from elsewhere makes the angles be
    // worked out anew, while an untouched one keeps them.
    if (memcmp(record.m_pRotation, &record.m_cachedRotation, sizeof(Quat)) != 0)
    {
        record.m_cachedRotation = *record.m_pRotation;
        const Vec3 angles = CeMath::ToEuler(record.m_cachedRotation);
        memcpy(record.m_angles, &angles, sizeof angles);
    }
    // The record holds radians; tracks and keys use degrees.
    return record.m_angles[channel - CE_VALUE_EULER_X] * RadiansToDegrees;
}

// Changes one angle and rebuilds the whole rotation from all three. Reading the channel first also
// refreshes the other two, which would otherwise bring back an old pose.
void WriteEuler(void* target, CeValueType channel, float degrees, float weight)
{
    // Also takes the value types that nothing else handles, as WriteNumber sends them here; they
    // would index outside the angles.
    if (!target || !IsEulerChannel(channel))
        return;
    CeEulerRecord& record = As<CeEulerRecord>(target);
    float value = ReadEuler(record, channel);
    BlendInto(value, degrees, weight);
    float(&angles)[3] = record.m_angles;
    angles[channel - CE_VALUE_EULER_X] = value * DegreesToRadians;
    // The cached copy must match the stored rotation bit for bit, or the next read would derive
    // the angles again and lose the turn just written.
    record.m_cachedRotation = *record.m_pRotation = CeMath::FromEuler({ angles[0], angles[1], angles[2] });
}

// The key's value type decides how the target is read and written, so the field must have that
// same type. Without keys or target the field stays as it is.
template<class Key>
void WriteKeyedValue(CeValueTrack& track, const TrackEvalState& state)
{
    void* const target = track.m_target.From(&track);
    if (const KeySpan<Key> keys(track, state); keys && target)
        BlendInto(As<decltype(Key::m_value)>(target), keys.Get(&Key::m_value), GetWeight(track, state));
}

// A cubic curve whose two control values both belong to the earlier key. With values 0 and 1 and
// controls 0 and 1, t = 0.5 gives 0.375 + 0.125 = 0.5.
float GetBezierValue(const KeySpan<CeBezierKey>& keys)
{
    const CeBezierKey& from = *keys.m_pFrom;
    const float t = keys.m_fraction;
    const float s = 1 - t;
    // Holding keeps the earlier value up to the next key; a key that is jumped to gives its value
    // as soon as t has left 0.
    if (t == 0 || from.m_flags & CeBezierKey::Holds)
        return from.m_value;
    if (keys.m_pTo->m_flags & CeBezierKey::JumpedTo)
        return keys.m_pTo->m_value;
    return s * s * s * from.m_value + 3 * t * s * (s * from.m_control1 + t * from.m_control2) +
           t * t * t * keys.m_pTo->m_value;
}

// False for the types that are mapped as numbers.
bool CopyValue(const CeDrivenTrack& track, void* source, void* destination, float weight)
{
    // Called only when source and destination have the same type, so one type serves for both
    // addresses.
    switch (track.m_sourceType)
    {
    case CE_VALUE_TEXT:
        // Text cannot be blended and is taken over whole, whatever the weight.
        As<CeTextValue>(destination) = As<CeTextValue>(source);
        return true;
    case CE_VALUE_VEC3:
        BlendInto(As<Vec3>(destination), As<Vec3>(source), weight);
        return true;
    case CE_VALUE_QUAT:
        BlendInto(As<Quat>(destination), As<Quat>(source), weight);
        return true;
    case CE_VALUE_COLOUR:
        WriteColour(As<std::uint32_t>(destination), As<std::uint32_t>(source), track.m_flags, weight);
        return true;
    default:
        return false;
    }
}

// Gives nothing for types without a single number, such as a vector, and the caller then writes
// nothing.
std::optional<float> ReadNumber(void* source, CeValueType type)
{
    switch (type)
    {
    case CE_VALUE_FLOAT:
        return As<float>(source);
    case CE_VALUE_INT:
        return static_cast<float>(As<std::int32_t>(source));
    case CE_VALUE_BYTE:
        return As<std::uint8_t>(source);
    case CE_VALUE_BOOL:
        // A bool fills a whole 32-bit word, and any value but 0 counts as 1.
        return As<std::uint32_t>(source) != 0;
    default:
        return IsEulerChannel(type) ? std::optional(ReadEuler(As<CeEulerRecord>(source), type))
                                    : std::nullopt;
    }
}

// The limits themselves are blended between keys, so the range can move with time. Input 15 in a
// range of 10 to 20 with outputs 0 to 100 gives 5 / 10 and so 50; 30 is held at 20 and gives 100.
float MapRange(const KeySpan<CeRangeKey>& keys, float input)
{
    const float inputMin = keys.Get(&CeRangeKey::m_inputMin);
    const float inputMax = keys.Get(&CeRangeKey::m_inputMax);
    const float above = std::max(std::min(input, inputMax) - inputMin, 0.0f);
    // An empty range would divide by zero; `above` is 0 there, which selects the lower output. A
    // range with its limits swapped ends at the lower output too.
    return Blend(keys.Get(&CeRangeKey::m_outputMin), keys.Get(&CeRangeKey::m_outputMax),
                 inputMax != inputMin ? above / (inputMax - inputMin) : above);
}

void WriteNumber(void* destination, CeValueType type, float number, float weight)
{
    static char s_text[32]; // of all tracks
    switch (type)
    {
    case CE_VALUE_FLOAT:
        return BlendInto(As<float>(destination), number, weight);
    case CE_VALUE_INT:
        // The fraction is cut off before the blend: 2.9 counts as 2.
        return WriteInt<std::int32_t>(destination, static_cast<std::int32_t>(number), weight);
    case CE_VALUE_BYTE:
        return WriteInt<std::uint8_t>(destination, static_cast<std::int32_t>(number), weight);
    case CE_VALUE_BOOL:
        // Like text, a bool is set outright and ignores the weight.
        As<std::uint32_t>(destination) = number != 0;
        return;
    case CE_VALUE_TEXT:
        // Six decimals are printed, 1.5 as 1.500000, and longer numbers are cut to 31 characters.
        // The word in the destination is kept.
        if (snprintf(s_text, sizeof s_text, "%f", number) > 0)
            As<CeTextValue>(destination) = { As<CeTextValue>(destination).m_word, 0, s_text };
        return;
    default:
        return WriteEuler(destination, type, number, weight);
    }
}
}

// Blends twice: first between the two keys, then from the target's colour towards the result by
// weight.
void TrackColour(CeValueTrack& track, const TrackEvalState& state)
{
    void* const target = track.m_target.From(&track);
    if (const KeySpan<CeColourKey> keys(track, state); keys && target)
        WriteColour(As<std::uint32_t>(target),
                    BlendColours(keys.m_pFrom->m_value, keys.m_pTo->m_value, keys.m_fraction), track.m_flags,
                    GetWeight(track, state));
}

void TrackVec3(CeValueTrack& track, const TrackEvalState& state)
{
    WriteKeyedValue<CeVec3Key>(track, state);
}

void TrackRotation(CeValueTrack& track, const TrackEvalState& state)
{
    // A rotation is what an object begins with.
    CeObject* const object = static_cast<CeObject*>(track.m_target.From(&track));
    // The link is told before the write, and also when the track has no keys to write.
    if (object && object->m_type == CE_OBJECT_MODEL)
        static_cast<CeGameLink*>(object)->m_poseChanged = 1;
    WriteKeyedValue<CeRotationKey>(track, state);
}

void TrackFloat(CeValueTrack& track, const TrackEvalState& state)
{
    WriteKeyedValue<CeFloatKey>(track, state);
}

void TrackVec4(CeValueTrack& track, const TrackEvalState& state)
{
    WriteKeyedValue<CeVec4Key>(track, state);
}

void TrackInt(CeIntTrack& track, const TrackEvalState& state)
{
    void* const target = track.m_target.From(&track);
    const KeySpan<CeIntKey> keys(track, state);
    if (!keys || !target)
        return;
    // Only the value 1 selects a byte; with anything else four bytes are written.
    const auto write = track.m_isByte == 1 ? WriteInt<std::uint8_t> : WriteInt<std::int32_t>;
    write(target, BlendInts(keys.m_pFrom->m_value, keys.m_pTo->m_value, keys.m_fraction),
          GetWeight(track, state));
}

// Takes the value of the earlier key until the next is reached, with neither blending nor weight.
void TrackStep(CeStepTrack& track, const TrackEvalState& state)
{
    std::int32_t* const target = track.m_target.From(&track);
    if (const KeySpan<CeWordKey> keys(track, state); keys && target)
        *target = keys.m_pFrom->m_value;
}

// Unlike the plain value tracks, a track without keys writes an angle of 0. A missing target is
// left to WriteEuler.
void TrackEulerChannel(CeEulerTrack& track, const TrackEvalState& state)
{
    const KeySpan<CeFloatKey> keys(track, state);
    WriteEuler(track.m_target.From(&track), track.m_channel, keys ? keys.Get(&CeFloatKey::m_value) : 0,
               GetWeight(track, state));
}

void TrackBezierFloat(CeValueTrack& track, const TrackEvalState& state)
{
    void* const target = track.m_target.From(&track);
    if (const KeySpan<CeBezierKey> keys(track, state); keys && target)
        BlendInto(As<float>(target), GetBezierValue(keys), GetWeight(track, state));
}

void TrackBezierEuler(CeEulerTrack& track, const TrackEvalState& state)
{
    const KeySpan<CeBezierKey> keys(track, state);
    WriteEuler(track.m_target.From(&track), track.m_channel, keys ? GetBezierValue(keys) : 0,
               GetWeight(track, state));
}

// Equal types that CopyValue knows are copied directly. All others, also float to float, pass
// through a number, so that a range can map them: a true bool with input 0 to 1 and output 0 to
// 255 writes 255 into a byte.
void TrackDrivenValue(CeDrivenTrack& track, const TrackEvalState& state)
{
    void* const source = track.m_source.From(&track);
    void* const destination = track.m_destination.From(&track);
    if (!source || !destination)
        return;
    const float weight = GetWeight(track, state);
    if (track.m_sourceType == track.m_destinationType && CopyValue(track, source, destination, weight))
        return;
    if (const std::optional<float> number = ReadNumber(source, track.m_sourceType))
    {
        const KeySpan<CeRangeKey> keys(track, state);
        // Without range keys the number goes through unchanged.
        WriteNumber(destination, track.m_destinationType, keys ? MapRange(keys, *number) : *number, weight);
    }
}
