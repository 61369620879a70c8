#pragma once

class PackWriter;

// How those who fight with wands move: soldiers, companions and bosses. Once in a pack; the names begin with
// "fighter/". What a direction is named after is where a blow comes from.
//
//     cycles         stand, ready, ready_low, shield_hold, signal, sniper_aim, channel, writhe, unlock_hold
//     with travel    walk, run, run_bank_left, run_bank_right, run_ducked, strafe_0 to strafe_315 (the
//     heading) played once    turn_left_180, turn_left_90, turn_right_90, turn_right_180; roll_left,
//     roll_right,
//                    roll_ahead; land, shield, overhead, sniper_shot, unlock, unlock_end, freeze,
//                    freeze_crouched, topple, slump, rise_slumped, startled; disarm_charge, disarm_release
//     blows          stagger_<direction>, fall_<direction>, thrown_<direction>, spun_<direction>,
//     rise_<direction> single poses   aim_<yaw>, from -130 to 130, aim_down, aim_up, disarm_hold, lie cover
//     low_<side>, low_into_<side>, low_turn_<to side>, low_out_<side>, low_aim_<side>_<yaw>,
//                    low_return_<side>, low_leave_<side>; the same with "high", but for the turn
//     to be added    flick_1 to flick_4, flinch_<direction>, push_<direction>, still
void AddFighterAnimations(PackWriter& pack);

inline constexpr const char* BlowDirections[] = { "front", "back", "left", "right" };
