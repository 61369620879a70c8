/*
 * Gives each test a front end with fresh input, fonts, events and notes, and takes it down again
 * afterwards. A test builds its screens in m_package and other resources in m_pack; Load then
 * writes the package into the pack and loads that, so changes made later have no effect. Show and
 * Play translate written records into loaded ones through Loaded, and a test must do the same to
 * see what became of a field. Time comes only from a clock that Step advances, which Wait and Look
 * build upon.
 */
#pragma once

#include "GameSys/Input.h"
#include "GameSys/src/InputLocal.h"
#include "RenderMgr/tests/RenderDeviceTest.h"
#include "SampleData/Formats/FontData.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeFrontEndHooks.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "ceFrontEnd/GameEventManager.h"

#include <string>

// Tests of the front end with a package of their own: write into m_package and m_pack, Load, then Step.
// The event "Note" adds its data to s_notes.
class FrontEndDeviceTest : public RenderDeviceTest, protected CeFrontEndMgr
{
protected:
    // Loading and unloading are dispatched by resource type, so the handlers must be known before
    // the first pack is loaded.
    static void SetUpTestSuite()
    {
        RenderDeviceTest::SetUpTestSuite();
        Handle(RESTYPE_FRONTEND, CePackage::OnLoad, CePackage::OnUnload);
        Handle(RESTYPE_BMPFONT, BmpFontMgr::OnFontLoad, BmpFontMgr::OnFontUnload);
        Handle(RESTYPE_PLATIMGBUT, BmpFontMgr::OnButtonImagesLoad, BmpFontMgr::OnButtonImagesUnload);
        Handle(RESTYPE_HAL9000, BmpFontMgr::OnStringTableLoad, BmpFontMgr::OnStringTableUnload);
    }

    static void Handle(GDBResType type, StreamMgr::Callback load, StreamMgr::Callback unload)
    {
        StreamMgr::RegisterLoadCallback(type, load);
        StreamMgr::RegisterUnloadCallback(type, unload);
    }

    void SetUp() override
    {
        g_inputState = {};
        Input::InitDefaults();
        Input::SetContext(INPUT_CONTEXT_MENU);
        Input::SetLastDevice(InputDevice::KeyboardAndMouse);
        BmpFontMgr::Init();
        CeFrontEndMgr::Init(BmpFontMgr::GetTextByName);
        s_notes.clear();
        // Data may be null, which must not be appended to a string.
        GameEventManager::Register("Note", [](const char* data, CeScreen*) { s_notes += data ? data : ""; });
        AddScreenBasics(m_pack);
    }

    void TearDown() override
    {
        // Comes first, because the unload callbacks belong to the managers that are shut down
        // next.
        Unload();
        CeFrontEndMgr::Shutdown();
        GameEventManager::Shutdown();
        BmpFontMgr::Shutdown();
    }

    void Load()
    {
        m_package.Write(m_pack, "test");
        m_pLoaded = LoadPack(m_pack);
        // A failed assertion leaves only Load; the test itself runs on.
        ASSERT_NE(m_pLoaded, nullptr);
    }
    void Unload()
    {
        // The pointer is cleared on the way, so TearDown does nothing more after a test has
        // unloaded by itself.
        if (m_pLoaded)
            StreamMgr::Unload(std::exchange(m_pLoaded, nullptr));
    }

    // What has become of a record or field of m_package.
    template<class T>
    T* Loaded(T* written) const
    {
        // The loaded resource keeps the layout of the written one, so a record 64 bytes into the
        // package is found 64 bytes into the resource. Call it only after Load.
        return reinterpret_cast<T*>(Find<char>(RESTYPE_FRONTEND, "test") + m_package.GetOffset(written));
    }
    bool Show(const ScreenWriter& screen, int priority = 0) const
    {
        return DisplayScreen(Loaded(screen.Get()), priority);
    }
    CePlayingMovie* Play(const MovieWriter& movie, int flags = CE_PLAY_ONCE) const
    {
        return PlayMovie(Loaded(movie.Get()), flags, 0, false, nullptr);
    }

    // One frame, in which the controls stay as they are.
    void Step(int milliseconds = 20, float gameSeconds = -1)
    {
        CeFrontEndMgr::Update(m_clock += milliseconds, gameSeconds);
        ++frameCounter;
        // Copied after the update, so that a key set before Step counts as newly pressed for one
        // frame and as held from then on.
        g_inputState.m_keyboard[PREVIOUS_FRAME] = g_inputState.m_keyboard[CURRENT_FRAME];
        g_inputState.m_pads[PREVIOUS_FRAME][0] = g_inputState.m_pads[CURRENT_FRAME][0];
    }
    void Wait(int milliseconds)
    {
        // Rounds up to whole frames: 50 takes three steps, 60 milliseconds.
        for (; milliseconds > 0; milliseconds -= 20)
            Step();
    }

    // Steps a frame and draws it; `check` may read its pixels.
    template<class Check>
    void Look(Check check)
    {
        Step();
        RunFrame([] { CeFrontEndRender::Draw(nullptr); }, check);
    }

    static std::string TakeNotes() { return std::exchange(s_notes, ""); }

    static inline std::string s_notes;
    FrontEndPackage m_package;
    PackWriter m_pack;

private:
    StreamPack* m_pLoaded = nullptr;
    std::int64_t m_clock = 0;
};
