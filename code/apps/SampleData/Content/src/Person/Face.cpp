/*
 * Makes the data that moves a face: a set of extreme poses, weights over time for blinking and
 * talking, and textures of wrinkle depth. MakePoses writes one frame for each FacePose, and the
 * animations from MakeBlinking and MakeSpeech hold only weights for those frames and for the
 * wrinkle channels. The two enums are therefore the contract between the parts: their values index
 * the frames, the weights and the colour channels. Bump shapes both the timing of the weights and
 * the creases in the textures.
 */
#include "SampleData/Content/src/Person/Anatomy.h"
#include "SampleData/Formats/Picture.h"

#include <algorithm>
#include <cmath>

using namespace Anatomy;

namespace
{
constexpr int FramesPerSecond = 30;

// The values are the frame numbers in MakePoses, and GetMouthShape counts on the first three
// standing in this order.
enum FacePose
{
    FACE_JAW_OPEN,
    FACE_SMILE,
    FACE_PUCKER,
    FACE_BROWS_UP,
    FACE_FROWN,
    FACE_BLINK,
    FACE_POSE_COUNT,
};

// The channels of the wrinkle texture.
enum Wrinkle
{
    WRINKLE_FOREHEAD,
    WRINKLE_FROWN,
    WRINKLE_SMILE,
    WRINKLE_SQUINT,
};

AnimData MakePoses()
{
    // Sized by the index of the first cape bone, so the poses leave out that bone and those after
    // it. A bone that is moved or turned here must come before it in the skeleton.
    const std::vector<BoneLocal> unchanged(GetBone(GetCapeBone(0, 0)));
    AnimData poses = { .m_frames = { FACE_POSE_COUNT, unchanged } };
    const auto move = [&](FacePose pose, const std::string& bone, const Vec3& way) {
        poses.m_frames[pose][GetBone(bone)].m_translation = { Turned(way).x, way.y, Turned(way).z, 0 };
    };
    const auto turn = [&](FacePose pose, const std::string& bone, const Vec3& axis, float degrees)
    {
        poses.m_frames[pose][GetBone(bone)].m_rotation =
            QuatFromAxisAngle(Turned(axis), degrees * DegreesToRadians);
    };

    turn(FACE_JAW_OPEN, "Jaw", { 1, 0, 0 }, 13);
    for (const Side& side : { Left, Right })
    {
        move(FACE_JAW_OPEN, side + "Lip", side({ -0.002f, -0.008f, 0 }));
        move(FACE_SMILE, side + "Lip", side({ 0.007f, 0.007f, -0.002f }));
        move(FACE_PUCKER, side + "Lip", side({ -0.01f, 0, 0.007f }));
        // Nothing sideways in this one, so both sides can share it.
        move(FACE_BROWS_UP, side + "Brow", { 0, 0.011f, -0.002f });
        move(FACE_FROWN, side + "Brow", side({ -0.004f, -0.005f, 0.002f }));
        // The axis flips with the side, so that the brows tilt against each other.
        turn(FACE_FROWN, side + "Brow", { 0, 0, side.m_sign }, 16);
        turn(FACE_BLINK, side + "Lid", { 1, 0, 0 }, 80);
    }
    return poses;
}

// Rises from 0 to 1 and falls again, around a place.
float Bump(float x, float centre, float halfWidth)
{
    // A raised cosine: 1 at the centre, 0.5 at half of halfWidth, and 0 from halfWidth on.
    // Bump(92, 90, 4) is 0.5 + 0.5 * cos(Pi / 2) = 0.5.
    return std::fabs(x - centre) < halfWidth ? 0.5f + 0.5f * std::cos(Pi * (x - centre) / halfWidth) : 0;
}

FacsAnimData MakeBlinking()
{
    // Four seconds with one blink, which peaks at frame 90 and shows from frame 87 to 93. The
    // first and last frames are 0, so it can repeat without a jump.
    FacsAnimData blinking = { std::vector<FacsAnimData::Frame>(4 * FramesPerSecond) };
    for (int i = 0; FacsAnimData::Frame & frame : blinking.m_frames)
        frame.m_wrinkleWeights[WRINKLE_SQUINT] = frame.m_poseWeights[FACE_BLINK] = Bump(i++, 90, 4);
    return blinking;
}

// Of the poses from FACE_JAW_OPEN to FACE_PUCKER.
Vec3 GetMouthShape(char letter)
{
    // The cast is needed because tolower and isalpha are undefined for negative values, which a
    // plain char may hold.
    switch (tolower(static_cast<unsigned char>(letter)))
    {
    case 'a':
        return { 1, 0.2f, 0 };
    case 'e':
        return { 0.55f, 0.6f, 0 };
    case 'i':
    case 'y':
        return { 0.35f, 0.9f, 0 };
    case 'o':
        return { 0.8f, 0, 0.8f };
    case 'u':
    case 'w':
        return { 0.3f, 0, 1 };
    case 'b':
    case 'm':
    case 'p':
        return {};
    default:
        // Other letters open the jaw a little. Spaces, digits and punctuation shut the mouth.
        return { isalpha(static_cast<unsigned char>(letter)) ? 0.25f : 0, 0, 0 };
    }
}

// `paint` gets places on the right half of the face, and gives the depth of up to four kinds of wrinkle.
template<class Paint>
void AddWrinkles(PackWriter& pack, const std::string& name, Paint paint)
{
    constexpr int Size = 128;
    const auto getTexel = [&](int column, int row)
    {
        // Measures from the middle of the face, so both halves come out alike, and goes from
        // FaceTop in the first row to FaceBottom in the last. GetFacePlace in Mesh.cpp has to map
        // places the same way.
        const Vec4 depth = paint(std::fabs((column + 0.5f) / Size * 2 - 1) * FaceHalfWidth,
                                 std::lerp(FaceTop, FaceBottom, (row + 0.5f) / Size));
        // The depth must stay between 0 and 1, or it would spill into the channel above. Where
        // `paint` adds bumps, they must not overlap.
        const auto byte = [](float value) { return static_cast<std::uint32_t>(value * 255); };
        // In the order of Wrinkle, x to w land in red, green, blue and alpha.
        return byte(depth.w) << 24 | byte(depth.x) << 16 | byte(depth.y) << 8 | byte(depth.z);
    };
    AddTexture(pack, name, Picture(Size, Size, getTexel));
}
}

FacsAnimData MakeSpeech(const std::string& text, float seconds)
{
    const std::string letters = " " + text + "  "; // it begins and ends shut
    // At least two frames, since the phase is divided by count - 1.
    const int count = std::max(static_cast<int>(seconds * FramesPerSecond), 2);
    const FacePose mood = text.ends_with('!') ? FACE_FROWN : FACE_BROWS_UP;
    FacsAnimData speech = { std::vector<FacsAnimData::Frame>(count) };
    for (int i = 0; i < count; ++i)
    {
        const float phase = i / (count - 1.0f);
        // Ends on the first of the two closing spaces, and the second is there for letter + 1 to
        // read. For "Hi" there are 5 letters, so place runs from 0 to 3 and the last blend reads
        // letters 3 and 4.
        const float place = phase * (letters.size() - 2);
        const int letter = static_cast<int>(place);
        const Vec3 from = GetMouthShape(letters[letter]);
        const Vec3 mouth = from + (GetMouthShape(letters[letter + 1]) - from) * (place - letter);
        // The brows start to move after a fifth of the time, peak at 0.6 and are back at the end.
        const float brows = Bump(phase, 0.6f, 0.4f);
        FacsAnimData::Frame& frame = speech.m_frames[i];
        frame.m_poseWeights = {
            { FACE_JAW_OPEN, mouth.x }, { FACE_SMILE, mouth.y }, { FACE_PUCKER, mouth.z }, { mood, brows }
        };
        frame.m_wrinkleWeights[WRINKLE_SMILE] = mouth.y;
        frame.m_wrinkleWeights[mood == FACE_FROWN ? WRINKLE_FROWN : WRINKLE_FOREHEAD] = brows;
    }
    return speech;
}

void Anatomy::AddFaceAnimations(PackWriter& pack, const AnimStream& stream)
{
    MakePoses().Write(pack, Person::FacsPoses + std::string("_add"));
    MakeBlinking().Write(pack, "person/blink", stream);
    MakeSpeech("Are you all right? Follow me, we have a long way to go.", 4)
        .Write(pack, "person/talk", stream);
}

void Anatomy::AddWrinkleTextures(PackWriter& pack)
{
    AddWrinkles(pack, "person/face_wrinkles",
                [](float x, float y) -> Vec4
                {
                    // Bends the forehead lines down towards the temples: at x = 0.05 they lie 2 *
                    // 0.05 * 0.05 = 0.005 lower than in the middle.
                    const float arched = y + 2 * x * x;
                    // Two lines across the forehead, an upright one beside the middle, a fold that
                    // runs outwards as it goes down, and a short crease at the outer side of the
                    // eye. Mirroring gives each its twin on the other half.
                    return { Bump(x, 0, 0.075f) *
                                 (Bump(arched, 1.716f, 0.004f) + Bump(arched, 1.726f, 0.004f)),
                             Bump(x, 0.007f, 0.004f) * Bump(y, 1.7f, 0.018f),
                             Bump(x + 0.5f * (y - 1.61f), 0.035f, 0.005f) * Bump(y, 1.612f, 0.028f),
                             Bump(x, 0.064f, 0.012f) * Bump(y, 1.666f, 0.004f) };
                });
    // Without regard to x, so the two creases go straight across. Only the first channel is used.
    AddWrinkles(pack, "person/neck_wrinkles",
                [](float, float y) -> Vec4 { return { Bump(y, 1.525f, 0.005f) + Bump(y, 1.54f, 0.005f) }; });
    AddTexture(pack, "person/smooth", Picture(0u));
}
