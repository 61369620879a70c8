/*
 * Lays out the game's debug texts so that they do not cover each other, and lists names that the
 * game looked up in vain. The wrapped look-ups note failures whether or not a view lives; texts
 * are rearranged only between its constructor and destructor, while s_on is set. Draw resets the
 * layout, prints the mission's state and then has the entities draw themselves with the debug
 * switches on. Their texts come back through SetTextCursor and PrintText, which asks FindRoom for
 * a place. The layout is shared by the whole process, not kept for each view.
 */
#include "tests/scene/DebugView.h"

#include "Entity/EntityMgr.h"
#include "Entity/LogicController.h"
#include "Entity/ReinforcementSpawner.h"
#include "Entity/Spawner2.h"
#include "Entity/Turret.h"
#include "Entity/src/Logic/LogicLine.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Npc/NpcSwitches.h"
#include "Region/RegionMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxFont.h"
#include "tests/scene/Wrap.h"

#include <algorithm>
#include <climits>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

namespace
{
constexpr std::uint32_t Red = 0xFFFF6060, Yellow = 0xFFFFFF00, Green = 0xFF80FF80, Blue = 0xFFA0C0FF,
                        Grey = 0xFFC0C0C0;
constexpr LONG Margin = 10;
constexpr LONG ColumnWidth = 300;

// Views in words, which are legible for many at a time, and those that only one can have.
bool* const Words[] = { &g_npcSwitches.m_showActions, &Spawner2::ShowWaves, &ReinforcementSpawner::ShowState,
                        &Turret::ShowShots };
bool* const Drawings[] = { &g_npcSwitches.m_showLegs,   &g_npcSwitches.m_showPaths,
                           &g_npcSwitches.m_showSenses, &g_npcSwitches.m_showShots,
                           &g_npcSwitches.m_showCover,  &g_entitySwitches.m_clutter };

void Switch(std::span<bool* const> views, bool on)
{
    for (bool* const view : views)
        *view = on;
}

bool s_on;

// The texts of this frame, and the cursor where the next begins; none while it goes on behind the last one.
std::vector<RECT> s_texts;
std::set<std::tuple<LONG, LONG, std::string>> s_printed; // with where they were to be
std::optional<POINT> s_cursor;
POINT s_lastCursor;
POINT s_lastPlace;
int s_leastWidth; // that a text takes, so that two lists do not mix; 0 for labels
// Goes down with each text that has a cursor of its own, even if no room is found for it.
int s_linesLeft;

// Below what is there already; for a list also in the next column that has room. None when there is none.
std::optional<POINT> FindRoom(POINT place, LONG width, LONG height)
{
    const LONG screenWidth = Gfx::GetBackBufferWidth();
    const LONG screenHeight = Gfx::GetBackBufferHeight();
    for (int column = 0; column * ColumnWidth < screenWidth; ++column)
    {
        // Keeps the right end on the screen: at 1280 pixels a text 600 wide begins at 670 at most.
        // One wider than the screen begins at 0.
        place.x = std::clamp(place.x, 0L, std::max(screenWidth - width - Margin, 0L));
        RECT room = { place.x, place.y, place.x + width, place.y + height };
        const auto covers = [&](const RECT& text)
        {
            RECT common;
            return IntersectRect(&common, &room, &text) != 0;
        };
        // Each move can bring the room onto a text that was checked before, so the search starts
        // again from the first. It ends because every move goes down: a text that covers the room
        // has its bottom below the room's top.
        for (auto text = s_texts.end(); (text = std::ranges::find_if(s_texts, covers)) != s_texts.end();)
            OffsetRect(&room, 0, text->bottom - room.top);
        if (room.bottom <= screenHeight)
        {
            s_texts.push_back(room);
            return POINT{ room.left, room.top };
        }
        // A label belongs to its point in the picture, so it may move down but not into another
        // column.
        if (s_leastWidth == 0)
            break;
        place = { (place.x + ColumnWidth) % screenWidth, Margin };
    }
    return {};
}

std::mutex s_namesMutex;               // the loading thread looks for names too
std::set<std::string> s_missing;       // that the last frame looked for
std::set<std::string> s_missingBefore; // and those of earlier, since the location was entered

void NoteMissing(const char* name)
{
    if (!name || !*name)
        return;
    const std::lock_guard lock(s_namesMutex);
    (s_on ? s_missing : s_missingBefore).insert(name);
    // A name that is looked for again moves from the grey list to the red one, so that it is not
    // shown in both.
    if (s_on)
        s_missingBefore.erase(name);
}

void PrintMission()
{
    LONG top = Margin;
    const auto print = [&](std::uint32_t colour, const char* format, auto... values)
    {
        PlaceDebugText(Margin, std::exchange(top, top + 12), colour);
        GfxFont::Printf(format, values...);
    };
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
        if (const MissionRecord* const mission = EntityRef<MissionRecord>(*entry.m_pOwner).Get())
        {
            const char* const state = mission->m_callbacks.m_pfnGetStateName(mission->m_callbacks.m_pOwner);
            print(Yellow, "%s: state %d %s for %.1f s", GameDB::GetName(&mission->m_handle),
                  mission->m_states.m_currentState, state ? state : "",
                  g_gameClock.m_totalSeconds - mission->m_states.m_changeTime);
        }
    // Emptied as it is printed, so a name stays red only as long as it is looked for between one
    // picture and the next.
    for (const std::string& name : std::exchange(s_missing, {}))
        print(Red, "Looks in vain for %s", name.c_str());
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
        if (const BaseRegion* const region = RegionMgr::FindBaseRegion(entry.m_pOwner);
            region && region->m_inside)
            print(Green, "In region %s", region->m_name.GetText());
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
        if (const LogicController* const script = EntityRef<LogicController>(*entry.m_pOwner).Get();
            script && !script->m_stopped)
        {
            print(Blue, "%s: ", script->m_name);
            script->m_lines[script->m_currentLine]->Describe(true);
        }

    constexpr std::size_t FullLine = 70;
    std::string line;
    for (const std::string& name : s_missingBefore)
    {
        line += (line.empty() ? "Looked in vain for " : ", ") + name;
        // Printed once it has passed the limit, so a line can be longer by part of a name. The
        // last name prints whatever has gathered, however short.
        if (line.size() > FullLine || name == *s_missingBefore.rbegin())
            print(Grey, "%s", std::exchange(line, {}).c_str());
    }
}

void DrawRegions()
{
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
        if (const BaseRegion* const region = RegionMgr::FindBaseRegion(entry.m_pOwner);
            region && !region->m_inside) // the others would fill the picture
            region->m_pCallbacks->m_pfnDebugDraw(*region);
}
}

WRAP(bool, FindResource, "_ZN6GameDB4FindE10GDBResTypePKcP9GDBHandle", GDBResType type, const char* name,
     GDBHandle* out)
{
    const bool found = RealFindResource(type, name, out);
    if (!found && type == RESTYPE_ENTITY)
        NoteMissing(name);
    return found;
}

WRAP(NamedData*, FindNode, "_ZN8LevelMgr19FindActiveNamedDataERK7NameKey", const NameKey& name)
{
    NamedData* const node = RealFindNode(name);
    if (!node)
        NoteMissing(name.GetText());
    return node;
}

WRAP(bool, IsInRegion, "_ZN9RegionMgr10IsInRegionERK7NameKey", const NameKey& name)
{
    // The bool cannot tell a region that does not exist from one that is merely not entered, hence
    // a look-up of its own, made only while a view can show the result.
    if (GDBHandle region; s_on)
        GameDB::Find(RESTYPE_ENTITY, name.GetText(), &region); // notes a missing one
    return RealIsInRegion(name);
}

WRAP(CeMovie*, FindMovie, "_ZN13CeFrontEndMgr9FindMovieEPKc", const char* name)
{
    CeMovie* const movie = RealFindMovie(name);
    if (!movie)
        NoteMissing(name);
    return movie;
}

WRAP(void, SetTextCursor, "_ZN7GfxFont9SetCursorEii", int x, int y)
{
    s_cursor = { x, y };
    RealSetTextCursor(x, y);
}

// No text lies over another, and the next line of a list stays below the one before.
WRAP(void, PrintText, "_ZN7GfxFont6PrintfEPKcz", const char* format, ...)
{
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    if (std::optional<POINT> place = std::exchange(s_cursor, {}); place && s_on)
    {
        // Compares the place asked for, not the one given: a second drawing would be moved below
        // the first and look like a new text.
        if (!s_printed.emplace(place->x, place->y, text).second) // a view without a switch, drawn twice
            return;
        const POINT before = std::exchange(s_lastCursor, *place);
        // The same x and a greater y mean the next line of a list, which follows the line before
        // to where that was put. If lines asked for at 100 and 112 find the first moved to 160,
        // the second starts from 160 too, and FindRoom puts it below.
        if (place->x == before.x && place->y > before.y)
            place = { s_lastPlace.x, std::max(place->y, s_lastPlace.y) };
        int width, height;
        GfxFont::GetTextExtent(text, &width, &height);
        // With 9 left, nine texts pass and the tenth is dropped. The count is tested first, so a
        // text over the limit takes no room from others.
        if (s_linesLeft-- <= 0 || !(place = FindRoom(*place, std::max(width, s_leastWidth), height)))
            return;
        s_lastPlace = *place;
        RealSetTextCursor(place->x, place->y);
    }
    // The text is formatted already; passed as the format, a percent sign in it would be read as a
    // new placeholder.
    RealPrintText("%s", text);
}

DebugView::DebugView(const GDBHandle& entity) : m_entity(entity)
{
    const auto hasCome = [](const std::string& name)
    {
        GDBHandle found;
        return RealFindResource(RESTYPE_ENTITY, name.c_str(), &found);
    };
    // Only entities are looked up here, so names of missing nodes and movies stay in the list. The
    // real function is asked, as the wrapped one would note the failures again.
    std::erase_if(s_missingBefore, hasCome);
    s_on = true;
}

DebugView::~DebugView()
{
    // Draw leaves its switches off, and this round lets the entities see that. It comes before
    // s_on is cleared, so that texts they still print are laid out.
    DrawEntities(); // some keep a switch until they are asked again
    s_on = false;
}

void DebugView::ForgetNames()
{
    s_missingBefore.clear();
}

void DebugView::DrawEntities()
{
    constexpr int MostLinesOfMany = 9;
    for (const EntityMgrNode& entity : EntityMgr::GetEntities())
        if (const EntityCallbacks* const callbacks = entity.m_pCallbacks;
            callbacks && callbacks->m_pfnDebugDraw &&
            (m_entity.IsNone() || entity.m_pHandle->m_id == m_entity.m_id))
        {
            // Set anew for each entity, so that one with much to say does not use up the lines of
            // the others.
            s_linesLeft = m_entity.IsNone() ? MostLinesOfMany : INT_MAX;
            callbacks->m_pfnDebugDraw(callbacks->m_pOwner);
        }
}

void DebugView::Draw()
{
    s_texts.clear();
    s_printed.clear();
    s_linesLeft = INT_MAX;
    s_leastWidth = 2 * ColumnWidth;
    PrintMission();
    s_leastWidth = ColumnWidth;
    if (m_entity.IsNone())
        DrawRegions();
    Switch(Words, true);
    DrawEntities();
    Switch(Words, false);
    // DrawEntities leaves what the last entity had over, which would cut off texts printed later
    // in the frame.
    s_linesLeft = INT_MAX;
    if (m_entity.IsNone())
        return;
    // The words have their places by now, so the labels of the drawings give way to them.
    s_leastWidth = 0;
    Switch(Drawings, true);
    DrawEntities();
    Switch(Drawings, false);
}
