#include "SampleData/Content/Person.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"

void AddPlayer(PackWriter& pack, LevelData& level, const Vec3& position, float degrees)
{
    AddPerson(pack, "Aldren");
    level.Add("Aldren")
        .Set("EntityType", "Player")
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees)
        .SetText("RenderMesh", "Aldren")
        .SetText("FacsPoses", Person::FacsPoses)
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
