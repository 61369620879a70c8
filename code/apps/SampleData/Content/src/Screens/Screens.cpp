/*
 * Fills a pack with the whole front end, and level data with the records of missions and finds.
 * AddFrontEnd puts basics, artwork and texts straight into the pack, while the pages gather in one
 * local package that is written last, as "menus"; a page added after that would be left out.
 * AddMenuRecords works on its own and meets the rest only through text ids, which Texts.cpp has to
 * supply.
 */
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
    AddStoryMovies(package);
    package.Write(pack, "menus");
}

void AddMenuRecords(LevelData& globals)
{
    // Chapter 2 has one card, so its second place is null; the loop below skips it.
    constexpr const char* Cards[][2] = { { "CHA_ALY_1", "CHA_ALY_2" }, { "CHA_VIL_1" } };
    for (const int chapter : { 1, 2 })
    {
        const std::string mission = StoryLocations[chapter - 1].m_pMission;
        globals.Add(Numbered("MissionText_", chapter))
            .Set("Type", "FrontEndData")
            .Set("Text", mission)
            .Set("Discription", mission + "_DESC")
            .Set("Location", StoryLocations[chapter - 1].m_pName)
            .Set("Textid", chapter);

        // The text is what the finder is told, and what the settings remember it by.
        const auto addFind = [&](const std::string& name, const char* type, const std::string& text) -> auto&
        {
            return globals.Add(name)
                .Set("Type", "Pickup")
                .Set("PickupType", type)
                .Set("PickupStr", text)
                .Set("ChapterFound", chapter);
        };
        // Each card's name is also its text id: CHA_ALY_2 in chapter 1 reads "Tobbin".
        for (const char* card : Cards[chapter - 1])
            if (card)
                addFind(card, "Character", card);
        const std::string track = Numbered("COL_MUS_TK", chapter);
        addFind(track, "MusicTrack", track).Set("WWString", Numbered("Play_Jukebox_", chapter));
        for (const char* paper : { "DailyAugurist", "Hoofnote" })
        {
            // Gives "DailyAugurist_1", and from it the ids DailyAugurist_1_HEAD and
            // DailyAugurist_1_BODY. The std::string is needed because two plain C strings cannot
            // be added.
            const std::string issue = Numbered(paper + std::string("_"), chapter);
            LevelData::Node& find = addFind(issue, paper, issue + "_HEAD");
            find.Set("HeadlineString", issue + "_HEAD").Set("BodyString", issue + "_BODY");
            if (issue == "Hoofnote_1") // it lies in a chest, and those are never counted
                find.Unset("ChapterFound");
        }
        const std::string title = Numbered("WIRELESS_TITLE_", chapter);
        addFind(Numbered("Wireless_", chapter), "ArcanistWireless", title)
            .Set("WWString", title)
            .Set("AudioEvent", Numbered("Play_Wireless_", chapter));
    }
}
