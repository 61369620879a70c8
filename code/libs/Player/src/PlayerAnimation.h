#pragma once

#include "Base/Math.h"

struct Hero;

// Shows what the hero does. No rule of his waits for it, and whatever his move trees lack is left out.
struct PlayerAnimation
{
    // He asks for a state only when his own choice changes, so that those of scripts stand.
    struct Layer
    {
        int m_index;
        const char* m_pChoice = nullptr;

        void Choose(Hero& hero, const char* state);                 // once the fade under way is over
        void Play(Hero& hero, const char* state, unsigned blendMs); // now, from its beginning
    };

    Layer m_body = { 0 };
    Layer m_upperBody = { 1 };
    float m_upperBodyWeight = 0;
    float m_gestureTime = 0; // that a cast or a flinch still has the upper body for
    float m_strafeAngle = 0; // from his forward to his way, in radians
    float m_rootOffset = 0;  // by which the ground under his feet lifts or lowers his models
    float m_stairLead = 0;   // what stairs added to that in the last frame

    int m_wandBone = -1;
    int m_headBone = -1;
    int m_footBones[2] = { -1, -1 }; // left, right
    Matrix44 m_feet[2] = { MatrixIdentity, MatrixIdentity };

    void Init(Hero& hero);
    void Term(Hero& hero);

    void PlayBody(Hero& hero, const char* state); // at once
    void Request(Hero& hero, const char* state);  // it stands until his own choice changes
    void PlayCast(Hero& hero);
    void PlayFlinch(Hero& hero);

    // Before the animation's update, after it, and when he has his final place.
    void Update(Hero& hero);
    void PlantFeet(Hero& hero);
    void FollowBones(Hero& hero);

    Matrix44 GetDisplayMatrix(const Hero& hero) const;

private:
    void PlayGesture(Hero& hero, const char* state, float seconds);
    void UpdateUpperBody(Hero& hero);
    void SetParameters(Hero& hero);
};
