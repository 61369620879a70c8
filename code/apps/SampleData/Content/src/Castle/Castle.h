#pragma once

#include "SampleData/Content/CastlePlan.h"
#include "SampleData/Content/Spawners.h"

#include <initializer_list>
#include <span>
#include <string>
#include <vector>

// The story's first location: a castle by night, through which the hero and two friends fight to its keep. A
// source for each stretch of the way; all names that begin with "M10A", "LOC_COVER" and "REG_Dialogue" are
// those by which the mission's script asks for them.
class Castle : public CastlePlan
{
public:
    explicit Castle(PackWriter& pack) : m_pack(pack) {}
    void Write();

private:
    // Each builds its rooms, and then says what happens there.
    void AddLessons(); // Lessons.cpp: the gatehouse and the storeroom
    void AddCorridor();
    void AddRamparts();
    void AddCourt(); // and the keep

    void BuildSkyline();
    void DefineFighters();
    void SetMood();
    void AssignCells();
    void JoinRooms();

    // ---- For building

    void AddLanterns(Masonry& stone, const RoomPlan& room, std::initializer_list<float> depths);
    // By both side walls, where no camera comes.
    void AddTorches(const RoomPlan& room, std::initializer_list<float> depths);
    static void AddBanners(Masonry& stone, const RoomPlan& room, std::initializer_list<float> depths);
    static void AddLowWalls(Masonry& stone, std::span<const LowWall> walls);

    // ---- For the mission

    // Who comes in one wave, so many of them at once, and what is made when they are beaten. The script makes
    // the spawner.
    LevelData::Node& AddWave(const std::string& name, float delay, int initial,
                             const std::vector<SentMember>& members,
                             const std::vector<std::string>& followers = {});
    void AddPlace(const std::string& name, const Vec3& position, float degrees = 0);
    LevelData::Node& AddZone(const std::string& name, const RegionBox& box);
    // From there to the castle's end: who runs past it is still inside.
    LevelData::Node& AddLine(const std::string& name, const RoomPlan& room, float z);
    // Where the way leads; the look at it goes there. The script makes it.
    void AddWayLight(const std::string& name, const Vec3& position);
    // Spoken when the script says so, wherever everybody is.
    void AddScriptedTalk(const std::string& region, const char* speaker, const char* line);
    // The script saves there; the hero and his friends begin at those places.
    void AddScriptedCheckpoint(const std::string& name, const Vec3& hero, const Vec3& tobbin,
                               const Vec3& velmira);
    void GiveFriendsStart(LevelData::Node& checkpoint, const Vec3& tobbin, const Vec3& velmira);
    // Opens a gate for good once he is past that line.
    void OpenGateAt(const std::string& gate, const std::string& line);

    PackWriter& m_pack;
    LevelData m_level;
    int m_lightCount = 0;
};

inline constexpr char Tobbin[] = "Tobbin:TOBBIN_FINALE";
inline constexpr char Velmira[] = "Velmira:VELMIRA_FINALE";
