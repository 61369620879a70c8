#pragma once

#include "Audio/AudioManager.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Content/Sounds.h"
#include "tests/scene/Pretend.h"
#include "tests/scene/SceneTest.h"
#include "tests/support/Recording.h"

// A scene whose location has a bank of the test's own, in which every sound has a pitch of its own.
class SoundSceneTest : public SceneTest
{
protected:
    void EnterYard()
    {
        ASSERT_TRUE(m_bank.SaveLoose("."));
        AddSoundBanks(m_yard.m_level, { "Yard" });
        Step(5);
        AK::SoundEngine::StopAll(); // the menu's music would ring on into the test
        Enter(m_yard);
    }

    SoundBank::SoundData& AddLoop(const char* event, const char* bus, float hertz)
    {
        return m_bank.EventSound(event, bus, Tone(hertz, 1, 0.2f)).Loop();
    }

    // A region between two values of x, and so deep that only x counts in a blend.
    void AddAmbienceStrip(const char* bed, float from, float to)
    {
        AddRegion(m_yard.m_level, bed + std::to_string(from), "Region_AudioTrigger",
                  { (from + to) / 2, -1, 0 }, { to - from, 9, 9000 })
            .Set("TriggerType", "Environment")
            .SetText("Ambience", bed);
    }

    static void StandAt(const Vec3& position, const Vec3& front = { 0, 0, 1 })
    {
        g_pretend.m_listener = { position, front };
    }

    // What there is to hear after so long.
    static Recording ListenAfter(float seconds = 0.1f)
    {
        Run(seconds);
        return Listen(0.1f);
    }

    static AkUniqueID Id(const char* name) { return AudioManager::GetIDFromString(name); }

    static void SetTexts(LevelData::Node& node, const char* key, const std::vector<std::string>& texts)
    {
        for (int i = 0; i < std::ssize(texts); ++i)
            node.SetText(NameKey::MakeIndexed(key, i), texts[i]);
    }

    static GDBHandle GetHandle(const char* entity) { return EntityRef<void>::Find(entity).GetHandle(); }

    Location m_yard;
    SoundBank m_bank{ "Yard" };
};
