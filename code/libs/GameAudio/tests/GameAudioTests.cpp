/*
 * Tests three parts of the library that need no location: the switches of a character, the choice
 * of enemy voices, and the conversion of a rotation to Euler angles. The first sets up a character
 * from named data and listens to what its animation event plays. The other two call plain
 * functions and need no sound engine.
 */
#include "GameAudio/GameAudio.h"

#include "GameAudio/AudioMath.h"
#include "GameDB/NamedData.h"
#include "tests/support/AudioTest.h"

#include <set>

using GameAudioTest = AudioTest;

TEST_F(GameAudioTest, ACharactersSwitchesChooseTheSoundsOfItsAnimations)
{
    m_bank.Sound("Growl", "World", Tone(300, 0.1f));
    m_bank.Sound("Shout", "World", Tone(400, 0.1f));
    m_bank.Sound("Call", "World", Tone(500, 0.1f));
    m_bank.Switch("Cry", "Entity_Type",
                  { { "Creature", "Growl" }, { "Enemy", "Shout" }, { "Companion", "Call" } });
    m_bank.Event("attack_01").Play("Cry");
    Start();

    // Shows what goes before what. With no kind given, the category decides: 1 sounds as an enemy,
    // 15 as a creature. A given kind goes before the category, and a switch in the character's
    // data sets the kind as well as the sound.
    const struct
    {
        AkUniqueID kind;
        std::uint32_t category;
        const char* switchValue;
        AkUniqueID expected;
        float hertz;
    } cases[] = {
        { 0, 1, nullptr, 0x890CDC8F, 400 },
        { 0, 15, nullptr, 0x9EA3031A, 300 },
        { GameAudio::KindEnemy, 13, nullptr, 0x890CDC8F, 400 },
        { 0, 4, "Companion", 0x3C546825, 500 },
    };
    for (const auto& c : cases)
    {
        NamedDataHeader header;
        header.Init(0, 0, 2);
        NamedData node;
        node.Begin(&header);
        if (c.switchValue)
        {
            node.AddText(NameKey::MakeIndexed("SwitchType", 0), "Entity_Type");
            node.AddText(NameKey::MakeIndexed("SwitchValue", 0), c.switchValue);
        }
        const GDBHandle handle = { 99 };
        AkUniqueID kind = 0;
        GameAudio::SetUpCharacterAudio(nullptr, &handle, node, c.kind, c.category, &kind);
        // The data are freed before the animation plays, so the set-up must have taken all it
        // needs from them.
        header.Free();
        EXPECT_EQ(kind, c.expected);
        // The character is known by the number in its handle, 99, passed as a pointer. The event
        // is the last part of the path, and its capital does not matter, since the bank calls it
        // attack_01.
        GameAudio::OnAnimAudioEvent(reinterpret_cast<void*>(99), "PLAY_ANIM", "animation/troll/Attack_01");
        // The character goes before any sound is rendered; the event already posted still has to
        // play with its switch.
        GameAudio::ShutDownCharacterAudio(&handle);
        EXPECT_GT(Run(0.12f).GetLevel(c.hertz), 0.4f) << &c - cases;
    }
}

TEST(EnemyVoices, EachGroupHandsOutAllSixBeforeItRepeatsOne)
{
    // A known name within the location goes before the type. Without one, or with no location at
    // all, the type decides.
    const struct
    {
        const char* location;
        const char* type;
        std::string prefix;
    } cases[] = {
        { "bank_dezerurizi_2", "Cover", "DEZERURIZI_GUARD_" },
        { "hall", "Grenadier", "GRABBLIN_" },
        { nullptr, "cover", "GRIMCLOAK_" },
    };
    // The groups take turns, so each has to remember by itself which voices are used up. Six picks
    // use up a group, and the next round starts afresh; a number of picks that six does not divide
    // would break the rounds.
    for (int round = 0; round < 3; ++round)
        for (const auto& c : cases)
        {
            std::set<std::string> voices;
            for (int i = 0; i < 6; ++i)
                voices.insert(GameAudio::PickEnemyVoice(c.location, c.type));
            EXPECT_EQ(voices.size(), 6u);
            EXPECT_EQ(*voices.begin(), c.prefix + "1");
        }
}

TEST(AudioMath, EulerAnglesGiveTheRotationBack)
{
    // The second turns by a quarter about y. There the x and z angles turn about the same line,
    // and many pairs of them give one rotation.
    const Quat rotations[] = {
        QuatFromAxisAngle(Vec3{ 1, 2, 3 }.Normalized(), 2),
        QuatMultiply(QuatFromAxisAngle({ 1, 0, 0 }, 0.4f),
                     QuatFromAxisAngle({ 0, 1, 0 }, 1.5707964f)), // straight along x
    };
    for (const Quat& rotation : rotations)
    {
        // Compares matrices and not angles, because different angles can stand for the same
        // rotation.
        Matrix44 expected;
        MatrixFromQuat(&expected, rotation);
        const Vec3 angles = AudioMath::QuatToEuler(rotation);
        Matrix44 found = MatrixIdentity;
        MatrixSetRotationXYZ(&found, angles.x, angles.y, angles.z);
        for (int row = 0; row < 3; ++row)
            EXPECT_LT(Distance(found.GetRow(row), expected.GetRow(row)), 1e-3f);
    }
}
