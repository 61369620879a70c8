/*
 * Checks the way lights reach a frame: the collection takes over enabled lights as copies and
 * passes over disabled ones. The second test takes the location's global lights out of the
 * resource lookup and puts them back, expecting the same object under the same name.
 */
#include "RenderMgr/src/RenderMgrLocal.h"
#include "RenderMgr/tests/RenderDeviceTest.h"

namespace
{
class RenderLightsDeviceTest : public RenderDeviceTest
{
};
}

TEST_F(RenderLightsDeviceTest, FramesTakeCopiesOfEnabledLights)
{
    RenderSpotLight* const lamp = RenderMgr::CreateSpotLight(HEAP_LOCATION, "lamp");
    RenderMgr::SetSpotLightDefaults(lamp);
    RenderPointLight* const off = RenderMgr::CreatePointLight(HEAP_LOCATION, "off");
    static RenderFrameData frame;
    frame.m_lstDirLights.Init("test", HEAP_MAIN, 4);
    frame.m_lstPointLights.Init("test", HEAP_MAIN, 4);
    frame.m_lstSpotLights.Init("test", HEAP_MAIN, 4);
    frame.m_lstStripLights.Init("test", HEAP_MAIN, 4);

    RenderLights::CollectLightRenderData(frame);
    EXPECT_TRUE(frame.m_lstSpotLights.IsEmpty());
    lamp->m_enabled = true;
    RenderLights::CollectLightRenderData(frame);
    // Both lights are destroyed before the lists are read, so the spot light checked below has to
    // be the frame's own copy and not a pointer to the lamp.
    RenderMgr::DestroySpotLight(lamp);
    RenderMgr::DestroyPointLight(off);
    ASSERT_EQ(frame.m_lstSpotLights.GetCount(), 1);
    EXPECT_EQ(frame.m_lstSpotLights.GetFirst()->m_direction.y, -1);
    EXPECT_TRUE(frame.m_lstPointLights.IsEmpty());
    frame.m_lstSpotLights.Reset();
}

TEST_F(RenderLightsDeviceTest, TheLocationsLightsComeAndGo)
{
    const auto find = [] { return Find<RenderPointLight>(RESTYPE_POINTLIGHT, "g_light1"); };
    RenderPointLight* const light = find();
    EXPECT_TRUE(light);
    RenderMgr::RemoveGlobalLights();
    EXPECT_FALSE(find());
    RenderMgr::AddGlobalLights();
    EXPECT_EQ(find(), light);
}
