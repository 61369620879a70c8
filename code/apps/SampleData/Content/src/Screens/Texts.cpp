// The English texts that code and level data ask for by id, and those that differ for a pad. A word in
// brackets stands for a key as the player has bound it, or for what the game fills in.
#include "Page.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Formats/FontData.h"
#include "ScreenSets.h"
#include "StoryTexts.h"

namespace
{
using Texts = std::vector<StringData>;

// Each entry is an id, its text and, where a pad needs other words, a second text. Entries with
// one text serve both. The KEYS_ lines are the footers that pages name when they make their panel:
// a message box with one answer takes KEYS_NOTICE, one with two takes KEYS_NO_BACK. A page finds
// its text by id alone, so a changed id must be changed wherever it is asked for. Keep the words
// in brackets exactly as they are; only the text around them is free.
const Texts MenuTexts = {
    { "DEMO_TITLE", L"Aldren Marwick and the Gravenly Threnlights – Demo" },
    { "FE_WELCOME_TEXT",
      L"A demo: two chapters of a longer night.\nSubtitles tell what its people say.\n\nThe game saves by "
      L"itself at each checkpoint. Do not switch the computer off while a star turns in the upper right "
      L"corner." },
    { "PRESS_START", L"Press Enter, or click", L"Press Start" },
    { "KEYS_MENU", L"↑ ↓ or mouse: choose      Enter or click: accept      Esc or right click: back",
      L"Stick: choose      A: accept      B: back" },
    { "KEYS_NO_BACK", L"↑ ↓ or mouse: choose      Enter or click: accept", L"Stick: choose      A: accept" },
    { "KEYS_NOTICE", L"Enter or click: continue", L"A: continue" },
    { "KEYS_BACK", L"Esc or right click: back", L"B: back" },
    { "KEYS_OPTIONS", L"↑ ↓: choose      ← → or click: change      Esc or right click: back",
      L"Up, down: choose      Left, right: change      B: back" },
    { "KEYS_REBIND", L"↑ ↓: choose      Enter or click, then the new key: change      Esc: back",
      L"A, then the new key: change      B: back" },
    { "KEYS_BOARD", L"← →: other boards      Esc or right click: back",
      L"Left, right: other boards      B: back" },
    { "KEYS_PAGES", L"↑ ↓: choose      Enter: start      ← →: other pages      Esc: back",
      L"A: start      LB, RB: other pages      B: back" },
    { "KEYS_NAME", L"Type up to eight letters, then press Enter" },
    { "KEYS_VIEWER", L"↑ ↓: choose      Space: other side      Drag: turn      Esc: back",
      L"Stick: choose      Start: other side      B: back" },
    { "FE_EASY_NOTE",
      L"For the story: wounds heal fast, and your wand finds a foe\neach time you begin to aim." },
    { "KEYS_SKIP", L"Esc: skip", L"B: skip" },

    { "HELP_WALK", L"[PC_KEY12]  [PC_KEY15]  [PC_KEY13]  [PC_KEY14]", L"Left stick" },
    { "HELP_LOOK", L"Mouse", L"Right stick" },
    { "HELP_CAST", L"[PC_KEY9]", L"Right trigger" },
    { "HELP_AIM", L"[PC_KEY8]", L"Left trigger" },
    { "HELP_CHOOSE", L"1 to 6, or the wheel", L"X, Y, B" },
    { "HELP_SHIELD", L"[PC_KEY2]", L"LB" },
    { "HELP_DASH", L"[PC_KEY4]", L"RB" },
    { "HELP_COVER", L"[PC_KEY5]", L"A" },
    { "HELP_WAY", L"[PC_KEY7]", L"Back" },
    { "HELP_PAUSE", L"Esc", L"Start" },

    { "AIM_ASS1", L"Full" },
    { "AIM_ASS2", L"Some" },
    { "AIM_ASS3", L"None" },
    { "FE_TV", L"Television" },
    { "FE_STEREO", L"Stereo" },
    { "FE_SURROUND", L"Surround" },
    { "GBP_HIGH", L"High" },
    { "GBP_MED", L"Medium" },
    { "GBP_LOW", L"Low" },

    { "COL_FOUND", L"Found" },
    { "COL_MUS_TK_LOCKED", L"– not found –" },
    { "ENC_compl_in_any_order", L"In any order" },
    { "FE_LDR_TIME", L"Time" },
    { "FE_LDR_BRD_SCO", L"Score" },
    { "FE_LDR_BRD_WL", L"All players" },
    { "FE_LDR_BRD_FL", L"Friends" },
    { "FE_LDR_BRD_PL", L"Around you" },
    { "FE_LDR_BRD_BSY", L"Please wait…" },
    { "FE_CLG_R_BT", L"Your best time: [BESTTIME]" },
    { "FE_CLG_R_RA", L"Rating" },

    { "FE_CONT", L"Continue" },
    { "TCR_PAD_DISCO", L"Controller disconnected" },
    { "TCR_RECON_PAD_CONT", L"Connect it again, or go on with keyboard and mouse." },
    { "TCR_auto_sav_fail", L"Saving failed" },
    { "TCR_PC_AUTOSAVE_FAIL",
      L"Your progress could not be saved. The disk may be full, or protected against writing." },
    { "TCR_CONT_NO_SAV", L"Continue without saving" },
    { "TCR_PC_QUIT", L"Quit the game" },
    { "TCR_cont_crea_info_fail", L"Damaged save" },
    { "TCR_sav_file_dmg_not_load",
      L"Your saved game is damaged and cannot be loaded. The next save will replace it." },
    { "TCR_fail_load_rank", L"The rankings could not be loaded." },
};

// Names for keys that a player may bind, one text each, since a pad has no part in them. The text
// need not follow the id: KEY_COLON reads "Semicolon". F5 to F12 are not listed here, as AddTexts
// makes them in a loop.
const Texts KeyNames = {
    { "KEY_TAB", L"Tab" },
    { "KEY_ENTER", L"Enter" },
    { "KEY_SPACE", L"Space" },
    { "KEY_END", L"End" },
    { "KEY_HOME", L"Home" },
    { "KEY_CRSLEFT", L"Left arrow" },
    { "KEY_CRSUP", L"Up arrow" },
    { "KEY_CRSRIGHT", L"Right arrow" },
    { "KEY_CRSDOWN", L"Down arrow" },
    { "KEY_INSERT", L"Insert" },
    { "KEY_DELETE", L"Delete" },
    { "KEY_LSHIFT", L"Left Shift" },
    { "KEY_RSHIFT", L"Right Shift" },
    { "KEY_LCTRL", L"Left Ctrl" },
    { "KEY_RCTRL", L"Right Ctrl" },
    { "KEY_COLON", L"Semicolon" },
    { "KEY_EQUALS", L"Equals" },
    { "KEY_COMMA", L"Comma" },
    { "KEY_MINUS", L"Minus" },
    { "KEY_MOUSE1", L"Left mouse button" },
    { "KEY_MOUSE2", L"Right mouse button" },
    { "KEY_MOUSE3", L"Middle mouse button" },
};

// For each: its key, its name and what it does.
const Texts SpellTexts = {
    { "FE_BTN_LAY_ST_ICON", L"1", L"X" },
    { "Torpex_id", L"Torpex" },
    { "FE_BTN_CTRL_LAY_SSC", L"A quick, stunning bolt." },
    { "FE_BTN_PM_XDB", L"2", L"X twice" },
    { "Saxifex_id", L"Saxifex" },
    { "FE_BTN_CTRL_LAY_LRS", L"Slow and exact, from far away." },
    { "FE_BTN_LAY_EP_ICON", L"3", L"Y" },
    { "Disarmis_id", L"Disarmis" },
    { "FE_BTN_CTRL_LAY_DP", L"Breaks a foe’s shield." },
    { "FE_BTN_PM_YDB", L"4", L"Y twice" },
    { "Ignivex_id", L"Ignivex" },
    { "FE_BTN_CTRL_LAY_ES", L"Bursts where it lands." },
    { "FE_BTN_LAY_EX_ICON", L"5", L"B" },
    { "Burstio_id", L"Dolorix" },
    { "FE_BTN_CTRL_LAY_MSC", L"A hail of small bolts." },
    { "FE_BTN_PM_BDB", L"6", L"B twice" },
    { "Tardivo_id", L"Tardivia" },
    { "FE_BTN_CTRL_LAY_MTLO", L"Seeks out several foes at once." },
    { "FE_BTN_LAY_PRO_ICON", L"[PC_KEY2]", L"LB" },
    { "Aegisca_id", L"Aegisca" },
    { "FE_BTN_CTRL_LAY_DS", L"A shield. It stops some hits; a yellow ball breaks it." },
    { "FE_BTN_LAY_APP_ICON", L"[PC_KEY4]", L"RB" },
    { "Flitstride_id", L"Flitstride" },
    { "FE_BTN_CTRL_LAY_SDT", L"Vanish, and appear a few steps on." },
    { "LOCKED_SPELL_ID", L"– – –" },

    // These have only a name.
    { "Wardlight_id", L"Wardlight" },
    { "VolatileFlask_id", L"Volatile flask" },
    { "Pixletbane_id", L"Pixletbane" },
    { "GloomDust_id", L"Gloom dust" },
    { "StranguloGas_id", L"Strangulo gas" },
};

// While a location loads, and after a defeat.
const Texts Hints = {
    { "CHP_2_QVT_UEFS", L"Disarmis breaks a shield. Follow it with Torpex before the foe recovers." },
    { "CHP_2_QVT_STC", L"Stay close to cover: it stops what your shield cannot." },
    { "CHP_2_QVT_WOFE", L"Watch for foes on walls and roofs." },
    { "CHP_2_QVT_WYF", L"Watch your flanks. Cover guards one side only." },
    { "CHP_2_QVT_TTCPT", L"Press [PC_KEY5] near a wall to take cover.",
      L"Press A near a wall to take cover." },
    { "CHP_2_QVT_SBCA", L"Spells cast in haste go astray. Short bursts keep your aim true." },
    { "CHP_2_QVT_TYT", L"Take your time: hold [PC_KEY8] to aim.",
      L"Take your time: hold the left trigger to aim." },
    { "CHP_2_QVT_UPBE",
      L"Hold [PC_KEY2] to raise Aegisca, your shield.\nMany hits break it, and it needs a moment to come "
      L"back.",
      L"Hold LB to raise Aegisca, your shield.\nMany hits break it, and it needs a moment to come back." },
    { "CHP_2_QVT_LWEC", L"Lost? Hold [PC_KEY7] and follow the light.",
      L"Lost? Hold Back and follow the light." },
    { "CHP_2_QVT_UETD", L"Ignivex reaches those who hide behind cover." },
    { "CHP_2_QVT_PYTW", L"Pick your targets well: the nearest foe is seldom the only one." },
    { "CHP_2_QVT_MDNC", L"Most cover does not last. Move on before it crumbles." },
    { "CHP_2_QVT_KYHDA", L"Keep your head down a while, and your wounds will close." },
    { "CHP_2_QVT_AWYS", L"A wand that is given a rest shoots straighter." },
    { "CHP_1_QVT_SWCI", L"Change spells with the keys 1 to 6, or with the wheel.",
      L"Change spells with X, Y and B." },
    { "CHP_12_QVT_TCEBM", L"The strongest foes can be beaten by moving more than they do." },
    { "CHP_12_QVT_IPD", L"In a duel, patience decides." },
    { "CHP_12_QVT_SICBS", L"Strike in the moment after your foe has cast." },
    { "CHP_0_QVT_CCAI", L"Changing spells often makes each of them count." },
    { "CHP_0_QVT_TCRS", L"Take cover to regain your strength." },
    { "CHP_0_QVT_THIC", L"A hit to the head stuns at once." },
    { "CHP_0_QVT_WOAT", L"When outnumbered, take them one at a time." },
    { "CHP_0_QVT_YTMA", L"Friends at your side draw fire too." },
    { "CHP_0_QVT_EDCD", L"The difficulty decides how much your wand helps you to aim." },
    { "CHP_0_QVT_SWAR", L"Saxifex wants a long range and a steady hand." },
    { "CHP_0_QVT_SBW_TC", L"Hold [PC_KEY5] to sprint from one cover to the next.",
      L"Hold A to sprint from one cover to the next." },
    { "CHP_0_QVT_EDAMP", L"Each foe has a weakness. Try another spell." },
    { "CHP_0_QVT_CPDS", L"Cover protects you from most spells." },
    { "CHP_0_QVT_CFCWS", L"You can cast from cover without showing much of yourself." },
    { "CHP_0_QVT_LONS", L"Look out for those who take aim from afar." },
    { "CHP_0_QVT_DESB", L"Disarmis ends a shield with one bolt." },
    { "CHP_0_QVT_PCBW", L"Aegisca, your shield, can be raised while you walk." },
    { "CHP_0_QVT_IFEIC", L"If foes come too close, raise Aegisca with [PC_KEY2] and step back.",
      L"If foes come too close, raise Aegisca with LB and step back." },
    { "CHP_0_QVT_SSTLR", L"Some spells take longer, and reach further." },
    { "CHP_0_QVT_UETOS", L"Use Ignivex against those who stand together." },
};

// Titles, goals, tips and papers for the two chapters. AddMenuRecords builds some of these ids
// from parts: a mission's id with _DESC added, a paper's with _HEAD or _BODY, and WIRELESS_TITLE_
// with the chapter's number. The tips name spells by their keys, and must agree with SpellTexts:
// "press 4" and "Y twice" are Ignivex, "press 3" and "Y" are Disarmis. If a spell moves to another
// key there, these sentences have to change too. The ids mix upper and lower case, so copy them
// letter by letter.
const Texts MissionTexts = {
    { "mis_10a_brackenhallvarious_pt1", L"The Siege of Brackenhall" },
    { "mis_10a_brackenhallvarious_pt1_DESC",
      L"The wards have fallen and the halls are full of Grimcloaks. Fight your way across the battlements "
      L"with Tobbin and Velmira." },
    { "mis_10_c_velsa_gorvath", L"The Duel in the Courtyard" },
    { "mis_10_c_velsa_gorvath_DESC",
      L"Gorvath waits where the thorns have closed the road. There is no way round him." },
    { "CHP_8_NA", L"The Siege of Brackenhall" },
    { "DEMO_CHP_1_M01_MH",
      L"Walk with [PC_KEY12], [PC_KEY15], [PC_KEY13] and [PC_KEY14]; look around with the mouse.",
      L"Walk with the left stick; look around with the right one." },
    { "Demo_CHP_1_M01_CT", L"Go up to the wall. When a shield appears, [PC_KEY5] takes cover.",
      L"Go up to the wall. When a shield appears, A takes cover." },
    { "CHP_1_M01_FS", L"Hold [PC_KEY8] to aim.", L"Hold the left trigger to aim." },
    { "CHP_1_M01_FSB", L"Cast with [PC_KEY9].", L"Cast with the right trigger." },
    { "TIP_SPRINT", L"Hold [PC_KEY5] to sprint.", L"Hold A to sprint." },
    { "TIP_CAST", L"[PC_KEY8]: aim, while you hold it. [PC_KEY9]: cast.\nOn a foe, the cross turns orange.",
      L"Left trigger: aim, while you hold it. Right trigger: cast.\nOn a foe, the cross turns orange." },
    { "TIP_SPELLS", L"Fire clears crates that bar your way: press 4, aim, and cast.",
      L"Fire clears crates that bar your way: press Y twice, aim, and cast." },
    { "TIP_BRAZIER", L"If crates still bar the way, stand back and hit the brazier." },
    { "TIP_COVER", L"Hold [PC_KEY8] to rise and aim. Let go to hide again.\n[PC_KEY5] leaves the wall.",
      L"Hold the left trigger to rise and aim. Let go to hide again.\nA leaves the wall." },
    { "TIP_ON", L"Now follow the light. Hold [PC_KEY7] to turn towards it.",
      L"Now follow the light. Hold Back to turn towards it." },
    { "TIP_GATE", L"The gate opens when the Grimcloaks in the hall are beaten." },
    { "TIP_DOOR",
      L"Take cover on the door’s side of a wall.\nThe door opens when Velmira is done and all Grimcloaks are "
      L"beaten." },
    { "TIP_INSIDE", L"The door is open. Into the keep!" },
    { "CHP_8_M10A", L"Find a way into the keep" },
    { "CHP_1_M01_QV", L"Hold out until the door is open" },
    { "CHP_8_M10C_UAGC", L"You are stunned. Look to the wall ahead." },
    { "CHP_8_M10C_NAUA", L"New ability: Flitstride" },
    { "CHP_8_M10C_HNMA", L"Press [PC_KEY4] to flitstride to the wall ahead.",
      L"Press RB to flitstride to the wall ahead." },
    { "CHP_8_M10C_AUQM", L"Where a shield appears, [PC_KEY5] takes cover.\nStay down, and your wounds close.",
      L"Where a shield appears, A takes cover.\nStay down, and your wounds close." },
    { "CHP_8_M10C_ATGS", L"More are coming.\nHold a direction and press [PC_KEY4] to flitstride that way.",
      L"More are coming.\nPush the left stick and press RB to flitstride that way." },
    { "CHP_8_M10C_UACG", L"Face the light across the moat, and press [PC_KEY4] to flitstride over it.",
      L"Face the light across the moat, and press RB to flitstride over it." },
    { "CHP_8_M10C_FARB", L"Reach the keep beyond the moat" },
    { "CHP_8_M10C_CTBH", L"Cross the battlements to the hall" },
    { "CHP_8_M10C_CADE", L"Clear the way of foes" },
    { "CHP_8_M10C_GTE", L"Get into the keep" },
    { "CHP_8_M10C_DFG", L"Defeat Gorvath" },
    { "TIP_AIM", L"Hold [PC_KEY8] to aim, and cast when the cross turns orange.",
      L"Hold the left trigger to aim, and cast when the cross turns orange." },
    { "TIP_FALL",
      L"From afar, fire throws him off his feet: press 4, aim, and cast.\nThen press 1, and strike while he "
      L"is down.",
      L"From afar, fire throws him off his feet: press Y twice, aim, and cast.\nStrike again while he is "
      L"down." },
    { "TIP_HOLD", L"If your wand holds on to one foe,\nlet go of [PC_KEY8] to choose another.",
      L"If your wand holds on to one foe,\nlet go of the left trigger to choose another." },
    { "TIP_SHIELD", L"His shield stops your bolts.\nPress 3, aim, and cast: that breaks it.",
      L"His shield stops your bolts.\nPress Y, aim, and cast: that breaks it." },
    { "TIP_RETURN", L"Raise your shield just as a bolt comes, and it flies back." },
    { "CHP_MIS_GRVT", L"Gorvath" },
    { "CHP_MIS_SEVN", L"Sevrine" },
    { "FE_CLG_R_ACC_VAL", L"[ACC_VAL] s less" },
    { "FE_CLG_R_SPE_VAL", L"[SPE_VAL] s less" },
    { "FE_CLG_R_STU_VAL", L"[STU_VAL] s less" },
    { "FE_CLG_R_KNO_VAL", L"[KNO_VAL] s more" },
    { "TCR_XB3_CHKPT", L"Checkpoint" },
    { "ACM_NCHARF_CM", L"New character: [CHAR_NAME]" },
    { "COL_MEM_NMF", L"New music: [TRAC_NAME]" },
    { "ACM_NCHALF_CM", L"New challenge: [CHAL_NAME]" },
    { "GSBP_INV_FULL", L"You can carry no more." },
    { "COL_MEDAL", L"Medal" },
    { "DailyAugurist_1_HEAD", L"Thorns Close the North Road" },
    { "DailyAugurist_1_BODY", L"Carters bound for Gravenly turned back last night at a hedge that had not "
                              L"been there at noon. It is said to be twenty feet high, and to lean towards "
                              L"whoever speaks.\n\nThe Warden’s office calls the growth seasonal." },
    { "DailyAugurist_2_HEAD", L"Lights Seen over the Mere" },
    { "DailyAugurist_2_BODY", L"For the third night running, pale lights rose from the water below "
                              L"Brackenhall. Readers are asked not to follow them." },
    { "Hoofnote_1_HEAD", L"Is Your Wand Listening?" },
    { "Hoofnote_1_BODY", L"Seven signs that it is, and one that it has been answering." },
    { "Hoofnote_2_HEAD", L"We Stand with Marwick" },
    { "Hoofnote_2_BODY",
      L"Others print what they are told. We print what we saw: he is alive, and he is coming back." },
    { "WIRELESS_TITLE_1", L"News for Those in Hiding" },
    { "WIRELESS_TITLE_2", L"A Word from Brackenhall" },
};

// The key, and what it does here.
const Texts Prompts = {
    { "PROMPT_KEY", L"[PC_KEY5]:", L"A:" },
    { "GSBP_talk", L"Talk" },
    { "GSBP_skip", L"Skip" },
    { "GSBP_collct", L"Collect" },
    { "GSBP_make_pot", L"Brew a potion" },
    { "GSBP_choo_spll", L"Choose a spell" },
    { "GSBP_unlock", L"Unlock" },
    { "GSBP_p_cst_Finite", L"End the enchantment" },
    { "GSBP_xmn", L"Examine" },
    { "GSBP_p_OPN_chest", L"Open the chest" },
    { "BTN_PLNT_CB", L"Use" },
    { "CHP_5_M07A_CCBP", L"Set the charge" },
    { "CHP_2_M03A_CEP", L"Trade" },
    { "CUSTOM_PROMPT", L"Use" },
};

// The place in the list gives the number, counted from 1, and each name goes out under three ids.
// A name put in the middle would renumber all that follow, so new ones belong at the end. CHP_8_NA
// in MissionTexts is another id than CHP_8_FE_NA, which comes from here and reads "The Drowned
// Stair".
constexpr const wchar_t* Chapters[] = {
    L"The Siege of Brackenhall", L"The Duel in the Courtyard", L"The Vaults",        L"Gravenly Lanes",
    L"The Broken Bridge",        L"Giants on the Viaduct",     L"The Room of Ashes", L"The Drowned Stair",
    L"Into the Thorns",          L"The Long Surrender",        L"The Turning Tide",  L"The Last Threnlight",
};
// Become COL_MUS_TK1 to COL_MUS_TK12. AddMenuRecords makes finds of the first two under the same
// ids, so those two must keep their places. Tracks have no numbered text for the locked state;
// MenuTexts holds a single one, COL_MUS_TK_LOCKED.
constexpr const wchar_t* Tracks[] = {
    L"Lullaby for a Mere",
    L"The Night Watch",
    L"Under the Vaults",
    L"Lanterns Out",
    L"The Bridge",
    L"Giants",
    L"Ashes",
    L"Deep Water",
    L"Thorn and Briar",
    L"Farewell",
    L"The Tide Turns",
    L"Threnlight",
};
// Become CHA_ALY_1 to CHA_ALY_10. The first two are the cards of chapter 1 in AddMenuRecords, so a
// change of order here would put other names on those cards.
constexpr const wchar_t* Allies[] = {
    L"Aldren Marwick", L"Tobbin",       L"Velmira",         L"Bramhold", L"The Warden",
    L"The Ferryman",   L"The Gardener", L"The Bell-Ringer", L"The Cook", L"The Owl Keeper",
};
// Become CHA_VIL_1 to CHA_VIL_10. Gorvath has to stay first, since chapter 2 gives out the card
// CHA_VIL_1.
constexpr const wchar_t* Villains[] = {
    L"Gorvath", L"Sevrine",  L"Corwen", L"Grimcloak",   L"Grabblin",
    L"Sentrel", L"Wraithel", L"Giant",  L"Vault Guard", L"The Serpent",
};
// Become CREDITS_1 to CREDITS_10, in the order of the list. The stars, hyphens and tildes are
// passed on untouched, so they must be kept when the words change: a line with two parts has its
// sign before the first part and again between the two, as in "-Tobbin-who kept watch". Each piece
// ends with its own line breaks, and nothing is put between pieces here. A name that itself holds
// a hyphen would add one more to its line.
constexpr const wchar_t* Credits[] = {
    L"**Aldren Marwick\nand the Gravenly Threnlights\n\n",
    L"*A game by\nTarsiel\n\n",
    L"*The defenders\n-Aldren Marwick-who came back\n-Tobbin-who kept watch\n-Velmira-who had read about "
    L"it\n",
    L"*Their foes\n-Gorvath-who waited\n-The Grimcloaks-who did not\n",
    L"*Places\nBrackenhall\nThe courtyard by the viaduct\nThe mere\n",
    L"*Music\n~Lullaby for a Mere~harp and bells\n~The Night Watch~strings, far away\n",
    L"*Pictures\nPainted by moonlight\n",
    L"*Thorns\nGrown overnight\n",
    L"*With thanks\nto all who played, and said what they saw\n\n",
    L"**Thank you for playing\n\n\n\n",
};

// Turns each char into one wchar_t and decodes nothing, so the text must be plain ASCII: a letter
// that takes two bytes in UTF-8 would come out as two characters. That is enough for "F5" or
// "Chapter 3 (locked)". Texts with dashes, arrows or curved quotes are written as wide literals
// instead, and never pass through here.
std::wstring Widen(const std::string& text)
{
    // The braces pick the constructor that takes a range, because iterators do not convert to
    // wchar_t and so cannot be read as a list of two characters.
    return { text.begin(), text.end() };
}

// Gives each item an id made of before, its number and after. With "CHP_" and "_FE_NA" the second
// chapter becomes CHP_2_FE_NA. The span takes its length from the array passed in, so a longer
// list needs no change here, and an empty one adds nothing.
void AddNumbered(Texts& texts, const char* before, const char* after, std::span<const wchar_t* const> items)
{
    // Raised before it is used, so the first id ends in 1 and not 0, as the records and pages that
    // ask for these texts expect.
    int number = 0;
    for (const wchar_t* item : items)
        texts.push_back({ Numbered(before, ++number, after), item });
}

// Makes the texts that stand in for names still hidden. Only the count of the list is needed, not
// its names: with "CHP_" and "Chapter " the third is CHP_3_LOCKED, "Chapter 3 (locked)". The word
// must bring its own space at the end, since none is added.
void AddLocked(Texts& texts, const char* before, int count, const char* word)
{
    // Runs from 1 up to and including count, to match the numbers that AddNumbered gives. A count
    // of 0 adds nothing.
    for (int number = 1; number <= count; ++number)
        texts.push_back({ Numbered(before, number, "_LOCKED"), Widen(Numbered(word, number, " (locked)")) });
}
}

// Gathers all texts into one list and hands it over once, as the table "english". Fixed groups
// come first, then the story's and the spoken lines, then those whose ids are counted out. Nothing
// here looks for an id that comes twice, so a new one must differ from those of every source, the
// counted ones included. The groups are built as the program starts, so this must not be called
// while other globals are still being set up.
void AddTexts(PackWriter& pack)
{
    Texts texts;
    // The list holds pointers because a braced list of the groups themselves would first copy
    // every vector whole. A new group has to be named here, or its texts never reach the table.
    for (const Texts* group : { &MenuTexts, &KeyNames, &SpellTexts, &Hints, &MissionTexts, &Prompts })
        texts.insert(texts.end(), group->begin(), group->end());
    // Kept in a variable because begin and end must belong to the same vector. Two calls of
    // GetStoryTexts in the line below would return two vectors, and a range from one into the
    // other is invalid.
    const Texts story = GetStoryTexts();
    texts.insert(texts.end(), story.begin(), story.end());
    // What people say, in play and in films, becomes text under the line's own id. These texts are
    // narrow strings and go through Widen, so they have to keep to ASCII. A null text is not
    // allowed either, since a std::string is made from it. The spans own nothing: the lines behind
    // them must live on until the loop is done.
    for (const std::span<const SpokenLine> lines : { GetSpokenLines(), GetFilmLines() })
        for (const SpokenLine& line : lines)
            texts.push_back({ line.m_pId, Widen(line.m_pText) });
    // Adds eight entries, from KEY_F5 with "F5" to KEY_F12 with "F12", to complete KeyNames. Both
    // ends are included.
    for (int key = 5; key <= 12; ++key)
        texts.push_back({ Numbered("KEY_F", key), Widen(Numbered("F", key)) });

    // The same twelve names go in three times, because three ids ask for them: the first chapter
    // is CHP_1_FE_NA, FEMO_chal1 and FE_LDR_1_SC. Changing a name in Chapters changes it in all
    // three places.
    AddNumbered(texts, "CHP_", "_FE_NA", Chapters);
    AddNumbered(texts, "FEMO_chal", "", Chapters);
    AddNumbered(texts, "FE_LDR_", "_SC", Chapters);
    // Both ends of the id matter: this one has no underscore before the number, unlike CHA_ALY_
    // and CHA_VIL_ below, and AddMenuRecords builds the same COL_MUS_TK1.
    AddNumbered(texts, "COL_MUS_TK", "", Tracks);
    AddNumbered(texts, "CHA_ALY_", "", Allies);
    AddNumbered(texts, "CHA_VIL_", "", Villains);
    // Numbers are not padded, so the last id is CREDITS_10. Sorted as text it would come before
    // CREDITS_2; the order of the credits lies in the number.
    AddNumbered(texts, "CREDITS_", "", Credits);
    // std::size takes the count from the array, so every name has its locked partner and a longer
    // list brings more by itself. The beginnings of the ids must be those used above: CHA_ALY_4 is
    // "Bramhold", and CHA_ALY_4_LOCKED is "Ally 4 (locked)".
    AddLocked(texts, "CHP_", std::size(Chapters), "Chapter ");
    AddLocked(texts, "CHA_ALY_", std::size(Allies), "Ally ");
    AddLocked(texts, "CHA_VIL_", std::size(Villains), "Villain ");
    // Has to stay last, since a text pushed after this call would not be in the list that is
    // passed on.
    AddStringTable(pack, "english", texts);
}
