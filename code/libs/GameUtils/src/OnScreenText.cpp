/*
 * Shows texts in a fixed set of slots, each drawn by a front-end screen, and remembers the current
 * mission objective. ShowObjective() serves objectives and plain hints alike: the table built by
 * Init() tells which ids also become the current objective. Slot state lives in s_slots and the
 * objective in s_objective, independently, so the objective outlasts its text and
 * RestoreObjective() can show it again. ExpireTimed() has to be called regularly for timed texts
 * to go away.
 */
#include "GameUtils/OnScreenText.h"

#include "Base/HashDict.h"
#include "Base/Names.h"
#include "Base/Utils.h"
#include "GameSys/GameTimer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <iterator>

namespace
{
constexpr int ScreenPriority = 20;

// Indexed by slot, so the order has to follow the slot constants. Two slots share the
// ScreenMess_Place_SCN screen.
const char* const ScreenNames[] = {
    "ScreenMess_Title_BIG_SCN", "ScreenMess_Rewards_SCN",  "ScreenMess_SCN",
    "ScreenMess_SPELL_SCN",     "ScreenMess_Sub_SCN",      "ScreenMess_Place_SCN",
    "ScreenMess_Place_SCN",     "ScreenMess_DeathTip_SCN", "ScreenMess_checkp_SCN",
};
static_assert(std::size(ScreenNames) == OnScreenText::SLOT_COUNT);

// The texts that are objectives of a mission, not just hints.
const char* const ObjectiveIds[] = {
    "CHP_1_M01",        "CHP_1_M01_AV",     "CHP_1_M01_DFG",   "CHP_1_M01_DG",     "CHP_1_M01_DGLV",
    "CHP_1_M01_GPDLV",  "CHP_1_M01_GTLV",   "CHP_1_M01_OSGM",  "CHP_1_M01_SIP",    "CHP_1_M01_UP",
    "CHP_1_M01_FTG",    "CHP_1_M01_SP2",    "CHP_1_M01_GCO",   "CHP_1_M01_FS2",    "CHP_1_M01_CURH",
    "CHP_1_M01_CT2",    "CHP_1_M01_QV",     "CHP_1_M01_JRHB",  "CHP_1_M01_HRH",    "CHP_1_M01_RRH",
    "CHP_1_M01_DDF",    "CHP_1_M01_TCBP",   "CHP_1_M01_DDB",   "CHP_10_M12A",      "CHP_10_M12A_FLV",
    "CHP_10_M12B",      "CHP_10_M12B_BOD",  "CHP_10_M12B_BSV", "CHP_10_M12B_CATD", "CHP_10_M12B_DSSV",
    "CHP_10_M12B_ETDL", "CHP_10_M12B_FVEC", "CHP_10_M12B_FVT", "CHP_10_M13A",      "CHP_10_M13A_NLH",
    "CHP_11_M13",       "CHP_11_M14",       "CHP_11_M13B_DTC", "CHP_11_M14_BAEP",  "CHP_12_M15",
    "CHP_12_M15_FBALV", "CHP_12_M16A",      "CHP_12_M16B",     "CHP_12_M16B_CSOM", "CHP_2_M03A",
    "CHP_2_M03A_DMDE",  "CHP_2_M03A_DTS",   "CHP_2_M03A_FHTH", "CHP_2_M03A_GTH",   "CHP_2_M03A_GTHH",
    "CHP_2_M03A_GTMH",  "CHP_2_M03A_HOAE",  "CHP_3_M04A",      "CHP_3_M04A_DAAS",  "CHP_3_M04B_SYGS",
    "CHP_3_M04C",       "CHP_4_M06A",       "CHP_4_M06A_RBF",  "CHP_4_M06A_RBFCS", "CHP_4_M06B_ETW",
    "CHP_4_M06B_HFB",   "CHP_5_M07A_DFPC",  "CHP_5_M07A_GOB",  "CHP_5_M07A_P6MC",  "CHP_5_M07A_PMC",
    "CHP_5_M07B",       "CHP_2_M03A_HAR",   "CHP_5_M07B_DSFB", "CHP_5_M07C_ESP",   "CHP_6_M08",
    "CHP_6_M08_DADF",   "CHP_6_M08_MO",     "CHP_6_M08_PGRH",  "CHP_7_M09A",       "CHP_7_M09A_RHC",
    "CHP_7_M09B_EGFS",  "CHP_7_M09C",       "CHP_7_M09C_EFF",  "CHP_8_M10A",       "CHP_8_M10A_FAWTC",
    "CHP_8_M10B",       "CHP_8_M10B_VIB",   "CHP_8_M10C",      "CHP_8_M10C_CADE",  "CHP_8_M10C_CHTB",
    "CHP_8_M10C_CTBH",  "CHP_8_M10C_CTBS",  "CHP_8_M10C_DFG",  "CHP_8_M10C_FARB",  "CHP_8_M10C_FDSR",
    "CHP_8_M10C_GTBH",  "CHP_8_M10C_GTE",   "CHP_8_M10C_PHOD", "CHP_9_M11A",       "CHP_9_M11A_HMRV",
    "CHP_9_M11B",       "CHP_9_M11B_GDIF",
};

struct TextSlot
{
    bool m_active;
    std::uint32_t m_number; // counts the texts of all slots
    char m_text[513];
    float m_expiry; // on the game clock, unscaled; -1: none
};

TextSlot s_slots[OnScreenText::SLOT_COUNT];
// The values point at the string literals of ObjectiveIds, so they stay valid after the table is
// cleared.
HashDict<const char*> s_objectives; // by the hash of the id
// The hash of the objective's id. It may be one that is not in s_objectives, as SetObjective()
// doesn't check it.
std::uint32_t s_objective;
std::uint32_t s_shownCount;
}

void OnScreenText::ResetSlots()
{
    for (int slot : { OBJECTIVE, INFORMATION, SUBTITLE, PLACE_2 })
        Hide(slot);
}

void OnScreenText::Init()
{
    ResetSlots();
    // Empties the table first, so that Init() can be called again.
    Term();
    s_objectives.Init("OnScreenText", HEAP_MAIN, 100);
    for (const char* id : ObjectiveIds)
    {
        const std::uint32_t hash = NameHash(id);
        *s_objectives.FindOrAdd(hash, hash) = id;
    }
}

void OnScreenText::Term()
{
    s_objectives.Clear();
}

void OnScreenText::ShowObjective(int slot, const char* text, float seconds)
{
    const std::uint32_t hash = NameHash(text);
    // Other texts leave the current objective as it was.
    if (s_objectives.Find(hash, hash))
        s_objective = hash;

    TextSlot& shown = s_slots[slot];
    shown.m_active = true;
    shown.m_number = ++s_shownCount;
    CopyText(shown.m_text, text);
    // With the clock at 120, 2 seconds give 122. Zero or less keeps the text up until it is hidden
    // or replaced.
    shown.m_expiry = seconds > 0 ? g_gameClock.m_totalSeconds + seconds : -1;
    // The slot counts as shown even if its screen isn't found, and it still expires.
    if (CeScreen* screen = CeFrontEndMgr::FindScreen(ScreenNames[slot]))
    {
        CeFrontEndMgr::SetScreenString(screen, "Objective", shown.m_text, true);
        CeFrontEndMgr::DisplayScreen(screen, ScreenPriority);
    }
}

void OnScreenText::Hide(int slot)
{
    // Closes the screen only for an active slot; otherwise hiding an idle slot could close the
    // screen it shares with another.
    if (s_slots[slot].m_active)
        CeFrontEndMgr::CloseScreen(CeFrontEndMgr::FindScreen(ScreenNames[slot]));
    s_slots[slot].m_active = false;
}

void OnScreenText::HideAll()
{
    for (int slot = 0; slot < SLOT_COUNT; ++slot)
        Hide(slot);
}

bool OnScreenText::IsShown(int slot)
{
    return s_slots[slot].m_active;
}

// Lets a caller notice that a slot's text has been replaced, since each text shown gets a new
// number. Counting starts at 1, which leaves 0 for an empty slot.
std::uint32_t OnScreenText::GetShownNumber(int slot)
{
    return s_slots[slot].m_active ? s_slots[slot].m_number : 0;
}

// Hides at most one text per call, the first in slot order; if two have run out, the second goes
// on the next call. An expiry of -1 fails the test for being positive and so never runs out.
void OnScreenText::ExpireTimed()
{
    for (int slot = 0; slot < SLOT_COUNT; ++slot)
        if (s_slots[slot].m_active && s_slots[slot].m_expiry > 0 &&
            s_slots[slot].m_expiry < g_gameClock.m_totalSeconds)
        {
            Hide(slot);
            return;
        }
}

std::uint32_t OnScreenText::GetObjective()
{
    return s_objective;
}

// Gives the id from the table, not a translated text, and an empty string if the current objective
// isn't in the table.
const char* OnScreenText::GetObjectiveText()
{
    const char* const* const id = s_objectives.Find(s_objective, s_objective);
    return id ? *id : "";
}

// Changes only what is remembered; nothing is shown until RestoreObjective() or ShowObjective() is
// called.
void OnScreenText::SetObjective(std::uint32_t id)
{
    s_objective = id;
}

void OnScreenText::RestoreObjective()
{
    // A text in one of these slots keeps the objective from being shown again; texts in the other
    // slots don't.
    for (int slot : { TITLE, OBJECTIVE, INFORMATION, DEATH_TIP, CHECKPOINT })
        if (IsShown(slot))
            return;
    if (const char* const id = GetObjectiveText(); *id)
        ShowObjective(OBJECTIVE, id, 2);
}
