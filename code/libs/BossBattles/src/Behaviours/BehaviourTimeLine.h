#pragma once

#include "BossBattles/src/BossMode.h"

struct CeMovie;

// It plays a movie, and finishes when that has ended. Left earlier, the movie plays on.
class BehaviourTimeLine : public BossBehaviour
{
public:
    void Enter() override;
    void Exit() override {}
    bool Update(BossPhase phase) override;

    void PlayNext(const char* movie); // in place of the one that runs
    float GetTime() const;            // that it has played; 0 when it does not

    const char* m_pMovie = nullptr; // its name; a missing one ends at once

private:
    CeMovie* m_pPlaying = nullptr;
};
