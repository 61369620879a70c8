/*
 * Lets tests draw navigation grids as text or scatter random walls, and runs the managers that use
 * them. LoadGrid writes a plan to a pack and loads it by way of a temporary file; Make turns a
 * node described in code into level data and creates an entity from it. Both need StartWorld
 * first. StopWorld ends the entities before it releases the level data and the packs that are
 * left.
 */
#pragma once

#include "AI/SensorInputMgr.h"
#include "AI/SquadMgr.h"
#include "Base/StreamMgr.h"
#include "Entity/EntityMgr.h"
#include "GameSys/EntityFactory.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/CreationData.h"
#include "Nav/GameCoverMgr.h"
#include "Nav/NavPath.h"
#include "Nav/SteeringMgr.h"
#include "PathMgr/PathMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/NavGridData.h"
#include "SampleData/Formats/PackWriter.h"

#include <filesystem>
#include <functional>
#include <process.h>

// Cells of size 1 from a picture whose first line is row 0: '#' is blocked, a digit a seed, '^' lies 2 higher
// and '_' under a ceiling of 2. Without a digit, the first free cell is the seed.
inline NavGridPlan DrawGrid(const std::vector<std::string>& picture, const Vec3& origin = {})
{
    // The first line sets the width for all: the picture needs at least one line, and no later one
    // may be shorter.
    NavGridPlan plan(origin, 1, static_cast<int>(picture[0].size()), static_cast<int>(picture.size()));
    plan.m_blockSize = 3;
    const std::vector<NavCell> cells = plan.GetAllCells();
    for (const NavCell cell : cells)
    {
        const char sign = picture[cell.m_row][cell.m_column];
        // With origin.y at 5, '^' gives the heights 7 and 25, '_' gives 5 and 7, and other signs 5
        // and 25.
        plan[cell] = { sign != '#', origin.y + (sign == '^' ? 2 : 0), origin.y + (sign == '_' ? 2 : 20) };
        if (sign >= '0' && sign <= '9')
            plan.m_seeds.push_back(cell);
    }
    // The first push makes the list non-empty, so one seed at most is added; a picture of '#'
    // alone gets none.
    for (const NavCell cell : cells)
        if (plan.m_seeds.empty() && plan.IsWalkable(cell))
            plan.m_seeds.push_back(cell);
    return plan;
}

inline NavGridPlan OpenGrid(int size, const Vec3& origin = {})
{
    return DrawGrid(std::vector(size, std::string(size, '.')), origin);
}

// The managers that characters lean on, without the game, on data managers that are there.
class NavWorld
{
public:
    void StartWorld()
    {
        g_gameClock = {};
        NavPlanToken = false;
        // Restarts rand, so that a test which makes the same calls gets the same RandomGrid in
        // each run.
        srand(1);
        SpPortalMgr::Init();
        PhysicsMgr::Init();
        PhysIntersect::Init();
        NavMgr::Init();
        GameCoverMgr::Init();
        EntityMgr::Init();
        TargetMgr::Init();
        SensorInputMgr::Init();
        NavMgr::BeginLevel();
        SquadMgr::Init();
        PathMgr::Init();
        SteeringMgr::Init();
    }

    void StopWorld()
    {
        GameDB::TerminateAllEntities();
        EntityMgr::Term();
        TargetMgr::Term();
        SensorInputMgr::Clear();
        NavMgr::EndLevel();
        SquadMgr::Shutdown();
        PathMgr::Shutdown();
        SteeringMgr::Shutdown();
        GameCoverMgr::UnregisterPoints();
        UnloadAll();
        for (std::vector<std::byte>& bytes : m_levelData)
            reinterpret_cast<CreationData*>(bytes.data())->Free();
        GameCoverMgr::Shutdown();
        NavMgr::Shutdown();
        PhysIntersect::Shutdown();
        PhysicsMgr::Shutdown();
        SpPortalMgr::Shutdown();
    }

    void Load(const PackWriter& pack)
    {
        // The process id keeps test processes that run side by side from overwriting each other's
        // file.
        const auto path =
            std::filesystem::temp_directory_path() / ("nav" + std::to_string(_getpid()) + ".bin");
        pack.Save(path.string());
        m_packs.push_back(StreamMgr::LoadFile(path.string().c_str(), HEAP_MAIN, HEAP_LOCATION_BIN));
        std::filesystem::remove(path);
    }

    void UnloadAll()
    {
        while (!m_packs.empty())
            UnloadLatest();
    }

    void UnloadLatest()
    {
        StreamMgr::Unload(m_packs.back());
        m_packs.pop_back();
    }

    NavData& LoadGrid(const NavGridPlan& plan, const char* name = "ground")
    {
        PackWriter pack;
        WriteNavGrid(pack.Add(RESTYPE_NAVMESHGRID, name), plan);
        Load(pack);
        // Relies on the grid just loaded being the last in the manager's list.
        return **NavMgr::GetGrids().GetLast();
    }

    // The entity of a node that `describe` fills; null when it cannot be made.
    template<class Entity>
    Entity* Make(const char* name, const std::function<void(LevelData::Node&)>& describe,
                 EntityFactory::CreateFunction create = Entity::Create)
    {
        LevelData level;
        describe(level.Add(name));
        DataBlock written;
        level.Write(written);
        // Kept in a member, since StopWorld still calls Free on these bytes after the entities
        // have ended.
        std::vector<std::byte>& bytes = m_levelData.emplace_back(written.GetBytes());
        CreationData& data = *reinterpret_cast<CreationData*>(bytes.data());
        data.Relocate(bytes.size());
        GDBHandle handle;
        return create(data.m_pNodes[0], &handle) ? static_cast<Entity*>(GameDB::GetData(&handle)) : nullptr;
    }

    static void PassTime(float seconds)
    {
        // Moves the clock alone and updates no manager: two calls with 0.5 add 1 to the total and
        // leave the step at 0.5.
        g_gameClock.m_totalSeconds += seconds;
        g_gameClock.m_scaledStepSeconds = seconds;
    }

private:
    std::vector<StreamPack*> m_packs;
    std::list<std::vector<std::byte>> m_levelData;
};

// Straight walls of random lengths, until that share of the cells is blocked.
inline NavGridPlan RandomGrid(int size, float blockedShare, int longestWall)
{
    NavGridPlan plan = OpenGrid(size);
    // Size 10 and share 0.25 stop at 25 blocked cells or just above, as the last wall is not cut
    // short. A share above 1 would never be reached.
    for (int blocked = 0; blocked < size * size * blockedShare;)
    {
        NavCell cell = { rand() % size, rand() % size };
        const NavCell step = NavSteps[rand() % 4];
        // A wall has 1 to longestWall cells, which must be at least 1, and ends early where the
        // next cell is not walkable. A blocked starting cell adds nothing, and the outer loop
        // draws again.
        for (int left = rand() % longestWall; left >= 0 && plan.IsWalkable(cell); --left, cell = cell + step)
        {
            plan[cell].m_walkable = false;
            ++blocked;
        }
    }
    return plan;
}
