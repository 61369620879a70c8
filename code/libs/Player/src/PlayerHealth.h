#pragma once

struct Hero;
struct HitMessage;

// What hurts the hero, and how he recovers.
struct PlayerHealth
{
    float m_lastHealth = 0;    // less than this is damage, whoever did it
    float m_rechargeDelay = 0; // that is left

    static void ReceiveHits(Hero& hero);
    void Update(Hero& hero);
};
