// The room of the character viewer: a plinth, and on it the figure of the row that the list has chosen. The
// viewer holds these movies still, and sets their time as the player drags.
#include "SampleData/Content/Bosses.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Masonry.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/MovieWriter.h"
#include "SampleData/Formats/ScriptData.h"
#include "ceFrontEnd/CeGameLink.h"

#include <vector>

namespace
{
constexpr Vec3 Plinth = { 0, 0.2f, 0 }; // its top
constexpr Vec3 Wings = { 6, 0, -6 };    // out of sight
constexpr std::uint32_t Black = 0x08090E;

constexpr char Candlelight[] = "g_keyLightDir float3 0.4 0.55 -0.75 "
                               "g_keyLightColour float4 0.75 0.62 0.45 1 "
                               "g_IBLColour float4 0.8 0.9 1.3 1 "
                               "g_ClearColor float4 0.02 0.03 0.08 1 "
                               "g_envScale float 0.3 "
                               "HDR_min_tonemap_scalar float 0.75 "
                               "HDR_max_tonemap_scalar float 0.75 ";

struct Figure
{
    const char* m_pName;
    std::vector<const char*> m_movies; // that show it; their numbers are the rows of the list
    PersonLook m_look;
};

// Those whose cards can be found, and a shadow for all the others.
const Figure Figures[] = {
    { "AldrenFigure", { "ShowAllies_0" }, {} },
    { "TobbinFigure", { "ShowAllies_1" }, GetCompanionLook("Tobbin") },
    { "GorvathFigure", { "ShowVillains_0" }, GetBossLook("Gorvath") },
    { "StrangerFigure",
      { "ShowLocked", "ShowLocked_Vil", "HideAllChars" },
      { Black, Black, Black, Black, Black, Black, Black, false, true, false } },
};

void BuildHall(PackWriter& pack, LevelData& level)
{
    Masonry stone("");
    stone.Block({ 0, -0.5f, 0 }, { 16, 0.5f, 14 }, "tiles");
    stone.Block({ 0, 0, 3.5f }, { 16, 7, 0.6f }, "bricks");
    stone.Block({}, { 1.3f, Plinth.y, 1.3f });
    for (const float side : { -1.0f, 1.0f })
    {
        stone.Pillar({ side * 1.9f, 0, 2.4f }, 6);
        stone.Banner({ side * 3.4f, 3.4f, 3.2f }, { 0, 0, -1 });
    }
    stone.Window({ 0, 1.5f, 3.2f }, { 0, 0, -1 });
    stone.Write(pack, level, "Room");
    AddLamp(level, "Rim", 0x304070, { -1.2f, 2.2f, 0.8f }, 3);
}

// The figure stands to the right of the list. Dragging downwards brings the view to its face.
void AddCamera(FrontEndPackage& package)
{
    CeGameLink* const camera = package.AddGameLink(CE_LINK_CAMERA, "");
    camera->GetData<CeCameraLink>().m_fieldOfView = 60;
    MovieWriter(package, "CharViewForwardBack")
        .Fire("ActivateCutCam")
        .Animate(&camera->m_position, { { 0, { -0.7f, 1.05f, -4.3f } }, { 1, { -0.25f, 1.7f, -1.4f } } });
}

// A whole turn takes the second that the viewer expects.
void AddFigures(PackWriter& pack, LevelData& level, FrontEndPackage& package)
{
    std::vector<CeGameLink*> links;
    for (const Figure& figure : Figures)
    {
        AddPerson(pack, figure.m_pName, figure.m_look);
        level.Add(figure.m_pName)
            .Set("EntityType", "AnimatedObject")
            .Set("Creation", "Immediate")
            .SetPlace(Plinth, 0)
            .SetText("SkinMesh", figure.m_pName)
            .SetText("AnimatedGFF", "person/idle");
        CeGameLink* const link =
            links.emplace_back(package.AddGameLink(CE_LINK_ANIMATED_OBJECT, figure.m_pName));
        link->m_position = Plinth;
        link->GetData<CePlacedLink>().m_places = true;
    }

    const auto turn = [](int thirds) { return QuatFromAxisAngle(WorldUp, thirds * 120 * DegreesToRadians); };
    for (std::size_t shown = 0; shown < links.size(); ++shown)
        for (const char* name : Figures[shown].m_movies)
        {
            MovieWriter movie(package, name);
            for (CeGameLink* link : links)
                movie.Switch(&link->GetData<CePlacedLink>().m_shows, { { 0, link == links[shown] } });
            movie.Animate(&links[shown]->m_rotation,
                          { { 0, turn(0) }, { 1 / 3.0f, turn(1) }, { 2 / 3.0f, turn(2) }, { 1, turn(3) } });
        }
}
}

void AddCharacterRoom(PackWriter& pack)
{
    LevelData level;
    FrontEndPackage package;
    AddSurfaces(pack);
    AddDaylight(pack, level, Candlelight);
    BuildHall(pack, level);
    AddPlayer(pack, level, Wings); // the cut-scene camera needs him
    AddCamera(package);
    AddFigures(pack, level, package);
    MovieWriter(package, "OpenViewer").Open("CHARVIEW");
    package.Write(pack, "viewer");
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/viewer"));

    LevelData mission;
    AddStart(mission, "Loc:Wings", Wings);
    ScriptData(mission, "ViewerScript").Line("StartTimeline", "OpenViewer");
    mission.Write(pack.Add(RESTYPE_CREATIONDATA, "qv2/locations/fe_charselect/missions/fe_charselect"));
}
