/*
 * Enters boxes into the level as entities that are created immediately, each with its own name as
 * the name of its mesh. Terrain is given a bare position, while a prop is turned as well.
 */
#include "SampleData/LevelData.h"
#include "SampleData/Things.h"

void AddTerrain(PackWriter&, LevelData& level, const std::string& name, const Vec3&, const Vec3& position)
{
    level.Add(name)
        .Set("EntityType", "Terrain")
        .Set("Creation", "Immediate")
        .Set("Position", position)
        .SetText("RenderMesh", name);
}

void AddProp(PackWriter&, LevelData& level, const std::string& name, const Vec3&, const Vec3& position,
             float degrees)
{
    level.Add(name)
        .Set("EntityType", "PlaceHolder")
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees)
        .SetText("RenderMesh", name);
}
