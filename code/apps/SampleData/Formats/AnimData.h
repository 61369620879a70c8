#pragma once

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimKeyCodecs.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/WrinkleAnim.h"
#include "SampleData/Formats/PackWriter.h"

#include <array>
#include <map>
#include <string>
#include <vector>

// Where the frames of an animation go that are not in its first block. `m_pPack` is saved, not compressed, as
// "LOCATION_anim.bin". Without one, all frames lie in the resource.
struct AnimStream
{
    PackWriter* m_pPack = nullptr;
    int m_framesPerBlock = 30;
};

// Writes "ANM:" resources:
//
//     AnimData wave = { .m_frames = { skeleton.GetRestPose(), raisedArm }, .m_cyclic = true };
//     wave.Write(pack, "wave");
struct AnimData
{
    // Translations count from the place at rest. For an animation that is added to others, rotations too.
    std::vector<std::vector<BoneLocal>> m_frames;
    bool m_cyclic = false;     // the last frame leads into the first
    int m_rootBone = -1;       // its way is taken out of the pose, as root motion
    RootMotion m_rootEnd = {}; // where it stands after a cycle; else the last frame counts
    float m_framesPerSecond = 30;
    AnimKeyFormat m_format = ANIMKEY_XYZ_48;

    void Write(PackWriter& pack, const std::string& name, const AnimStream& stream = {}) const;
};

// Writes "FACSANIM:" resources.
struct FacsAnimData
{
    struct Frame
    {
        std::map<int, float> m_poseWeights; // by the frames of a poses animation
        std::array<float, 8> m_wrinkleWeights = {};
    };

    std::vector<Frame> m_frames;
    int m_framesPerSecond = 30;
    int m_startOffset = 0; // milliseconds

    void Write(PackWriter& pack, const std::string& name, const AnimStream& stream = {}) const;
};

// A "WRNKANM:" resource, of 30 frames a second. The pitch of the bone adds to the first value.
void AddWrinkleAnim(PackWriter& pack, const std::string& name, const std::vector<WrinkleRecord>& frames,
                    int bone = -1);
