#pragma once

#include "Base/Math.h"
#include "Entity/GameEffect.h"
#include "GameDB/EntityRef.h"
#include "Pfx/PfxPath.h"

// From a wand to where the beams meet.
struct WandBeam
{
    Vec3 m_start;
    Vec3 m_startTangent;
    Vec3 m_endTangent;
};

// The effects of a wand duel: two beams, and the ball of light where they meet, which is another one once the
// hero has won a round. Level data places them; what is missing is not shown.
class WandDuelBeams
{
public:
    // Between these the beams follow curves that lie in this record.
    void Start();
    void End();

    void Stop(); // until the next duel
    void ChangeBall();

    // A movie may move the ball. Otherwise, or without one, the point stays what it is.
    void FollowBall(Vec3* point) const;
    void Place(const WandBeam& hero, const WandBeam& boss, const Vec3& end);
    void SetLook(float blend, std::uint32_t tint);
    std::uint32_t GetSoundObject() const { return m_balls[0].GetHandle().m_id; }

private:
    struct Beam
    {
        EntityRef<GameEffect> m_effect;
        PfxSplineKey m_keys[2] = {};
        PfxSplinePath m_path = {};

        void Start(const char* effect);
        void End();
        void Place(const Vec3& start, const Vec3& startTangent, const Vec3& end, const Vec3& endTangent);
    };

    Beam m_heroBeam;
    Beam m_bossBeam;
    EntityRef<GameEffect> m_balls[2];
    int m_ball = 0;
};
