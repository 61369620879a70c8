#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"

static void WriteFigure(PackWriter& pack, const std::string& name)
{
    MeshSetData set;
    const int cloth = set.AddMaterial(MakeMaterial("cloth"));
    const int skin = set.AddMaterial(MakeMaterial("skin"));
    set.AddMesh()
        .AddBox({ 0, 0.95f, 0 }, { 0.36f, 0.22f, 0.22f }, cloth)
        .SetBone(FIGURE_HIPS)
        .AddBox({ 0, 1.28f, 0 }, { 0.42f, 0.46f, 0.24f }, cloth)
        .SetBone(FIGURE_CHEST)
        .AddSphere({ 0, 1.68f, 0 }, 0.14f, skin)
        .SetBone(FIGURE_HEAD)
        .AddBox({ -0.28f, 1.15f, 0 }, { 0.12f, 0.7f, 0.12f }, skin)
        .SetBone(FIGURE_LEFT_ARM)
        .AddBox({ 0.28f, 1.15f, 0 }, { 0.12f, 0.7f, 0.12f }, skin)
        .SetBone(FIGURE_RIGHT_ARM)
        .AddBox({ -0.1f, 0.43f, 0 }, { 0.15f, 0.86f, 0.16f }, cloth)
        .SetBone(FIGURE_LEFT_LEG)
        .AddBox({ 0.1f, 0.43f, 0 }, { 0.15f, 0.86f, 0.16f }, cloth)
        .SetBone(FIGURE_RIGHT_LEG);
    set.Write(pack, name);
}

void AddPlayer(PackWriter& pack, LevelData& level, const Vec3& position, float degrees)
{
    WriteFigure(pack, "Aldren");
    level.Add("Aldren")
        .Set("EntityType", "Player")
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees)
        .SetText("RenderMesh", "Aldren")
        .Set("HealthRechargeRate", 10.0f);
}

void AddStart(LevelData& level, const std::string& name, const Vec3& position, float degrees)
{
    level.Add(name)
        .Set("EntityType", "Locator")
        .Set("LocatorType", "InitalSpawnPoint")
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees);
}
