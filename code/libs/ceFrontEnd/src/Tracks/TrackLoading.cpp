/*
 * Tells the stored block, for each kind of track, which memory the record's own offsets and
 * pointers lead to. The overloads of LoadFields run last in Load, when the record is claimed and
 * its keys are resolved. Plain values are marked with their size and use, objects and curves are
 * expected as whole records, movies are resolved and resources are checked against their type. The
 * sizes have to match what the update functions read and write, so a change there needs one here.
 */
#include "TrackLoading.h"

#include "AnimMgr/AnimResource.h"
#include "AnimMgr/FacsAnimResource.h"
#include "AnimMgr/Skeleton.h"

#include <cstring>

namespace
{
// Null is none.
void MarkField(CeStoredBlock& block, const void* field, std::size_t size,
               CeStoredBlock::Use use = CeStoredBlock::WRITTEN)
{
    if (field)
        block.Mark(field, size, use);
}

// Types that are not listed count as 32-bit values. The three Euler types share one record, which
// is expected as a whole whichever angle is used.
void MarkDrivenField(CeStoredBlock& block, const void* field, CeValueType type, CeStoredBlock::Use use)
{
    switch (type)
    {
    case CE_VALUE_BYTE:
        return MarkField(block, field, 1, use);
    case CE_VALUE_VEC3:
        return MarkField(block, field, sizeof(Vec3), use);
    case CE_VALUE_QUAT:
        return MarkField(block, field, sizeof(Quat), use);
    case CE_VALUE_EULER_X:
    case CE_VALUE_EULER_Y:
    case CE_VALUE_EULER_Z:
        return block.Expect(static_cast<const CeEulerRecord*>(field));
    case CE_VALUE_TEXT:
        // The whole value must be markable for reading before its pointer is looked at.
        if (const auto* text = static_cast<const CeTextValue*>(field);
            text && block.Mark(text, sizeof *text, CeStoredBlock::READ))
        {
            // Stops short of m_pText, so that the pointer gets its own use and is not marked as
            // plain written data.
            block.Mark(text, offsetof(CeTextValue, m_pText), use);
            block.Mark(&text->m_pText, sizeof text->m_pText, CeStoredBlock::TEXT_POINTER);
            // A stored text value has to come with a null pointer.
            block.Require(!text->m_pText);
        }
        return;
    default:
        return MarkField(block, field, sizeof(std::uint32_t), use);
    }
}

// The first bone with exactly this name, or -1. A null skeleton or name ends the loop before
// either is read.
int FindBone(const Skeleton* skeleton, const char* name)
{
    for (int bone = 0; skeleton && name && bone < skeleton->m_boneCount; ++bone)
        if (strcmp(skeleton->m_pBones[bone].m_name, name) == 0)
            return bone;
    return -1;
}
}

void LoadFields(CeStoredBlock& block, CeValueTrack& track, CeMovie&)
{
    const void* const target = track.m_target.From(&track);
    switch (track.m_kind)
    {
    // A rotation track targets a whole object, while the other kinds here target a bare field.
    case CE_TRACK_ROTATION:
        return block.Expect(static_cast<const CeObject*>(target));
    case CE_TRACK_VEC3:
        return MarkField(block, target, sizeof(Vec3));
    case CE_TRACK_VEC4:
        return MarkField(block, target, sizeof(Vec4));
    // Colours, floats and Bezier floats share this case: a colour takes four bytes too.
    default:
        return MarkField(block, target, sizeof(float));
    }
}

void LoadFields(CeStoredBlock& block, CeEulerTrack& track, CeMovie&)
{
    block.Expect(static_cast<const CeEulerRecord*>(track.m_target.From(&track)));
}

void LoadFields(CeStoredBlock& block, CeIntTrack& track, CeMovie&)
{
    // Exactly 1 selects a byte, and any other value means four. TrackInt must not write more than
    // is marked here.
    MarkField(block, track.m_target.From(&track), track.m_isByte == 1 ? 1 : sizeof(std::int32_t));
}

void LoadFields(CeStoredBlock& block, CeStepTrack& track, CeMovie&)
{
    MarkField(block, track.m_target.From(&track), sizeof(std::int32_t));
}

void LoadFields(CeStoredBlock& block, CeDrivenTrack& track, CeMovie&)
{
    // The source is only read, so it may be a field that must not be written.
    MarkDrivenField(block, track.m_source.From(&track), track.m_sourceType, CeStoredBlock::READ);
    MarkDrivenField(block, track.m_destination.From(&track), track.m_destinationType, CeStoredBlock::WRITTEN);
}

void LoadFields(CeStoredBlock& block, CeTargetTrack& track, CeMovie&)
{
    block.Expect(track.m_target.From(&track));
}

void LoadFields(CeStoredBlock& block, CeMovieControlTrack& track, CeMovie&)
{
    block.Resolve(track.m_pMovie);
}

void LoadFields(CeStoredBlock& block, CeSubMovieTrack& track, CeMovie&)
{
    // Resolved before NestingEnds or StartNested can follow the pointer.
    block.Resolve(track.m_pMovie);
}

void LoadFields(CeStoredBlock& block, CeAimTrack& track, CeMovie&)
{
    MarkField(block, track.m_target.From(&track), sizeof(CeTransform));
}

void LoadFields(CeStoredBlock& block, CePathTrack& track, CeMovie&)
{
    block.Expect(track.m_path.From(&track));
    block.Expect(track.m_progressCurve.From(&track));
    // Marks the whole transform, although a path that does not orient its target writes just the
    // position.
    MarkField(block, track.m_target.From(&track), sizeof(CeTransform));
}

void LoadFields(CeStoredBlock& block, CeLocalTransformTrack& track, CeMovie&)
{
    block.Expect(track.m_reference.From(&track));
    block.Expect(track.m_target.From(&track));
}

void LoadFields(CeStoredBlock& block, CeNoiseTrack& track, CeMovie&)
{
    // These sizes match the casts in TrackRotationNoise and TrackPositionNoise, which take the
    // untyped target as a Quat or a Vec3.
    MarkField(block, track.m_target.From(&track),
              track.m_kind == CE_TRACK_ROTATION_NOISE ? sizeof(Quat) : sizeof(Vec3));
}

void LoadFields(CeStoredBlock& block, CeAnimClipTrack& track, CeMovie&)
{
    block.CheckReference(track.m_pAnim, RESTYPE_ANIM);
}

void LoadFields(CeStoredBlock& block, CeAnimPhaseTrack& track, CeMovie&)
{
    block.CheckReference(track.m_pAnim, RESTYPE_FACSANIM);
}

void LoadFields(CeStoredBlock& block, CeCameraAnimTrack& track, CeMovie&)
{
    block.Expect(track.m_camera.From(&track));
    const std::uint32_t size = block.CheckReference(track.m_pAnim, RESTYPE_CAMERAANIM);
    // The count is read from the resource, so it is held against the room behind the header. With
    // a header of 16 bytes and keys of 32, a size of 80 has room for two keys, and a count of 3
    // drops the animation.
    if (track.m_pAnim && track.m_pAnim->m_keyCount > (size - sizeof(CeCameraAnim)) / sizeof(KeyTrackKey))
        track.m_pAnim = nullptr;
}

void LoadFields(CeStoredBlock& block, CeAnimBoneTrack& track, CeMovie& movie)
{
    block.CheckReference(track.m_pSkeleton, RESTYPE_SKEL);
    block.CheckReference(track.m_pAnim, RESTYPE_ANIM);
    MarkField(block, track.m_target.From(&track), sizeof(CeTransform));
    // The name is looked up once, at load, and kept as an index. The skeleton must have been
    // checked by then, and the movie's names must be ready before its tracks load. The index is -1
    // if the skeleton or bone is missing.
    track.m_bone = FindBone(track.m_pSkeleton, movie.m_pNames->GetText(track.m_boneName));
}

void LoadFields(CeStoredBlock& block, CeBoneAttachTrack& track, CeMovie&)
{
    block.Expect(track.m_attached.From(&track));
}

// The offset counts from the key and not from the track, just as TrackAimTransform follows it.
void LoadFields(CeStoredBlock& block, CeAimKey& key)
{
    MarkField(block, key.m_aimObject.From(&key), sizeof(CeTransform), CeStoredBlock::READ);
}

void LoadFields(CeStoredBlock& block, CeLookAtKey& key)
{
    MarkField(block, key.m_reference.From(&key), sizeof(CeTransform), CeStoredBlock::READ);
}
