/*
 * Loads a track as the record type of its kind, in steps common to the kinds. Load claims the
 * bytes behind the common head, resolves the keys through LoadKey, then expects the optional
 * fields that the type turns out to have. What is special to a type is left to its overload of
 * LoadFields.
 */
#pragma once

#include "ceFrontEnd/src/CeStoredBlock.h"

// What the kinds of track do when their package is loaded.

// For the fields that only some kinds have; these kinds have none.
inline void LoadFields(CeStoredBlock&, CeTrack&, CeMovie&) {}
// Derived types without an overload of their own end up in these two through their base, with no
// error. A new type with offsets or pointers therefore needs its own overload below.
inline void LoadFields(CeStoredBlock&, CeTrackKey&) {}

void LoadFields(CeStoredBlock& block, CeValueTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeEulerTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeIntTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeStepTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeDrivenTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeTargetTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeMovieControlTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeSubMovieTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeAimTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CePathTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeLocalTransformTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeNoiseTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeAnimClipTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeAnimPhaseTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeCameraAnimTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeAnimBoneTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeBoneAttachTrack& track, CeMovie& movie);
void LoadFields(CeStoredBlock& block, CeAimKey& key);
void LoadFields(CeStoredBlock& block, CeLookAtKey& key);

template<class Key>
void LoadKey(CeStoredBlock& block, Key& key)
{
    block.Protect(key);
    // KeySpan makes the same test, so a key type gets easing by having the field.
    if constexpr (requires { key.m_easing; })
        block.Expect(key.m_easing.From(&key));
    LoadFields(block, key);
}

// Of a track whose common head is claimed.
template<class Track, class Key = CeTrackKey>
void Load(CeStoredBlock& block, CeTrack& head, CeMovie& movie)
{
    // The claim has to come before the cast, as the fields behind the head may be read only once
    // their bytes belong to this track. On failure nothing beyond the head is touched.
    if (!block.ClaimBytes(&head + 1, sizeof(Track) - sizeof head))
        return;
    Track& track = static_cast<Track&>(head);
    block.Protect(track);
    // Key has to be the type that the kind's update casts its keys to. The default suits kinds
    // whose keys carry just the common part.
    block.ResolveList<Key>(track.m_pKeys, LoadKey<Key>);
    if constexpr (requires { track.m_weight; })
        if (track.m_weight.m_bytes != CeWeightOfMovie.m_bytes)
            block.Expect(track.m_weight.From(&track));
    // Found by field name at compile time, so renaming the field in a record drops this step
    // without an error.
    if constexpr (requires { track.m_timeCurve; })
        block.Expect(track.m_timeCurve.From(&track));
    if constexpr (requires { track.m_model; })
        block.Expect(track.m_model.From(&track));
    LoadFields(block, track, movie);
}
