/*
 * Checks how CollisionImpactMap turns a comma-separated table into effects for pairs of names. The
 * fixture stands in for the game's data: its lookup makes a Node for each name a cell mentions,
 * and the map's definitions are mere pointers to these nodes, so a test can compare names. Each
 * Parse replaces the table before it, and Find then asks for one pair, an empty string meaning no
 * effect.
 */
#include "Vfx/src/CollisionImpactMap.h"

#include "GameDB/NamedData.h"
#include "tests/support/DataTest.h"

#include <map>
#include <memory>

using namespace std::string_literals;

namespace
{
// Every impact but "Unknown" exists, and plays an effect of its own name.
class CollisionImpactMapTest : public DataTest
{
protected:
    struct Node : NamedData
    {
        std::string m_name;
    };

    void SetUp() override
    {
        DataTest::SetUp();
        m_map->Init(
            { .m_definitionSize = sizeof(Node*), .m_pfnDefine = [](void* definition, const NamedData* node) {
                 // False tells the map that the node gives no effect, which is how a cell can name
                 // something that exists and still count as empty.
                 return (*static_cast<const Node**>(definition) = static_cast<const Node*>(node))->m_name !=
                        "None";
             } });
    }
    void TearDown() override
    {
        m_map->Term();
        DataTest::TearDown();
    }

    void Parse(const std::string& table)
    {
        // A vector has no terminating zero, so a parser that reads past the given size is not
        // helped by one.
        const std::vector<char> unterminated(table.begin(), table.end());
        m_map->Parse({ unterminated.data(), unterminated.size() },
                     [this](const char* name) -> const NamedData*
                     {
                         m_nodes[name].m_name = name;
                         return name != "Unknown"s ? &m_nodes[name] : nullptr;
                     });
    }

    std::string Find(const std::string& a, const std::string& b) const
    {
        const void* const definition = m_map->FindEffect(a.c_str(), b.c_str());
        return definition ? (*static_cast<const Node* const*>(definition))->m_name : "";
    }

    std::unique_ptr<CollisionImpactMap> m_map = std::make_unique<CollisionImpactMap>();
    // The map hands out pointers to its nodes, and std::map keeps them in place while others are
    // added.
    std::map<std::string, Node> m_nodes;
};
}

TEST_F(CollisionImpactMapTest, FindsPairsInAnyOrderAndCase)
{
    // The nameless heading takes no column, so metal is the third and Ring belongs to it. The s
    // suffix keeps the zero in the middle, which ends a line here.
    Parse(
        "\r\n, Stone ,WOOD,,metal\r\n\r\nSpell, Sparks ,,Unknown\0Wood,None,Knock\nstone,,Thud\nMetal,Clang\nStone,,,Ring"s);
    // A pair is tried as written, then reversed. Wood on Stone is None, so Thud comes from the row
    // of stone; Metal and Stone have a cell each way and keep them apart. The blanks of the second
    // Stone row do not erase Thud.
    const char* const cases[][3] = {
        { "spell", "stone", "Sparks" }, { "Stone", "SPELL", "Sparks" }, { "Spell", "Wood", "" },
        { "Spell", "Metal", "" },       { "Wood", "Stone", "Thud" },    { "Wood", "Wood", "Knock" },
        { "Metal", "Stone", "Clang" },  { "Stone", "Metal", "Ring" },   { "Glass", "Stone", "" },
    };
    for (const auto& [a, b, effect] : cases)
        EXPECT_EQ(Find(a, b), effect) << a << " on " << b;
    EXPECT_EQ(m_map->FindEffect(nullptr, "Stone"), nullptr);

    Parse("");
    EXPECT_EQ(Find("Spell", "Stone"), "");
}

TEST_F(CollisionImpactMapTest, IgnoresWhatIsBeyondItsLimits)
{
    std::string header;
    std::string cells;
    for (int i = 0; i < 120; ++i)
    {
        header += ",m" + std::to_string(i);
        cells += ",Hit";
    }
    std::string table = header + "\n";
    for (int i = 0; i < 120; ++i)
        table += "m" + std::to_string(i) + cells + "\n";
    Parse(table);
    // Rows 0 to 23 with 96 columns each make 2304 definitions. Row 24 and column 96 lie outside,
    // in either order of the names.
    EXPECT_EQ(Find("m23", "m95"), "Hit"); // the last cell that there is a definition for
    EXPECT_EQ(Find("m24", "m24"), "");
    EXPECT_EQ(Find("m0", "m96"), "");

    // A name of 255 characters is still found and one of 256 is not, while an effect's name is cut
    // to 259 characters.
    const std::string longest(255, 'a');
    Parse("," + longest + "," + longest + "a\nSpell," + std::string(1000, 'x') + ",Hit");
    EXPECT_EQ(Find("Spell", longest), std::string(259, 'x'));
    EXPECT_EQ(Find("Spell", longest + "a"), "");
}
