#pragma once

#include "BehaviourBossHeadTracking.h"
#include "BehaviourTimeLine.h"
#include "WandDuelBeams.h"
#include "WandDuelMissiles.h"
#include "WandDuelSettings.h"

#include "Spells/SpellLoadout.h"

struct Player;
struct WandDuelCamera;

// Beam against beam. Where they meet is a ball in a disc between the fighters: the boss pushes it away, the
// player steers it. Time within the winning radius counts for the hero, time outside against him, and so many
// seconds either way decide a round. While he is ahead he also meets missiles with the ball. The first to win
// enough rounds wins: the mission is complete, or the hero dies. It never finishes by itself.
class BehaviourBossWandDuel : public BossBehaviour
{
public:
    void Init(BossContext* context) override;
    void ReadSettings(const BossSettings& settings) { m_settings.Read(settings); } // after Init
    void Enter() override;                                                         // there must be a hero
    void Exit() override;
    bool Update(BossPhase phase) override;

private:
    enum
    {
        Intro,
        LeadIn,
        Fight,
        RoundLost,
        RoundWon,
        Lost,
        Done,
    };

    // Where the ball is in its disc, to the right and upwards, and what pushes it. The disc's radius is 1.
    struct Ball
    {
        Vec3 m_place = {};
        Vec3 m_heroVelocity = {};
        Vec3 m_heroAcceleration = {};
        Vec3 m_bossVelocity = {};
        Vec3 m_wander = {}; // of the boss's push, within the winning radius
        float m_wanderEnd = 0;
    };

    const WandDuelLevel& GetLevel() const;
    const WandDuelRound& GetRound() const; // the one that is fought
    float GetLead() const;                 // -1: the boss has won the round, 1: the hero
    Vec3 GetCentre(const Player& hero) const;
    Vec3 GetMeetingPoint(const Player& hero) const;
    bool IsInside() const;

    void TakeHero(Player& hero);
    void ReleaseHero(Player& hero);
    void EnterState(Player& hero);
    void UpdateState(Player& hero);
    void LeaveState(Player& hero);

    void StartFight(Player& hero);
    void UpdateFight(Player& hero);
    void PushByHero(const Player& hero, const WandDuelRound& round);
    void PushByBoss(const WandDuelRound& round);
    void CountTime();
    void MoveBall(const Vec3& velocity);
    void UpdateMissiles(Player& hero, const WandDuelRound& round);

    void PlayMovie(const char* movie);
    void EndLostRound();
    void EndWonRound();
    void Lose(Player& hero);

    void UpdateCamera(const Player& hero);
    void UpdateBeams(const Player& hero);
    void UpdateLook();
    void AnimatePush(Player& hero);

    WandDuelSettings m_settings;
    Ball m_ball;
    float m_lead = 0; // in seconds
    float m_pendingGain = 0;
    float m_pendingLoss = 0;
    int m_roundsWon = 0;
    int m_roundsLost = 0;
    float m_stateEnd = 0;
    float m_nextVolley = 0;
    bool m_firstPromptShown = false;
    bool m_secondPromptShown = false;

    BossPrompt m_prompt;
    BehaviourBossHeadTracking m_headTracking;
    BehaviourTimeLine m_movie;
    WandDuelBeams m_beams;
    WandDuelMissiles m_missiles;
    EntityRef<WandDuelCamera> m_camera;
    EntityRef<void> m_middle;
    float m_heroEffort = 0; // 0 to 1, for the animations
    float m_bossEffort = 0;
    int m_insideColour = 0;
    int m_outsideColour = 0;

    // Given back at the end.
    SpellLoadout m_heroLoadout;
    bool m_heroStance = false;
    float m_bossHealth = 0;
    float m_bossMaxHealth = 0;
};
