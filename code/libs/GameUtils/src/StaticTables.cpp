/*
 * Holds the game's fixed name lists, the challenge records and the table of logic commands. The
 * text lists are compile-time arrays private to the file; InitStaticTables turns them into the
 * NameKey globals, which hold only default values until it has run, so it has to come before the
 * first reader. Position is the meaning throughout: entry i of a text list becomes entry i of its
 * global. The command table needs no such call and is searched by FindLogicCommand.
 */
#include "GameUtils/StaticTables.h"

#include "Entity/LogicCommands.h"

#include <cstring>

// The order of the entries is the index that other code uses, so inserting a name in the middle of
// a text list shifts the entries behind it. A new name also needs the array's size raised here or
// in the constant that gives it.
NameKey g_spellNames[SPELL_COUNT];
NameKey g_interactionTypeNames[12];
NameKey g_missionNames[33];
NameKey g_missionNodeNames[21];
NameKey g_inventoryItemNames[14];
// Kept apart from the records because each record in g_challenges points to its entry here instead
// of holding the key itself.
NameKey g_challengeFiles[ChallengeMgr::ChallengeCount];
ChallengeRecord g_challenges[ChallengeMgr::ChallengeCount];

namespace
{
// Must have exactly SPELL_COUNT entries, now 24, or the call of Fill does not compile.
constexpr const char* SpellNames[] = {
    "Torpex",    "Disarmis",     "Hovrin",     "Ignivex",   "Dolorix",        "Bafflex",
    "Tardivia",  "Saxifex",      "FourPoints", "Glimmen",   "Wardlight",      "WraithelKnockback",
    "Unveila",   "Aegisca",      "Reseravo",   "Snakewhip", "VolatileFlask",  "Pixletbane",
    "GloomDust", "StranguloGas", "GiantRock",  "Melee",     "NonInteractive", "Poison",
};

constexpr const char* InteractionTypeNames[] = {
    "IT_NONE",   "IT_TALK",  "IT_SKIPTALK", "IT_COLLECT", "IT_MAKEPOTION", "IT_CHOOSESPEL",
    "IT_SWITCH", "IT_TRADE", "IT_UNLOCK",   "IT_CUSTOM",  "IT_CASTFINITE", "IT_EXAMINE",
};

// The order is neither alphabetical nor by mission number: index 0 is "gpmm", index 1 a mission
// with 03 in its name and index 5 one with 01. Take an index from the position here, not from the
// number in the name.
constexpr const char* MissionNames[] = {
    "gpmm",
    "mis_03_fennickvale_pt1",
    "mis_03_fennickvale_pt2",
    "mis_4_a_vexholts",
    "mis_4_b_kestrin",
    "mis_01_dezerurizi_pt1",
    "mis_01_dezerurizi_pt2",
    "mis_01_dezerurizi_pt3",
    "mis_06a_dcy_get_to",
    "mis_06b_dcy_destroy_gloomshard",
    "mis_07a_bridge_planting_charges",
    "mis_07b_bridge_protect_dallin",
    "mis_07c_bridge_corwen_fca",
    "mis_08a_viaduct_giants_battle",
    "mis_09_a_wv_kelrace_battle",
    "mis_09_b_wv_kelrace_fca",
    "mis_10a_brackenhallvarious_pt1",
    "mis_10a_brackenhallvarious_pt2",
    "mis_10b_brackenhallvarious_stairs",
    "mis_10_c_velsa_gorvath",
    "mis_10d_brackenhallvarious_boathouse",
    "mis_11_a_courtyrd_battle",
    "mis_11_forest_get_to_malgy",
    "mis_12_a_courtyard_aldren_malgy_duel",
    "mis_12_b_marblestairs_avsm_fca",
    "mis_13a_maelisslaststand_stairs",
    "mis_13_b_maelis_battle",
    "mis_14_brevva_sevrine_duel",
    "mis_15_battlement_aldren_malgy_duel",
    "mis_16_b_final_aldren_malgy_duel",
    "scripttest",
    "battle_template",
    "missionplayvideo",
};

// The numbers have gaps, so they can't serve as an index: "ns04" is entry 2 and "ns27" is entry
// 20.
constexpr const char* MissionNodeNames[] = {
    "ns01", "ns02", "ns04", "ns05", "ns06", "ns07", "ns09", "ns10", "ns11", "ns12", "ns14",
    "ns15", "ns17", "ns19", "ns20", "ns21", "ns23", "ns24", "ns25", "ns26", "ns27",
};

constexpr const char* InventoryItemNames[] = {
    "Character",    "MusicTrack",        "Challenge",        "GravenlyThrenlightsSymbol",
    "Hoofnote",     "DailyAugurist",     "ArcanistWireless", "Story",
    "Collectable",  "Farmable",          "Potion",           "Inventory",
    "PotionRecipe", "SpellInstructions",
};

// The constant form of a ChallengeRecord, with plain texts where the record has keys, so that the
// table can be built at compile time.
struct ChallengeRow
{
    // Becomes the key in g_challengeFiles. It can differ from m_pName in more than its prefix: the
    // file ending in "gh_ta" belongs to the name "cha_elite_gh_st", and m_kind agrees with the
    // name.
    const char* m_pFile;
    const char* m_pName;
    ChallengeKind m_kind;
    // Runs from 0 to 3, in step with easy, med, hard and elite in the names.
    std::int32_t m_difficulty;
    // The direction depends on the kind: in the CHALLENGE_SU rows the five values rise, as from
    // 2000 to 16500, and in the other kinds they fall, as from 375000 to 140000. A comparison has
    // to take the kind into account.
    std::int64_t m_thresholds[5];
};

// Rows are found by position, not by the number in the file name: cha02 is row 5, after cha15.
// There must be at least ChallengeMgr::ChallengeCount rows, because InitStaticTables takes its
// loop bound from that constant and not from this array.
constexpr ChallengeRow Challenges[] = {
    { "challenges~cha01_easy_bu_ta",
      "cha_easy_bu_ta",
      CHALLENGE_TA,
      0,
      { 375000, 345000, 300000, 180000, 140000 } },
    { "challenges~cha03_easy_mf1_refugee",
      "cha_easy_mf1_ss",
      CHALLENGE_SS,
      0,
      { 300000, 255000, 230000, 200000, 185000 } },
    { "challenges~cha06_med_gh_ta",
      "cha_med_gh_ta",
      CHALLENGE_TA,
      1,
      { 240000, 180000, 90000, 70000, 50000 } },
    { "challenges~cha13_hard_fod4_quarry_su",
      "cha_hard_fd2_su",
      CHALLENGE_SU,
      2,
      { 2000, 4800, 10465, 12500, 16500 } },
    { "challenges~cha15_hard_whithalll_st",
      "cha_hard_wh_st",
      CHALLENGE_ST,
      2,
      { 180000, 150000, 130000, 90000, 60000 } },
    { "challenges~cha02_easy_atrium",
      "cha_easy_mma_ta",
      CHALLENGE_TA,
      0,
      { 180000, 120000, 110000, 100000, 90000 } },
    { "challenges~cha08_med_mf1b_industrial",
      "cha_med_mf1_ss",
      CHALLENGE_SS,
      1,
      { 360000, 330000, 300000, 270000, 240000 } },
    { "challenges~cha14_hard_fd1_waterfall_",
      "cha_hard_fd2_ss",
      CHALLENGE_SS,
      2,
      { 240000, 180000, 150000, 120000, 90000 } },
    { "challenges~cha16_elite_gh_ta",
      "cha_elite_gh_st",
      CHALLENGE_ST,
      3,
      { 120000, 105000, 90000, 75000, 65000 } },
    { "challenges~cha17_elite_mmcourtroom_s",
      "cha_elite_mmc_su",
      CHALLENGE_SU,
      3,
      { 2500, 7000, 11000, 16000, 20000 } },
};

// Count is deduced from both arrays at once, so a text list and a key table of different lengths
// are a compile error rather than a read past the end.
template<std::size_t Count>
void Fill(NameKey (&keys)[Count], const char* const (&texts)[Count])
{
    for (std::size_t i = 0; i < Count; ++i)
        keys[i] = NameKey(texts[i]);
}
}

void InitStaticTables()
{
    Fill(g_spellNames, SpellNames);
    Fill(g_interactionTypeNames, InteractionTypeNames);
    Fill(g_missionNames, MissionNames);
    Fill(g_missionNodeNames, MissionNodeNames);
    Fill(g_inventoryItemNames, InventoryItemNames);
    for (int i = 0; i < ChallengeMgr::ChallengeCount; ++i)
    {
        const ChallengeRow& row = Challenges[i];
        g_challengeFiles[i] = NameKey(row.m_pFile);
        // The record keeps the address of the global key, which stays valid for the whole run. The
        // empty braces zero the thresholds until the copy below.
        g_challenges[i] = { &g_challengeFiles[i], NameKey(row.m_pName), row.m_kind, row.m_difficulty, {} };
        // A built-in array can't be assigned, hence the copy of bytes. The size is that of the
        // row, 5 values of 8 bytes, so the record's array must have the same element type and at
        // least that length.
        memcpy(g_challenges[i].m_thresholds, row.m_thresholds, sizeof row.m_thresholds);
    }
}

// Pairs the name that a command is looked up by with its function. The search compares names, so
// the order is free, but of two equal names only the first would be found.
const LogicCommandDef g_logicCommands[] = {
    { "WaitForTime", LogicCommands::WaitForTime },
    { "SpawnObjects", LogicCommands::SpawnObjects },
    { "Finish", LogicCommands::Finish },
    { "Goto", LogicCommands::Goto },
    { "WaitForRegionActive", LogicCommands::WaitForRegionActive },
    { "ShowText", LogicCommands::ShowText },
    { "Pause", LogicCommands::Pause },
    { "ModifyAnotherScript", LogicCommands::ModifyAnotherScript },
    { "WaitForQTEResult", LogicCommands::WaitForQTEResult },
    { "WaitForMessage", LogicCommands::WaitForMessage },
    { "WaitForPlayerHealthLessThan", LogicCommands::WaitForPlayerHealthLessThan },
    { "WaitForNPCHealthLessThan", LogicCommands::WaitForNPCHealthLessThan },
    { "WaitForObjectExistence", LogicCommands::WaitForObjectExistence },
    { "SetBossMode", LogicCommands::SetBossMode },
    { "WaitForTimelineFinished", LogicCommands::WaitForTimelineFinished },
    { "StartTimeline", LogicCommands::StartTimeline },
    { "EndTimeline", LogicCommands::EndTimeline },
    { "Label", LogicCommands::Label },
    { "WaitForBossModeFinished", LogicCommands::WaitForBossModeFinished },
    { "GotoRandom", LogicCommands::GotoRandom },
    { "GotoIfNPCHealth", LogicCommands::GotoIfNPCHealth },
    { "SetWWiseState", LogicCommands::SetWWiseState },
    { "MusicEvent", LogicCommands::MusicEvent },
    { "RegionEvent", LogicCommands::RegionEvent },
    { "SetNPCHealth", LogicCommands::SetNPCHealth },
    { "StartZoomCamera", LogicCommands::StartZoomCamera },
    { "Persistence", LogicCommands::Persistence },
    { "WaitForPlayerInCover", LogicCommands::WaitForPlayerInCover },
    { "StartChallengeTimer", LogicCommands::StartChallengeTimer },
};

// Compares with case, so "goto" does not find "Goto". The name must not be null. The result points
// into the table and needs no release; an unknown name gives null, which the caller has to check.
const LogicCommandDef* FindLogicCommand(const char* name)
{
    for (const LogicCommandDef& command : g_logicCommands)
        if (strcmp(command.m_name, name) == 0)
            return &command;
    return nullptr;
}
