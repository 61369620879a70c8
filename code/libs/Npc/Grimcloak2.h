#pragma once

// The enemy soldier.
struct Grimcloak2
{
    static constexpr int Kind = 20;

    // Asks it to die by its own states; it lives on until it gets there.
    static void RequestKill(Grimcloak2* soldier);
};
