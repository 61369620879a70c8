/*
 * Builds a movie inside a front end package through calls that can be chained. At sets the current
 * time, and happenings such as events, screen changes and quick time events are placed there and
 * stretch the movie to cover them. Animated fields instead bring keys with their own times, and
 * driven tracks tie one value to another. Names go into the package and are stored as indices.
 */
#include "SampleData/Formats/MovieWriter.h"

#include <algorithm>

// Points at the variable's value and looks up its type by position, so the table must keep the
// order of the variable types: type 1 gives CE_VALUE_TEXT. A type beyond the four entries has no
// place in it.
DrivenField::DrivenField(CeScreenVar* variable) : m_pAddress(&variable->m_value)
{
    constexpr CeValueType TypesOfVariables[] = { CE_VALUE_FLOAT, CE_VALUE_TEXT, CE_VALUE_BOOL, CE_VALUE_INT };
    m_type = TypesOfVariables[variable->m_type];
}

MovieWriter::MovieWriter(FrontEndPackage& package, const std::string& name, CeScreen* screen)
    : m_pPackage(&package), m_pScreen(screen)
{
    Create(name);
}

// Continues the movie the field already points to, keeping its name and tracks; otherwise it makes
// one without a name. The field is then pointed at the movie in both cases.
MovieWriter::MovieWriter(FrontEndPackage& package, Ptr32<CeMovie>& field, CeScreen* screen)
    : m_pPackage(&package), m_pScreen(screen), m_pMovie(package.GetTarget(field))
{
    if (!m_pMovie)
        Create("");
    package.Point(field, m_pMovie);
}

// Name comes last because it writes into the movie, which must exist by then. The end and fade
// times start at Pause, so LastUntil has a value to compare with.
void MovieWriter::Create(const std::string& name)
{
    CePackage* const header = m_pPackage->GetHeader();
    m_pMovie = m_pPackage->New<CeMovie>();
    m_pMovie->m_endTime = m_pMovie->m_fadeInTime = m_pMovie->m_fadeOutTime = Pause;
    m_pPackage->Point(m_pMovie->m_pNames, &header->m_names);
    m_pPackage->Point(m_pMovie->m_pPackage, header);
    m_pPackage->Append(header->m_pMovies, m_pMovie);
    Name(name);
}

// Can lengthen the movie but not shorten it, so happenings may be added in whatever order of time.
void MovieWriter::LastUntil(float seconds)
{
    m_pMovie->m_endTime = std::max(m_pMovie->m_endTime, seconds);
}

MovieWriter& MovieWriter::Name(const std::string& name)
{
    m_pMovie->m_name = name.empty() ? -1 : m_pPackage->GetName(name);
    return *this;
}

// Sets the end outright, even to an earlier time. A happening added afterwards can still push it
// out again, so call this last for an exact length.
MovieWriter& MovieWriter::Length(float seconds)
{
    m_pMovie->m_endTime = seconds;
    return *this;
}

MovieWriter& MovieWriter::At(float seconds)
{
    m_time = seconds;
    return *this;
}

// Puts a key at the current time and leaves at least Pause after it: at 2 seconds, the movie lasts
// until 2 + Pause or longer.
template<class TrackKey>
TrackKey* MovieWriter::AddHappening(CeTrack* track)
{
    LastUntil(m_time + Pause);
    return AddKey<TrackKey>(track, m_time);
}

MovieWriter& MovieWriter::Fire(const std::string& event, const std::string& data, const std::string& extra)
{
    // An empty text is stored as -1 and is not added to the package's names.
    const auto getName = [this](const std::string& text)
    { return text.empty() ? -1 : m_pPackage->GetName(text); };
    CeEventKey* const key = AddHappening<CeEventKey>(AddTrack<CeTargetTrack>(CE_TRACK_GAME_EVENT, m_pScreen));
    key->m_event = getName(event);
    key->m_data = getName(data);
    key->m_extra = getName(extra);
    return *this;
}

MovieWriter& MovieWriter::ChangeScreen(CeScreenAction action, const std::string& screen)
{
    CeTargetTrack* const track = AddTrack<CeTargetTrack>(CE_TRACK_SCREEN);
    track->m_screenName = m_pPackage->GetName(screen);
    AddHappening<CeWordKey>(track)->m_value = action;
    return *this;
}

MovieWriter& MovieWriter::Close()
{
    return ChangeScreen(CE_SCREEN_REMOVE, "");
}

MovieWriter& MovieWriter::Open(const std::string& screen)
{
    return ChangeScreen(CE_SCREEN_OPEN, screen);
}

MovieWriter& MovieWriter::Swap(const std::string& screen)
{
    return ChangeScreen(CE_SCREEN_REPLACE, screen);
}

MovieWriter& MovieWriter::AllowInput(bool allow)
{
    AddHappening<CeWordKey>(AddTrack<CeTargetTrack>(CE_TRACK_SCREEN_FLAG, m_pScreen))->m_value = allow;
    return *this;
}

MovieWriter& MovieWriter::LoadRenderParameters(const std::string& fullName)
{
    AddHappening<CeWordKey>(AddTrack<CeTrack>(CE_TRACK_RENDER_PARAMS))->m_value =
        m_pPackage->GetName(fullName);
    return *this;
}

// The window is kept in the track itself, so no key is added. At 3 seconds with a window of 2, the
// movie lasts at least until 5 + Pause.
MovieWriter& MovieWriter::QuickTimeEvent(const Qte& event, float windowSeconds)
{
    // The values below are matched to the description by position, so their order must follow its
    // fields.
    CeQteTrack* const track = AddTrack<CeQteTrack>(CE_TRACK_QTE);
    track->m_description = { event.m_kind,
                             event.m_presses,
                             m_pPackage->GetName(event.m_name),
                             m_pPackage->GetName(event.m_slowMotion),
                             event.m_failsOnWrongPress,
                             event.m_failsAtWindowEnd,
                             m_pPackage->GetName(event.m_screen),
                             event.m_screenPriority };
    track->m_windowStart = m_time;
    track->m_windowLength = windowSeconds;
    LastUntil(m_time + windowSeconds + Pause);
    return *this;
}

// The keys carry their own times, so At has no effect on them. LastUntil is not called here,
// unlike in AddHappening.
template<class TrackKey, class T>
MovieWriter& MovieWriter::AddKeys(CeTrack* track, std::initializer_list<Key<T>> keys)
{
    for (const Key<T>& key : keys)
        AddKey<TrackKey>(track, key.m_time)->m_value = key.m_value;
    return *this;
}

MovieWriter& MovieWriter::Animate(float* field, std::initializer_list<Key<float>> keys)
{
    return AddKeys<CeFloatKey>(AddTrack<CeValueTrack>(CE_TRACK_FLOAT, field), keys);
}

MovieWriter& MovieWriter::Animate(std::uint8_t* field, std::initializer_list<Key<std::int32_t>> keys)
{
    CeIntTrack* const track = AddTrack<CeIntTrack>(CE_TRACK_INT, field);
    // Marks that the target is a single byte, although the keys hold 32-bit values.
    track->m_isByte = 1;
    return AddKeys<CeIntKey>(track, keys);
}

MovieWriter& MovieWriter::Animate(Vec3* field, std::initializer_list<Key<Vec3>> keys)
{
    return AddKeys<CeVec3Key>(AddTrack<CeValueTrack>(CE_TRACK_VEC3, field), keys);
}

MovieWriter& MovieWriter::Animate(Quat* field, std::initializer_list<Key<Quat>> keys)
{
    return AddKeys<CeRotationKey>(AddTrack<CeValueTrack>(CE_TRACK_ROTATION, field), keys);
}

MovieWriter& MovieWriter::AnimateColour(std::uint32_t* field, std::initializer_list<Key<std::uint32_t>> keys)
{
    return AddKeys<CeColourKey>(AddTrack<CeValueTrack>(CE_TRACK_COLOUR, field), keys);
}

// The step track takes a signed field. The cast changes just the pointer type, as both integers
// have the same size.
MovieWriter& MovieWriter::Switch(std::uint32_t* field, std::initializer_list<Key<std::int32_t>> keys)
{
    return AddKeys<CeWordKey>(AddTrack<CeStepTrack>(CE_TRACK_STEP, reinterpret_cast<std::int32_t*>(field)),
                              keys);
}

// Reads the field's colour now and stores it as one key at 0, so a later change to the field does
// not alter the key. The track goes to the front of the list, ahead of the tracks already there.
MovieWriter& MovieWriter::HoldColour(std::uint32_t* field)
{
    CeValueTrack* const track = NewTrack<CeValueTrack>(CE_TRACK_COLOUR);
    m_pPackage->Point(track->m_target, track, field);
    m_pPackage->Prepend(m_pMovie->m_pTracks, track);
    AddKey<CeColourKey>(track, 0)->m_value = *field;
    return *this;
}

// Stores a type beside each address, since the pointers alone do not tell what kind of value they
// lead to.
CeDrivenTrack* MovieWriter::AddDrivenTrack(DrivenField source, DrivenField destination)
{
    CeDrivenTrack* const track = AddTrack<CeDrivenTrack>(CE_TRACK_DRIVEN_VALUE);
    m_pPackage->Point(track->m_source, track, source.m_pAddress);
    m_pPackage->Point(track->m_destination, track, destination.m_pAddress);
    track->m_sourceType = source.m_type;
    track->m_destinationType = destination.m_type;
    return track;
}

// Adds no range key, which is what sets it apart from Map.
MovieWriter& MovieWriter::Copy(DrivenField source, DrivenField destination)
{
    AddDrivenTrack(source, destination);
    return *this;
}

// One key at time 0 holds both ranges. Mapping 0 to 100 onto 1 to 0 stores 1 as m_outputMin and 0
// as m_outputMax: the ends are kept as given, not sorted.
MovieWriter& MovieWriter::Map(DrivenField source, ValueRange input, DrivenField destination,
                              ValueRange output)
{
    CeRangeKey* const key = AddKey<CeRangeKey>(AddDrivenTrack(source, destination), 0);
    key->m_inputMin = input.m_from;
    key->m_inputMax = input.m_to;
    key->m_outputMin = output.m_from;
    key->m_outputMax = output.m_to;
    return *this;
}
