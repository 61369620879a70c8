#pragma once

// Blends a colour grading in while it is active.
struct LUTControl
{
    static constexpr int Kind = 108;

    float m_amount;

    void Activate();
    void Deactivate(); // only for an active one
    bool IsActive() const;
};
