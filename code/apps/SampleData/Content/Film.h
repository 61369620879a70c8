#pragma once

#include <string>

class LevelData;
class VideoWriter;

// The story's film between the hall and the courtyard: thorns grow across the moon.
inline constexpr char FilmName[] = "CS11";

VideoWriter MakeFilm();
void AddFilmLookup(LevelData& globalData);
