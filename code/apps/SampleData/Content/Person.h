#pragma once

#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/SkeletonData.h"

#include <cstdint>
#include <string>

// The people of the sample game: one robed figure, 1.78 tall, in any colours. All share their bones and their
// animations; PersonPose.h has how to make more of those.

// Colours are 0xRRGGBB.
struct PersonLook
{
    std::uint32_t m_robe = 0x3A5A8C;
    std::uint32_t m_trim = 0xD8B050;
    std::uint32_t m_trousers = 0x34323C;
    std::uint32_t m_leather = 0x4A3020; // belt and boots
    std::uint32_t m_cape = 0x28407A;
    std::uint32_t m_skin = 0xE4B494;
    std::uint32_t m_hair = 0x6A4424;
    bool m_hasCape = true;
    bool m_hasHood = false;
    bool m_hasWand = true;

    // What tells the fighters apart from afar.
    std::uint32_t m_mask = 0; // 0: the face is bare
    std::uint32_t m_glow = 0; // of the mask's eyes and of what he carries, also in the dark
    float m_girth = 1;        // of body and limbs
    float m_peak = 0;         // how far the hood's tip rises, in metres
    float m_pauldrons = 0;    // the size of the plates on his shoulders; 0: none
    float m_staff = 0;        // how far the wand reaches behind his hand, in metres
    bool m_hasFlasks = false; // across his chest
    bool m_hasLongHair = false;
};

// The mesh, the skeleton, the cape's cloth and the wrinkles of the neck, each under that name, and, once in a
// pack, the animations below. The pack must have the surfaces.
void AddPerson(PackWriter& pack, const std::string& name, const PersonLook& look = {});

// "Root" (the trajectory), "Hips", "Spine", "Spine2" to "Spine5", "Neck", "Head"; with "Left" and "Right":
// "Arm", "ForeArm", "Hand", "UpLeg", "Leg", "Foot", "ToeBase"; the wand from "accesory01" to
// "accesory01_end"; then the bones of face and cape. Like all characters, it faces along -z.
const SkeletonData& GetPersonSkeleton();

// Their names all begin with "person/".
//
//     cycles         idle, crouch, cower, shield
//     with travel    walk, run, sprint, walk_back, strafe_left, strafe_right, crouch_walk
//     played once    cast, get_hit, stumble, knock_down, get_up, die, pick_up, wave
//     single poses   aim_down, aim, aim_up (45 degrees apart), cover_high
//     to be added    look_left_add, look_ahead_add, look_right_add, look_down_add, look_up_add, face_add
//     of the face    blink (a cycle), talk
//
// With a stream, only the first second of each stays in the pack.
void AddPersonAnimations(PackWriter& pack, const AnimStream& stream = {});

namespace Person
{
// In metres a second.
inline constexpr float WalkSpeed = 1.6f;
inline constexpr float RunSpeed = 4.5f;
inline constexpr float SprintSpeed = 7;
inline constexpr float StrafeSpeed = 2.2f; // also backwards
inline constexpr float CrouchSpeed = 1.2f;

// Phases, for markers.
inline constexpr float LeftFootDown = 0.25f; // of all cycles with travel
inline constexpr float RightFootDown = 0.75f;
inline constexpr float CastRelease = 0.4f;
inline constexpr float PickUpGrasp = 0.45f;

inline constexpr char FacsPoses[] = "person/face"; // as level data names them: without "_add"
}

// A face that says the text in that time.
FacsAnimData MakeSpeech(const std::string& text, float seconds);
