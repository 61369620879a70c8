/*
 * Checks what movie tracks do to their targets, with expected results worked out by hand. A test
 * writes fields, objects, tracks and keys into a package and calls Load, then reads and changes
 * the loaded counterparts through Loaded. Some tests evaluate the movie directly at a chosen time,
 * which makes the arithmetic exact; others play it in steps of milliseconds, where firing,
 * looping, pausing and ending matter. Hooks stand in for the game and record their calls in static
 * storage, because they are plain function pointers and cannot capture a test's locals.
 */
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/FacsAnimResource.h"
#include "FrontEndDeviceTest.h"
#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/SkeletonData.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/CeMath.h"

#include <cmath>

namespace
{
constexpr float QuarterTurn = Pi / 2;

// Gives each test a package with a two-second movie and one object at the origin. The helpers take
// the pointers that were written and go through Loaded themselves, so Evaluate, ExpectNear on
// loaded values and GetAxis belong after Load.
class TrackDeviceTest : public FrontEndDeviceTest
{
protected:
    // Returns the address of the field as written into the package. Tracks are pointed at this
    // address before Load; their results have to be read through Loaded.
    template<class T>
    T* NewField(T value = {})
    {
        return &(*m_package.New<T>() = value);
    }

    // Evaluates the movie once, as a step that ends at that time.
    void Evaluate(float time, float weight = 1)
    {
        // The old time lies 0.01 s back, so an evaluation counts as a short step and does not
        // sweep over earlier parts of the movie.
        Loaded(m_movie.Get())->StepTracks(time, time, time - 0.01f, weight);
    }

    // The default argument is evaluated where the function is called, so a failure names the line
    // of the test and not the one in here.
    void ExpectNear(const Vec3& actual, const Vec3& expected, int line = __builtin_LINE())
    {
        EXPECT_LT(Distance(actual, expected), 0.002f)
            << line << ": " << actual.x << ", " << actual.y << ", " << actual.z;
    }
    // Rows 0 to 2 are the object's own axes; the tests ask for row 2, the z axis, to see which way
    // it faces.
    Vec3 GetAxis(CeObject* object, int row) const { return CeMath::ToMatrix(*Loaded(object)).GetRow(row); }

    // The key type is a parameter because several tracks extend the pose key. The result is
    // returned so that a test can fill in the further fields.
    template<class Key = CePoseKey>
    Key* AddPose(CeTrack* track, float time, const Vec3& position, const Quat& rotation = QuatIdentity)
    {
        Key* const key = m_movie.AddKey<Key>(track, time);
        key->m_position = position;
        key->m_rotation = rotation;
        return key;
    }

    // The length of 2 s enters many expected values: a fade over the whole movie, for example,
    // stands at 0.5 after one second.
    MovieWriter m_movie = MovieWriter(m_package, "Movie").Length(2);
    CeObject* m_pObject = m_package.AddLocator("Object", {});
};
}

TEST_F(TrackDeviceTest, ValuesRunBetweenTheirKeysAndBlendByWeight)
{
    float* const number = NewField<float>();
    std::uint32_t* const colour = NewField<std::uint32_t>();
    std::uint32_t* const step = NewField<std::uint32_t>();
    std::uint8_t* const byte = NewField<std::uint8_t>();
    std::int32_t* const word = NewField<std::int32_t>();
    Vec4* const vector = NewField<Vec4>();
    m_movie.Animate(number, { { 0.5f, 2 }, { 1.5f, 4 } })
        .AnimateColour(colour, { { 0, 0xFF000000 }, { 2, 0xFFFFFFFF } })
        .Switch(step, { { 0, 7 }, { 1.5f, 9 } })
        .Animate(byte, { { 0, 0 }, { 2, 3 } })
        .Animate(&m_pObject->m_position, { { 0, {} }, { 2, { 2, 4, 6 } } })
        .Animate(&m_pObject->m_rotation, { { 0, QuatIdentity }, { 2, QuatFromAxisAngle(WorldUp, 3) } });
    m_movie.AddKey<CeIntKey>(m_movie.AddTrack<CeIntTrack>(CE_TRACK_INT, word), 0)->m_value = -100000;
    m_movie.AddKey<CeVec4Key>(m_movie.AddTrack<CeValueTrack>(CE_TRACK_VEC4, vector), 0)->m_value = { 1, 2, 3,
                                                                                                     4 };
    // Shares its target with the first track, so a track without keys that wrote anything would
    // spoil the values expected of number.
    m_movie.AddTrack<CeValueTrack>(CE_TRACK_FLOAT, number); // without keys
    // These kinds carry no data of their own here. Evaluating them must get through and leave the
    // values checked below alone.
    for (const int kind : { 0, 7, 40 })
        m_movie.AddTrack<CeTrack>(static_cast<CeTrackKind>(kind));
    Load();

    Evaluate(0);
    // Time 0 lies before the first key at 0.5 s, and the value of that key already holds.
    EXPECT_EQ(*Loaded(number), 2);
    Evaluate(1);
    EXPECT_EQ(*Loaded(number), 3);
    // Halfway from 0 to 255 is 127.5, which is cut to 127 or 0x7F. The byte below is cut in the
    // same way, from 1.5 to 1.
    EXPECT_EQ(*Loaded(colour), 0xFF7F7F7F);
    EXPECT_EQ(*Loaded(step), 7u);
    EXPECT_EQ(*Loaded(byte), 1);
    EXPECT_EQ(*Loaded(word), -100000);
    EXPECT_EQ(Loaded(vector)->w, 4);
    ExpectNear(Loaded(m_pObject)->m_position, { 1, 2, 3 });
    // After half of a turn of 3 radians the angle is 1.5, and a quaternion holds the sine of half
    // the angle.
    EXPECT_NEAR(Loaded(m_pObject)->m_rotation.y, std::sin(0.75f), 1e-5);
    // The weight blends from what the fields hold after the evaluation at 1 s. The number goes a
    // quarter of the way from 3 to 4, and each colour byte from 127 to 255, giving 159 or 0x9F.
    // The switched value takes no part in this and becomes 9 outright.
    Evaluate(2, 0.25f);
    EXPECT_EQ(*Loaded(number), 3.25f);
    EXPECT_EQ(*Loaded(colour), 0xFF9F9F9F);
    EXPECT_EQ(*Loaded(step), 9u);
}

// The keys rise from 0 to 8 within one second, so a result divided by 8 tells which key time was
// used: 2, 4 and 6 stand for 0.25, 0.5 and 0.75.
TEST_F(TrackDeviceTest, SpansWeightsAndCurvesShapeATrack)
{
    float* const number = NewField<float>();
    CeValueTrack* const written = m_movie.AddTrack<CeValueTrack>(CE_TRACK_FLOAT, number);
    CeFloatKey* const first = m_movie.AddKey<CeFloatKey>(written, 0);
    m_movie.AddKey<CeFloatKey>(written, 1)->m_value = 8;
    const CeCurve* const half = m_package.AddCurve({ { 0, 0 }, { 1, 0.5f } });
    Load();
    CeValueTrack& track = *Loaded(written);
    // A weight that is a curve is stored as the distance in bytes from its holder to the curve. It
    // must therefore be made anew for each holder, as is done for the track and for its key.
    const auto toCurve = [&](const void* from)
    { return CeWeight{ std::int32_t(m_package.GetOffset(half) - m_package.GetOffset(from)) }; };
    // The field is set to -8 before each step. A result of -8 thus means that nothing was written,
    // and any other value shows the blend from -8.
    const auto get = [&](float time, float oldTime, float weight = 1)
    {
        *Loaded(number) = -8;
        Loaded(m_movie.Get())->StepTracks(time, time, oldTime, weight);
        return *Loaded(number);
    };
    track.m_start = 1;
    track.m_duration = 1;
    track.m_leadIn = 0.25f;
    track.m_trim = 0.5f;
    // The track starts at 1 s, but its lead-in of 0.25 s has not passed yet at 1.125.
    EXPECT_EQ(get(1.125f, 1), -8);
    // The track ends at 2 s. The step began inside it at 1.5, so its last value is still written
    // although the new time is past the end; the next step begins outside and writes nothing.
    EXPECT_EQ(get(3, 1.5f), 6); // once more, at its end
    EXPECT_EQ(get(4, 3), -8);
    track.m_trackFlags = CeTrack::ShowsBeforeStart;
    EXPECT_EQ(get(0.5f, 0), 2);

    // The track's value is 4 here, and half the way from -8 to 4 is -2.
    EXPECT_EQ(get(1.5f, 1, 0.5f), -2);
    // This flag makes the track ignore the weight handed to StepTracks. The track's own weight
    // still counts, as the fade below shows.
    track.m_flags = CE_FULL_WEIGHT;
    EXPECT_EQ(get(1.5f, 1, 0.5f), 4);
    track.m_weight = CeWeightFadesIn;
    EXPECT_EQ(get(1.5f, 1), -2);
    // Halfway through, the curve gives 0.25, and a quarter of the way from -8 to 4 is -5.
    track.m_weight = toCurve(written);
    EXPECT_EQ(get(1.5f, 1), -5);
    track.m_weight = CeWeightOfMovie;
    // Easing bends the way between two keys and not the weight: the fraction 0.5 becomes 0.25, and
    // 0.25 * 8 is 2.
    Loaded(first)->m_easing = toCurve(first);
    EXPECT_EQ(get(1.5f, 1), 2);
}

TEST_F(TrackDeviceTest, BezierKeysCurveHoldAndJumpAndAnglesGoBeyondAHalfTurn)
{
    float* const number = NewField<float>();
    CeEulerRecord* const angles = m_package.AddEulerAngles(m_pObject);
    CeEulerTrack* const roll = m_movie.AddTrack<CeEulerTrack>(CE_TRACK_BEZIER_EULER, angles);
    roll->m_channel = CE_VALUE_EULER_Z;
    CeEulerTrack* const turn = m_movie.AddTrack<CeEulerTrack>(CE_TRACK_EULER_CHANNEL, angles);
    turn->m_channel = CE_VALUE_EULER_Y;
    m_movie.AddKey<CeFloatKey>(turn, 0)->m_value = 270;
    m_movie.AddKey<CeBezierKey>(roll, 0)->m_value = 90;
    float* const degrees = NewField<float>();
    m_movie.Copy({ angles, CE_VALUE_EULER_Y }, degrees);
    CeTrack* const curve = m_movie.AddTrack<CeValueTrack>(CE_TRACK_BEZIER_FLOAT, number);
    // The keys lie half a second apart. The first one's 8 and 16 are the inner control values of
    // the curve to the next key, so at its middle the result is (0 + 3 * 8 + 3 * 16 + 8) / 8 = 10,
    // beyond both key values.
    for (float time = 0; const CeBezierKey& values : { CeBezierKey{ {}, 0, 8, 16, 0 },
                                                       { {}, 8, 0, 0, CeBezierKey::Holds },
                                                       { {}, 1, 0, 0, 0 },
                                                       { {}, 5, 0, 0, CeBezierKey::JumpedTo } })
    {
        CeBezierKey* const key = m_movie.AddKey<CeBezierKey>(curve, time);
        *key = values;
        // Assigning the whole key has overwritten the time that AddKey gave it, so the time is set
        // again afterwards.
        key->m_time = std::exchange(time, time + 0.5f);
    }
    Load();
    // At 0.75 the second key holds its 8 instead of moving towards 1. At 1.25 the coming key is
    // one that is jumped to, so its 5 applies already.
    for (const auto& [time, value] : { std::pair(0.25f, 10), { 0.75f, 8 }, { 1.25f, 5 } })
    {
        Evaluate(time);
        EXPECT_EQ(*Loaded(number), value) << time;
    }
    // The angle comes back as 270 and not as -90, which would be the same rotation: the record
    // keeps the angles themselves.
    EXPECT_NEAR(*Loaded(degrees), 270, 1e-3);
    // The turn applies before the roll: 270 degrees about y take the z axis to -x, and 90 degrees
    // about z take that to -y. The other order would end at -x.
    ExpectNear(GetAxis(m_pObject, 2), { 0, -1, 0 });
}

TEST_F(TrackDeviceTest, DrivenValuesAreCopiedMappedAndPrinted)
{
    float* const source = NewField(5.0f);
    std::uint8_t* const byte = NewField<std::uint8_t>();
    std::uint32_t* const flag = NewField<std::uint32_t>();
    std::uint32_t* const colour = NewField<std::uint32_t>(0xFF8040FF);
    CeTextValue* const text = NewField<CeTextValue>();
    // The output range runs downwards, so 5 of 10 lands halfway between 200 and 100, at 150.
    m_movie.Map(source, { 0, 10 }, byte, { 200, 100 })
        .Copy(source, { flag, CE_VALUE_BOOL })
        .Copy(source, text)
        .Copy({ NewField(Vec3{ 1, 2, 3 }), CE_VALUE_VEC3 }, { &m_pObject->m_position, CE_VALUE_VEC3 });
    CeDrivenTrack* const tint = m_movie.AddTrack<CeDrivenTrack>(static_cast<CeTrackKind>(11));
    m_package.Point(tint->m_source, tint, NewField<std::uint32_t>(0x8040FFFF));
    m_package.Point(tint->m_destination, tint, colour);
    tint->m_sourceType = tint->m_destinationType = CE_VALUE_COLOUR;
    tint->m_flags = CE_MODULATE;
    Load();
    const auto getText = [&] { return std::string(static_cast<const char*>(Loaded(text)->m_pText.Get())); };
    Evaluate(0);
    EXPECT_EQ(*Loaded(byte), 150);
    EXPECT_EQ(*Loaded(flag), 1u);
    // The top byte is the plain product, 0xFF * 0x80 / 256 = 0x7F. The others come out doubled and
    // capped: 0x80 * 0x40 / 128 = 0x40, 0x40 * 0xFF / 128 = 0x7F, and 0xFF * 0xFF / 128 stops at
    // 0xFF.
    EXPECT_EQ(*Loaded(colour), 0x7F407FFFu);
    EXPECT_EQ(getText(), "5.000000");
    ExpectNear(Loaded(m_pObject)->m_position, { 1, 2, 3 });
    *Loaded(source) = 3e38f;
    Evaluate(0);
    // An input far above 10 is held at the end of its range and gives 100.
    EXPECT_EQ(*Loaded(byte), 100);
    // Printed in full the number would take 46 characters: 39 digits, the point and six decimals.
    // The text is cut to 31.
    EXPECT_EQ(getText().size(), 31u);
}

TEST_F(TrackDeviceTest, EveryEventKeyFiresOnceInEachLoopWhateverTheSteps)
{
    m_movie.Fire("Note", "a").At(0.3f).Fire("Note", "b").At(1.9f).Fire("Note", "c", "extra").Length(2);
    m_movie.At(1).LoadRenderParameters("FILE:night");
    GetHooks().m_pfnLoadRenderParams = [](const char* name)
    { s_notes += name == std::string("FILE:night") ? "!" : "?"; };
    Load();
    // Each run covers a little more than 4.4 s of a two-second loop. The key at 0 is met at 0, 2
    // and 4 s, the one at 0.3 three times as well, and those at 1 and 1.9 twice. The steps include
    // some that do not divide the length, so that loops also end within a step.
    for (const int step : { 10, 50, 100, 33, 170 })
    {
        Play(m_movie, CE_PLAY_LOOPING);
        for (int time = 0; time < 4400; time += step)
            Step(step);
        StopMovie(FindMovie("Movie"));
        std::string notes = TakeNotes();
        // Sorting leaves just the counts to compare, since a long step may meet several keys at
        // once.
        std::ranges::sort(notes);
        EXPECT_EQ(notes, "!!aaabbbcc") << step;
    }
}

TEST_F(TrackDeviceTest, ControlKeysPauseAndMoveAMovie)
{
    const MovieWriter other = MovieWriter(m_package, "Other").Length(10);
    // Adds one track with a single key. A null movie makes the key act on the movie that holds it.
    const auto control = [&](CeMovie* movie, float time, CeMovieControlKey::Action action, float movieTime)
    {
        CeMovieControlTrack* const track = m_movie.AddTrack<CeMovieControlTrack>(CE_TRACK_MOVIE_CONTROL);
        m_package.Point(track->m_pMovie, movie);
        CeMovieControlKey* const key = m_movie.AddKey<CeMovieControlKey>(track, time);
        key->m_action = action;
        key->m_movieTime = movieTime;
    };
    control(other.Get(), 0.2f, CeMovieControlKey::PAUSE_AT, 7);
    control(other.Get(), 1, CeMovieControlKey::JUMP_TO, 3);
    // Stands last because the movie stops itself here: keys after 1.25 s would not be reached.
    control(nullptr, 1.25f, CeMovieControlKey::PAUSE_HERE, 0);
    Load();
    const CePlayingMovie* const controlled = Play(other);
    const CePlayingMovie* const own = Play(m_movie);
    Wait(500);
    EXPECT_EQ(controlled->m_time, 7);
    Wait(2500);
    // The jump at 1 s also sets the paused movie running again: from 3 it runs for the remaining 2
    // s and reaches 5, give or take a step.
    EXPECT_NEAR(controlled->m_time, 5, 0.03);
    // The pause takes the time of the key itself and not the end of the step that met it.
    EXPECT_EQ(own->m_time, 1.25f);
}

TEST_F(TrackDeviceTest, ANestedMovieIsClampedLoopedOrStretched)
{
    float* const number = NewField<float>();
    MovieWriter nested(m_package, "Nested");
    nested.Fire("Note", "x").Animate(number, { { 0, 0 }, { 0.75f, 3 } });
    CeSubMovieTrack* const track = m_movie.AddTrack<CeSubMovieTrack>(CE_TRACK_SUB_MOVIE);
    m_package.Point(track->m_pMovie, nested.Get());
    Load();
    // The nested movie lasts 0.75 s and its number rises by 4 a second. One second into the outer
    // movie, clamping holds the end value 3, looping is 0.25 s into the second round and gives 1,
    // and stretching over 2 s gives half of 3. Looping starts rounds at 0, 0.75 and 1.5, hence
    // three notes.
    const struct
    {
        CeTiming timing;
        float atOneSecond;
        const char* notes;
    } cases[] = { { CE_TIMING_CLAMP, 3, "x" }, { CE_TIMING_LOOP, 1, "xxx" }, { CE_TIMING_SCALE, 1.5f, "x" } };
    for (const auto& c : cases)
    {
        Loaded(track)->m_timing = c.timing;
        Play(m_movie);
        Wait(1000);
        EXPECT_NEAR(*Loaded(number), c.atOneSecond, 1e-3) << c.timing;
        Wait(1100);
        EXPECT_EQ(TakeNotes(), c.notes) << c.timing;
    }
    Loaded(track)->m_timing = CE_TIMING_LOOP;
    // With a length of zero there is no round to find the time in. Nothing is expected here except
    // that the evaluation returns.
    Loaded(nested.Get())->m_endTime = 0;
    Evaluate(1);
}

TEST_F(TrackDeviceTest, AimsFollowsAPathAndKeepsBesideAnother)
{
    CeObject* const aim = m_package.AddLocator("Aim", { 5, 0, 0 });
    CeTrack* const aiming = m_movie.AddTrack<CeAimTrack>(CE_TRACK_AIM_TRANSFORM, m_pObject);
    CeAimKey* const key = AddPose<CeAimKey>(aiming, 0, {});
    key->m_flags = CeAimKey::Aims | CeAimKey::HasPosition;
    // The offset is added to the aimed object's position, so the target is (5, 0, 1). Seen from
    // (0, 0, 1) after one second, that lies exactly along x.
    key->m_aimOffset = { 0, 0, 1 };
    m_package.Point(key->m_aimObject, key, aim);
    AddPose<CeAimKey>(aiming, 2, { 0, 0, 2 });

    CeObject* const rider = m_package.AddLocator("Rider", {});
    CePathTrack* const path = m_movie.AddTrack<CePathTrack>(CE_TRACK_BEZIER_PATH, rider);
    m_package.Point(
        path->m_path, path,
        m_package.AddSpline(
            "Corner", { {}, { 1, 0, 0 }, { 2, 0, 0 }, { 3, 0, 0 }, { 3, 0, 1 }, { 3, 0, 2 }, { 3, 0, 3 } }));
    path->m_orients = 1;
    AddPose<CePathKey>(path, 0, { 0, 1, 0 });

    // Its parent is Aim, at (5, 0, 0), so the track must turn the place it finds in the world into
    // one relative to that parent.
    CeObject* const follower = m_package.AddLocator("Follower", {}, aim);
    auto* const beside = m_movie.AddTrack<CeLocalTransformTrack>(CE_TRACK_LOCAL_TRANSFORM, follower);
    m_package.Point(beside->m_reference, beside, m_pObject);
    beside->m_flags = beside->WritesPosition | beside->WritesRotation;
    AddPose(beside, 0, { 0, 0, 2 });
    Load();

    Evaluate(1);
    ExpectNear(Loaded(m_pObject)->m_position, { 0, 0, 1 });
    ExpectNear(GetAxis(m_pObject, 2), { 1, 0, 0 });
    // The object faces along x by now, so 2 along its z axis from (0, 0, 1) is (2, 0, 1), or (-3,
    // 0, 1) relative to Aim. This needs the pose that the aiming track wrote in the same
    // evaluation.
    ExpectNear(Loaded(follower)->m_position, { -3, 0, 1 });
    ExpectNear(GetAxis(follower, 2), { 1, 0, 0 });
    Evaluate(0.5f);
    // A quarter of the movie is a quarter of the path, the middle of its first piece. The key's
    // offset raises the rider by 1, and its z axis points back along the path.
    ExpectNear(Loaded(rider)->m_position, { 1.5f, 1, 0 });
    ExpectNear(GetAxis(rider, 2), { -1, 0, 0 });
    // Without orientation the path alone gives the position: the key's offset of 1 upwards is
    // absent from the expected result.
    Loaded(path)->m_orients = 0;
    Evaluate(2);
    ExpectNear(Loaded(rider)->m_position, { 3, 0, 3 });
    EXPECT_EQ(FindSpline("Corner"), Loaded(path)->m_path.From(Loaded(path)));
}

TEST_F(TrackDeviceTest, NoiseRunsFromSampleToSampleAndBackToTheFirst)
{
    for (CeNoiseTrack* track :
         { m_movie.AddTrack<CeNoiseTrack>(CE_TRACK_POSITION_NOISE, &m_pObject->m_position),
           m_movie.AddTrack<CeNoiseTrack>(CE_TRACK_ROTATION_NOISE, &m_pObject->m_rotation) })
    {
        const bool turns = track->m_kind == CE_TRACK_ROTATION_NOISE;
        track->m_seed = 1;
        track->m_flags = turns;
        CeNoiseKey* const key = m_movie.AddKey<CeNoiseKey>(track, 0);
        // With this base and an amplitude of 31 the position equals the raw sample from 0 to 31:
        // 15.5 + (n / 31 - 0.5) * 31 = n.
        key->m_base = { 15.5f, 15.5f, 15.5f };
        key->m_amplitudes = turns ? Vec3{ 1, 0, 0 } : Vec3{ 31, 31, 31 };
        key->m_period = 1;
    }
    Load();
    // 5020 is 4 * 1024 + 28 * 32 + 28, and its lowest five bits give x.
    const Vec3 first = { 28, 28, 4 };  // 11937 - 6917 in fives of bits
    const Vec3 second = { 31, 27, 7 }; // 4 * 11937 - 6917
    // A period of 1 s in a movie of 2 s makes two samples. Just before the end the noise is back
    // at the first one, so a looping movie shows no jump.
    for (const auto& [time, expected] :
         { std::pair(0.0f, first), { 0.5f, (first + second) * 0.5f }, { 1.99999f, first } })
    {
        Evaluate(time);
        ExpectNear(Loaded(m_pObject)->m_position, expected);
        // The sample becomes an angle about x between -0.5 and 0.5 radians, and the quaternion
        // holds the sine of half of it.
        EXPECT_NEAR(Loaded(m_pObject)->m_rotation.x, std::sin((expected.x / 31 - 0.5f) / 2), 1e-4);
    }
}

TEST_F(TrackDeviceTest, ACameraAnimationPlacesTheCameraAndTellsOfItsCuts)
{
    DataBlock& data = m_pack.Add(RESTYPE_CAMERAANIM, "shot");
    data[data.Add<CeCameraAnim>()].m_keyCount = 31;
    for (int i = 0; i <= 30; ++i)
        data[data.Add<KeyTrackKey>()] = { QuatIdentity, { float(i), 0, 0 }, 0, QuarterTurn, i == 8 };
    CeGameLink* const camera = m_package.AddGameLink(CE_LINK_CAMERA, "");
    CeCameraAnimTrack* const track = m_movie.AddTrack<CeCameraAnimTrack>(CE_TRACK_CAMERA_ANIM);
    m_package.Refer(track->m_pAnim, "CAMANM:shot");
    m_package.Point(track->m_camera, track, camera);
    Load();
    Evaluate(1);
    // The track leaves the link alone until the game reports that it has cameras.
    EXPECT_EQ(Loaded(camera)->m_position.x, 0);
    GetHooks().m_hasCameras = true;
    // At 30 keys a second the shot lasts one second. At 1.5 s clamping stays on key 30, looping is
    // half a second into the next round at key 15, and scaling to 2 s gives 22.5, hence the floor.
    for (const auto& [timing, x] :
         { std::pair(CE_TIMING_CLAMP, 30), { CE_TIMING_LOOP, 15 }, { CE_TIMING_SCALE, 22 } })
    {
        Loaded(track)->m_timing = timing;
        Evaluate(1.5f);
        EXPECT_EQ(std::floor(Loaded(camera)->m_position.x), x);
    }
    EXPECT_FLOAT_EQ(Loaded(camera)->GetData<CeCameraLink>().m_fieldOfView, 90);
    Step();
    EXPECT_FALSE(AnimMgr::IsStepKey());
    // The track is still scaled from the last round of the loop, so 0.5 s is 7.5 keys in, on the
    // way to key 8, which is marked as a cut.
    Evaluate(0.5f);
    EXPECT_TRUE(AnimMgr::IsStepKey());
}

TEST_F(TrackDeviceTest, AnimationsAreChainedToTheirModelForOneFrame)
{
    static AnimResource s_anim;
    // Eleven keys at ten a second last 1 s, and the 21 frames of the face last 2 s.
    s_anim.m_keyCount = 11;
    s_anim.m_framesPerSecond = 10;
    static FacsAnimResource s_face;
    s_face.m_frameCount = 21;
    s_face.m_framesPerSecond = 10;
    static std::vector<AnimPoseOverride> s_requests;

    CeGameLink* const model = m_package.AddGameLink(CE_LINK_ANIMATED_OBJECT, "Figure");
    m_movie.Animate(&model->m_rotation, { { 0, QuatFromAxisAngle(WorldUp, QuarterTurn) } });
    CeAnimPhaseTrack* const face = m_movie.AddTrack<CeAnimPhaseTrack>(CE_TRACK_ANIM_PHASE);
    m_package.Point(face->m_model, face, model);
    std::vector<CeAnimClipTrack*> clips;
    for (const CeTiming timing : { CE_TIMING_SCALE, CE_TIMING_CLAMP, CE_TIMING_LOOP })
    {
        CeAnimClipTrack* const clip = m_movie.AddTrack<CeAnimClipTrack>(CE_TRACK_ANIM_CLIP);
        m_package.Point(clip->m_model, clip, model);
        clips.push_back(clip);
        clip->m_timing = timing;
        clip->m_weight = timing == CE_TIMING_LOOP ? CeWeightFadesIn : CeWeightOfMovie;
        clip->m_rootMotionFlags = 1;
    }
    // The requests are copied because their list hangs on the model just during the update. The
    // copies' own links to the next request must not be followed later.
    GetHooks().m_pfnApplyLink = [](CeGameLink* link, const Matrix44&, float)
    {
        s_requests.clear();
        for (const AnimPoseOverride* request = link->m_pAnimRequests; request; request = request->m_pNext)
            s_requests.push_back(*request);
    };
    Load();
    Loaded(face)->m_pAnim = &s_face;
    for (CeAnimClipTrack* clip : clips)
        Loaded(clip)->m_pAnim = &s_anim;
    Play(m_movie);
    EXPECT_EQ(Loaded(model)->m_pAnimRequests, nullptr); // outside the update
    Step(1250);
    Step(250);
    ASSERT_EQ(s_requests.size(), 3u); // the second clip hides the first
    // The two steps end at 1.5 s. That is 0.75 of the face's two seconds, while the clamped clip
    // of one second is held just below 1.
    EXPECT_EQ(s_requests[0].m_phase, 0.75f);
    EXPECT_EQ(s_requests[1].m_phase, 0.9999f);
    // The fade has reached 1.5 / 2 = 0.75. The phase of a looped clip counts on past 1, and the
    // second phase lies 0.25 further, as much as the last step's 250 ms.
    AnimPoseOverride looped = s_requests[2];
    EXPECT_EQ(std::tuple(looped.m_weight, looped.m_phase, looped.m_secondPhase, looped.m_rootFlag),
              std::tuple(0.75f, 1.5f, 1.75f, 1));
    // The movement is given in the model's own space. The model is turned a quarter about the up
    // axis, so 2 along z becomes 2 along x.
    looped.m_pfnRootMotion(&looped, { 0, 0, 2 }, QuatIdentity);
    ExpectNear(Loaded(model)->m_position, { 2, 0, 0 });
}

TEST_F(TrackDeviceTest, AnObjectMovesAsABoneOfAnAnimation)
{
    SkeletonData chain; // of more bones than the usual pose holds
    chain.Add("0", "", {});
    // The positions are heights in the model and not steps from the parent: bone 20 stands at 2,
    // which the key's offset of 1 raises to 3.
    for (int bone = 1; bone <= 20; ++bone)
        chain.Add(std::to_string(bone), std::to_string(bone - 1), { 0, bone * 0.1f, 0 });
    chain.Write(m_pack, "chain");
    AnimData bend = { .m_frames = { chain.GetRestPose(), chain.GetRestPose() }, .m_framesPerSecond = 1 };
    bend.m_frames[1][10].m_rotation = QuatFromAxisAngle({ 1, 0, 0 }, QuarterTurn);
    bend.Write(m_pack, "bend");
    // The second track names a bone that the skeleton lacks. It is aimed at the same object and
    // must leave the result of the first alone.
    for (const char* bone : { "20", "missing" })
    {
        CeAnimBoneTrack* const track = m_movie.AddTrack<CeAnimBoneTrack>(CE_TRACK_ANIM_BONE, m_pObject);
        m_package.Refer(track->m_pSkeleton, "SKL:chain");
        m_package.Refer(track->m_pAnim, "ANM:bend");
        track->m_boneName = m_package.GetName(bone);
        AddPose(track, 0, { 0, 1, 0 });
    }
    Load();
    Evaluate(0);
    ExpectNear(Loaded(m_pObject)->m_position, { 0, 3, 0 });
    Evaluate(2);
    // Bone 10 at height 1 is bent a quarter turn about x, so what rose above it now runs along z:
    // 1 up to bone 20 and 1 more for the offset.
    ExpectNear(Loaded(m_pObject)->m_position, { 0, 1, 2 });
}

TEST_F(TrackDeviceTest, BoneRequestsReachTheGameAfterTheUpdate)
{
    static std::vector<CeBoneRequest> s_bindings;
    static std::vector<CeLookAtRequest> s_looks;
    CeGameLink* const model = m_package.AddGameLink(CE_LINK_ANIMATED_OBJECT, "Figure");
    CeBoneAttachTrack* const attach = m_movie.AddTrack<CeBoneAttachTrack>(CE_TRACK_BONE_ATTACH);
    m_package.Point(attach->m_model, attach, model);
    m_package.Point(attach->m_attached, attach, m_pObject);
    attach->m_boneName = m_package.GetName("Hand");
    AddPose(attach, 0, {});
    AddPose(attach, 2, { 0, 4, 0 });
    for (const char* bone : { "Head", "" })
    {
        CeLookAtTrack* const look = m_movie.AddTrack<CeLookAtTrack>(CE_TRACK_LOOK_AT_BONE);
        m_package.Point(look->m_model, look, model);
        look->m_boneNames[1] = m_package.GetName(bone);
        CeLookAtKey* const key = AddPose<CeLookAtKey>(look, 0, { 1, 0, 0 });
        m_package.Point(key->m_reference, key, m_package.AddLocator("Far", { 0, 0, 8 }));
        AddPose<CeLookAtKey>(look, 2, { 3, 0, 0 });
    }
    GetHooks().m_pfnBindToBone = [](const CeBoneRequest& request) { s_bindings.push_back(request); };
    GetHooks().m_pfnLookAt = [](const CeLookAtRequest& request) { s_looks.push_back(request); };
    Load();
    Play(m_movie);
    Step(1000);
    // The tracks merely queue their requests; the hooks receive them here.
    DrainRequests();
    ASSERT_EQ(s_bindings.size(), 1u);
    ASSERT_EQ(s_looks.size(), 1u);
    EXPECT_STREQ(s_bindings[0].m_pBoneName, "Hand");
    EXPECT_EQ(s_bindings[0].m_pTrack->m_cachedBone, -1);
    ExpectNear(s_bindings[0].m_position, { 0, 2, 0 });
    // Each key's point is first taken relative to its own reference and then blended: (1, 0, -8)
    // from the key with Far and (3, 0, 0) from the one without give (2, 0, -4) in the middle.
    ExpectNear(s_looks[0].m_point, { 2, 0, -4 });
    EXPECT_EQ(s_looks[0].m_pTrack->m_cachedBones[1], -1);
}

TEST_F(TrackDeviceTest, TheEndOfAMovieIsToldOnce)
{
    m_movie.QuickTimeEvent({ "Dodge" }, 1);
    GetHooks().m_pfnCancelQtes = [](const CeMovie*) { s_notes += "cancel "; };
    GetHooks().m_pfnMovieEnd = [](CePlayingMovie*) { s_notes += "camera"; };
    Load();
    // A movie can end by being stopped, by running out, here after 2 s, or by a reset of the whole
    // system. Each way has to report the cancelled prompts first and then the end.
    for (const std::function<void()>& end :
         std::initializer_list<std::function<void()>>{ [] { StopMovie(FindMovie("Movie")); },
                                                       [&] { Wait(2100); }, Reset })
    {
        // Any address that is not null will do, as the hook above does not look at the context.
        Play(m_movie)->m_pCameraContext = reinterpret_cast<CameraContext*>(this);
        end();
        // Further updates follow the end, so that a second report would show up in the notes.
        Wait(40);
        EXPECT_EQ(TakeNotes(), "cancel camera");
    }
}
