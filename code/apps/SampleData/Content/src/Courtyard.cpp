// The story's second location: the courtyard at sundown, where Gorvath waits.
#include "SampleData/Content/Bosses.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Duels.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Guidance.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Masonry.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Sky.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/Picture.h"

#include <algorithm>

namespace
{
// The passage takes up at 15, the number where the court ends, so the two plans must change
// together.
constexpr RoomPlan Court = { "", -15, 15, 30, 5.5f, false, "cobbles", false, true };
constexpr RoomPlan Passage = { "", 15, 21, 5, 4.5f, true, "tiles", true, false };
// The hero, the navigation and the mission share this place.
constexpr Vec3 Start = Court.At(0, 5);

// The pieces join into one string, so each needs its closing space, or a value would run into the
// next name. The texture named last is the one that AddEveningLook adds.
constexpr char Evening[] = "g_keyLightDir float3 -0.7 0.4 -0.3 "
                           "g_keyLightColour float4 0.8 0.45 0.25 1 "
                           "g_IBLColour float4 0.5 0.55 0.8 1 "
                           "g_ClearColor float4 0 0 0 1 " // it frames the film on a narrow display
                           "CAMERA_ZFar float 450 "
                           "g_envScale float 0.5 "
                           "HDR_min_tonemap_scalar float 0.9 "
                           "HDR_max_tonemap_scalar float 1.2 "
                           "BLOOM_enable bool 1 "
                           "ClothFlap_enable int 1 "
                           "LUT_enable bool 1 "
                           "LUT_strength float 0.7 "
                           "g_t_LUT0 tex evening ";

// Warm where it is bright, blue in the shadows.
void AddEveningLook(PackWriter& pack)
{
    constexpr int Size = 32;
    // A colour cube of 32 steps a side: one picture for each blue, with red along x and green
    // along y.
    std::vector<Picture> layers;
    for (int blue = 0; blue < Size; ++blue)
        layers.emplace_back(Size, Size,
                            [blue](int red, int green)
                            {
                                // The weights add up to 10, so brightness keeps to the range of
                                // the steps, 0 to 31.
                                const int brightness = (3 * red + 6 * green + blue) / 10;
                                const auto turn = [&](int value, int dark, int bright)
                                {
                                    // The tint counts in eighths of a step and slides from dark to
                                    // bright. Black gets -8, 0 and 24 and comes out as 0, 0, 24;
                                    // white gets 23, 7 and -22 and comes out as 255, 255, 232.
                                    const int tint = dark + (bright - dark) * brightness / Size;
                                    // A negative red, as black would have, must be cut off here:
                                    // shifted and joined below, its sign bits would spill into the
                                    // other channels.
                                    return std::clamp((value * 8 + tint) * 255 / (8 * (Size - 1)), 0, 255);
                                };
                                return 0xFF000000u | turn(red, -8, 24) << 16 | turn(green, 0, 8) << 8 |
                                       turn(blue, 24, -24);
                            });
    AddVolumeTexture(pack, "evening", layers);
}

void BuildCourt(PackWriter& pack, LevelData& level)
{
    // The pieces go into the masonry alone. Pack and level come in with Write, so whatever is to
    // be seen has to be added before that.
    Masonry stone(Court.m_pName);
    BuildRoom(stone, Court);
    BuildRoom(stone, Passage);
    // Raised by 0.03, for tiles in one plane with the cobbles would flicker.
    stone.Block(Court.At(0, 15), { 9, 0.03f, 9 }, "tiles");
    stone.Banner(Passage.At(0, 5.4f, 4), { 0, 0, -1 });
    for (const float side : { -1.0f, 1.0f })
    {
        // The towers stand 1.5 outside the corners: before 0 and beyond the court's length of 30.
        for (const float z : { -1.5f, 31.5f })
            stone.Tower(Court.At(side * 16.5f, z), 2.8f, 12);
        for (const float z : { 7.0f, 15.0f, 23.0f })
        {
            stone.Pillar(Court.At(side * 11.5f, z), 4.5f);
            // Half the pillars' spacing of 8 further on, at 11, 19 and 27. With -side as its
            // direction, a banner on either wall faces the middle.
            stone.Banner(Court.At(side * Court.GetInnerHalfWidth(), z + 4, 4.4f), { -side, 0, 0 });
        }
        for (const Vec3& place : { Court.At(side * 8.5f, 21), Court.At(side * 8.5f, 6) })
            stone.Block(place, { 4, 1, 0.6f }, "bricks");
    }
    stone.Write(pack, level, "Court");
    AddLamp(level, "LampPassage", 0xFFC880, Passage.At(0, 2, 3), 8);
}

// Both who fight here have something to hide behind, and something to set off.
void FurnishCourt(PackWriter& pack, LevelData& level)
{
    AddGate(pack, level, "Gate", Court.At(0, 29)); // it stays shut
    // The side mirrors x, and the name keeps the entities apart, as in WallLeft and WallRight.
    for (const auto& [side, name] : { std::pair<float, std::string>(-1, "Left"), { 1, "Right" } })
    {
        AddTorch(pack, level, "Torch" + name, Court.At(side * 2.6f, 28));
        AddBreakableWall(pack, level, "Wall" + name, Court.At(side * 4.5f, 9), 0, 100);
        AddBrazier(pack, level, "Brazier" + name, Court.At(side * 7, 15));
        AddCrate(pack, level, "Crate" + name, Court.At(side * 9, 16.5f), side * 20);
        AddBarrel(pack, level, "Barrel" + name, Court.At(side * 8.6f, 13.6f));
    }
    AddFinds(pack, level, { "CHA_VIL_1", "DailyAugurist_2", "COL_MUS_TK2" }, Court.At(-13, 11), { 0, 0, 8 });
    AddFinds(pack, level, { "Hoofnote_2", "Wireless_2" }, Court.At(13, 11), { 0, 0, 8 });
}

// Ties together the boss's definition, his sequences, his lines and the script's orders.
constexpr char Gorvath[] = "Gorvath";
// The names of groups of places. PlaceFighters defines them; the sequences and the script refer to
// them by the same text.
constexpr char Places[] = "Court";
constexpr char MiddlePlaces[] = "Middle"; // between his soldiers, where none has him before his wand
constexpr char SquadPlaces[] = "Squad";

// The fight has three rounds, each until his health is down to a mark.
struct Round
{
    // Picks the sequences whose filter has this text, and makes the round's label in the script,
    // so no two rounds may share it.
    const char* m_pStage;
    int m_health; // of its end
    const char* m_pTip;
    const char* m_pSpeaker;
    const char* m_pLine;
    // With none, the round calls no squad and leaves the boss's places as they were.
    std::vector<std::string> m_soldiers;
    // At exactly 1, LeadDuel also refills the squad after each attack.
    int m_soldiersAtOnce = 0;
};

// Hands out the same vector each time. LeadDuel relies on this when it compares addresses to find
// the last round.
const std::vector<Round>& GetRounds()
{
    // He starts with 2650, so the rounds cost him about 800, 950 and 900. The marks have to fall
    // from round to round: one above his present health would end its round after a single attack.
    static const std::vector<Round> rounds = {
        { "Stage1", 1850, "CHP_8_M10C_AUQM", "Player_Actor", "DUEL_ANSWER" },
        { "Stage2", 900, "TIP_AIM", Gorvath, "DUEL_CALL", { "Duel_1", "Duel_2" }, 1 },
        { "Stage5", 1, "TIP_RETURN", Gorvath, "DUEL_RAGE", { "Duel_3", "Duel_4" }, 2 },
    };
    return rounds;
}

void PlaceFighters(PackWriter& pack, LevelData& level)
{
    DefineBoss(pack, level, Gorvath)
        .Change("Health", 2650.0f)
        .Set("Creation", "Immediate")
        .SetPlace(Court.At(0, 20), 180);
    // The soldiers get no place here. The script names them in a squad, whose wave has places of
    // its own.
    for (const Round& round : GetRounds())
        for (const std::string& soldier : round.m_soldiers)
            DefineSoldier(pack, level, soldier);
    AddBossPlaces(level, Places,
                  { Court.At(0, 18), Court.At(-5.5f, 18.5f), Court.At(5.5f, 18.5f), Court.At(-10, 10.5f),
                    Court.At(10, 10.5f), Court.At(0, 25) });
    // These stay within 2.5 of the middle line, while the squad's places begin at 8.5 from it.
    AddBossPlaces(level, MiddlePlaces,
                  { Court.At(0, 16), Court.At(-2.5f, 19), Court.At(2.5f, 19), Court.At(0, 24) });
    AddBossPlaces(
        level, SquadPlaces,
        { Court.At(-8.5f, 22.5f), Court.At(8.5f, 22.5f), Court.At(-12.5f, 22), Court.At(12.5f, 22) });
}

// Gives each stage the sequences that the script's Attack chooses from. A stage in GetRounds
// without a sequence here would leave him nothing to choose.
void TeachGorvath(LevelData& level)
{
    const auto add = [&level](const std::string& stage, std::vector<std::string> states) -> LevelData::Node&
    {
        // Each sequence begins with a flight to a new place and ends with Finish, so the lists
        // below hold just what lies between: two AttackLarge become FlitstrideFly, AttackLarge,
        // AttackLarge, Finish.
        states.insert(states.begin(), "FlitstrideFly");
        states.push_back("Finish");
        // The first round has the whole court, the later ones the middle. This must agree with
        // LeadDuel, which sets the middle places in the rounds that have soldiers.
        return AddBossSequence(level, Gorvath, stage == GetRounds().front().m_pStage ? Places : MiddlePlaces,
                               stage, states);
    };
    // Long pauses would let the hero's wounds close in the open.
    add("Stage1", { "AttackLight", "AttackLight", "SideStep", "AttackLight" });
    add("Stage1", { "AttackLight", "AttackLight", "Taunt", "AttackLight" });
    add("Stage2", { "AttackMedium", "SideStep", "AttackLight" });
    add("Stage2", { "AttackLight", "AttackLight", "Taunt" });
    add("Stage5", { "AttackLarge", "AttackLight", "Taunt" });
    add("Stage5", { "AttackMedium", "AttackMedium", "Taunt" });
    // SetStage switches on UsePlayerInCover, the filter that this setting is for.
    add("Stage5", { "AttackLarge", "AttackLarge" }).Set("PlayerInCover", "Yes");
}

void AddTalk(LevelData& level, const std::string& speaker, const char* line)
{
    // The line's key serves as the name of the dialogue and of the conversation, and the script
    // spawns it as "Talk:" and that key.
    AddDialogue(level, line, { { speaker, line } });
    // OnDemand leaves the start to the script. The distance of 60 is more than the court's
    // diagonal of about 42.
    AddConversation(level, line, Court.Between(0, Court.GetLength()))
        .Change("Creation", "OnDemand")
        .Change("ActorsMaxDistance", 60.0f);
}

// For a while, or until the next one.
void AddBattleTip(LevelData& level, const char* text)
{
    AddTip(level, text, Court.Between(0, Court.GetLength()))
        .Change("Creation", "OnDemand")
        .Change("TimeToDisplay", 0.0f); // the least there is
}

constexpr float Greeting = 3.2f; // by then the mission has chosen the kind of his soldiers

// Fire is told of early on, whatever the first round is like; his shield when he first raises it. Neither
// takes the other's place before it is read.
void TellHowToBeatHim(LevelData& level)
{
    constexpr float FirstTip = 12;
    constexpr char FireScript[] = "FireTipScript";
    constexpr char ShieldScript[] = "ShieldTipScript";
    // Stops the other script, shows the tip, and lets the other go on after 7 seconds. Scripts are
    // known by name here, so the first may speak of the second before it is built.
    const auto tell = [&level](ScriptData& script, const char* tip, const char* other)
    {
        constexpr float ToRead = 7;
        AddBattleTip(level, tip);
        script.Line("ModifyAnotherScript", other, "Pause")
            .Spawn(std::string("Help:") + tip)
            .Line("WaitForTime", ToRead)
            .Line("ModifyAnotherScript", other, "UnPause")
            .Ending("End");
    };
    ScriptData fire(level, FireScript);
    // The two add up to 15.2 seconds, so FirstTip counts from the end of the greeting.
    fire.Line("WaitForTime", Greeting + FirstTip);
    tell(fire, "TIP_FALL", ShieldScript);

    ScriptData shield(level, ShieldScript);
    // Waits for the effect of Aegisca_Kestrin, the shield spell that LeadDuel gives him, instead
    // of for a time.
    shield.Line("WaitForObjectExistence", "UntilAllExist").With("Object", "FX_Aegisca_KestrinActive");
    tell(shield, "TIP_SHIELD", FireScript);
}

// Writes the fight as one script: greeting, setup, rounds and farewell. The loop over the rounds
// runs once, while the level is built; the repeating within a round is done in the game, by a
// label, an attack and a jump back.
void LeadDuel(LevelData& level)
{
    constexpr float LeastHealth = 60;
    AddTalk(level, Gorvath, "DUEL_GREETING");
    ScriptData script(level, "DuelScript");
    // Writes into the script above, so lines from either end up in the order of the calls here.
    DuelScript duel(script, Gorvath);
    script.Line("StartChallengeTimer")
        .Spawn("Talk:DUEL_GREETING")
        .Line("WaitForTime", Greeting)
        .Line("ShowText", "CHP_8_M10C_DFG", 0.0f, false);
    // The second word of each is a use, the same word as a state in TeachGorvath: AttackLarge
    // there calls for Ignivex_Gorvath. The shield has two uses, and so two entries.
    duel.SetUp({ { "Torpex_Gorvath", "AttackLight" },
                 { "Dolorix_Gorvath", "AttackMedium" },
                 { "Ignivex_Gorvath", "AttackLarge" },
                 { "Aegisca_Kestrin", "Defend", 4 },
                 { "Aegisca_Kestrin", "Repel", 4 } },
               Places);
    for (const Round& round : GetRounds())
    {
        const std::string label = std::string("Round:") + round.m_pStage;
        AddTalk(level, round.m_pSpeaker, round.m_pLine);
        AddBattleTip(level, round.m_pTip);
        script.Spawn(std::string("Talk:") + round.m_pLine).Spawn(std::string("Help:") + round.m_pTip);
        // A heavy blow at the end of the round before may leave him with, say, 20: then he is
        // lifted to 60. With 850 the jump to Last passes over that.
        if (&round == &GetRounds().back()) // the blow that fells him is yet to come
            script.Line("GotoIfNPCHealth", Gorvath, "Greater", static_cast<int>(LeastHealth), "Last")
                .Line("SetNPCHealth", Gorvath, LeastHealth)
                .Line("Label", "Last");
        // Has to come before the round's first Attack, which would otherwise choose from the stage
        // before.
        duel.SetStage(round.m_pStage);
        if (!round.m_soldiers.empty())
        {
            duel.SetPlaces(MiddlePlaces);
            duel.RemoveSquad(); // no more aim at the hero than this round says
            duel.CallSquad({ round.m_soldiers, SquadPlaces, round.m_soldiersAtOnce });
        }
        // Below the talk, the tip and the squad's call, so that a jump back repeats none of them.
        script.Line("Label", label);
        duel.Attack();
        // Where one soldier comes at a time, the next is asked for after each attack. The last
        // round has its two at once, from CallSquad alone.
        if (round.m_soldiersAtOnce == 1)
            duel.RefillSquad();
        // Attack waits until his sequence is over, so health is looked at between sequences and
        // may by then be well below the mark. At 1850 the first round goes on, at 1849 it ends.
        script.Line("GotoIfNPCHealth", Gorvath, "GreaterEqual", round.m_health, label);
    }
    duel.RemoveSquad();
    constexpr float LastWord = 2.5f;
    constexpr char Unhurt[] = "Unhurt"; // no red frame around the last look
    AddRemoval(level, Unhurt, Court.Between(0, Court.GetLength()),
               { "HealthVignette", "VFX_PlayerDamage_Vignette" })
        .Change("Creation", "OnDemand");
    // After the camera starts, the script waits 0.8 and then 2.5 seconds before the mission is
    // complete, well within the 5 seconds of hold.
    AddZoomCamera(level, "LastLook", Gorvath, 0.8f)
        .Change("HoldDuration", 2 * LastWord) // it ends with the mission, not before
        .Change("FocusHeight", 0.5f)
        .Change("StopProximity", 5.0f);
    AddTalk(level, "Player_Actor", "DUEL_OVER");
    // What is spawned or started from here on was defined above with OnDemand or by name, so a new
    // name here needs its definition too.
    script.Line("MusicEvent", "Music_Stop")
        .Line("MusicEvent", "Music_Victory")
        .Spawn(Unhurt)
        .Line("StartZoomCamera", "LastLook")
        .Line("WaitForTime", 0.8f)
        .Spawn("Talk:DUEL_OVER")
        .Line("WaitForTime", LastWord)
        .Send("MissionComplete", "")
        .Ending("End");
}
}

// Builds the pack's resources and the level's nodes side by side. The level is a local that
// reaches the pack just once, in Write.
void AddCourtyard(PackWriter& pack)
{
    LevelData level;
    AddSurfaces(pack);
    AddEffects(pack);
    AddImpactTable(pack, level);
    AddEveningLook(pack);
    AddDaylight(pack, level, Evening);
    AddLocationSound(level, "Play_EveningWind", "Music_Battle");
    AddTrainedPlayer(pack, level, Start);

    // The x and z are those of g_keyLightDir in Evening, so the sky's glow and the light agree; y
    // is lower here.
    AddEveningSky(pack, level, Court.At(0, 15), { -0.7f, 0.15f, -0.3f });
    BuildCourt(pack, level);
    FurnishCourt(pack, level);
    // Nobody helps him here: on the hardest level he is no weaker than on the middle one, and only hurt more.
    // On the easiest his wounds close faster than Gorvath's bolts open them, also in the open.
    AddDifficulties(level)
        .Change(NameKey::MakeIndexed("PlayerRegenDelay", 0), 2.0f)
        .Change(NameKey::MakeIndexed("PlayerHealth", 2), 300.0f)
        .Change(NameKey::MakeIndexed("PlayerDamageMultiplier", 2), 1.15f);
    PlaceFighters(pack, level);
    TeachGorvath(level);
    LeadDuel(level);
    TellHowToBeatHim(level);
    // The corners span both rooms: the passage's far end is at 6, as it runs from 15 to 21.
    AddNavigation(pack, level, "world/courtyard", { Court.At(-15, 0, -1), Passage.At(15, 6, 2.5f), Start });
    // Nodes added after this would not be in the written data.
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/courtyard"));
    AddVideoMission(pack);
    // Index 1 is the second location, counted from 0.
    AddMission(pack, StoryLocations[1].m_pMission, Start);
}
