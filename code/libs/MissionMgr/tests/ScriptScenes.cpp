/*
 * Plays the scripts of a table of missions from short texts instead of their levels. ReadPlay
 * splits a text into lines of a verb and names. While the fixture is made, LayOut goes through all
 * the lines and puts what they name on one flat stage; the test then enters the stage and performs
 * the same lines in order. A state line also makes the hero fail, and Retry may send the play back
 * to an earlier line. Both passes share m_places, where LayOut notes the positions to which
 * Perform later moves the hero.
 */
#include "Entity/Spawner2.h"
#include "GameUtils/GameUtils.h"
#include "MissionSceneTest.h"
#include "Npc/Giant.h"
#include "Npc/Grimcloak2.h"
#include "Region/ConversationRegions.h"
#include "Region/EventRecord.h"
#include "Region/RegionMgr.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Hero.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Spawners.h"
#include "SampleData/Formats/MovieWriter.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PathData.h"
#include "ceFrontEnd/GameEventManager.h"

#include <map>
#include <sstream>

// Each mission's script is played through, from its first state to its completion, without its level. Lines
// of names lay out a stage, which has nothing else:
//
//     cast A B            companions, who are there from the beginning
//     puppet A B          the same, who only do what the script tells them
//     spare A B           companions whom the script makes
//     hero A              who may take the hero's place
//     movie A B           short ones
//     data A B            places where the first of the cast stands
//     ahead A             a place that he looks at
//     path A B            ways past them
//     charge A B          regions that offer an action
//     sting A             a region that the script plays
//     soldiers A B*3      spawners of one enemy, and of three
//     giant A B
//     chase A             the numbers of a chase without a boss
//     mortar A            shells, once the soldiers of that spawner have fallen
//     hack A B            a sealed door, which B opens in a moment
//
// The others are played in turn:
//
//     state A             reaches it; then the hero fails, and the retry goes on in it
//     state A as B        or in B
//     pass A              reaches it
//     in A B              he stands where all these regions are
//     both A B            the same, beside the first of the cast
//     out                 outside all regions
//     fire A [text]       an event of the game
//     wait 3.5
//     beaten A B          spawners whose soldiers have all fallen
//     make A B            what stands ready above
//     hurt A              the first soldier of that spawner
//     beat A              him, almost to death
//     calm A              a giant
//     ask A               the mission, as a region does
//     retry               wherever the script is
//     do A                the action of such a region
//     down A              whoever it is, to no health
//     gone A
//     complete            the mission, as a region does
//     skip                as developers do
//
// The mission must end by then, unless the last line is "rests".
namespace
{
struct PlayedMission
{
    // Also the name of the test, so it must be unique in the table and hold only letters, digits
    // and underscores, as googletest demands.
    const char* m_pName;
    const char* m_pPlay;
};

// Lines are laid out from top to bottom, so the line that places a companion stands above one that
// names him as the opener of a door. Names on one in line share a place, and the hero enters all
// of those regions at once. A state line waits for the state and then retries in it, while pass
// only waits. The same state may have several state lines, and each brings its own retry, as with
// M07A_STATE_PLANTING_EXPLOSIVES.
const PlayedMission Missions[] = {
    { "mis_03_fennickvale_pt1", R"(
        cast NPC_M03_Tobbin:TOBBIN_FINALE NPC_M03_Velmira:VELMIRA_FINALE
        soldiers REG_Outskirts_SPAWNER_A
        pass M03_STATE_OUTSKIRTS
        wait 0.1
        fire M03_CataIntro
        wait 9.5
        state M03_STATE_OUTSKIRTS
        hurt REG_Outskirts_SPAWNER_A
        fire M03_Outskirts_HackDoor_Opened
        state M03_STATE_BACK_GARDENS
        fire M03_SniperStreet_HackDoor_Opened
        state M03_STATE_SNIPER_STREET as M03_STATE_BACK_GARDENS
        fire M03_SniperHouseIntro
        pass M03_STATE_SNIPER_HOUSE
        beaten SPAWNER_SniperStreet_A1
        state M03_STATE_SNIPER_ALLEY
        fire M03_BandstandIntro )" },
    { "mis_03_fennickvale_pt2", R"(
        cast NPC_M03_Tobbin:TOBBIN_FINALE NPC_M03_Velmira:VELMIRA_FINALE
        state M03_2_STATE_BANDSTAND_SHOWDOWN
        fire M03_HackDoorStreetIntro
        state M03_2_STATE_HACK_DOOR_STREET
        fire M03_MarketIntro
        state M03_2_STATE_FINAL_MARKET_SHOWDOWN
        beaten SPAWNER_Market_A2
        wait 12 )" },
    { "mis_01_dezerurizi_pt1", R"(
        cast M01_NPC_Tobbin M01_NPC_Velmira
        movie M01_STING_A_Vista M01_EVENT_C_Guard
        state GR1_STATE_TUTORIAL_MOVE
        in M01_REG_A_CameraPrompt
        in M01_REG_A_PostDragonRoar
        in M01_REG_A_NPCToObjectiveHelp
        in M01_REG_A_POIObjective
        wait 11
        in M01_REG_A_NPCMoveToFirstCover M01_REG_A_MoveToFirstCover
        state GR1_STATE_TUTORIAL_FIRST_COVER
        fire GuardCartExit
        state GR1_STATE_TUTORIAL_SHOOT
        in M01_REG_B_ActivateGuards
        beaten M01_SPAWN_B_Guard_1
        wait 2.5
        in M01_REG_B_DoorReady
        pass GR1_STATE_TUTORIAL_SECOND_COVER
        fire CartCameraShake
        state GR1_STATE_TUNNEL
        in M01_REG_B_UpdateWaypoint_1
        in M01_REG_B_UpdateWaypoint_2
        state GR1_STATE_COVER_COMBAT
        in M01_REG_C_TriggerToWave
        in M01_REG_C_AldrenTriggerWave
        beaten M01_SPAWN_C_Guard_1
        wait 8 )" },
    { "mis_01_dezerurizi_pt2", R"(
        cast M01_NPC_Tobbin M01_NPC_Velmira
        movie M01_STING_D_Aegisca SE_Bridge_Cross SE_Bridge_Fall
        hack M01_HackDoor_3 M01_NPC_Velmira
        state GR1_2_STATE_OPEN_COMBAT
        in M01_REG_D_AldrenAtDoor
        in M01_REG_D_UnlockAegisca
        in M01_REG_D_NPCToAegisca
        in M01_REG_D_GuardsCastGlimmen
        out
        beaten M01_SPAWN_D_Guard_2
        in M01_REG_D_CrossedBridge
        beaten M01_SPAWN_D_Guard_3
        in M01_REG_D_TobbinCavernCombat
        in M01_REG_D_PartySplit
        in M01_REG_D_AldrenAtBridge
        state GR1_2_STATE_DEFEND_TOBBIN
        in M01_REG_D_TobbinStartOfProtect M01_REG_E_InBridgeZone M01_REG_E_NPCAdvance
        beaten M01_SPAWN_E_Guard_1 M01_SPAWN_E_Guard_2 M01_SPAWN_E_Guard_3 M01_SPAWN_E_Guard_3a
        wait 1
        out
        wait 6
        in M01_REG_E_AtDoor M01_REG_E_DefendVelmira
        state GR1_2_STATE_OPEN_DOOR
        beaten M01_SPAWN_E_Guard_4
        wait 13 )" },
    { "mis_01_dezerurizi_pt3", R"(
        cast M01_NPC_Tobbin M01_NPC_Velmira
        data PROP_STATIC_DEZERURIZI_DRAGON
        state GR1_3_STATE_LAST_COMBAT
        in M01_REG_F_LastStandText
        in M01_REG_F_Failsafe
        in M01_REG_F_GuardsBypassed
        state GR1_3_STATE_DRAGON_DODGE
        fire ShowDragonText
        in M01_REG_H_MissionComplete1 )" },
    { "mis_07a_bridge_planting_charges", R"(
        puppet NPC_M07a_Corwen NPC_M07a_Maelis
        movie M07a_STING_PlantCharge1 M07a_STING_PlantCharge2 M07a_STING_PlantCharge3
        movie M07a_STING_PlantCharge4 M07a_STING_PlantCharge5 M07a_STING_PlantCharge6
        charge M7a_REG_A_Explosive_1 M7a_REG_A_Explosive_2 M7a_REG_A_Explosive_3
        charge M7a_REG_A_Explosive_4 M7a_REG_A_Explosive_5 M7a_REG_A_Explosive_6
        data M7a_SavePoint1 M7a_SavePoint2 M7a_SavePoint3 M7a_SavePoint4 M7a_SavePoint5
        state M07A_STATE_SNIPER
        fire SectionEntered M7a_REG_B_GCC_3
        state M07A_STATE_PLANTING_EXPLOSIVES
        do M7a_REG_A_Explosive_1
        wait 7
        do M7a_REG_A_Explosive_2
        wait 1
        state M07A_STATE_PLANTING_EXPLOSIVES
        do M7a_REG_A_Explosive_3
        wait 1
        do M7a_REG_A_Explosive_4
        wait 1
        do M7a_REG_A_Explosive_5
        wait 1
        do M7a_REG_A_Explosive_6
        wait 2 )" },
    { "mis_07b_bridge_protect_dallin", R"(
        puppet NPC_M07b_Dallin
        hero Player_Corwen
        data MARKER_M7b_Dallin1 MARKER_M7b_Dallin2 MARKER_M7b_Dallin5
        data MARKER_M7b_Dallin7 MARKER_M7b_Dallin8 MARKER_M7b_Dallin9
        state M07B_STATE_MOVING
        pass M07B_STATE_COMBAT
        state M07B_STATE_END_COMBAT as M07B_STATE_MOVING
        wait 30
        fire M07B_BlowBridge
        state M07B_STATE_BLOW_BRIDGE )" },
    { "mis_06a_dcy_get_to", R"(
        puppet M06_NPC_Tobbin
        hack M06_E_HackDoor_1 M06_NPC_Tobbin
        state M06_STATE_AREA_A
        in SE_REG_VELSA_FALL
        state M06_STATE_AREA_B
        in M06_REG_B_MoveTobbin_1
        in M06_REG_B_Burstio
        wait 4
        state M06_STATE_AREA_C
        beaten M06_SPAWNER_C_Spiders_1
        wait 3.5
        in M06_REG_C_SpiderSpawn_2_2
        beaten M06_SPAWNER_C_Spiders_2
        wait 3.5
        in M06_REG_C_GlimmenMaxima
        fire M06_HackDoorComplete C
        in M06_REG_C_MoveTobbin_2
        both M06_REG_C_HackDoor_1_Close
        in M06_REG_C_SoundsAbove_1
        wait 3
        in M06_REG_C_MoveTobbin_3
        state M06_STATE_AREA_D
        in M06_REG_D_SkippedSpider
        state M06_STATE_AREA_E
        in M06_REG_E_MoveTobbin_1
        in M06_REG_E_SkipState_1
        beaten M06_SPAWNER_E_Spiders_2
        wait 3.5
        in M06_REG_E_GlimmenMaxima
        make M06_E_HackDoor_1
        wait 3
        fire M06_HackDoorComplete E
        in M06_REG_E_MoveTobbin_4
        both M06_REG_E_HackDoor_1_Close
        state M06_STATE_AREA_F
        in M06_REG_F_MoveTobbin_1
        in M06_REG_F_GlimmenMaxima
        fire M06_HackDoorComplete F
        in M06_REG_F_MoveTobbin_5
        both M06_REG_F_HackDoor_1_Close_1
        wait 44
        in M06_REG_F_Dcy_Arrive )" },
    { "mis_10a_brackenhallvarious_pt2", R"(
        cast Tobbin:TOBBIN_FINALE Velmira:VELMIRA_FINALE
        hack M10A_LOC_E_HackDoorEntity Velmira:VELMIRA_FINALE
        soldiers M10A_SPAWN_D_Opening_1
        retry
        in M10A_REG_C_AmbushPrep_1
        in M10A_REG_C_AmbushPrep_2
        hurt M10A_SPAWN_D_Opening_1
        in M10A_REG_D_FarDoorExplode
        in M10A_REG_E_EnteredHall
        in M10A_REG_E_HallLure_1
        in M10A_REG_E_HallHalfwayAcross
        beaten M10A_SPAWN_E_1_Ground M10A_SPAWN_E_2
        in M10A_REG_E_StartDoorHack
        retry
        wait 3
        beaten M10A_SPAWN_E_HACK_33 M10A_SPAWN_E_HACK_33Backup_1 M10A_SPAWN_E_HACK_33Backup_2
        beaten M10A_SPAWN_E_HACK_RafterGuys_1 M10A_SPAWN_E_HACK_50 M10A_SPAWN_E_HACK_75
        wait 8
        in M10A_REG_E_EndMission )" },
    { "mis_10b_brackenhallvarious_stairs", R"(
        cast Tobbin:TOBBIN_FINALE Velmira:VELMIRA_FINALE
        spare Tobbin2:TOBBIN_FINALE Velmira2:VELMIRA_FINALE
        path M10B_PATH_Tobbin_Short M10B_PATH_Velmira_Short M10B_PATH_Tobbin_1 M10B_PATH_Velmira_1
        movie M10B_ETL_A_StartEtl First_Stairs_ETL
        data M10B_REG_A_Checkpoint_1 M10B_REG_A_Checkpoint_2
        state M10B_STATE_BEFORE_SEPERATION
        in M10B_REG_A_T+VLead_1
        wait 1
        in M10B_REG_A_Seperation
        state M10B_STATE_FREEFORM_FIGHT_DOWN_STAIRS
        wait 3
        in M10B_REG_B_CeaseRandHFire
        in M10B_REG_B_StaircaseCollapse
        wait 4
        in M10B_REG_B_Reunited
        in M10B_REG_C_ComingDownTheLeft
        out
        state M10B_STATE_FREEFORM_FIGHT_DOWN_STAIRS
        in M10B_REG_C_StartCombat
        in M10B_REG_C_EndMission )" },
    { "mis_10d_brackenhallvarious_boathouse", R"(
        cast Tobbin:TOBBIN_FINALE
        spare Velmira:VELMIRA_FINALE
        soldiers M10D_SPAWN_A_1
        path M10D_PATH_A
        sting M10D_REG_A_StartSting
        movie M10D_ETL_A_StartEtl
        data M10D_REG_A_Checkpoint_1
        pass M10D_STATE_FIGHT_DOWN_STEPS
        wait 1
        in M10D_REG_A_PlayerReachedFirstVantage
        in M10D_REG_A_TriggerFlitstriding
        state M10D_STATE_FIGHT_DOWN_STEPS
        wait 1
        in M10D_REG_A_SpawnEnemies_2
        in M10D_REG_A_SpawnEnemies_3
        in M10D_REG_A_SpawnEnemies_4
        wait 6
        in M10D_REG_EndMission )" },
    { "mis_13a_maelisslaststand_stairs", R"(
        cast NPC_VELMIRA_FINALE:VELMIRA_FINALE
        soldiers A_SPAWNER B_SPAWNER
        state M13A_STATE_ENTRY
        make A_SPAWNER
        wait 1
        make B_SPAWNER
        wait 1
        fire M13_StartEndSequence
        wait 5 )" },
    { "mis_08a_viaduct_giants_battle", R"(
        giant M08A_GIANT_1 M08A_GIANT_2
        movie M08A_QTE_EventTimeline_Win
        pass M08A_STATE_INTRO
        fire M08A_StartMission
        state M08A_STATE_WAVE_1
        calm M08A_GIANT_1
        state M08A_STATE_WAVE_2
        calm M08A_GIANT_2
        pass M08A_STATE_QUICK_TIME_EVENT
        fire M08A_QTESuccess )" },
    { "mis_09_a_wv_kelrace_battle", R"(
        cast M09_NPC_Tobbin:TOBBIN_FINALE M09_NPC_Velmira
        soldiers M09_SPAWN_A_Arena*3 M09_SPAWN_A_Arena1*2 M09_SPAWN_B_MGNest M09_SPAWN_C_Arena*2
        soldiers M09_SPAWN_D_MGNest M09_SPAWN_E_MGNEST M09_SPAWN_F_Arena M09_SPAWN_F_Arena2*2
        state M09_STATE_FIRST_ARENA
        wait 1
        in M09_REG_A_NPCMove
        wait 3
        make M09_SPAWN_A_Arena1
        wait 1
        in M09_A_NPC_INIT_FIGHT
        out
        beat M09_SPAWN_A_Arena1
        wait 5
        ask MissionTriggerTimeline
        state M09_STATE_FIRST_MACHINEGUN
        in M09_REG_B_NPCMove
        make M09_SPAWN_B_MGNest
        wait 1
        in M09_REG_B_Objective_1
        state M09_STATE_SECOND_ARENA
        in M09_REG_B_Objective_2
        make M09_SPAWN_C_Arena
        wait 1
        beat M09_SPAWN_C_Arena
        wait 5
        ask MissionTriggerTimeline
        state M09_STATE_SECOND_MACHINEGUN
        in M09_REG_D_NPCMove
        make M09_SPAWN_D_MGNest
        wait 1
        in M09_REG_D_Objective1
        state M09_STATE_THIRD_MACHINEGUN
        in M09_REG_D_Objective2
        in M09_REG_E_NPCMove
        make M09_SPAWN_E_MGNEST
        wait 5
        ask MissionTriggerTimeline
        state M09_STATE_THIRD_ARENA
        in M09_REG_F_NPCMove
        make M09_SPAWN_F_Arena
        wait 1
        beat M09_SPAWN_F_Arena
        beat M09_SPAWN_F_Arena2
        wait 5
        ask MissionTriggerTimeline
        wait 2
        in M09_REG_LEVEL_END )" },
    { "mis_11_a_courtyrd_battle", R"(
        soldiers SPAWNER_VIADUCT__A
        state M11_STATE_UPDATE
        make SPAWNER_VIADUCT__A
        fire M11_TauntingGCStart
        wait 1
        fire M11_Hop1Played
        fire M11_CompleteMission )" },
    { "mis_11_forest_get_to_malgy", R"(
        state M11B_STATE_WALKING_TO_MALG
        fire M11B_StartCinematicEnd
        wait 40 )" },
    { "mis_13_b_maelis_battle", R"(
        puppet NPC_STUDENT_1 NPC_STUDENT_2
        mortar Spawner_3
        state M13B_STATE_ENTRY
        beaten Spawner_1
        beaten Spawner_2
        beaten Spawner_3
        wait 45
        in M13B_REG_EndMission )" },
    { "mis_4_a_vexholts", R"(
        cast Vexholts_NPC_Rasca Vexholts_NPC_Drom
        wait 1
        retry
        complete )" },
    { "mis_4_b_kestrin", R"(
        cast Kestrin
        hero Player_Thornquist_Boss
        pass M04B_BATTLE
        down Kestrin
        pass M04B_OUTRO_CUTSCENE
        gone Kestrin )" },
    { "mis_14_brevva_sevrine_duel", R"(
        pass M14_BATTLE
        complete )" },
    { "mis_12_b_marblestairs_avsm_fca", R"(
        chase M12B_MissionParams
        state M12B_1_STATE_ACTIVE
        complete )" },
    { "mis_07c_bridge_corwen_fca", R"(
        chase M07C_MissionParams
        state M07C_STATE_ACTIVE
        complete )" },
    { "mis_09_b_wv_kelrace_fca", R"(
        chase M09B_MissionParams
        state M09B_STATE_ACTIVE
        complete )" },
    { "mis_06b_dcy_destroy_gloomshard", R"(
        chase M06B_MissionParams
        state M06B_STATE_ACTIVE
        complete )" },
    { "battle_template", R"(
        puppet NPC_M07a_Corwen NPC_M07a_Maelis
        ahead M07a_F2_POI_LOC
        pass BT_STATE_SNIPER
        in M7a_REG_F2_FIGHT
        pass BT_STATE_RAVINE_FIGHT
        beaten M7a_SPAWNER_F2
        in M07a_TRIG_F2_POI
        pass BT_STATE_AMBUSH
        skip
        wait 5 )" },
    { "scripttest", R"(
        puppet Tobbin0
        pass MC_STATE_ENTRY
        rests )" },
};

struct PlayLine
{
    std::string m_verb;
    std::vector<std::string> m_names;

    // After the verb, the words of "state A as B" are A, as and B, so three of them mean that the
    // retry goes on in B. At least one name must be there; Retry checks this before the call.
    std::string GetExpectedState() const { return m_names.size() == 3 ? m_names[2] : m_names[0]; }
};

// Takes the text line by line and each line word by word, so indentation and trailing blanks have
// no effect and a blank line, which yields no verb, is dropped. A name therefore cannot contain a
// space.
std::vector<PlayLine> ReadPlay(const char* play)
{
    std::vector<PlayLine> lines;
    std::istringstream text(play);
    for (std::string line; std::getline(text, line);)
    {
        std::istringstream words(line);
        PlayLine read;
        if (!(words >> read.m_verb))
            continue;
        for (std::string word; words >> word;)
            read.m_names.push_back(word);
        lines.push_back(read);
    }
    return lines;
}

// The hero starts here and comes back here on out. The numbered places begin at z -32, so 14 units
// lie between him and their nearest row.
constexpr Vec3 Outside = { 0, 0, -46 };
// The first companion stands here. The lines both, data, spare and path use the same spot, so what
// they place is beside him or starts from him.
constexpr Vec3 FirstCast = { -1, 0, -44 };

class ScriptScene : public MissionSceneTest, public testing::WithParamInterface<PlayedMission>
{
protected:
    // The parameter can be read here because googletest sets it before it makes the fixture. Every
    // line goes through LayOut, the played ones too, since in, both and beaten name things that
    // the level must hold before it is entered.
    ScriptScene() : m_play(ReadPlay(GetParam().m_pPlay))
    {
        m_stage.Floor(100, 100).Hero(Outside).Script(GetParam().m_pName);
        AddNavigation(m_stage.m_pack, m_stage.m_level, "stage", { { -49, -1, -49 }, { 49, 3, 49 }, Outside });
        AddEffects(m_stage.m_pack);
        for (const PlayLine& line : m_play)
            LayOut(line);
        // Written once and last, when the movie lines have put all their films into the package.
        m_movies.Write(m_stage.m_pack, "stage");
    }

    // Turns one line into level data by its verb and notes in m_places where each name went. Verbs
    // that place nothing end in continue, so their names are not noted.
    void LayOut(const PlayLine& line)
    {
        // A door takes no numbered place. Its opener is looked up with at, which throws if his
        // cast or puppet line has not been laid out yet.
        if (line.m_verb == "hack")
            return AddHackDoor(line.m_names.at(0), line.m_names.at(1));
        // Taken once per line, so the names on it share one place: GoTo with the first name of an
        // in line puts the hero in all its regions. Lines that lay out nothing use up a place too,
        // which only leaves gaps.
        Vec3 place = GetNextPlace();
        for (const std::string& name : line.m_names)
        {
            // The verbs in, both and beaten make something only for a name without a place. A
            // later line with the same name adds nothing and keeps the first place.
            const bool isNew = !m_places.contains(name);
            if (line.m_verb == "cast" || line.m_verb == "puppet")
            {
                // With nothing placed before, the size is 0 for the first companion, who stands at
                // x -1, and 1 for the second, who stands at x -1 + 2 = 1. This holds only if the
                // cast or puppet line is the first to be laid out, and the lines that use
                // FirstCast count on it.
                place = FirstCast + Vec3{ m_places.size() * 2.0f, 0, 0 };
                AddCompanion(m_stage.m_pack, m_stage.m_level, name, place)
                    .Change("GrimcloakType", line.m_verb == "cast" ? "Companion" : "Scripted");
            }
            else if (line.m_verb == "spare")
                DefineCompanion(m_stage.m_pack, m_stage.m_level, name).Change("Position", FirstCast);
            else if (line.m_verb == "path")
                DescribePath(m_stage.Entity(name, "Path"), { FirstCast, FirstCast + Vec3{ 0, 0, 40 } });
            else if (line.m_verb == "sting")
                AddRegion(m_stage.m_level, name, "Region_StingCamera", place);
            else if (line.m_verb == "soldiers")
                AddEnemies(name, place);
            else if (line.m_verb == "giant")
                AddCreature(m_stage.m_pack, m_stage.m_level, "Giant", name, { 0, 0, 40 }, 180)
                    .Change("Creation", "OnDemand");
            else if (line.m_verb == "chase")
                m_stage.Add(name).Set("MissionType", "FCA").Set("MaxPlayerToCamDist", 1000.0f);
            else if (line.m_verb == "mortar")
                AddMortar(name);
            else if (line.m_verb == "hero")
                DefineHero(m_stage.m_pack, m_stage.m_level, name).SetPlace(Outside, 0);
            else if (line.m_verb == "ahead")
                Define(name, "Locator").Change("Position", Vec3{ 0, 1, 500 });
            else if (line.m_verb == "charge")
                AddRegion(m_stage.m_level, name, "Region_ActionTrigger", place);
            else if (line.m_verb == "movie")
                MovieWriter(m_movies, name).Length(0.2f);
            else if (line.m_verb == "data")
                Define(name, "Locator").Change("Position", FirstCast);
            else if (line.m_verb == "beaten" && isNew)
                Define(name, "Spawner2")
                    .Set(NameKey::MakeIndexed("Initial", 0), 0)
                    .Set(NameKey::MakeIndexed("Initial", 1), 0);
            else if ((line.m_verb == "in" || line.m_verb == "both") && isNew)
            {
                // The region is put at the first companion's starting spot, so that he and the
                // hero can both be in it after GoTo.
                if (line.m_verb == "both")
                    place = FirstCast;
                AddRegion(m_stage.m_level, name, "Region_None", place, { 2, 3, 2 });
            }
            else
                continue;
            m_places[name] = place;
        }
    }

    // Only describes the entity: with OnDemand creation it is not there until a played line or the
    // script makes it. The node is returned so that callers can chain the place and further
    // values.
    LevelData::Node& Define(const std::string& name, const char* type)
    {
        return m_stage.Entity(name, type, Outside).Change("Creation", "OnDemand");
    }
    void AddMortar(const std::string& spawner)
    {
        constexpr Vec3 ShortOfIt = { 0, 0, 275 };
        Define("MortarSource", "Locator").Change("Position", Vec3{ 0, 30, 90 });
        Define("MortarTarget", "Locator").Change("Position", Vec3{ 0, 0, 45 } + ShortOfIt);
        LevelData::Node& script = m_stage.Add("CourtyardMortarScript").Set("SpawnerTrigger", spawner);
        for (int i = 0; i < 3; ++i)
            script.Set(NameKey::MakeIndexed("DelayBeforeShot", i), 2.0f)
                .Set(NameKey::MakeIndexed("SourceLocator", i), "MortarSource")
                .Set(NameKey::MakeIndexed("TargetLocator", i), "MortarTarget");
    }
    // Makes a spawner from a word such as M09_SPAWN_A_Arena*3: the star is at index 17, so the
    // first 17 characters are the name and the 3 after it is the count. Without a star, find gives
    // npos, substr(0, npos) keeps the whole word and the count is 1.
    void AddEnemies(const std::string& counted, const Vec3& place)
    {
        const std::size_t star = counted.find('*');
        const std::string name = counted.substr(0, star);
        const std::size_t count = star == std::string::npos ? 1 : std::stoi(counted.substr(star + 1));
        constexpr char Enemy[] = "Enemy";
        // One kind of soldier serves all spawners of the stage. Its entry in m_places marks it as
        // defined, so that a further spawner does not define it again.
        if (!m_places.contains(Enemy))
            DefineSoldier(m_stage.m_pack, m_stage.m_level, Enemy);
        m_places[Enemy] = place;
        AddSpawner(m_stage.m_level, name, { { .m_members = { count, { Enemy, place } } } })
            .Change("Creation", "OnDemand");
    }
    void AddHackDoor(const std::string& name, const std::string& unlocker)
    {
        m_places[name] = Outside;
        // The marker lies at the opener's own starting place, so from there he has no way to walk
        // to the door.
        m_stage.Entity(name + "_Spot", "Locator", m_places.at(unlocker));
        Define(name, "HackDoor")
            .Set("DoorUnlocker", unlocker)
            .Set("NPCMarker", name + "_Spot")
            .Set("DoorUnlockTime", 0.5f);
    }

    // Numbers the places in rows of 20, 4 units apart. Place 0 is at x (0 - 10) * 4 = -40 and z (0
    // - 8) * 4 = -32; place 25 is at x (5 - 10) * 4 = -20 and z (1 - 8) * 4 = -28. Each call uses
    // up a number, so no two calls give the same place.
    Vec3 GetNextPlace()
    {
        constexpr float Spacing = 4;
        constexpr int PerRow = 20;
        const int place = m_placeCount++;
        return { (place % PerRow - PerRow / 2) * Spacing, 0, (place / PerRow - 8) * Spacing };
    }

    // Does the action of one line. Verbs that only lay out match no branch and pass without
    // effect, and so would state, which the test turns into pass before it comes here. An
    // expectation that is not met is recorded as a failure, and the test's loop stops there before
    // the next line.
    void Perform(const PlayLine& line)
    {
        const std::string first = line.m_names.empty() ? "" : line.m_names[0];
        if (line.m_verb == "pass")
            EXPECT_TRUE(Reaches(first.c_str(), 15)) << first << " " << GetState();
        else if (line.m_verb == "in" || line.m_verb == "both")
            GoTo(m_places.at(first));
        else if (line.m_verb == "out")
            GoTo(Outside);
        else if (line.m_verb == "wait")
            Run(std::stof(first));
        else if (line.m_verb == "fire")
            GameEventManager::Fire(first.c_str(),
                                   line.m_names.size() > 1 ? line.m_names[1].c_str() : nullptr);
        else if (line.m_verb == "do")
            RegionMgr::FindRegion<ActionTriggerRegion>(first.c_str())->m_activated = true;
        else if (line.m_verb == "down")
            Find<NPC>(first.c_str())->m_health = 0;
        else if (line.m_verb == "gone")
            KillEntity(false, first.c_str());
        else if (line.m_verb == "complete")
            EXPECT_TRUE(MissionMgr::TriggerMissionComplete());
        else if (line.m_verb == "skip")
            MissionMgr::DebugSkip();
        else if (line.m_verb == "hurt" || line.m_verb == "beat")
            Hurt(first, line.m_verb == "beat");
        else if (line.m_verb == "calm")
            Find<Giant>(first.c_str())->m_isCalm = true;
        else if (line.m_verb == "ask")
            EXPECT_TRUE(MissionMgr::QueryMission({ .m_action = first.c_str() }));
        else if (line.m_verb == "beaten" || line.m_verb == "make")
            for (const std::string& name : line.m_names)
            {
                // Both verbs create what was laid out on demand. For beaten this is a spawner
                // whose initial numbers are 0, so it comes into being with no soldier left to
                // fight; for make it is a spawner with real soldiers, or a door.
                CreateEntityIfAbsent(name.c_str());
                Step(3);
            }
    }

    // Sets the health of the spawner's first soldier directly, without a hit: 1 is left when badly
    // is true, otherwise 10 less than he had. He may not have appeared yet, so the call waits for
    // him first. If he never comes, the assertion leaves only this function, and the recorded
    // failure ends the play.
    static void Hurt(const std::string& name, bool badly)
    {
        // Looks him up anew on each call, since the spawner, its wave and the soldier can come
        // into being while the game runs. Without a spawner or a current wave the result is null.
        const auto find = [&]() -> Grimcloak2*
        {
            const Spawner2* const spawner = Find<Spawner2>(name.c_str());
            return spawner && spawner->m_pCurrentWave ? spawner->m_pCurrentWave->GetMember(0)->GetGrimcloak2()
                                                      : nullptr;
        };
        ASSERT_TRUE(RunUntil([&] { return find() != nullptr; })) << name;
        find()->m_health = badly ? 1 : find()->m_health - 10;
        Step(3);
    }

    // The line that begins the state in which the retry goes on.
    std::size_t Retry(std::size_t current)
    {
        // For M03_STATE_SNIPER_STREET as M03_STATE_BACK_GARDENS the result is the index of the
        // state line of M03_STATE_BACK_GARDENS, so the fire line below that one is played again.
        // The state line of the street, met a second time, is then passed over, as it has had its
        // retry.
        const PlayLine& line = m_play[current];
        const std::string next = line.m_names.empty() ? "" : line.GetExpectedState();
        // The checkpoint is taken right before the failure, so that the retry starts from the
        // present progress and not from an earlier save.
        MissionMgr::SaveCheckpoint(false);
        Step(3);
        FailAndRetry();
        if (next.empty())
            return current;
        // The short limit asks that the retry begins in this state or close to it, instead of
        // playing its way there from the beginning of the mission.
        EXPECT_TRUE(Reaches(next.c_str(), 1)) << next << " " << GetState();
        // The last condition keeps the loop from running for a state line without as, whose retry
        // goes on in place. Otherwise the first state line with the expected name is taken.
        for (std::size_t i = 0; i < m_play.size() && next != line.m_names[0]; ++i)
            if (m_play[i].m_verb == "state" && m_play[i].m_names[0] == next)
                return i;
        return current;
    }

    Location m_stage;
    FrontEndPackage m_movies;
    std::vector<PlayLine> m_play;
    // Where each name was laid out. It also tells whether a name is new, and its size spaces the
    // cast, so an entry added ahead of the cast line would shift the companions.
    std::map<std::string, Vec3> m_places;
    int m_placeCount = 0;
};

std::string GetTestName(const testing::TestParamInfo<PlayedMission>& info)
{
    return info.param.m_pName;
}
}

TEST_P(ScriptScene, IsPlayedToItsEndWithARetryInEachState)
{
    SetFrameTime(33);
    Enter(m_stage);
    // One mark for each line and not for each state, so that a line met again after going back is
    // skipped, neither waited for nor failed a second time. Without it a state line with as would
    // send the play back forever.
    std::vector<bool> retried(m_play.size());
    for (std::size_t i = 0; i < m_play.size() && !HasFailure(); ++i)
    {
        const PlayLine& line = m_play[i];
        if (line.m_verb != "state" && line.m_verb != "retry")
            Perform(line);
        else if (!retried[i])
        {
            retried[i] = true;
            // The state must be reached before the hero may fail in it; pass gives this 15
            // seconds.
            if (line.m_verb == "state")
                Perform({ "pass", line.m_names });
            // The loop's own increment then moves on to the line below the returned one.
            i = Retry(i);
        }
    }
    // The last line alone decides this, so rests works only at the very end of a play, and a play
    // must have at least one line.
    if (m_play.back().m_verb != "rests")
    {
        EXPECT_TRUE(EndsOnTheUpsellScreen()) << GetState();
    }
}
INSTANTIATE_TEST_SUITE_P(, ScriptScene, testing::ValuesIn(Missions), GetTestName);
