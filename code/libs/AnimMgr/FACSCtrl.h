#pragma once

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/FacsAnimResource.h"

#include <cstdint>

// The play head of a facial animation.
struct FacsTrack
{
    FacsAnimResource* m_pFacsAnim; // null: stopped
    std::int32_t m_frameCount;
    float m_phase;
    float m_fraction;
    std::int32_t m_frame;
    std::int32_t m_nextFrame;
    FacsFrame* m_pFrameData;
    FacsFrame* m_pNextFrameData;
    float m_msPerFrame;
    bool m_loop;
    std::int64_t m_startTime; // milliseconds

    // 1 is the last frame.
    void SetPhase(float phase);
};

// Moves a face. Its poses are the frames of an ordinary animation; up to two facial animations say how much
// of each is added to the bones below "FACs_joints_parent". Main thread only.
class FACSCtrl
{
public:
    static constexpr int TrackCount = 2;
    static constexpr int MaxPoses = 97; // further ones are ignored

    // In this order.
    void Reset();
    void SetOutput(AnimOutput* output);
    void SetPoses(AnimResource* poses);
    void Term();

    // A track that does not loop holds its last frame until it is stopped. Other tracks than 0 and 1:
    // nothing.
    void StartTrack(int track, FacsAnimResource* anim, bool loop);
    void StopTrack(int track);
    void PlayTrackAtPhase(FacsAnimResource* anim, float phase); // on track 0
    const FacsTrack& GetTrack(int track) const { return m_tracks[track]; }

    void SetClock(std::int64_t milliseconds);
    // After the body's animation. Leaves the output's bone weights at the face.
    void Update();

    const float* GetWrinkleWeights() const { return m_wrinkleWeights; }

private:
    int GetPoseCount() const;
    bool PoseMovesBone(int bone) const;
    void ResetFaceBones();
    void AddPoses();

    AnimOutput* m_pOutput;
    float* m_pBoneMask;
    AnimCtrl m_posesCtrl;
    std::uint8_t m_poseBones[MaxPoses][AnimOutput::MaxPoseBones]; // those that each pose moves
    FacsTrack m_tracks[TrackCount];
    float m_wrinkleWeights[FacsFrame::WrinkleCount];
    std::int64_t m_clock;
};
