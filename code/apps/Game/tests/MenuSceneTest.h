/*
 * Drives the menus with simulated keys, mouse or pad and reads back what the topmost screen that
 * takes input shows. The device in m_device decides how an action is sent: Choose puts the focus
 * on a named button and accepts it, and both steps end up as a key, a pad button or a click.
 * Actions settle before they return, so the next check reads a finished screen. Buttons and
 * variables are found by the names held in the screen's own table.
 */
#pragma once

#include "Game/Game.h"
#include "GameSys/Input.h"
#include "LevelMgr/SaveMgr.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeScreen.h"
#include "ceFrontEnd/GameEventManager.h"
#include "gfx/Gfx.h"
#include "tests/scene/Machine.h"
#include "tests/scene/SceneTest.h"

#include <algorithm>
#include <stdexcept>
#include <string>
#include <xinput.h>

enum class Device
{
    Keyboard,
    Mouse,
    Pad,
};

// Works the sample game's menus as a player does. Each test begins in the main menu, without a saved game.
class MenuSceneTest : public SceneTest
{
protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        SetFrameTime(50);
        // The save is forgotten between End and Start, so that no running game holds it and the
        // new one starts without it.
        if (SaveMgr::HasSave())
        {
            End();
            ForgetSave();
            Start();
        }
        Step();
        Game::StopGameSide();
        Input::SetLastDevice(InputDevice::KeyboardAndMouse);
        CeFrontEndMgr::DisplayScreen(Screen("FE_MM_SCN"), 0);
        Settle();
    }

    // Needs the main menu with a "Continue" button on top after the restart; otherwise Focus
    // throws. The Accept answers the screen that "Continue" opens.
    void StartAgain()
    {
        Restart();
        Settle();
        Choose("Continue");
        Accept();
        ASSERT_EQ(GetTopScreen(), "FE_MM_SCN");
    }

    static CeScreen* Screen(const char* name) { return CeFrontEndMgr::FindScreen(name); }
    static bool IsShown(const char* name) { return CeFrontEndMgr::IsScreenActive(Screen(name)); }
    // Empty when no screen takes input, which the tests read as a sign that play is under way.
    static std::string GetTopScreen()
    {
        const CeScreen* const screen = CeFrontEndMgr::FindTopInputScreen();
        return screen ? screen->GetName() : "";
    }
    static std::string GetFocus()
    {
        const CeScreen* const screen = CeFrontEndMgr::FindTopInputScreen();
        const CeButton* const button = CeFrontEndMgr::GetFocus(screen);
        return button ? screen->m_pNames->GetText(button->m_name) : "";
    }

    // Finds the text in order: a wide text carried by the value, the text of its id, a narrow text
    // it carries, and last the name of its word. Wide characters are cut to char, so only plain
    // ASCII compares reliably.
    static std::string Read(const CeTextValue& value, const CeScreen& screen)
    {
        const auto& [word, id, text] = value;
        const wchar_t* const wide =
            id == CeTextValue::WideText ? static_cast<const wchar_t*>(text.Get()) : BmpFontMgr::GetText(id);
        if (!wide)
            return text ? static_cast<const char*>(text.Get()) : screen.m_pNames->GetText(word);
        const std::wstring_view shown = BmpFontMgr::ExpandTokens(wide);
        return { shown.begin(), shown.end() };
    }
    // What a text variable shows, of that screen or the top one.
    static std::string GetText(const std::string& variable, const char* screenName = nullptr)
    {
        // Without a screen name some screen must be taking input, since the result is used
        // unchecked.
        const CeScreen* const screen = screenName ? Screen(screenName) : CeFrontEndMgr::FindTopInputScreen();
        for (const CeScreenVar& candidate : CeList(screen->m_pVariables))
            if (screen->m_pNames->GetText(candidate.m_name) == variable)
                return Read(candidate.m_value, *screen);
        return "no such variable";
    }
    // An id without a text and a token without a value show as they are written.
    static void ExpectNoBareIds(const CeScreen* screen)
    {
        for (const CeText& text : CeList(screen->m_pTexts))
        {
            const std::string shown = Read(text.m_text, *screen);
            EXPECT_EQ(shown.find_first_of("_["), shown.npos) << shown << " on " << screen->GetName();
        }
    }
    static bool GetBool(const char* variable)
    {
        bool value = false;
        EXPECT_TRUE(CeFrontEndMgr::GetScreenBool(CeFrontEndMgr::FindTopInputScreen(), variable, &value))
            << variable;
        return value;
    }

    static bool AwaitScreen(const char* name, float seconds = 2)
    {
        return RunUntil([=] { return GetTopScreen() == name; }, seconds);
    }
    static void Settle() { Run(0.3f); }
    // Once the page below has faded, which it does by frames.
    static ScreenPicture TakeMenuPicture(std::string name)
    {
        Step(25);
        if (const CeScreen* const top = CeFrontEndMgr::FindTopInputScreen())
            ExpectNoBareIds(top);
        // "MB:MSGBOXSCN" becomes "MB_MSGBOXSCN"; Windows allows no colon in a file name.
        std::ranges::replace(name, ':', '_');
        return TakePicture("menu " + name);
    }
    // The button stays down for one step. No step follows the release, so the caller has to run
    // on, as Push does by settling.
    static void PressPad(WORD button)
    {
        Machine::SetPadButtons(button, true);
        Step();
        Machine::SetPadButtons(button, false);
    }
    // The mouse has no counterpart for these presses, so with Device::Mouse the key is sent.
    void Push(int key, WORD padButton) const
    {
        if (m_device == Device::Pad)
            PressPad(padButton);
        else
            Press(key);
        Settle();
    }
    // With the mouse this clicks wherever the pointer rests, so Focus has to come first.
    void Accept() const
    {
        m_device == Device::Mouse ? ClickAndSettle(MouseButton::Left) : Push(VK_RETURN, XINPUT_GAMEPAD_A);
    }
    void Back() const
    {
        m_device == Device::Mouse ? ClickAndSettle(MouseButton::Right) : Push(VK_ESCAPE, XINPUT_GAMEPAD_B);
    }
    void Left() const { Push(VK_LEFT, XINPUT_GAMEPAD_DPAD_LEFT); }
    void Right() const { Push(VK_RIGHT, XINPUT_GAMEPAD_DPAD_RIGHT); }
    void Down() const { Push(VK_DOWN, XINPUT_GAMEPAD_DPAD_DOWN); }
    void Pause() const { Push(VK_ESCAPE, XINPUT_GAMEPAD_START); }

    // Keyboard and pad only go down, at most 13 times, so a button above the focus is reached only
    // if the list goes round. The final check holds for the mouse too and throws, which ends the
    // test instead of accepting a wrong button.
    void Focus(const std::string& button) const
    {
        if (m_device == Device::Mouse)
            PointAtButton(button);
        for (int step = 0; m_device != Device::Mouse && step < 13 && GetFocus() != button; ++step)
            Down();
        if (GetFocus() != button)
            throw std::runtime_error("\"" + button + "\" cannot be reached on " + GetTopScreen());
    }
    void Choose(const std::string& button) const
    {
        Focus(button);
        Accept();
    }
    void ChooseInTurn(std::initializer_list<const char*> buttons) const
    {
        for (const char* button : buttons)
            Choose(button);
    }

    // Setting this does not plug in a pad; a test calls Machine::ConnectPad as well.
    Device m_device = Device::Keyboard;

private:
    static void ClickAndSettle(MouseButton button)
    {
        Click(button);
        Settle();
    }

    // Positions count from the middle of the screen with y upwards, 12.8 units to the width. At an
    // aspect ratio of 1.6 a button at (3.2, 3.2) is pointed at from (0.76, 0.1) and then (0.75,
    // 0.1), so the pointer moves even if it was there. An unknown name moves nothing.
    static void PointAtButton(const std::string& name)
    {
        const CeScreen* const screen = CeFrontEndMgr::FindTopInputScreen();
        for (const CeButton& button : CeList(screen->m_pButtons))
            if (screen->m_pNames->GetText(button.m_name) == name)
                for (const float beside : { 0.01f, 0.0f }) // it may rest there already
                {
                    PointAt(0.5f + button.m_position.x / 12.8f + beside,
                            0.5f - button.m_position.y / 12.8f * Gfx::GetAspectRatio());
                    Step(2);
                }
    }
};
