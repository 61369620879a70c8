// The options. The main menu and the pause menu share all pages but that of the graphics.
#include "Page.h"
#include "ScreenSets.h"

namespace
{
// Returned so that the caller can add rows; moreRows only makes the sheet taller for them. The
// heading and four rows take 1.15 + 4 * 0.48 = 3.07 of the 3.45, which leaves 0.38 free below.
Page MakeOverview(FrontEndPackage& package, const char* name, const char* event, int moreRows)
{
    Page page(package, name);
    page.Panel("Options", 5, 3.45f + moreRows * Page::RowHeight);
    page.Choice("Game").Open("PM_OPTGAM_SCN");
    page.Choice("Sound").Open("PM_OPTAUD_SCN");
    page.Choice("Controls").Fire(event, "ShowController");
    page.Choice("Change keys").Open("PM_OPTCON_SCN");
    page.Back().Close();
    return page;
}

// The height is fixed before the rows exist, so the caller must add as many as it passes: 6 rows
// make 1.55 + 2.88 = 4.43, with 0.4 free under the last.
Page MakeSettingsPage(FrontEndPackage& package, const char* name, const char* heading, int rows)
{
    Page page(package, name);
    page.Panel(heading, 7.6f, 1.55f + rows * Page::RowHeight, "KEYS_OPTIONS");
    page.OnIntro().Fire(StartMenu, "SetScreenData");
    page.Back().Close().Fire(StartMenu, "SaveGameSetting");
    return page;
}

void AddGamePage(FrontEndPackage& package)
{
    Page page = MakeSettingsPage(package, "PM_OPTGAM_SCN", "Game", 6);
    page.Slider("Look speed", "SensitivityFloat");
    // The variable runs against the label: "On" is shown while INVERT_BOOL is false.
    page.Switch("Invert looking", "INVERT_BOOL", false);
    page.Stepper("Help with aiming", "AimType", PauseMenu, "ChangeAimMode-", "ChangeAimMode+");
    // Acts on the row made last, so it has to follow the stepper directly. The row and its two
    // arrows work while NoAim is false.
    page.EnableIf("NoAim", false);
    page.Switch("Subtitles", "SubBool");
    page.Slider("Brightness", "BrightnessFloat");
    page.Choice("Reset brightness").Fire(PauseMenu, "ResetBrightness");
}

void AddSoundPage(FrontEndPackage& package)
{
    Page page = MakeSettingsPage(package, "PM_OPTAUD_SCN", "Sound", 5);
    page.Slider("Music", "MusicVolume");
    page.Slider("Speech", "SpeechVolume");
    page.Slider("Effects", "SfxVolume");
    page.Stepper("Speakers", "SpeakerMode", StartMenu, "ChangeSpeakerMode-", "ChangeSpeakerMode");
    page.Choice("Reset volumes").Fire(PauseMenu, "ResetAudio");
}

void AddKeysPage(FrontEndPackage& package)
{
    // The order is that on the page, while the number ties a row to its key: Forward reads nKey3,
    // sends 3 to KeyMenu and shows its hint by Key3. Rows may change places, but must keep their
    // numbers.
    constexpr struct
    {
        int m_number;
        const char* m_pLabel;
    } Rows[] = { { 3, "Forward" },     { 4, "Back" }, { 1, "Left" },
                 { 2, "Right" },       { 5, "Cast" }, { 10, "Aim" },
                 { 7, "Shield" },      { 6, "Dash" }, { 8, "Cover and sprint" },
                 { 9, "Show the way" } };
    Page page(package, "PM_OPTCON_SCN");
    page.Panel("Change keys", 7.6f, 6.1f, "KEYS_REBIND");
    // Place and width are those Panel has just set; only the row height differs, so this must come
    // after it. Eleven rows of 0.4 end at -2.35, which leaves 0.55 of the sheet for the paragraph.
    page.MoveTo({ 0, 2.05f }, 6.7f, 0.4f);
    for (const auto& [number, label] : Rows)
    {
        page.Setting(label, Numbered("nKey", number)).Fire("KeyMenu", std::to_string(number));
        page.LastRow()
            .Text({}, "Press a key", Art::Font(Art::SMALL))
            .Colour(ScreenColour(Art::Gold))
            .ShownIf(Numbered("Key", number));
    }
    page.Choice("Reset keys").Fire("KeyMenu", "ResetKEYS").Fire("KeyMenu", "Init");
    page.Paragraph("The keys 1 to 6 always choose a spell.", 1, Art::SMALL).Colour(ScreenColour(Art::Mist));
    page.OnIntro().Fire("KeyMenu", "Init");
    page.Back().Close().Fire("KeyMenu", "SnapShot").Fire(StartMenu, "SaveGameSetting");
}

void AddGraphicsPages(FrontEndPackage& package)
{
    Page page(package, "FE_GRAPHICS");
    page.Panel("Graphics", 7.6f, 3.1f, "KEYS_OPTIONS");
    page.Stepper("Quality", "Quality", StartMenu, "QualityChanged", "QualityChanged-");
    page.Stepper("Resolution", "Resolution", StartMenu, "ResolutionChanged-", "ResolutionChanged");
    page.Paragraph("A new resolution is tried when you leave this page.", 2).Colour(ScreenColour(Art::Mist));
    page.OnIntro().Fire(StartMenu, "InitGFX");
    page.Back().Close().Fire(StartMenu, "ExitGFX");

    // Times both the fuse and the refusal. The 15 in the text of the box is written out, so the
    // two must be changed together.
    constexpr float Patience = 15;
    Page box = MakeBox(package, "FE_ReturnToPC15Sec", "Keep this resolution?",
                       "Without an answer, the former one comes back in 15 seconds.");
    const ObjectWriter fuse = box.Sprite({ 0, -0.25f }, { 4, 0.04f }).Colour(ScreenColour(Art::Gold));
    box.OnIntro().Animate(&fuse->m_size.x, { { 0, 4 }, { Patience, 0 } });
    box.Choice("Keep it").Close().Fire(StartMenu, "SaveGFX");
    // The row, the back key and the end of the time all refuse in the same way.
    for (MovieWriter refusal : { box.Choice("Go back"), box.Back(), box.OnIntro().At(Patience) })
        refusal.Close().Fire(StartMenu, "PanicGFX");
    // Has to stay after the loop, whose list makes "Go back" the last row.
    box.FocusFirst(box.LastRow()); // who sees nothing may press anything
}
}

Page MakeControlsPage(FrontEndPackage& package, const char* name)
{
    Page page(package, name);
    page.Panel("Controls", 8.4f, 5.5f);
    page.Fact("Walk", "HELP_WALK");
    page.Fact("Look around", "HELP_LOOK");
    page.Fact("Cast a spell", "HELP_CAST");
    page.Fact("Aim (hold)", "HELP_AIM");
    page.Fact("Choose a spell", "HELP_CHOOSE");
    page.Fact("Shield (hold)", "HELP_SHIELD");
    page.Fact("Dash (once learnt)", "HELP_DASH");
    page.Fact("Take cover, use; sprint (hold)", "HELP_COVER");
    page.Fact("Show the way (hold)", "HELP_WAY");
    page.Fact("Pause", "HELP_PAUSE");
    page.TakeRoom(0.15f);
    return page;
}

void AddOptionPages(FrontEndPackage& package)
{
    MakeOverview(package, "FE_OPTIONS", StartMenu, 1).Choice("Graphics").Open("FE_GRAPHICS");
    MakeOverview(package, "PM_OPT_MAIN_SCN", PauseMenu, 0);
    AddGamePage(package);
    AddSoundPage(package);
    AddKeysPage(package);
    AddGraphicsPages(package);
    for (const char* name : { "FE_CC_SCN", "PM_CC_SCN" })
    {
        Page page = MakeControlsPage(package, name);
        page.Choice("Back").Close();
        page.Back().Close();
    }
}
