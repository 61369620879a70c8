// Writes the sample data: SampleData FOLDER [MEGABYTES]. The game runs in that folder. So many megabytes
// more, up to 200, make the first location slow to load.
#include "SampleData/Content/Film.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Person.h"
#include "SampleData/Content/Screens.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/PackWriter.h"
#include "SampleData/Formats/VideoWriter.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace
{
// The order counts: the first is the one that main gives the ballast, and the delta is named as
// the step from the first to the second.
constexpr const char* Locations[] = { StoryLocations[0].m_pName, StoryLocations[1].m_pName };

std::string s_dataFolder;
// Set by a failed write and never cleared. The run goes on after a failure, so that one run
// reports as many as it meets, and main returns it as the exit code, 0 or 1.
bool s_failed;

// The ending of the name chooses between compressed and plain. The name is simply appended to
// s_dataFolder, so main has to set that first, with its closing slash.
void SaveAs(const PackWriter& pack, const std::string& fileName)
{
    const std::string path = s_dataFolder + fileName;
    if (path.ends_with(".gz") ? pack.SaveCompressed(path) : pack.Save(path))
        return;
    fprintf(stderr, "%s cannot be written\n", path.c_str());
    s_failed = true;
}

void Save(const PackWriter& pack, const std::string& name)
{
    SaveAs(pack, name + ".bin.gz");
}

// Makes two files: the location's own pack, compressed by Save, and the streamed animation frames,
// which stay uncompressed because their name does not end in ".gz".
void WriteLocation(const char* name, void (*add)(PackWriter& pack), int ballast = 0)
{
    PackWriter pack, streamedFrames;
    AddPersonAnimations(pack, { &streamedFrames });
    SaveAs(streamedFrames, std::string(name) + "_anim.bin");
    add(pack);
    // The shift turns megabytes into bytes: 3 becomes 3145728. The cast comes first so that the
    // shift is not done in int. Zero or less adds no resource at all.
    if (ballast > 0)
        pack.Add(RESTYPE_FILE, "ballast").Add<char>(static_cast<std::size_t>(ballast) << 20);
    Save(pack, name);
}

// What both locations know, loaded once for the step from one to the other.
void WriteDelta()
{
    PackWriter pack;
    LevelData level;
    level.Add("Medal").Set("Type", "Pickup").Set("PickupType", "Collectable").Set("PickupStr", "COL_MEDAL");
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "castle~courtyard_locationassets"));
    Save(pack, std::string("delta-") + Locations[0] + "~" + Locations[1]);
}

void WriteGlobalData()
{
    PackWriter global;
    LevelData data;
    AddFrontEnd(global);
    AddMenuRecords(data);
    AddFilmLookup(data);
    data.Write(global.Add(RESTYPE_CREATIONDATA, "globals"));
    Save(global, "frontend~frontend_eng_gb");
    // This pack and the next are empty, but their files are written all the same.
    Save(PackWriter(), "delta-global");
    Save(PackWriter(), "frontend~frontendlocation_eng_gb");
}

void WriteFilm(const std::string& folder)
{
    if (MakeFilm().Save(folder, FilmName))
        return;
    fprintf(stderr, "The film %s cannot be written\n", FilmName);
    s_failed = true;
}

void WriteSounds(const std::string& folder)
{
    if (MakeSounds().Save(folder))
        return;
    fprintf(stderr, "The sounds cannot be written\n");
    s_failed = true;
}

void WriteLocationList(const std::string& path)
{
    std::ofstream list(path);
    for (const char* location : Locations)
        list << location << "\n";
    // One test at the end also catches a list that could not be opened, since writing to it fails
    // too.
    s_failed |= !list.good();
}
}

int main(int argc, char** argv)
{
    if (argc != 2 && argc != 3)
    {
        fprintf(stderr, "usage: SampleData FOLDER [MEGABYTES]\n");
        return 2;
    }
    const std::string folder = std::string(argv[1]) + "/";
    s_dataFolder = folder + "data/bin/Game/WINPC/";
    std::error_code ignored;
    // With an error code the call does not throw for a folder that it cannot make; the saves that
    // follow then fail and are reported.
    std::filesystem::create_directories(s_dataFolder, ignored);
    WriteGlobalData();
    // atoi gives 0 for text that does not start with a number, which means no ballast.
    WriteLocation(Locations[0], AddCastle, argc == 3 ? atoi(argv[2]) : 0);
    WriteLocation(Locations[1], AddCourtyard);
    WriteLocation(CharacterRoom, AddCharacterRoom);
    WriteDelta();
    WriteFilm(folder);
    WriteSounds(folder);
    WriteLocationList(folder + "built.txt");
    return s_failed;
}
