/*
 * Runs the lists of newspapers, magazines and radio broadcasts: the first two open an article on a
 * second screen, the last plays a sound. A constant Collection describes each kind, and OpenList
 * builds the rows from the pickups in the level's named data, whether found or not. s_found runs
 * parallel to the rows of the shared list and has to be checked for null before a row is used.
 * Each Update refreshes the list and then acts on the selected row; Close ends the list.
 */
#include "Game/NewsScreen.h"

#include "Audio/AudioManager.h"
#include "GameDB/NamedData.h"
#include "GameUtils/ItemList.h"
#include "LevelMgr/LevelMgr.h"
#include "MenuTools.h"
#include "Player/InventoryMgr.h"
#include "Player/PlayerMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <atomic>
#include <cstdio>
#include <cstring>

using CeFrontEnd::ItemList;

namespace
{
constexpr int MaxIssues = 32;
constexpr int MaxBroadcasts = 14;
constexpr std::uint32_t FoundColour = 0xFF808080;
constexpr std::uint32_t MissingColour = 0x7F404040;

struct Collection
{
    const char* m_pScreen;
    const char* m_pPickupType;
    InventoryItemType m_itemType;
    const char* m_pNumberedKey; // its text ends with the number of the issue
    // Numbers from 0 up to this count are accepted, without the count itself. It must not exceed
    // MaxIssues, the size of the arrays that are filled by number.
    int m_issueCount;
    const char* m_pTitleKey;
};
constexpr Collection Newspapers = { "News_Screen", "DailyAugurist", ITEM_NEWSPAPER,
                                    "Name",        MaxIssues,       "HeadlineString" };
constexpr Collection Magazines = { "News_Screen", "Hoofnote", ITEM_MAGAZINE,
                                   "Name",        MaxIssues,  "HeadlineString" };
constexpr Collection Broadcasts = { "Rad_Screen", "ArcanistWireless", ITEM_BROADCAST,
                                    "WWString",   MaxBroadcasts,      "WWString" };

// One is open at a time.
ItemList s_list;
const NamedData* s_found[MaxIssues]; // by row; null for one that is still to be found

int s_playingRow;
std::atomic<AkPlayingID> s_broadcast; // its end is told on a thread of the sound engine

// Reads the number after the last underscore: a text that ends with "_07" gives 7. Without an
// underscore or a number behind it the result is -1, which OpenList rejects.
int GetNumber(const char* text)
{
    const char* const underscore = strrchr(text, '_');
    int number;
    return underscore && sscanf(underscore + 1, "%d", &number) == 1 ? number : -1;
}

// The item is looked up in the inventory by the name of its record. Without a current player
// nothing counts as found.
bool IsFound(const NamedData& issue, InventoryItemType type)
{
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    return player &&
           InventoryMgr::GetItemCount(type, issue.GetStringOrNull("Name"), player->m_pInventory) >= 1;
}

void OpenList(const Collection& collection)
{
    // The number of an issue is its place in this array, which sorts the rows whatever the order
    // of the records. If two pickups share a number, the later one is kept.
    const NamedData* issues[MaxIssues] = {};
    for (const NamedData* node : LevelMgr::GetActiveNamedData())
        if (node->StringEquals("Type", "Pickup") &&
            node->StringEquals("PickupType", collection.m_pPickupType))
            if (const int number = GetNumber(node->GetText(collection.m_pNumberedKey));
                number >= 0 && number < collection.m_issueCount)
                issues[number] = node;

    s_list.Init(collection.m_pScreen, PRIORITY_PAGE, true);
    for (const NamedData* issue : issues)
        if (issue)
        {
            const bool isFound = IsFound(*issue, collection.m_itemType);
            // The count before AddItem is the index of the row about to be added, so this line has
            // to come first. Numbers without a pickup get no row: with only issues 2 and 5 in the
            // level, they become rows 0 and 1.
            s_found[s_list.GetItemCount()] = isFound ? issue : nullptr;
            s_list.AddItem(issue->GetText(collection.m_pTitleKey), isFound ? FoundColour : MissingColour);
        }
}

// False once the player has left it.
bool UpdateList()
{
    s_list.Refresh();
    if (!ItemList::WasBackPressed())
        return true;
    s_list.Close();
    return false;
}

void WriteArticle(CeScreen* screen, const char* headline, const char* body)
{
    CeFrontEndMgr::SetScreenString(screen, "HeadlineName", headline, true);
    CeFrontEndMgr::SetScreenString(screen, "HeadlineDesc", body, true);
}

void OnEventEnd(AudioObjectId, void*, AkCallbackType type, AkCallbackInfo*)
{
    if (type == AK_EndOfEvent)
        s_broadcast = 0;
}

// Taking the id and clearing it is one atomic step, as OnEventEnd may clear it at the same moment
// on another thread. If the broadcast has already ended or was stopped before, the id is 0 and no
// event is posted.
void StopBroadcast(bool resumeAmbience)
{
    const AkPlayingID broadcast = s_broadcast.exchange(0);
    if (!broadcast)
        return;
    // The callback goes first: OnEventEnd clears s_broadcast without comparing ids, so a late end
    // of this broadcast could wipe out the id of the next one.
    AK::SoundEngine::CancelEventCallback(broadcast);
    AudioManager::PostEventByName("ARCANISTWIRELESS_STOP");
    if (resumeAmbience)
        AudioManager::PostEventByName("PlayFE_PauseMenuAmb");
}

void PlayBroadcast(int row)
{
    // Static because the end of the event is reported after this function has returned.
    static AudioCallbackRecord s_callback = { OnEventEnd, nullptr, AK_EndOfEvent };
    // The ambience is not resumed between two broadcasts, as the next line stops it anyway.
    StopBroadcast(false);
    AudioManager::PostEventByName("StopFE_PauseMenuAmb");
    s_broadcast = AudioManager::PostEventByName(s_found[row]->GetText("AudioEvent"), &s_callback,
                                                AudioManager::GetGlobalObject());
    s_playingRow = row;
}
}

void NewsScreen::Open(bool magazine)
{
    OpenList(magazine ? Magazines : Newspapers);
    WriteArticle(CeFrontEndMgr::FindScreen(Newspapers.m_pScreen), "", "");
}

void NewsScreen::Update()
{
    const int row = UpdateList() ? s_list.GetSelectedIndex() : -1;
    // Clearing the selection makes one choice open its article once, not again with each Update.
    s_list.ClearSelection();
    if (row == -1 || !s_found[row])
        return;
    CeScreen* const article = CeFrontEndMgr::FindScreen("News2_Screen");
    WriteArticle(article, s_found[row]->GetText("HeadlineString"), s_found[row]->GetText("BodyString"));
    CeFrontEndMgr::DisplayScreen(article, PRIORITY_PAGE);
}

void NewsScreen::Close()
{
    s_list.Term();
}

void RadioScreen::Open()
{
    OpenList(Broadcasts);
    s_playingRow = -1;
}

// The row stays selected, so a broadcast that has ended begins again.
void RadioScreen::Update()
{
    if (!UpdateList())
        return StopBroadcast(true);
    const int row = s_list.GetSelectedIndex();
    if (row != -1 && s_found[row] && !(row == s_playingRow && s_broadcast))
        PlayBroadcast(row);
}

void RadioScreen::Close()
{
    // If the player has already left the list with the back button, the broadcast is stopped and
    // this does nothing. Otherwise it ends here without the ambience coming back.
    StopBroadcast(false);
    s_list.Term();
}
