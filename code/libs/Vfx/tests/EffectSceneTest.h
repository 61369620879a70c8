#pragma once

#include "Entity/GameEffect.h"
#include "GameSys/EntityFactory.h"
#include "LevelMgr/LevelMgr.h"
#include "Pfx/Pfx.h"
#include "Pfx/PfxEffect.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Formats/EffectData.h"
#include "Vfx/VfxEffectHandle.h"
#include "Vfx/VfxMgr.h"
#include "gfx/Gfx.h"
#include "tests/scene/SceneTest.h"

// A yard with the sample's effects and nobody in it, seen by a camera that the test places.
class EffectSceneTest : public SceneTest
{
protected:
    EffectSceneTest()
    {
        m_yard.Floor(30, 30);
        AddEffects(m_yard.m_pack);
    }

    void TearDown() override
    {
        RenderMgr::GetSettings().m_hdr.m_enabled = true;
        SceneTest::TearDown();
    }

    void EnterYard(const Vec3& camera = { 0, 2, -6 }, const Vec3& target = { 0, 1, 0 })
    {
        Enter(m_yard);
        Look(camera, target);
        RenderMgr::GetSettings().m_hdr.m_enabled = false; // pictures are compared
    }

    static void Look(const Vec3& camera, const Vec3& target)
    {
        RenderMgr::SetProjection(1.2f, Gfx::GetAspectRatio(), 0.1f, 100);
        RenderMgr::SetCameraMatrix(MakeFrame((target - camera).Normalized(), camera));
    }

    // Effects fade in after a load.
    static void Settle() { Run(3.1f); }

    // Of level data that was not made at the load.
    static GameEffect* Spawn(const char* name, const Vec3& position)
    {
        EntityFactory::Create(LevelMgr::FindActiveNamedData(name), nullptr);
        GameEffect* const effect = Find<GameEffect>(name);
        effect->SetPosition(position);
        effect->Start();
        return effect;
    }

    // Until the next step, the records of the particle system may be read.
    static void WaitForThread()
    {
        VfxMgr::WaitUntilIdle();
        VfxMgr::SignalIdle();
    }

    static int CountParticles(const VfxEffectHandle* handle)
    {
        WaitForThread();
        const PfxEmitter* const emitter = handle->m_pEffect ? handle->m_pEffect->m_pFirstEmitter : nullptr;
        return emitter ? emitter->m_particleCount : 0;
    }

    // The most by which a channel differs around a point of the world.
    static int GetChangeAt(const ScreenPicture& a, const ScreenPicture& b, const Vec3& point)
    {
        const RenderCamera& camera = RenderMgr::GetCamera();
        const Vec4 clip = (camera.m_view * camera.m_projection).Transform({ point.x, point.y, point.z, 1 });
        int most = 0;
        for (const float offset : { -0.003f, 0.0f, 0.003f })
        {
            const float x = 0.5f + 0.5f * clip.x / clip.w + offset;
            const float y = 0.5f - 0.5f * clip.y / clip.w;
            for (const int shift : { 0, 8, 16 })
                most = std::max(most, std::abs(static_cast<int>(a.At(x, y) >> shift & 255) -
                                               static_cast<int>(b.At(x, y) >> shift & 255)));
        }
        return most;
    }

    Location m_yard;
};
