#pragma once

#include "SampleData/Formats/FrontEndPackage.h"
#include "ceFrontEnd/CeScreen.h"
#include "ceFrontEnd/CeTrack.h"

#include <initializer_list>
#include <string>

// A colour as screens and the game's code hold it: red in the lowest byte, and 127 for full brightness.
constexpr std::uint32_t ScreenColour(std::uint32_t rgb, std::uint32_t alpha = 255)
{
    return alpha << 24 | (rgb >> 1 & 0x7F) << 16 | (rgb >> 1 & 0x7F00) | (rgb >> 17 & 0x7F);
}

// A field that a variable can drive.
struct DrivenField
{
    void* m_pAddress;
    CeValueType m_type;

    DrivenField(void* address, CeValueType type) : m_pAddress(address), m_type(type) {}
    DrivenField(float* number) : DrivenField(number, CE_VALUE_FLOAT) {}
    DrivenField(std::uint8_t* number) : DrivenField(number, CE_VALUE_BYTE) {}
    DrivenField(CeTextValue* text) : DrivenField(text, CE_VALUE_TEXT) {}
    DrivenField(CeScreenVar* variable);
};

struct ValueRange
{
    float m_from;
    float m_to;
};

// Adds tracks to a movie of a package; they run in the order in which they are added.
//
//     MovieWriter(package, "Leave").Close().Fire("StartMenu", "Quit").At(0.5f).Open("FE_MM_SCN");
//     MovieWriter(package, "Blink").Animate(icon.Alpha(), { { 0, 0 }, { 0.5f, 255 }, { 1, 0 } });
//
// The movie grows to hold its keys, and ends 0.1 s after the last thing that happens in it.
class MovieWriter
{
public:
    static constexpr float Pause = 0.1f;

    template<class T>
    struct Key
    {
        float m_time;
        T m_value;
    };

    // A new movie. Its events have the screen as their target.
    MovieWriter(FrontEndPackage& package, const std::string& name, CeScreen* screen = nullptr);
    // The movie of that field, made when there is none yet.
    MovieWriter(FrontEndPackage& package, Ptr32<CeMovie>& field, CeScreen* screen);

    CeMovie* Get() const { return m_pMovie; }
    MovieWriter& Name(const std::string& name);
    MovieWriter& Length(float seconds);

    // The time of all that happens from here on; 0 at first.
    MovieWriter& At(float seconds);
    MovieWriter& Fire(const std::string& event, const std::string& data = "", const std::string& extra = "");
    // These three need the movie to be played for a screen; the other gets its priority.
    MovieWriter& Close();
    MovieWriter& Open(const std::string& screen);
    MovieWriter& Swap(const std::string& screen);
    MovieWriter& ChangeScreen(CeScreenAction action, const std::string& screen);
    MovieWriter& AllowInput(bool allow); // of its own screen
    MovieWriter& LoadRenderParameters(const std::string& fullName);

    struct Qte
    {
        std::string m_name;
        int m_kind = 0;
        int m_presses = 1;
        bool m_failsOnWrongPress = false;
        bool m_failsAtWindowEnd = true;
        std::string m_screen = {};
        int m_screenPriority = 0;
        std::string m_slowMotion = {};
    };
    MovieWriter& QuickTimeEvent(const Qte& event, float windowSeconds);

    MovieWriter& Animate(float* field, std::initializer_list<Key<float>> keys);
    MovieWriter& Animate(std::uint8_t* field, std::initializer_list<Key<std::int32_t>> keys);
    MovieWriter& Animate(Vec3* field, std::initializer_list<Key<Vec3>> keys);
    MovieWriter& Animate(Quat* field, std::initializer_list<Key<Quat>> keys);
    MovieWriter& AnimateColour(std::uint32_t* field, std::initializer_list<Key<std::uint32_t>> keys);
    MovieWriter& Switch(std::uint32_t* field, std::initializer_list<Key<std::int32_t>> keys); // in steps
    // Before all other tracks: what fades in over it then also fades out again.
    MovieWriter& HoldColour(std::uint32_t* field);

    MovieWriter& Copy(DrivenField source, DrivenField destination);
    MovieWriter& Map(DrivenField source, ValueRange input, DrivenField destination, ValueRange output);

    // For the other kinds: a track with the movie's weight, whose record is the caller's to fill.
    template<class Track>
    Track* AddTrack(CeTrackKind kind)
    {
        Track* const track = NewTrack<Track>(kind);
        m_pPackage->Append(m_pMovie->m_pTracks, track);
        return track;
    }
    template<class Track, class Target>
    Track* AddTrack(CeTrackKind kind, Target* target)
    {
        Track* const track = AddTrack<Track>(kind);
        m_pPackage->Point(track->m_target, track, target);
        return track;
    }
    template<class TrackKey>
    TrackKey* AddKey(CeTrack* track, float time)
    {
        TrackKey* const key = m_pPackage->New<TrackKey>();
        key->m_time = time;
        m_pPackage->Append(track->m_pKeys, key);
        LastUntil(track->m_start + time);
        return key;
    }

private:
    template<class Track>
    Track* NewTrack(CeTrackKind kind)
    {
        Track* const track = m_pPackage->New<Track>();
        track->m_kind = kind;
        if constexpr (requires { track->m_weight; })
            track->m_weight = CeWeightOfMovie;
        return track;
    }
    template<class TrackKey, class T>
    MovieWriter& AddKeys(CeTrack* track, std::initializer_list<Key<T>> keys);
    template<class TrackKey>
    TrackKey* AddHappening(CeTrack* track);
    CeDrivenTrack* AddDrivenTrack(DrivenField source, DrivenField destination);
    void Create(const std::string& name);
    void LastUntil(float seconds);

    FrontEndPackage* m_pPackage;
    CeScreen* m_pScreen;
    CeMovie* m_pMovie;
    float m_time = 0;
};
