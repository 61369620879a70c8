#include "SampleData/Content/Screens.h"

#include "Page.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Formats/LevelData.h"
#include "ScreenSets.h"

void AddFrontEnd(PackWriter& pack)
{
    AddScreenBasics(pack);
    AddArtwork(pack);
    AddTexts(pack);

    FrontEndPackage package;
    AddMainMenus(package);
    AddExtras(package);
    AddChallengePages(package);
    AddOptionPages(package);
    AddPausePages(package);
    AddSystemScreens(package);
    AddOverlays(package);
    package.Write(pack, "menus");
}

void AddMenuRecords(LevelData& globals)
{
    const auto addPickup = [&](const std::string& name, const char* type) -> LevelData::Node&
    { return globals.Add(name).Set("Type", "Pickup").Set("PickupType", type); };

    addPickup("Aldren_Card", "Character").Set("PickupStr", "CHA_ALY_1");
    for (const int number : { 1, 2 })
    {
        const std::string mission = StoryLocations[number - 1].m_pMission;
        globals.Add(Numbered("MissionText_", number))
            .Set("Type", "FrontEndData")
            .Set("Text", mission)
            .Set("Discription", mission + "_DESC")
            .Set("Textid", number);

        const std::string track = Numbered("COL_MUS_TK", number);
        addPickup(track, "MusicTrack")
            .Set("PickupStr", track)
            .Set("WWString", Numbered("Play_Jukebox_", number));
        for (const char* paper : { "DailyAugurist", "Hoofnote" })
        {
            const std::string issue = Numbered(paper + std::string("_"), number);
            addPickup(issue, paper).Set("HeadlineString", issue + "_HEAD").Set("BodyString", issue + "_BODY");
        }
        addPickup(Numbered("Wireless_", number), "ArcanistWireless")
            .Set("WWString", Numbered("WIRELESS_TITLE_", number))
            .Set("AudioEvent", Numbered("Play_Wireless_", number));
    }
}
