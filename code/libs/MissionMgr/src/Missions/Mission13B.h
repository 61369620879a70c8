#pragma once

#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"

#include <cfloat>
#include <span>

// Closes the battle in the courtyard: shells in salvoes, each with a wall of fire where it has landed, beyond
// which nobody survives. The level lists the shots, and the spawner whose first loss begins it. Main thread.
struct CourtyardMortarScript
{
    static constexpr int Walls = 4;

    struct Shot
    {
        float m_delay = 0; // seconds from the one before
        Vec3 m_source = {};
        Vec3 m_target = {};
        GDBHandle m_shell;
    };

    bool m_enabled = false; // its mission sets it
    int m_salvo = 0;

    void Init(const NamedData* node); // null: no shots
    void Shutdown();
    bool IsTriggered() const;
    void Update();

private:
    void UpdateStage();
    bool HasTriggerLost() const;
    void DismissEnemies() const;
    bool UpdateShells(); // true when the first of a salvo has landed
    void RaiseWall();
    void StrikeHero() const;
    void FireNext();

    int m_stage = 0;
    float m_stageTime = 0;
    std::span<Shot> m_shots;
    GDBHandle m_fireWalls[Walls];
    NameKey m_trigger;
    float m_lowestShellZ = FLT_MAX; // the shells fly towards -z
    float m_wallZ = FLT_MAX;        // of the newest wall
    float m_lastShotTime = 0;       // on the scaled clock
    std::size_t m_nextShot = 0;
    bool m_firing = false;
};
