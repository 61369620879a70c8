/*
 * Sets up a device, heaps, data managers and the renderer once for a whole suite, and takes them
 * down in turn. Tests put content into a PackWriter, load it with LoadPack, which runs the
 * registered handlers, and then get the resources by name with Find.
 */
#pragma once

#include "AnimMgr/AnimHandlers.h"
#include "RenderMgr/RenderMgr.h"
#include "SampleData/Formats/PackWriter.h"
#include "gfx/RenderTargets.h"
#include "gfx/tests/GfxDeviceTest.h"
#include "tests/support/Ground.h"
#include "tests/support/TestFolder.h"

// Tests of the renderer with data out of packs, on a real device. Name such suites ...DeviceTest.
class RenderDeviceTest : public GfxDeviceTest
{
protected:
    static void SetUpTestSuite()
    {
        // Installed before the base class starts; the tear-down replaces the hooks with empty ones
        // after the base class has finished.
        RenderTargets::InstallHooks();
        GfxDeviceTest::SetUpTestSuite();
        MemMgr::CreateHeap(8 << 20, HEAP_LOCATION_BIN, "LOCATION BIN HEAP");
        MemMgr::CreateHeap(4 << 20, HEAP_LOCATION, "LOCATION HEAP");
        MemMgr::CreateHeap(4 << 20, HEAP_MISSION, "MISSION HEAP");
        MemMgr::CreateHeap(4 << 20, HEAP_MAIN1, "MAIN1 HEAP");
        StartDataManagers();
        AnimHandlers::Register();
        // The handlers must be known before the first pack is loaded, or its meshes, textures and
        // shaders wouldn't reach the renderer.
        StreamMgr::RegisterLoadCallback(RESTYPE_MESH, RenderMgr::OnMeshLoad);
        StreamMgr::RegisterLoadCallback(RESTYPE_TEXTURE, RenderMgr::OnTextureLoad);
        StreamMgr::RegisterLoadCallback(RESTYPE_SHADER, RenderMgr::OnShaderSetLoad);
        StreamMgr::RegisterUnloadCallback(RESTYPE_MESH, RenderMgr::OnMeshUnload);
        StreamMgr::RegisterUnloadCallback(RESTYPE_TEXTURE, RenderMgr::OnTextureUnload);
        StreamMgr::RegisterUnloadCallback(RESTYPE_SHADER, RenderMgr::OnShaderSetUnload);
        RenderMgr::Init();
    }

    static void TearDownTestSuite()
    {
        RenderMgr::Shutdown();
        StopDataManagers();
        // Checked after the renderer and the data managers have stopped, so whatever is still in
        // these heaps was left behind by the suite and fails it.
        EXPECT_EQ(MemMgr::GetUsed(HEAP_LOCATION), 0u);
        EXPECT_EQ(MemMgr::GetUsed(HEAP_LOCATION_BIN), 0u);
        GfxDeviceTest::TearDownTestSuite();
        Gfx::SetRenderTargetHooks({ NullFunc, NullFunc, NullFunc, NullFunc, NullFunc, NullFunc });
    }

    // As a location's data.
    static StreamPack* LoadPack(const PackWriter& pack)
    {
        const TestFolder folder;
        // This heap makes the load handlers choose HEAP_LOCATION for what they create, which is
        // why the tear-down checks both.
        return StreamMgr::LoadFile(folder.Write("test.bin", pack.Write()).c_str(), 0, HEAP_LOCATION_BIN);
    }

    template<class Resource>
    static Resource* Find(GDBResType type, const char* name)
    {
        return GameDB::FindData<Resource>(type, name);
    }
};
