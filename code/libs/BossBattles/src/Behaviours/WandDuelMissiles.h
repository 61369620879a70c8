#pragma once

#include "WandDuelSettings.h"

#include "Base/CubicCurve.h"
#include "GameDB/GameDB.h"

#include <array>

struct BossContext;
struct Player;

// What the boss of a wand duel throws at the hero, one after the other and each on a curve of its own. One
// that the ball touches on the screen bursts.
class WandDuelMissiles
{
public:
    struct Result
    {
        int m_destroyed;
        int m_arrived;
    };

    // Beside those that still fly. On their way they pass the hero's side between the two distances.
    void PlanVolley(const BossContext& context, const Player& hero, int count, float nearest, float farthest);
    void Throw(BossContext& context, const Player& hero); // the next one, when his animation has come to it
    Result Fly(const Vec3& ball);
    void Clear();

private:
    struct Missile
    {
        enum
        {
            None,
            Planned,
            Flying,
        } m_state = None;
        CubicCurve m_way = {};
        float m_u = 0;
        GDBHandle m_effect;

        void Launch(const Matrix44& wandTip, const Vec3& target);
        void End(const char* sound = nullptr);
    };

    std::array<Missile, WandDuelRound::MaxMissiles> m_missiles;
};
