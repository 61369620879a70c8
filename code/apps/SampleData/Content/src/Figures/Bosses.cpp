/*
 * Keeps a table of bosses with their health and looks, and adds one of them to a level by name.
 * DefineBoss looks up the row, puts into the pack what is not there yet, then describes an entity
 * that refers to it. The figure belongs to one boss, while the moves are shared and made along
 * with the first.
 */
#include "SampleData/Content/Bosses.h"

#include "SampleData/Content/src/Figures/FighterEffects.h"
#include "SampleData/Content/src/Figures/VillainMoves.h"

#include <algorithm>
#include <stdexcept>

namespace
{
struct Boss
{
    const char* m_pName;
    float m_health;
    PersonLook m_look;
};

// Fields that a row leaves out keep the defaults of PersonLook; Corwen, for one, gives no skin.
// Those given must follow the order in which PersonLook declares them, as designated initialisers
// demand.
constexpr Boss Bosses[] = {
    { "Gorvath",
      1200,
      { .m_robe = 0x2A2430,
        .m_trim = 0x9098A8,
        .m_leather = 0x3A3034,
        .m_cape = 0x5A1420,
        .m_skin = 0xC8B8B0,
        .m_hair = 0x1A1418,
        .m_hasHood = true,
        .m_girth = 1.16f,
        .m_pauldrons = 1.3f } },
    { "Sevrine",
      1000,
      { .m_robe = 0x241428,
        .m_trim = 0xA050C8,
        .m_leather = 0x301828,
        .m_cape = 0x3C1A4C,
        .m_skin = 0xE8D4CC,
        .m_hair = 0x140C14,
        .m_girth = 0.9f,
        .m_hasLongHair = true } },
    { "Kestrin",
      1000,
      { .m_robe = 0x1E4A58,
        .m_trim = 0xD8E8E0,
        .m_leather = 0x2C3438,
        .m_cape = 0x183840,
        .m_skin = 0xD8C0B0,
        .m_hair = 0xE0E0DC } },
    { "Corwen",
      800,
      { .m_robe = 0x50442C,
        .m_trim = 0x8A7A50,
        .m_leather = 0x382818,
        .m_cape = 0x343C22,
        .m_hair = 0x503420,
        .m_hasHood = true,
        .m_girth = 1.05f } },
    { "Malgrith",
      1600,
      { .m_robe = 0x0E1210,
        .m_trim = 0x58C878,
        .m_leather = 0x1C2420,
        .m_cape = 0x101814,
        .m_skin = 0x98A890,
        .m_hasHood = true,
        .m_mask = 0xB8C8B0,
        .m_glow = 0x80FFB0,
        .m_girth = 1.06f,
        .m_peak = 0.16f,
        .m_pauldrons = 1.15f,
        .m_staff = 0.25f } },
};

const Boss& FindBoss(const std::string& name)
{
    // The projection compares the text of the names, and case counts.
    const auto found = std::ranges::find(Bosses, name, &Boss::m_pName);
    if (found == std::end(Bosses))
        throw std::invalid_argument("There is no boss " + name);
    return *found;
}
}

PersonLook GetBossLook(const std::string& name)
{
    return FindBoss(name).m_look;
}

LevelData::Node& DefineBoss(PackWriter& pack, LevelData& level, const std::string& name)
{
    const Boss& boss = FindBoss(name);
    const std::string figure = "boss/" + name;
    if (!pack.Has(RESTYPE_MESH, figure))
        AddPerson(pack, figure, boss.m_look);
    // The layers in the pack tell whether an earlier boss has brought the shared moves. This
    // follows AddPerson, since the moves are given the figure of whichever boss comes first.
    if (!pack.Has(RESTYPE_ANIMMGR_LAYERS, "villain/layers"))
    {
        AddVillainMoves(pack, figure);
        AddFighterEffects(pack, level);
        level.Add("Globals_BossEntity").Set("SizeBodyTargetVolume", 1.0f).Set("Targetable", "TRUE");
    }
    return level.Add(name)
        .Set("EntityType", "BossEntity")
        .SetText("SkinMesh", figure)
        .SetText("FacsPoses", Person::FacsPoses)
        .SetText("AnimFile", "villain")
        .SetText("LayersName", "layers")
        .SetText("Character", name)
        .SetItems("SwitchType", { "Villain" })
        .SetItems("SwitchValue", { name })
        .Set("BossTargetable", true)
        .Set("EnableCollision", true)
        .Set("Health", boss.m_health);
}
