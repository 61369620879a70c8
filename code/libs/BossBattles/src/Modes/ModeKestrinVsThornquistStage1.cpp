/*
 * Runs a duel in two halves on a stack of states whose top is the current one. SEQUENCE normally
 * lies at the bottom and pushes the attacks, side steps and flights of the sequence chosen for his
 * place; each pops itself when it is over. In each update Interrupt comes first and may throw the
 * stack away, for a flight after damage, at half health or when the hero is near. Defeat takes two
 * steps, a last flight and then the outro. Mission flags and s_introPlayed carry progress over to
 * the next attempt.
 */
#include "Audio/AudioManager.h"
#include "BossBattles/FightGeometry.h"
#include "BossBattles/FlitstrideLocations.h"
#include "BossBattles/src/Behaviours/BehaviourBossAnimate.h"
#include "BossBattles/src/Behaviours/BehaviourBossCastSpell.h"
#include "BossBattles/src/Behaviours/BehaviourBossFacePlayer.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideFly.h"
#include "BossBattles/src/Behaviours/BehaviourBossGlowWand.h"
#include "BossBattles/src/Behaviours/BehaviourTimeLine.h"
#include "BossBattles/src/BossLocationList.h"
#include "BossBattles/src/ModeStateSequence.h"
#include "BossModes.h"
#include "Camera/CameraMgr.h"
#include "GameAudio/MusicConductor.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Pfx/Pfx.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "Spells/SpellsMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace
{
constexpr char MissionName[] = "mis_4_b_kestrin";
constexpr int IntroAchievement = 24;
constexpr float HardHealth = 1.1f;
constexpr float DefeatShown = -100000; // the mission waits for this health
constexpr int MostSkippedFlights = 3;
constexpr float BlockPause = 0.5f;
constexpr float TauntPause = 20;
constexpr float LastPlacesDistance = 10; // squared, as those of the settings

// Outlives the mode object, so a second attempt can have the short intro and start in the second
// half; PlayIntro clears the stored flags while this is false.
bool s_introPlayed = false; // since the program began, or since he was last beaten

int GetFlag(const char* name)
{
    // Without the mission's data the flag reads as 0, as if nothing had been reached yet.
    std::int32_t value = 0;
    if (const PersistentDataChunk* const chunk = MissionMgr::GetChunkByName(MissionName))
        chunk->GetS32(chunk->Find(name), &value);
    return value;
}

void SetFlag(const char* name, int value)
{
    if (PersistentDataChunk* const chunk = MissionMgr::GetChunkByName(MissionName))
        chunk->SetS32(chunk->AddS32(name), value);
}

void PlayMusic(const char* event)
{
    MusicConductor::QueueEvent(AudioManager::GetIDFromString(event));
}

// Kestrin duels with Thornquist. He dashes from place to place and attacks by the "BossStateSequence"s that
// belong to his place; half way he turns to other places. Beaten, he dashes once more and falls to the next
// spell that comes.
class ModeKestrinVsThornquistStage1 : public BossMode
{
public:
    const char* GetName() const override { return "KestrinVsThornquistStage1"; }
    void Enter(const BossSettings& settings) override;
    void Update(BossPhase phase) override;
    void UpdateStandalone(BossPhase phase) override;
    void Exit() override;

private:
    // The order counts: TryBlock acts from SIDE_STEP_LEFT to ATTACK_POTION, and everything from
    // OUTRO on is the ending, which nothing interrupts.
    enum State
    {
        INTRO,
        SEQUENCE,
        FLIGHT,
        SIDE_STEP_LEFT,
        SIDE_STEP_RIGHT,
        ATTACK_RANDOM,
        ATTACK_DOLORIX,
        ATTACK_IGNIVEX,
        ATTACK_DOLORIX_MAXIMA,
        ATTACK_TORPEX,
        ATTACK_POTION,
        LOCATION_SCENE, // with quick-time events
        OUTCOME_SCENE,
        RECOVER,
        BLOCK,
        SHIELD_BROKEN,
        TAUNT,
        OUTRO,
        DONE,
    };
    static constexpr EnumTable::Entry SequenceStates[] = {
        { "FlitstrideSiteToSite", FLIGHT },
        { "SideStepLeft", SIDE_STEP_LEFT },
        { "SideStepRight", SIDE_STEP_RIGHT },
        { "Attack_Random", ATTACK_RANDOM },
        { "Attack_Dolorix", ATTACK_DOLORIX },
        { "Attack_Ignivex", ATTACK_IGNIVEX },
        { "Attack_DolorixMaxima", ATTACK_DOLORIX_MAXIMA },
        { "Attack_Torpex", ATTACK_TORPEX },
        { "Attack_Potion", ATTACK_POTION },
    };
    // ATTACK_RANDOM has no row here, which is how Attack recognises it.
    static constexpr struct
    {
        State m_state;
        const char* m_pSpell;
        const char* m_pAnimation;
    } Attacks[] = {
        { ATTACK_DOLORIX, "Dolorix_Kestrin_Light", "Dolorix" },
        { ATTACK_IGNIVEX, "Ignivex_Kestrin", "Ignivex" },
        { ATTACK_DOLORIX_MAXIMA, "Dolorix_Kestrin_Heavy", "DolorixMaxima" },
        { ATTACK_TORPEX, "Torpex_Kestrin", "Torpex" },
        { ATTACK_POTION, "VolatileFlask_Kestrin", "Potion" },
    };

    // How likely he blocks a spell of that type, in percent.
    struct BlockChance
    {
        SpellType m_spell;
        std::int32_t m_percent;
    };
    // A place that he gives up when a thing there is broken.
    struct Place
    {
        NameKey m_locator;
        GDBHandle m_cover;
    };

    // A state may put another on top of itself; when that returns, it is entered again.
    void PushState(State state);
    // Needs a state below the current one; a state that may be alone on the stack must be replaced
    // instead.
    void PopState();
    void ReplaceState(State state);
    void ResetToFlight(); // whatever he was at

    void ReadBlockChances(const BossSettings& settings);
    void ReadPlaces(const BossSettings& settings);

    bool IsStaged() const; // on his way, or in a scene
    void Interrupt();      // by what happens to him
    void CheckHealth();
    void CheckDefeat();
    void BeginSecondHalf();
    void TryBlock();
    void CheckPlaces();

    void RunState(BossPhase phase);
    void PlayIntro(BossPhase phase);
    void BeginFight();
    void RunSequence();
    void Fly(BossPhase phase);
    void Attack(BossPhase phase);
    void PlayLocation(BossPhase phase, State next);
    void EndScene(State next);
    void Recover(BossPhase phase);
    void Block(BossPhase phase);
    void Taunt(BossPhase phase);
    void PlayOutro(BossPhase phase);
    void KeepDark(BossPhase phase);

    void ChooseDestination();
    bool FlyToGroup(const char* group, float minDistance, bool mayStay = false);

    void Play(const char* animation);
    void PlayScene(const char* movie);
    void FaceHero() { AddBehaviour(&m_facePlayer, 2, 0); }
    void PopWhenOver(const BossBehaviour& behaviour)
    {
        if (IsOver(behaviour))
            PopState();
    }

    BehaviourBossCastSpell m_cast;
    BehaviourBossCastSpell m_block;
    BehaviourBossFlitstrideFly m_flight;
    BehaviourBossFacePlayer m_facePlayer;
    BehaviourTimeLine m_scene;
    BehaviourBossAnimate m_animate;
    BehaviourBossGlowWand m_glow;

    SpellSettingsSet m_spells;
    ModeStateSequence m_sequence;
    BossLocationList m_locations;
    // Set only while he flies to such a place and through its scene; ChooseDestination clears it,
    // so that the flight then ends as an ordinary one.
    BossLocation* m_pLocation = nullptr; // whose events come next
    QTEDamage m_qteDamage;
    NameKey m_place; // where he is, or flies to
    int m_placeIndex = 0;

    static constexpr int MaxBlockChances = 6;
    static constexpr int MaxPlaces = 16;
    BlockChance m_blockChances[MaxBlockChances] = {};
    Place m_places[MaxPlaces] = {};

    // Only the pointer is kept, so the text of the settings must last until the outro.
    const char* m_pOutro = nullptr;
    float m_coneCosine = 0; // ahead of the hero, where he likes to appear
    float m_firstDistance = 0;
    float m_secondDistance = 0;
    float m_vulnerableSeconds = 0;
    float m_shieldBreakSeconds = 0;
    std::int32_t m_mostHits = 0; // while he is vulnerable
    float m_secondHalfHealth = 0;
    float m_flightDamage = 0; // after which he flies

    // Deep enough for a sequence, an action and a taunt on top of it; a push beyond six is fatal.
    static constexpr int StackSize = 6;
    State m_stack[StackSize] = {};
    int m_stackCount = 0;

    float m_healthMark = 0;    // when the last flight ended
    float m_nextBlock = 0;     // ScaledNow
    float m_nextTaunt = 0;     // ScaledNow
    float m_vulnerableEnd = 0; // UnscaledNow
    int m_hits = 0;
    int m_skippedFlights = 0;
    // Set to 1 when the cover at his place is broken, so that he goes back to the first places for
    // one flight.
    int m_firstPlacesLeft = 0; // flights to these in the second half
    bool m_isFirstHalf = true;
    bool m_usesFirstPlaces = true;
    bool m_triesLocation = false;
    bool m_startsSequence = false; // after the flight
    bool m_mustFly = false;
    bool m_isBeaten = false;
    bool m_hasFledBeaten = false;
};

void ModeKestrinVsThornquistStage1::Enter(const BossSettings& settings)
{
    for (BossBehaviour* const behaviour : std::initializer_list<BossBehaviour*>{
             &m_cast, &m_block, &m_flight, &m_facePlayer, &m_scene, &m_animate, &m_glow })
        behaviour->Init(m_pContext);
    m_cast.m_pAnimation = "Torpex";
    m_cast.m_layer = m_block.m_layer = BOSS_LAYER_MOTION;
    m_block.m_pAnimation = "IntoBlock";
    m_block.m_kind = BehaviourBossCastSpell::SINGLE;
    m_glow.Enter();

    m_spells.Read(settings);
    m_locations.Read(settings);
    m_flight.ReadSettings(settings);
    ReadPlaces(settings);
    ReadBlockChances(settings);
    m_secondHalfHealth = static_cast<float>(settings.GetInt("KestrinHealthToProgressToStage2"));
    // The cone is halved because it opens to both sides of the hero's view: 90 degrees give the
    // cosine of 45, about 0.71, and a place has to lie above that.
    m_coneCosine = std::cos(settings.GetFloat("FlitstrideCone") / 2 * DegreesToRadians);
    m_firstDistance = settings.GetFloat("FlitstrideMinDistanceStage1");
    m_secondDistance = settings.GetFloat("FlitstrideMinDistanceStage2");
    m_vulnerableSeconds = settings.GetFloat("TimeInVulnerableState");
    m_mostHits = settings.GetInt("MaximumHitsInVulnerableState");
    m_shieldBreakSeconds = settings.GetFloat("TimeDisarmisBreaksAegiscaFor");
    m_flightDamage = static_cast<float>(settings.GetInt("ForceFlitstrideDamage"));
    m_pOutro = settings.GetText("OutroTimeline");
    m_sequence.Collect(GetName(), { SequenceStates });

    m_pLocation = nullptr;
    m_qteDamage = {};
    // The fight opens with a sequence and no flight before it, so his first place has to be named
    // here for RunSequence to find sequences; index 0 goes with it.
    m_place = "Loc:KestrinFlitstrideStage1_1";
    m_placeIndex = m_skippedFlights = m_firstPlacesLeft = 0;
    m_nextBlock = ScaledNow() + BlockPause;
    m_nextTaunt = 0;
    m_isFirstHalf = m_usesFirstPlaces = true;
    m_triesLocation = m_startsSequence = m_mustFly = m_isBeaten = m_hasFledBeaten = false;

    BossEntity& boss = *m_pContext->m_pBoss;
    if (g_gameSettings.GetDifficulty() == DIFFICULTY_HARD)
        boss.m_health *= HardHealth;
    // Taken after the health is raised for the hard difficulty. Otherwise a raise from 1000 to
    // 1100 would let him take 100 more damage before his first forced flight.
    m_healthMark = boss.m_health;
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
    {
        // Sprinting stays off for the whole fight; Exit allows it again.
        hero->m_permissions.m_sprint = false;
        hero->m_aiming = hero->m_cover.m_wanted = false;
    }
    m_pContext->ShowHealthBar("CHP_MIS_KES");
    m_stackCount = 0;
    PushState(INTRO);
}

void ModeKestrinVsThornquistStage1::ReadPlaces(const BossSettings& settings)
{
    std::ranges::fill(m_places, Place());
    int count = 0;
    for (const NamedDataElement& element : settings.m_elements)
    {
        const char* const name = settings.GetName(element);
        const char* const text = settings.GetText(element);
        const bool isPlace = strcmp(name, "FlitstrideLocation") == 0;
        if (!isPlace && strcmp(name, "Destructable") != 0)
            continue;
        if (count == MaxPlaces)
        {
            LogHook("Kestrin has no room for the place %s\n", text ? text : "");
            continue;
        }
        // The entries come in pairs: the location is stored without moving on, and the
        // "Destructable" after it closes the pair. One without text closes it too and leaves the
        // place without a cover. A second location before that overwrites the first.
        if (isPlace)
            m_places[count].m_locator = text;
        else if (text)
            GameDB::Find(RESTYPE_ENTITY, text, &m_places[count++].m_cover);
        else
            ++count;
    }
}

void ModeKestrinVsThornquistStage1::ReadBlockChances(const BossSettings& settings)
{
    std::ranges::fill(m_blockChances, BlockChance{ SPELL_NONE, 0 });
    int count = 0;
    for (const NamedDataElement& element : settings.m_elements)
    {
        const char* const name = settings.GetName(element);
        // Also in pairs: the type is stored first and the chance that follows moves on to the next
        // row. The check of the count keeps a seventh type from being written past the array; its
        // chance is then fatal.
        if (strcmp(name, "SpellType") == 0 && count < MaxBlockChances)
        {
            constexpr EnumTable::Entry Types[] = { { "Dolorix", SPELL_DOLORIX },
                                                   { "Torpex", SPELL_TORPEX },
                                                   { "Saxifex", SPELL_SAXIFEX },
                                                   { "Ignivex", SPELL_IGNIVEX },
                                                   { "Tardivia", SPELL_TARDIVIA } };
            m_blockChances[count].m_spell =
                static_cast<SpellType>(EnumTable{ Types }.Find(settings.GetText(element)));
        }
        else if (strcmp(name, "AegiscaSucceedChance") == 0)
        {
            if (count == MaxBlockChances)
                FATAL("Too many spells defined in AegiscaChance!");
            m_blockChances[count++].m_percent = static_cast<std::int32_t>(element.m_value);
        }
    }
}

void ModeKestrinVsThornquistStage1::Exit()
{
    m_glow.Exit();
    // KeepDark held the picture faded out, so it has to be brought back when the mode ends there.
    if (m_state == DONE)
        GameEventManager::Fire("FadeIn", "0");
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_permissions.m_sprint = true;
}

// ---- States

void ModeKestrinVsThornquistStage1::PushState(State state)
{
    if (m_stackCount == StackSize)
        FATAL("TKQ v KESTRIN STACK OVERFLOW!");
    m_stack[m_stackCount++] = state;
    SetState(state);
}

void ModeKestrinVsThornquistStage1::PopState()
{
    if (m_stackCount < 2)
        FATAL("TKQ v KESTRIN STACK OVERFLOW!");
    --m_stackCount;
    // The state below is entered again from its beginning: an attack that a taunt interrupted is
    // started anew.
    SetState(m_stack[m_stackCount - 1]);
}

void ModeKestrinVsThornquistStage1::ReplaceState(State state)
{
    // The depth stays the same, so this works for a state that is alone on the stack, where
    // PopState would be fatal.
    --m_stackCount;
    PushState(state);
}

void ModeKestrinVsThornquistStage1::ResetToFlight()
{
    m_stackCount = 0;
    // With the stack emptied there is nothing to return to. The flag makes Fly go on to SEQUENCE
    // instead of popping, and also keeps this flight from being skipped.
    m_startsSequence = true;
    // The old sequence was chosen for the place that he is leaving.
    m_sequence.Stop();
    PushState(FLIGHT);
}

void ModeKestrinVsThornquistStage1::Update(BossPhase phase)
{
    // What has happened to him comes first, so that RunState already works on the state that it
    // led to.
    if (phase == BOSS_UPDATE)
        Interrupt();
    if (phase != BOSS_LEAVE)
        m_glow.m_effectName = IsStaged() ? nullptr : "FX_Taunt_Glow";
    if (phase == BOSS_UPDATE)
        m_glow.Update(phase);
    RunState(phase);
}

// The scenes may take hold of him.
void ModeKestrinVsThornquistStage1::UpdateStandalone(BossPhase phase)
{
    // The same scene ends differently here: he is left vulnerable in RECOVER, while under Update
    // he flies off at once. This is the only way into RECOVER.
    if (m_state == LOCATION_SCENE)
        PlayLocation(phase, RECOVER);
    else if (m_state >= OUTRO)
        RunState(phase);
}

void ModeKestrinVsThornquistStage1::RunState(BossPhase phase)
{
    switch (m_state)
    {
    case INTRO:
        return PlayIntro(phase);
    case SEQUENCE:
        return phase == BOSS_UPDATE ? RunSequence() : void();
    case FLIGHT:
        return Fly(phase);
    case SIDE_STEP_LEFT:
    case SIDE_STEP_RIGHT:
        if (phase == BOSS_ENTER)
            Play(m_state == SIDE_STEP_LEFT ? "SideStepLeft" : "SideStepRight");
        return phase == BOSS_UPDATE ? PopWhenOver(m_animate) : void();
    case ATTACK_RANDOM:
    case ATTACK_DOLORIX:
    case ATTACK_IGNIVEX:
    case ATTACK_DOLORIX_MAXIMA:
    case ATTACK_TORPEX:
    case ATTACK_POTION:
        return Attack(phase);
    case LOCATION_SCENE:
        return PlayLocation(phase, FLIGHT);
    case OUTCOME_SCENE:
        return phase == BOSS_UPDATE ? EndScene(FLIGHT) : void();
    case RECOVER:
        return Recover(phase);
    case BLOCK:
        return Block(phase);
    case SHIELD_BROKEN:
    case TAUNT:
        return Taunt(phase);
    case OUTRO:
        return PlayOutro(phase);
    case DONE:
        return KeepDark(phase);
    }
}

// ---- What interrupts him

bool ModeKestrinVsThornquistStage1::IsStaged() const
{
    return m_state == INTRO || m_state == FLIGHT || m_state == LOCATION_SCENE || m_state == OUTCOME_SCENE ||
           m_state >= OUTRO;
}

void ModeKestrinVsThornquistStage1::Interrupt()
{
    // In flight his health still counts, so he can be beaten or reach the second half there. A
    // block is left alone until it ends by itself.
    if (m_state == FLIGHT || (!IsStaged() && m_state != BLOCK))
        CheckHealth();
    TryBlock();
    if (m_state != INTRO && m_state < OUTRO)
        CheckPlaces();
    // The state is read anew for each step because the ones before may have changed it; a flight
    // that has just begun is not started twice.
    if (!IsStaged() && m_pContext->IsTargetNear())
        ResetToFlight();
}

void ModeKestrinVsThornquistStage1::CheckHealth()
{
    const float health = m_pContext->m_pBoss->m_health;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // The order is a ranking: defeat goes before the second half, that before a flight because of
    // damage, and a taunt comes last. One of them at most happens in a frame.
    if (health <= 0)
        CheckDefeat();
    else if (m_isFirstHalf && health < m_secondHalfHealth)
    {
        BeginSecondHalf();
        // Set before the checkpoint is saved, so that BeginFight can find it on the next attempt.
        SetFlag("KestrinBattleHalfWayPoint", 1);
        MissionMgr::SaveCheckpoint(true);
    }
    else if (m_healthMark - m_flightDamage > health && m_state != FLIGHT)
    {
        m_healthMark = health;
        ResetToFlight();
    }
    else if (ScaledNow() > m_nextTaunt && hero && hero->m_knockDownPhase != KNOCK_DOWN_NONE &&
             m_state != TAUNT && m_state != FLIGHT)
        PushState(TAUNT);
}

void ModeKestrinVsThornquistStage1::CheckDefeat()
{
    // The first time only sends him away, and Fly notes when that flight is over. From then on his
    // health remains at or below zero, and this waits for a spell that is about to hit him.
    if (!m_isBeaten)
    {
        m_isBeaten = true;
        if (m_state == FLIGHT)
            ChooseDestination();
        else
            ResetToFlight();
    }
    else if (m_hasFledBeaten && m_state != FLIGHT && m_pContext->IsAboutToBeHit())
    {
        SpellsMgr::TerminateAllSpells();
        m_stackCount = 0;
        m_sequence.Stop();
        PushState(OUTRO);
    }
}

void ModeKestrinVsThornquistStage1::BeginSecondHalf()
{
    PlayMusic("Play_KestrinVThornq_Loop2_01");
    m_isFirstHalf = m_usesFirstPlaces = false;
    ResetToFlight();
}

void ModeKestrinVsThornquistStage1::TryBlock()
{
    const float now = ScaledNow();
    if (m_isBeaten || m_state < SIDE_STEP_LEFT || m_state > ATTACK_POTION || now <= m_nextBlock)
        return;
    const SpellType spell = m_pContext->GetIncomingSpellType();
    for (const BlockChance& chance : m_blockChances)
        if (spell != SPELL_NONE && chance.m_spell == spell)
        {
            // Set before the roll, so that a failed one also costs the half second; otherwise the
            // same spell would be rolled for in each frame until a block came up.
            m_nextBlock = now + BlockPause;
            if (rand() % 101 <= chance.m_percent)
                return ReplaceState(BLOCK);
        }
}

void ModeKestrinVsThornquistStage1::CheckPlaces()
{
    for (Place& place : m_places)
    {
        if (place.m_cover.IsNone() || GameDB::GetEntry(&place.m_cover))
            continue;
        // Clearing the handle makes the loss of a cover count once; from now on the place is
        // passed over like one that never had a cover.
        place.m_cover = {};
        FlitstrideLocationGroup::MarkUnavailable(place.m_locator);
        // A broken cover drives him off only from his own place, and only while he uses the places
        // of the second half.
        if (m_usesFirstPlaces || m_place != place.m_locator)
            continue;
        if (m_state == FLIGHT)
        {
            ChooseDestination();
            continue;
        }
        // If he is in a scene, these two wait for his next flight; otherwise it starts at once.
        m_firstPlacesLeft = 1;
        m_usesFirstPlaces = true;
        if (!IsStaged())
            ResetToFlight();
    }
}

// ---- Dashes

// Covers that are broken take their places with them: when none is left that suits him, any will do.
void ModeKestrinVsThornquistStage1::ChooseDestination()
{
    m_pLocation = nullptr;
    struct Choice
    {
        const char* m_pGroup;
        float m_distance;
    };
    const Choice last = { "Flitstride_Stage4", LastPlacesDistance };
    const Choice first = { "Flitstride_Stage1", m_firstDistance };
    // The first choice depends on how the fight stands and the second is the fallback. While he is
    // beaten but has not fled, the third group is tried before the fourth; afterwards subspan
    // leaves only the fourth.
    const Choice choices[] = { m_isBeaten          ? Choice{ "Flitstride_Stage3", 1 }
                               : m_usesFirstPlaces ? first
                                                   : Choice{ "Flitstride_Stage2", m_secondDistance },
                               m_isBeaten ? last : first };
    // Counted after the choices were made, so the flight that uses up the last one still goes to
    // the first places and the next to those of the second half.
    if (!m_isBeaten && m_usesFirstPlaces && m_firstPlacesLeft > 0 && --m_firstPlacesLeft == 0)
        m_usesFirstPlaces = false;

    const std::span<const Choice> row = std::span(choices).subspan(m_hasFledBeaten ? 1 : 0);
    const auto fly = [row](auto&& tryChoice) { return std::ranges::any_of(row, tryChoice); };
    // All groups are tried under one rule before it is relaxed: first far enough and not the place
    // with his present index, then that one too, and at last at any distance above zero.
    // FlyToGroup sets the destination itself, so the search must stop at the first success, as
    // any_of does.
    if (fly([this](const Choice& choice) { return FlyToGroup(choice.m_pGroup, choice.m_distance); }) ||
        fly([this](const Choice& choice) { return FlyToGroup(choice.m_pGroup, choice.m_distance, true); }) ||
        fly([this](const Choice& choice) { return FlyToGroup(choice.m_pGroup, 0, true); }))
        return;
    LogHook("Failed to find location for Kestrin to flitstride to!\n");
    // With no place at all he flies to where he stands, so the flight still ends and the states go
    // on.
    m_flight.SetDestination(m_pContext->GetPosition());
}

// To the nearest place there that is further from the hero than the distance, whose square that is; in his
// view if possible.
bool ModeKestrinVsThornquistStage1::FlyToGroup(const char* name, float minDistance, bool mayStay)
{
    const FlitstrideLocationGroup* const group = FlitstrideLocationGroup::Find(name);
    if (!group)
        return false;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    const Vec3 eye = hero ? hero->GetPosition() : m_pContext->GetPosition();
    int chosen = -1;
    // The first round takes only places in the hero's cone. The second accepts every direction, as
    // the product of two unit vectors is never below -1. Without a hero only the second runs,
    // measured from his own position.
    for (const float cosine : { m_coneCosine, -2.0f })
    {
        float nearest = 999999;
        for (int i = 0; i < group->m_count && (hero || cosine < -1); ++i)
        {
            const FlitstrideLocator& locator = group->m_locators[i];
            const float distance = (locator.m_position - eye).LengthSquared();
            Vec3 way = locator.m_position - eye;
            way.y = 0;
            way.Normalize();
            // The distances are squared: with a minimum of 10, a place 3 away gives 9 and is
            // refused, while one 4 away gives 16 and will do. Starting from 999999, places about
            // 1000 away or more are never taken.
            if (!locator.m_isAvailable || distance <= minDistance || distance >= nearest ||
                (i == m_placeIndex && !mayStay) || (hero && hero->GetForward().Dot(way) <= cosine))
                continue;
            nearest = distance;
            chosen = i;
        }
        if (chosen >= 0)
            break;
    }
    if (chosen < 0)
        return false;
    m_placeIndex = chosen;
    m_place = group->m_locators[chosen].m_name;
    m_flight.SetDestination(group->m_locators[chosen].m_position);
    return true;
}

void ModeKestrinVsThornquistStage1::Fly(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        // Flights that the sequence asks for are mostly left out: three are skipped and the fourth
        // is flown. After a block, or when a sequence is to start, he flies at once.
        if (!m_mustFly && !m_startsSequence && m_skippedFlights < MostSkippedFlights)
        {
            ++m_skippedFlights;
            return PopState();
        }
        m_mustFly = false;
        m_skippedFlights = 0;
        SetBehaviour(&m_flight, 2, 1);
        FaceHero();
        // The flag turns over with each flight, so every second one tries for a scene, beginning
        // with the second. When no location is free, or he is beaten, it becomes an ordinary
        // flight.
        const bool triesLocation = std::exchange(m_triesLocation, !m_triesLocation);
        m_pLocation = triesLocation && !m_isBeaten ? m_locations.FindFree() : nullptr;
        if (m_pLocation)
            m_flight.SetDestination(m_pLocation->m_position);
        else
            ChooseDestination();
    }
    if (phase == BOSS_UPDATE && IsOver(m_flight))
    {
        // m_startsSequence is left set when a scene follows, so that the flight after the scene
        // can still go on to SEQUENCE from a stack of one.
        if (m_pLocation)
            ReplaceState(LOCATION_SCENE);
        else if (std::exchange(m_startsSequence, false))
            ReplaceState(SEQUENCE);
        else
            PopState();
    }
    if (phase != BOSS_LEAVE)
        return;
    // Damage is counted anew from the end of each flight.
    m_healthMark = m_pContext->m_pBoss->m_health;
    if (m_isBeaten)
    {
        // A hit from before or during the flight must not be taken for one at the new place.
        m_pContext->m_lastHitSpell = -1;
        m_hasFledBeaten = true;
    }
}

// ---- The fight

void ModeKestrinVsThornquistStage1::Play(const char* animation)
{
    m_animate.m_pAnimation = animation;
    m_animate.m_cycles = 1;
    SetBehaviour(&m_animate, 2, 1);
}

void ModeKestrinVsThornquistStage1::RunSequence()
{
    if (m_sequence.IsFinished())
    {
        // A new sequence must fit his place and the distance to the target. If none does, nothing
        // is pushed and the next frame tries again.
        m_sequence.ClearCandidates();
        m_sequence.AddWithLocator(m_place);
        m_sequence.FilterPlayerDistance(
            DistanceToTarget(m_pContext->GetPosition(), m_pContext->m_target.m_handle));
        if (!m_sequence.ChooseWeighted())
            m_sequence.Stop();
    }
    if (const int state = m_sequence.NextState(); state != -1)
        PushState(static_cast<State>(state));
}

void ModeKestrinVsThornquistStage1::Attack(BossPhase phase)
{
    if (phase == BOSS_UPDATE)
        return PopWhenOver(m_cast);
    if (phase != BOSS_ENTER)
        return;
    // A named attack brings its own spell and animation. For a random one the spell is drawn by
    // weight first and its animation then looked up by name: if "Ignivex_Kestrin" is drawn, he
    // plays "Ignivex". A spell without a row keeps the animation of the cast before.
    const auto named =
        std::ranges::find(Attacks, static_cast<State>(m_state), [](const auto& row) { return row.m_state; });
    if (named == std::end(Attacks))
        m_cast.SetSpell(SPELL_USE_ANY_WEIGHTED, &m_spells, m_pContext->m_target.m_handle);
    else
        m_cast.SetSpell(SPELL_USE_BY_NAME, &m_spells, m_pContext->m_target.m_handle, named->m_pSpell);
    for (const auto& attack : Attacks)
        if (named == std::end(Attacks) ? m_cast.m_pSpell->m_name == attack.m_pSpell : &attack == named)
            m_cast.m_pAnimation = attack.m_pAnimation;
    SetBehaviour(&m_cast, 2, 2);
    FaceHero();
}

void ModeKestrinVsThornquistStage1::Block(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        m_block.SetSpell(SPELL_USE_BY_NAME, &m_spells, m_pContext->m_target.m_handle, "Aegisca_Kestrin");
        m_block.m_mayRelease = false;
        SetBehaviour(&m_block, 2, 2);
        FaceHero();
        // The next flight of the sequence is then not skipped, so he leaves the place where he was
        // attacked.
        m_mustFly = true;
        // An older hit would otherwise be read below as one on this shield.
        m_pContext->m_lastHitSpell = -1;
    }
    if (phase != BOSS_UPDATE)
        return;
    // Asked before the recharge, so a shield that is over in this frame ends the block even if
    // another spell is coming.
    const bool isOver = IsOver(m_block);
    if (m_pContext->IsSpellIncoming())
        m_block.Recharge();
    if (std::exchange(m_pContext->m_lastHitSpell, -1) == SPELL_AEGISCA) // the shield is broken
    {
        // For this time he cannot block at all, which is the hero's reward for breaking the
        // shield.
        m_nextBlock = ScaledNow() + m_shieldBreakSeconds;
        ReplaceState(SHIELD_BROKEN);
    }
    else if (isOver)
        PopState();
}

void ModeKestrinVsThornquistStage1::Taunt(BossPhase phase)
{
    const bool taunts = m_state == TAUNT;
    if (phase == BOSS_ENTER)
        Play(taunts ? "Taunt" : "DisarmisHit");
    if (phase == BOSS_LEAVE && taunts)
        m_nextTaunt = ScaledNow() + TauntPause;
    if (phase != BOSS_UPDATE)
        return;
    UpdateBehaviours();
    // The end comes from an event in the animation, not from the behaviour being over, so both
    // animations have to send theirs.
    if (m_pContext->ConsumeAnimEvent(taunts ? "TauntFinished" : "HitFinished"))
        PopState();
}

void ModeKestrinVsThornquistStage1::Recover(BossPhase phase)
{
    if (phase == BOSS_ENTER)
        Play("RecoverCycle");
    if (phase != BOSS_UPDATE)
        return;
    // Taken and cleared in one step, so that a hit counts once and not in each frame.
    const int spell = std::exchange(m_pContext->m_lastHitSpell, -1);
    m_hits += spell != -1 && spell != SPELL_NON_INTERACTIVE; // what the scene did to him does not count
    // Whichever comes first ends it. With a maximum of 3 the fourth hit does. Hits and end time
    // are set by EndScene and not on entry, so a taunt in between does not give the hero a fresh
    // start.
    if (IsOver(m_animate) || m_hits > m_mostHits || UnscaledNow() > m_vulnerableEnd)
        ReplaceState(FLIGHT);
}

// ---- Scenes

void ModeKestrinVsThornquistStage1::PlayScene(const char* movie)
{
    m_scene.m_pMovie = movie;
    SetBehaviour(&m_scene, 2, 2);
}

void ModeKestrinVsThornquistStage1::PlayIntro(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        // On the first attempt since the program began or since he was beaten, stored progress is
        // dropped, and the fight starts in its first half with the long intro.
        if (!s_introPlayed)
        {
            SetFlag("InitialCutPlayed", 0);
            SetFlag("KestrinBattleHalfWayPoint", 0);
        }
        PlayScene(s_introPlayed && GetFlag("InitialCutPlayed") ? "Table_Pos_Cut" : "1_Intro_Cutscene");
    }
    if (phase == BOSS_UPDATE && IsOver(m_scene))
        BeginFight();
}

void ModeKestrinVsThornquistStage1::BeginFight()
{
    PlayerStats::AwardAchievement(IntroAchievement);
    s_introPlayed = true;
    if (!GetFlag("InitialCutPlayed"))
    {
        SetFlag("InitialCutPlayed", 1);
        MissionMgr::SaveCheckpoint(true);
        if (g_gameSettings.m_storyProgress != NameHash("credits"))
        {
            OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_4_M06A_YGE", 4);
            MissionMgr::ShowInfoText("CHP_4_M06A_TSE", -1);
        }
    }
    MissionMgr::StartChallengeTimer();
    if (!GetFlag("KestrinBattleHalfWayPoint"))
        return ReplaceState(SEQUENCE);
    // A later attempt takes up the second half with the health at which it began. The mark goes
    // along, or the missing health would count as damage and send him flying.
    m_pContext->m_pBoss->m_health = m_healthMark = m_secondHalfHealth;
    BeginSecondHalf();
}

void ModeKestrinVsThornquistStage1::PlayLocation(BossPhase phase, State next)
{
    if (phase == BOSS_ENTER)
    {
        // Needs m_pLocation, which Fly has made sure of before it came here.
        m_pLocation->m_isUsed = true;
        PlayScene(m_pLocation->m_pMovie);
    }
    if (phase != BOSS_UPDATE)
        return;
    if (const char* const movie = m_qteDamage.TakeOutcome(*m_pLocation))
    {
        // The outcome's film is started here already, which is why OUTCOME_SCENE has nothing to do
        // on entry and only waits for the end.
        m_scene.PlayNext(movie);
        return ReplaceState(OUTCOME_SCENE);
    }
    EndScene(next);
}

void ModeKestrinVsThornquistStage1::EndScene(State next)
{
    if (!IsOver(m_scene))
        return;
    // The damage waits until the film is over. The last hit is cleared after it, so that it does
    // not count against him in RECOVER.
    m_qteDamage.Deal(*m_pContext->m_pBoss);
    m_vulnerableEnd = UnscaledNow() + m_vulnerableSeconds;
    m_hits = 0;
    m_pContext->m_lastHitSpell = -1;
    ReplaceState(next);
}

void ModeKestrinVsThornquistStage1::PlayOutro(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        PlayScene(m_pOutro);
        PlayMusic("Play_KestrinVThornq_outro_01");
    }
    if (phase == BOSS_UPDATE && IsOver(m_scene))
        PushState(DONE);
}

// Until the mission goes on.
void ModeKestrinVsThornquistStage1::KeepDark(BossPhase phase)
{
    if (phase == BOSS_LEAVE)
        return;
    // Repeated in each update, so the picture stays dark and the reticule hidden even if something
    // else changes them in between.
    Pfx::SetFadeAmount(1);
    CameraMgr::SetReticuleState(RETICULE_HIDDEN);
    m_pContext->m_pBoss->m_health = m_healthMark = DefeatShown;
    // The next fight is a new one, with the long intro and its flags cleared.
    s_introPlayed = false;
}
}

BossMode* BossModes::MakeKestrinVsThornquistStage1()
{
    return Make<ModeKestrinVsThornquistStage1>();
}
