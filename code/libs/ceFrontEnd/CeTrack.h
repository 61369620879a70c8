#pragma once

#include "Base/Math.h"
#include "ceFrontEnd/CeObject.h"

#include <cstdint>

// The movies of a front-end package and their tracks, used in place. Times are seconds; those of keys count
// from the start of their track.

struct AnimResource;
struct CeMovie;
struct CePackage;
struct CeScreen;
struct CurveKey;
struct FacsAnimResource;
struct Skeleton;

struct CeCurve
{
    Ptr32<CeCurve> m_pNext;
    std::int32_t m_keyCount;
    Ptr32<CurveKey> m_pKeys;

    float Evaluate(float x) const;
};
static_assert(sizeof(CeCurve) == 12);

// Lets tracks treat a rotation as three angles: about x, then y, then z.
struct CeEulerRecord
{
    Ptr32<Quat> m_pRotation;
    Quat m_cachedRotation;
    float m_angles[3]; // of that one, in radians
};

struct CeEulerAngles
{
    Ptr32<CeEulerAngles> m_pNext;
    CeEulerRecord m_record;
};
static_assert(sizeof(CeEulerAngles) == 36);

enum CeTrackKind : std::uint32_t
{
    CE_TRACK_NONE = 0,
    CE_TRACK_COLOUR = 1,
    CE_TRACK_VEC3 = 2,
    CE_TRACK_ROTATION = 3,
    CE_TRACK_FLOAT = 4,
    CE_TRACK_INT = 5,
    CE_TRACK_STEP = 6,
    CE_TRACK_GAME_EVENT = 8,
    CE_TRACK_MOVIE_CONTROL = 9,
    CE_TRACK_DRIVEN_VALUE = 10, // and 11
    CE_TRACK_SUB_MOVIE = 12,
    CE_TRACK_ANIM_CLIP = 13,
    CE_TRACK_BONE_ATTACH = 14,
    CE_TRACK_CAMERA_ANIM = 15,
    CE_TRACK_AIM_TRANSFORM = 16,
    CE_TRACK_BEZIER_PATH = 17,
    CE_TRACK_SCREEN = 18,
    CE_TRACK_ANIM_BONE = 19,
    CE_TRACK_LOOK_AT_BONE = 20,
    CE_TRACK_EULER_CHANNEL = 21,
    CE_TRACK_LOCAL_TRANSFORM = 22,
    CE_TRACK_ANIM_PHASE = 23,
    CE_TRACK_RENDER_PARAMS = 24,
    CE_TRACK_VEC4 = 25,
    CE_TRACK_SCREEN_FLAG = 26,
    CE_TRACK_BEZIER_FLOAT = 27,
    CE_TRACK_BEZIER_EULER = 28,
    CE_TRACK_QTE = 29,
    CE_TRACK_POSITION_NOISE = 30,
    CE_TRACK_ROTATION_NOISE = 31,
    CE_TRACK_KIND_COUNT,
};

struct CeTrackKey
{
    Ptr32<CeTrackKey> m_pNext; // a later one
    float m_time;
};

// One step of a movie, as a track sees it.
struct TrackEvalState
{
    float m_time;    // in the movie, kept within the track's active span
    float m_newTime; // differs from m_time when the movie has looped: it is counted on
    float m_oldTime;
    float m_localTime;
    float m_normalisedTime; // local time over duration
    float m_duration;
    float m_weight = 1;
    CeMovie* m_pMovie;
};

struct CeKeyPair
{
    const CeTrackKey* m_pKey;  // null for a track without keys
    const CeTrackKey* m_pNext; // null before the first key and after the last
    float m_fraction;
};

struct CeTrack
{
    static constexpr int MaxCrossedKeys = 10;
    static constexpr std::uint32_t ShowsBeforeStart = 1;

    Ptr32<CeTrack> m_pNext;
    CeTrackKind m_kind;
    std::uint32_t m_trackFlags;
    float m_start;
    float m_duration;
    float m_leadIn; // it is active from start + lead-in on, for duration - trim
    float m_trim;
    Ptr32<CeTrackKey> m_pKeys;

    CeKeyPair FindKeyPair(const TrackEvalState& state) const;
    // The keys that the step has passed; returns their count.
    int CollectCrossedKeys(const TrackEvalState& state, const CeTrackKey* (&out)[MaxCrossedKeys]) const;
};
static_assert(sizeof(CeTrack) == 32);

struct CeMovie
{
    static constexpr std::uint32_t PlaysOnce = 1;

    Ptr32<CeMovie> m_pNext;
    float m_time;          // of its last step
    std::uint32_t m_flags; // of its last start
    std::uint32_t m_unused12;
    std::int32_t m_name;
    float m_startTime;
    float m_endTime;
    float m_fadeInTime; // as a button's focus movie, and the next
    float m_fadeOutTime;
    std::uint32_t m_unused36[2];
    Ptr32<CeTrack> m_pTracks;
    Ptr32<NameTable> m_pNames;
    Ptr32<CePackage> m_pPackage;

    const char* GetName() const { return m_pNames->GetText(m_name); }
    float GetLength() const { return m_endTime - m_startTime; }

    // Evaluates every track, with the weight of `outer` times the factor.
    void StepTracks(float time, float newTime, float oldTime, float weightFactor,
                    const TrackEvalState& outer = {});
};
static_assert(sizeof(CeMovie) == 56);

// How much of a track's result goes into its target: one of these two, or a curve over the normalised time.
using CeWeight = CeOffset<const CeCurve>;
inline constexpr CeWeight CeWeightFadesIn = { 0 };
inline constexpr CeWeight CeWeightOfMovie = { 1 };

enum CeValueFlags : std::uint32_t
{
    CE_FULL_WEIGHT = 1, // whatever the movie's fade
    CE_MODULATE = 2,    // colours multiply their target
};

enum CeValueType : std::uint32_t
{
    CE_VALUE_FLOAT,
    CE_VALUE_INT,
    CE_VALUE_BYTE,
    CE_VALUE_BOOL,
    CE_VALUE_TEXT, // CeTextValue
    CE_VALUE_VEC3,
    CE_VALUE_QUAT,
    CE_VALUE_EULER_X, // of a CeEulerRecord, in degrees
    CE_VALUE_EULER_Y,
    CE_VALUE_EULER_Z,
    CE_VALUE_COLOUR,
};

// Values. The easing of a key shapes the way to the next one.

// Colour, Vec3, rotation, float, Vec4 and Bezier float.
struct CeValueTrack : CeTrack
{
    CeOffset<void> m_target;
    CeWeight m_weight;
    std::uint32_t m_flags; // CeValueFlags
};

// Euler channel, with float keys, and Bezier Euler. The target is a CeEulerRecord.
struct CeEulerTrack : CeValueTrack
{
    CeValueType m_channel;
};

struct CeIntTrack : CeTrack
{
    CeOffset<void> m_target;
    std::uint32_t m_isByte; // 1, or the target is a word
    std::uint32_t m_flags;
    CeWeight m_weight;
};

// Its keys are of type CeWordKey.
struct CeStepTrack : CeTrack
{
    CeOffset<std::int32_t> m_target;
};

struct CeWordKey : CeTrackKey
{
    std::int32_t m_value;
};

template<class T>
struct CeScalarKey : CeTrackKey
{
    T m_value;
    CeOffset<const CeCurve> m_easing;
};
using CeColourKey = CeScalarKey<std::uint32_t>;
using CeFloatKey = CeScalarKey<float>;
using CeIntKey = CeScalarKey<std::int32_t>;
using CeRotationKey = CeScalarKey<Quat>;
using CeVec4Key = CeScalarKey<Vec4>;

struct CeVec3Key : CeTrackKey
{
    Vec3 m_value;
    float m_unused;
    CeOffset<const CeCurve> m_easing;
};
static_assert(sizeof(CeVec3Key) == 28 && sizeof(CeRotationKey) == 28);

struct CeBezierKey : CeTrackKey
{
    static constexpr std::uint32_t Holds = 1;    // its value until the next key
    static constexpr std::uint32_t JumpedTo = 2; // its value from the key before on

    float m_value;
    float m_control1; // both on the way to the next key
    float m_control2;
    std::uint32_t m_flags;
};

// Copies a field, mostly a screen's variable, to another. Numbers are mapped through the keys' ranges.
struct CeDrivenTrack : CeTrack
{
    CeOffset<void> m_source;
    CeValueType m_sourceType;
    CeOffset<void> m_destination;
    CeValueType m_destinationType;
    std::uint32_t m_flags;
    CeWeight m_weight;
};

struct CeRangeKey : CeTrackKey
{
    float m_inputMin;
    float m_inputMax;
    float m_outputMin;
    float m_outputMax;
    CeOffset<const CeCurve> m_easing;
};

// Things that happen when a key is passed.

// Game event, screen and screen flag; the keys of the last two are of type CeWordKey.
struct CeTargetTrack : CeTrack
{
    CeOffset<CeObject> m_target;
    std::int32_t m_screenName; // in place of a target
};

struct CeEventKey : CeTrackKey
{
    std::int32_t m_event; // three names
    std::int32_t m_data;
    std::int32_t m_extra;
};

// The target gets the priority of the current screen.
enum CeScreenAction : std::int32_t
{
    CE_SCREEN_REPLACE = 0,
    CE_SCREEN_OPEN = 1,
    CE_SCREEN_REMOVE = 2,
    CE_SCREEN_RETURN = 3, // as the first two, with the alternative intro and the former focus
    CE_SCREEN_REOPEN = 4,
};

struct CeMovieControlTrack : CeTrack
{
    Ptr32<CeMovie> m_pMovie; // null: its own
};

struct CeMovieControlKey : CeTrackKey
{
    enum Action : std::int32_t
    {
        PAUSE_HERE = 1,
        PAUSE_AT = 2,
        JUMP_TO = 3,
    };

    Action m_action;
    float m_movieTime;
};

// How the time of a track becomes that of the movie or animation that it plays.
enum CeTiming : std::int32_t
{
    CE_TIMING_CLAMP,
    CE_TIMING_LOOP,
    CE_TIMING_SCALE, // to the track's duration
};

struct CeSubMovieTrack : CeTrack
{
    Ptr32<CeMovie> m_pMovie;
    CeTiming m_timing;
    CeWeight m_weight;
    CeOffset<const CeCurve> m_timeCurve;
};

// A challenge of the buttons; the texts are names.
struct QTEDescription
{
    std::int32_t m_kind; // which button
    std::int32_t m_presses;
    std::int32_t m_name;
    std::int32_t m_slowMotion; // the control entity; may be empty, as the screen
    std::int32_t m_failsOnWrongPress;
    std::int32_t m_failsAtWindowEnd;
    std::int32_t m_screen;
    std::int32_t m_screenPriority;
};

struct CeQteTrack : CeTrack
{
    QTEDescription m_description;
    float m_windowStart;
    float m_windowLength;
};
static_assert(sizeof(CeQteTrack) == 72);

// Transforms.

struct CePoseKeyBase : CeTrackKey
{
    Vec3 m_position;
    float m_unused20;
    Quat m_rotation;
};

// Of bone attachments, animated bones and local transforms.
struct CePoseKey : CePoseKeyBase
{
    CeOffset<const CeCurve> m_easing;
};
static_assert(sizeof(CePoseKey) == 44);

struct CeAimTrack : CeTrack
{
    CeOffset<CeTransform> m_target;
    CeWeight m_weight;
};

struct CeAimKey : CePoseKeyBase
{
    static constexpr std::uint32_t Aims = 1;
    static constexpr std::uint32_t HasPosition = 2; // else the way starts where the target is

    Vec3 m_aimOffset;
    float m_unused52;
    CeOffset<const CeTransform> m_aimObject;
    CeOffset<const CeCurve> m_easing;
    std::uint32_t m_flags;
};
static_assert(sizeof(CeAimKey) == 68);

struct CePathTrack : CeTrack
{
    CeOffset<const CeSpline> m_path;
    CeOffset<CeTransform> m_target;
    CeOffset<const CeCurve> m_progressCurve;
    CeWeight m_weight;
    std::uint32_t m_orients;
};

struct CePathKey : CePoseKeyBase
{
    float m_roll; // in radians
    CeOffset<const CeCurve> m_easing;
};

// Keeps the target in a place relative to another object.
struct CeLocalTransformTrack : CeTrack
{
    static constexpr std::uint32_t WritesRotation = 1;
    static constexpr std::uint32_t WritesPosition = 2;
    static constexpr std::uint32_t FullWeight = 4;

    CeOffset<const CeObject> m_reference;
    CeOffset<CeObject> m_target;
    std::uint32_t m_flags;
    CeWeight m_weight;
};

struct CeNoiseTrack : CeTrack
{
    CeOffset<void> m_target;
    CeWeight m_weight;
    std::int32_t m_seed;
    // Bit 0 gives full weight. With it a position is added to, and a rotation replaced; without, the reverse.
    std::uint32_t m_flags;
};

struct CeNoiseKey : CeTrackKey
{
    Vec3 m_base;
    float m_unused20;
    Vec3 m_amplitudes; // of a rotation in radians
    float m_unused36;
    float m_period;
};
static_assert(sizeof(CeNoiseKey) == 44);

// Animations. The pack's load fills their pointers; a track does nothing without them.

struct CeAnimClipTrack : CeTrack
{
    Ptr32<AnimResource> m_pAnim;
    CeWeight m_weight;
    CeOffset<const CeCurve> m_timeCurve;
    CeTiming m_timing;
    CeOffset<CeObject> m_model;
    std::uint32_t m_rootMotionFlags;
};

struct CeAnimPhaseTrack : CeTrack
{
    Ptr32<FacsAnimResource> m_pAnim;
    CeOffset<CeObject> m_model;
    std::uint32_t m_unused40;
    CeWeight m_weight;
    CeOffset<const CeCurve> m_timeCurve;
    std::uint32_t m_loops;
};

// The "CAMANM:" resource: 30 keys a second, which follow it; their value is the field of view in radians.
struct CeCameraAnim
{
    std::uint32_t m_keyCount;

    const KeyTrackKey* GetKeys() const { return reinterpret_cast<const KeyTrackKey*>(this + 1); }
};

struct CeCameraAnimTrack : CeTrack
{
    Ptr32<const CeCameraAnim> m_pAnim;
    CeWeight m_weight;
    CeOffset<const CeCurve> m_timeCurve;
    CeOffset<CeObject> m_camera;
    CeTiming m_timing;
};

// Moves the target as a bone of an animation. The skeleton must be loaded before the package.
struct CeAnimBoneTrack : CeTrack
{
    Ptr32<Skeleton> m_pSkeleton;
    Ptr32<AnimResource> m_pAnim;
    CeWeight m_weight;
    CeOffset<const CeCurve> m_timeCurve;
    std::int32_t m_boneName;
    CeOffset<CeTransform> m_target;
    CeTiming m_timing;
    std::int32_t m_bone; // from the load on; -1: none
};

struct CeBoneAttachTrack : CeTrack
{
    CeWeight m_weight;
    CeOffset<CeObject> m_model;
    std::int32_t m_boneName;
    CeOffset<CeObject> m_attached;
    std::int32_t m_cachedBone; // the game's hook's; -1 at each start
};

struct CeLookAtTrack : CeTrack
{
    CeWeight m_weight;
    CeOffset<CeObject> m_model;
    std::int32_t m_boneNames[2];   // 0: none
    std::int32_t m_cachedBones[2]; // the game's hook's; -1 at each start
};

struct CeLookAtKey : CePoseKeyBase
{
    CeOffset<const CeTransform> m_reference; // the position counts from it
    CeOffset<const CeCurve> m_easing;
};
