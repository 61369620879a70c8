#pragma once

#include "AnimMgr/AnimHandlers.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/SkeletonData.h"
#include "gfx/Gfx.h"
#include "tests/support/DataTest.h"
#include "tests/support/Near.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestSupport.h"

#include <cmath>

static inline Quat Turn(const Vec3& axis, float degrees) // not the figures' own, which is a matrix
{
    return QuatFromAxisAngle(axis, degrees * DegreesToRadians);
}

// The animation manager on a pack that the test fills, with a skeleton "rig" of three bones on each other.
class AnimTest : public DataTest
{
protected:
    enum RigBone
    {
        ROOT,
        BODY,
        TIP,
    };

    void SetUp() override
    {
        DataTest::SetUp();
        AnimHandlers::Register();
        AnimMgr::Init();
        m_rig.Add("Root", "", {}).Add("Body", "Root", { 0, 1, 0 }).Add("Tip", "Body", { 0, 2, 0 });
    }

    void TearDown() override
    {
        for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ANIMMGR_OBJ))
            static_cast<AnimObj*>(entry.m_pData)->Release();
        AnimMgr::Shutdown();
        DataTest::TearDown();
    }

    // In which the body slides along x, evenly from one place to another.
    AnimData MakeSlide(float from, float to, int frames = 30) const
    {
        AnimData anim = { .m_format = ANIMKEY_FLOAT32X4 };
        for (int frame = 0; frame < frames; ++frame)
        {
            anim.m_frames.push_back(m_rig.GetRestPose());
            anim.m_frames.back()[BODY].m_translation.x =
                std::lerp(from, to, frame / std::max(frames - 1.0f, 1.0f));
        }
        return anim;
    }

    // A cycle of a second in which the root moves so far along x.
    AnimData MakeWalk(float distance) const
    {
        AnimData anim = MakeSlide(0, 0);
        anim.m_cyclic = true;
        anim.m_rootBone = ROOT;
        anim.m_rootEnd.m_translation.x = distance;
        for (int frame = 0; frame < 30; ++frame)
            anim.m_frames[frame][ROOT].m_translation.x = distance * frame / 30;
        return anim;
    }

    // Animations "0", "1" and so on, of a second, that hold the body at that x.
    void AddHolds(int count)
    {
        for (int x = 0; x < count; ++x)
            MakeSlide(x, x).Write(m_pack, std::to_string(x));
    }

    void Load()
    {
        m_rig.Write(m_pack, "rig");
        m_pLoaded =
            StreamMgr::LoadFile(m_folder.Write("test.bin", m_pack.Write()).c_str(), 0, HEAP_LOCATION_BIN);
        ASSERT_TRUE(m_pLoaded);
    }

    template<class Resource>
    static Resource* Find(GDBResType type, const char* name)
    {
        return GameDB::FindData<Resource>(type, name);
    }
    static Skeleton* GetRig() { return Find<Skeleton>(RESTYPE_SKEL, "rig"); }

    // One frame, up to where bones can be read.
    void Step(int milliseconds)
    {
        ++frameCounter;
        m_time += milliseconds;
        StreamAnimMgr::Update();
        AnimMgr::Update(m_time, milliseconds, m_time);
        AnimMgr::UpdateTransforms(m_time);
    }

    static Vec3 GetJoint(const AnimObj* object, int bone)
    {
        Matrix44 matrix;
        object->GetBoneMatrix(&matrix, bone);
        return matrix.GetTranslation();
    }

    const TestFolder m_folder;
    PackWriter m_pack;
    SkeletonData m_rig;
    StreamPack* m_pLoaded = nullptr;
    std::int64_t m_time = 0;
};
