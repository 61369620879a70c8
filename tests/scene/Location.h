#pragma once

#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/PackWriter.h"

#include <string>

// A location that a test describes. It begins with daylight and the sample's surfaces and nothing else; the
// things of the sample game (SampleData/Content) are added to its pack and level data as they are to any:
//
//     Location yard;
//     yard.Floor(20, 20).Hero({ 0, 0, -5 });
//     AddLamp(yard.m_level, "Lamp", 0xFFD9A0, { 0, 3, 0 }, 6);
//     yard.Entity("Start", "Locator", { 1, 0, 0 }).Set("LocatorType", "InitalSpawnPoint");
struct Location
{
    Location();

    // Its top lies at height 0, its middle at the origin.
    Location& Floor(float width, float depth);
    // A solid box that stands on its position.
    Location& Wall(const Vec3& position, const Vec3& size);
    // The hero of the sample game, and the mission's start at his place.
    Location& Hero(const Vec3& position, float degrees = 0);

    // Its mission runs that script, such as StoryLocations[0].m_pMission. Without one, none.
    Location& Script(const std::string& mission);

    // A node of level data, and one that makes an entity when the location is loaded.
    LevelData::Node& Add(const std::string& name) { return m_level.Add(name); }
    LevelData::Node& Entity(const std::string& name, const char* type, const Vec3& position = {},
                            float degrees = 0);

    // Writes its files into a data folder, as the story's location of that index. Once only.
    void Save(const std::string& folder, int storyIndex);

    PackWriter m_pack;
    LevelData m_level;
    LevelData m_mission; // in force with the location's mission

private:
    std::string m_script = "scene";
    int m_wallCount = 0;
};
