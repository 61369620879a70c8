#pragma once

// Slows the game's clock while it is active.
struct SlowMotionControl
{
    static constexpr int Kind = 107;

    bool m_drivenDirectly; // by a movie, which writes the next
    float m_directScale;

    void Activate();
    void Deactivate(); // only for an active one
    bool IsActive() const;
};
