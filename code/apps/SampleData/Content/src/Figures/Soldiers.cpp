/*
 * Builds the hooded soldiers and the companions and writes their level nodes. A type name picks a
 * row of health and looks; DefineFighter then makes the mesh if the pack lacks it, and adds a node
 * that names the mesh and the shared layers. The Define functions leave a fighter at a placeholder
 * place; the Add functions call them, then set a real place and immediate creation. The pack's Has
 * checks decide what is still to be made, so repeated calls add nodes but no second mesh.
 */
#include "SampleData/Content/Soldiers.h"

#include "SampleData/Content/src/Figures/FighterEffects.h"
#include "SampleData/Content/src/Figures/SoldierMoves.h"

#include <algorithm>

namespace
{
constexpr char IdleFace[] = "animation/ingame/aldren/facial/ga_aldren_generic_idle";

// One row of the table. m_pType is both the key that FindKind looks for and the end of the mesh
// name, so rows with the same look still get a mesh each.
struct SoldierKind
{
    const char* m_pType;
    float m_health;
    PersonLook m_look;
};

// All go in the dark, behind pale masks; each spell has its own light.
PersonLook Cloaked(std::uint32_t trim, std::uint32_t glow)
{
    return { .m_robe = 0x2E2B38,
             .m_trim = trim,
             .m_trousers = 0x1C1A22,
             .m_leather = 0x2A2224,
             .m_cape = 0x23202C,
             .m_skin = 0x3A3236, // gloves, and a cloth under the mask
             .m_hasCape = false,
             .m_hasHood = true,
             .m_mask = 0xD8D2C4,
             .m_glow = glow,
             .m_peak = 0.1f };
}

std::vector<SoldierKind> MakeKinds()
{
    constexpr std::uint32_t Green = 0x60FF50, Purple = 0xE060FF, Orange = 0xFF9030, White = 0xE0FFF4,
                            Red = 0xFF3020;
    PersonLook dueler = Cloaked(0x5A6A4A, Green);

    PersonLook elite = Cloaked(0xC8A040, Purple);
    elite.m_robe = 0x3E2450;
    elite.m_cape = 0x4A2460;
    elite.m_hasCape = true;
    elite.m_peak = 0.2f;

    PersonLook cover = Cloaked(0x7A7C84, Green);
    cover.m_robe = 0x465264;
    cover.m_cape = 0x343C4A;
    cover.m_leather = 0x4C5058;
    cover.m_pauldrons = 1;
    cover.m_girth = 1.08f;
    cover.m_peak = 0;

    // Copied once cover is finished, so it keeps cover's leather, girth of 1.08, peak of 0 and
    // green light. A later change to those reaches this look too.
    PersonLook eliteCover = cover;
    eliteCover.m_robe = 0x2C4450;
    eliteCover.m_cape = 0x2A4A58;
    eliteCover.m_trim = 0xC8A040;
    eliteCover.m_hasCape = true;
    eliteCover.m_pauldrons = 1.2f;

    PersonLook grenadier = Cloaked(0x9A5A28, Orange);
    grenadier.m_robe = 0x4A3426;
    grenadier.m_cape = 0x3A281E;
    grenadier.m_girth = 1.14f;
    grenadier.m_peak = 0;
    grenadier.m_hasFlasks = true;

    PersonLook sniper = Cloaked(0x8A9C98, White);
    sniper.m_robe = 0x46504E;
    sniper.m_cape = 0x3A4442;
    sniper.m_girth = 0.94f;
    sniper.m_peak = 0.3f;
    sniper.m_staff = 0.7f;
    sniper.m_hasCape = true;

    PersonLook launcher = Cloaked(0xB04A20, Orange);
    launcher.m_robe = 0x4C2018;
    launcher.m_leather = 0x503C30;
    launcher.m_pauldrons = 1.45f;
    launcher.m_girth = 1.18f;
    launcher.m_staff = 0.5f;

    PersonLook heavy = Cloaked(0x8C7AA0, Purple);
    heavy.m_leather = 0x5A5468;
    heavy.m_pauldrons = 1.6f;
    heavy.m_girth = 1.3f;
    heavy.m_peak = 0;
    heavy.m_staff = 0.35f;

    PersonLook vexholt = Cloaked(0xE0C060, Red);
    vexholt.m_robe = 0x6A1016;
    vexholt.m_cape = 0x8A141C;
    vexholt.m_mask = 0x2A2228;
    vexholt.m_hasCape = true;
    vexholt.m_pauldrons = 1.15f;
    vexholt.m_peak = 0.16f;

    // Dueler has to stay first, since FindKind falls back on the front row.
    return { { "Dueler", 100, dueler },
             { "EliteDueler", 150, elite },
             { "Cover", 100, cover },
             { "EliteCover", 150, eliteCover },
             { "Cover_High_Left", 100, cover },
             { "Cover_High_Right", 100, cover },
             { "Grenadier", 120, grenadier },
             { "Sniper", 60, sniper },
             { "RocketLauncher", 150, launcher },
             { "HeavyMG", 250, heavy },
             { "HeavyMGMobile", 250, heavy },
             { "HeavyMG_WV", 250, heavy },
             { "Vexholt", 600, vexholt } };
}

// "Scripted" and "Debug" soldiers look like duelers.
const SoldierKind& FindKind(const std::string& type)
{
    // Built on the first call and kept for the whole run, so the references handed out stay valid.
    static const std::vector<SoldierKind> kinds = MakeKinds();
    // The char pointer is compared with a std::string, so the text counts and not the address.
    // Case matters: "sniper" finds nothing and gives the Dueler row.
    const auto found = std::ranges::find(kinds, type, &SoldierKind::m_pType);
    return found == kinds.end() ? kinds.front() : *found;
}

// How he is turned to stone, and how big a target he is.
void AddSoldierNodes(LevelData& level)
{
    level.Add("Globals_Grimcloak2").Set("SizeBodyTargetVolume", 1.0f).Set("Targetable", "TRUE");
    // std::pair in the first entry fixes the element type, and the braces of the second convert to
    // it. The two boxes differ only in name and SizeY.
    for (const auto& [name, length] :
         { std::pair("SaxifexedBodyCollision", 1.75f), { "SaxifexedBodyCollision_Crouch", 1.0f } })
        level.Add(name)
            .Set("PhysicsObjectType", "Box")
            .Set("SizeX", 0.3f)
            .Set("SizeY", length)
            .Set("SizeZ", 0.25f)
            .Set("MaterialSwitch", "COL_Stone");
}

LevelData::Node& DefineFighter(PackWriter& pack, LevelData& level, const std::string& name,
                               const std::string& figure, const PersonLook& look)
{
    // The look counts only when the mesh is first made. A later call with the same figure name
    // gets the mesh already in the pack, whatever look it brings.
    if (!pack.Has(RESTYPE_MESH, figure))
        AddPerson(pack, figure, look);
    if (!pack.Has(RESTYPE_ANIMMGR_LAYERS, "soldier/layers"))
    {
        // The first fighter in a pack, soldier or companion, lends his figure name as the skeleton
        // for the layers that the later ones share. His mesh has to be dealt with first, as it is
        // above.
        AddSoldierMoves(pack, figure);
        AddFighterEffects(pack, level);
        AddSoldierNodes(level);
    }
    return level.Add(name)
        .Set("EntityType", "Grimcloak2")
        .SetText("SkinMesh", figure)
        .SetText("FacsPoses", Person::FacsPoses)
        .SetText("AnimFile", "soldier")
        .SetText("LayersName", "layers");
}

bool IsVelmira(const std::string& name)
{
    return name.starts_with("Velmira");
}
}

PersonLook GetSoldierLook(const std::string& type)
{
    return FindKind(type).m_look;
}

PersonLook GetCompanionLook(const std::string& name)
{
    if (IsVelmira(name))
        return { .m_robe = 0x7A48A0,
                 .m_trim = 0xE8E4F0,
                 .m_leather = 0x6A4A38,
                 .m_hair = 0xD8B060,
                 .m_hasCape = false,
                 .m_girth = 0.94f,
                 .m_hasLongHair = true };
    return {
        .m_robe = 0x3C7E3C, .m_trim = 0xE8D080, .m_hair = 0xB0501E, .m_hasCape = false, .m_girth = 1.06f
    };
}

LevelData::Node& DefineSoldier(PackWriter& pack, LevelData& level, const std::string& name,
                               const std::string& type)
{
    // The node keeps the type as asked for, while mesh and health come from the row found:
    // "Scripted" gives GrimcloakType "Scripted" with "soldier/Dueler" and health 100.
    const SoldierKind& kind = FindKind(type);
    return DefineFighter(pack, level, name, std::string("soldier/") + kind.m_pType, kind.m_look)
        .Set("GrimcloakType", type)
        .Set("TargetType", "Evil")
        .Set("Health", kind.m_health)
        .SetPlace({}, 0) // whoever makes him changes it
        .Set("FlitstrideType", "Land")
        .Set("ObjectivePosition", "None")
        .SetText("Character", "GRIMCLOAK_1")
        .Set("StartShotsToHit", 2)
        .Set("CoverShotsToHit", 3)
        .Set("NPCShotsToHit", 6);
}

LevelData::Node& AddSoldier(PackWriter& pack, LevelData& level, const std::string& name,
                            const std::string& type, const Vec3& position, float degrees)
{
    // The second SetPlace replaces the placeholder from DefineSoldier, and the FlitstrideType set
    // there is taken off again.
    return DefineSoldier(pack, level, name, type)
        .Unset("FlitstrideType")
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees);
}

LevelData::Node& DefineCompanion(PackWriter& pack, LevelData& level, const std::string& name)
{
    if (!pack.Has(RESTYPE_FACSANIM, IdleFace))
        MakeSpeech(" ", 6).Write(pack, IdleFace);
    // The same prefix test as in GetCompanionLook, so figure and look agree: "Velmira_2" gets
    // "companion/Velmira", and a name without the prefix "companion/Tobbin".
    const char* const who = IsVelmira(name) ? "Velmira" : "Tobbin";
    return DefineFighter(pack, level, name, std::string("companion/") + who, GetCompanionLook(name))
        .Set("GrimcloakType", "Companion")
        .Set("TargetType", "Good")
        .SetPlace({}, 0)
        .Set("Health", 400.0f)
        .SetText("Character", who);
}

LevelData::Node& AddCompanion(PackWriter& pack, LevelData& level, const std::string& name,
                              const Vec3& position, float degrees)
{
    return DefineCompanion(pack, level, name).Set("Creation", "Immediate").SetPlace(position, degrees);
}
