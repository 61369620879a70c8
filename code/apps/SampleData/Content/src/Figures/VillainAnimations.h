#pragma once

class PackWriter;

// What only bosses do, beside the animations of all fighters. Once in a pack; the names begin with
// "villain/".
//
//     cycles         stand, ready, taunt_arms, taunt_beckon, taunt_point, kiss, laugh, absorb, absorb_full,
//     fly,
//                    parry, recover
//     with travel    step_left, step_left_far, step_right, step_right_far, strafe_left, strafe_right;
//                    run_cast, walk_cast (cycles)
//     played once    cast_1 to cast_3, sweep, volley, throw, repel, repel_fast, lower, grab, struck,
//                    flick; vanish, appear
//     single poses   duel, duel_up, duel_right, duel_down, duel_left
void AddVillainAnimations(PackWriter& pack);
