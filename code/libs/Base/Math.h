#pragma once

#include <cstdint>
#include <span>

// Rows are vectors multiplied from the left: p' = p * M. Angles are radians, times seconds.

inline constexpr float Pi = 3.14159265f;
inline constexpr float DegreesToRadians = 0.017453292f;
inline constexpr float RadiansToDegrees = 57.295776f;

struct Vec3
{
    float x;
    float y;
    float z;

    constexpr Vec3 operator+(const Vec3& v) const { return { x + v.x, y + v.y, z + v.z }; }
    constexpr Vec3 operator-(const Vec3& v) const { return { x - v.x, y - v.y, z - v.z }; }
    constexpr Vec3 operator-() const { return { -x, -y, -z }; }
    constexpr Vec3 operator*(float s) const { return { x * s, y * s, z * s }; }
    constexpr Vec3& operator+=(const Vec3& v) { return *this = *this + v; }
    constexpr Vec3& operator-=(const Vec3& v) { return *this = *this - v; }
    constexpr Vec3& operator*=(float s) { return *this = *this * s; }
    constexpr bool operator==(const Vec3&) const = default;
    constexpr float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    constexpr float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }

    // Axis by axis.
    constexpr Vec3 Scaled(const Vec3& v) const { return { x * v.x, y * v.y, z * v.z }; }
    constexpr Vec3 Abs() const { return { __builtin_fabsf(x), __builtin_fabsf(y), __builtin_fabsf(z) }; }
    static constexpr Vec3 Min(const Vec3& a, const Vec3& b)
    {
        return { b.x < a.x ? b.x : a.x, b.y < a.y ? b.y : a.y, b.z < a.z ? b.z : a.z };
    }
    static constexpr Vec3 Max(const Vec3& a, const Vec3& b)
    {
        return { b.x > a.x ? b.x : a.x, b.y > a.y ? b.y : a.y, b.z > a.z ? b.z : a.z };
    }

    constexpr float Dot(const Vec3& v) const { return x * v.x + y * v.y + z * v.z; }
    constexpr Vec3 Cross(const Vec3& v) const
    {
        return { y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x };
    }
    constexpr float LengthSquared() const { return Dot(*this); }
    float Length() const { return __builtin_sqrtf(LengthSquared()); }

    bool IsZero() const; // exactly
    // A zero vector becomes (0, 1, 0). Returns the former length.
    float Normalize();
    Vec3 Normalized() const;
    void NormalizeTo(Vec3* out) const { *out = Normalized(); }

    // Turns the other way than MatrixFromQuat does for the same axis and angle: callers rely on it.
    static void RotateAroundAxis(const Vec3& axis, Vec3* v, float angle);
};

inline constexpr Vec3 WorldUp = { 0, 1, 0 };

inline float Distance(const Vec3& a, const Vec3& b)
{
    return (a - b).Length();
}
// `from` at t = 0, `to` at t = 1.
constexpr Vec3 Lerp(const Vec3& from, const Vec3& to, float t)
{
    return from + (to - from) * t;
}
// Without its vertical part.
constexpr Vec3 Flattened(const Vec3& v)
{
    return { v.x, 0, v.z };
}
// Of length 1; the fallback for a vector that is vertical or zero.
Vec3 GetLevelDirection(const Vec3& v, const Vec3& fallback);
// A quarter turn takes z to x.
Vec3 RotateAboutVertical(const Vec3& v, float angle);

struct Vec4
{
    float x;
    float y;
    float z;
    float w;
};

constexpr Vec3 ToVec3(const Vec4& v)
{
    return { v.x, v.y, v.z };
}
constexpr Vec4 ToVec4(const Vec3& v)
{
    return { v.x, v.y, v.z, 0 };
}

struct Quat
{
    float x;
    float y;
    float z;
    float w;
};
inline constexpr Quat QuatIdentity = { 0, 0, 0, 1 };

// Rows: right, up, forward, translation; the last column of a transform is (0, 0, 0, 1).
struct Matrix44
{
    float m[4][4];

    constexpr Vec3 GetRow(int row) const { return { m[row][0], m[row][1], m[row][2] }; }
    constexpr void SetRow(int row, const Vec3& v)
    {
        m[row][0] = v.x;
        m[row][1] = v.y;
        m[row][2] = v.z;
    }
    constexpr Vec3 GetTranslation() const { return GetRow(3); }
    // For those who watch a position that lies in a transform.
    const Vec3* GetTranslationAddress() const { return reinterpret_cast<const Vec3*>(m[3]); }
    constexpr void SetTranslation(const Vec3& v) { SetRow(3, v); }
    constexpr bool operator==(const Matrix44&) const = default;

    Matrix44 operator*(const Matrix44& right) const;
    constexpr Vec3 TransformPoint(const Vec3& point) const { return TransformDirection(point) + GetRow(3); }
    constexpr Vec3 TransformDirection(const Vec3& direction) const // without the translation
    {
        return GetRow(0) * direction.x + GetRow(1) * direction.y + GetRow(2) * direction.z;
    }
    Vec4 Transform(const Vec4& v) const;
};
inline constexpr Matrix44 MatrixIdentity = {
    { { 1, 0, 0, 0 }, { 0, 1, 0, 0 }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } }
};

constexpr Matrix44 MakeTranslation(const Vec3& position)
{
    Matrix44 matrix = MatrixIdentity;
    matrix.SetTranslation(position);
    return matrix;
}
constexpr Matrix44 MakeScale(float x, float y, float z)
{
    return { { { x, 0, 0, 0 }, { 0, y, 0, 0 }, { 0, 0, z, 0 }, { 0, 0, 0, 1 } } };
}
// With the axes of MatrixFromForward.
Matrix44 MakeFrame(const Vec3& forward, const Vec3& position = {});

// From 0 at 0 to 1 at 1, setting out and arriving gently.
constexpr float Smoothstep(float x)
{
    return (3 - 2 * x) * x * x;
}
// The same from `from` to `to`, either of which may be the greater; 0 before the one and 1 beyond the other.
constexpr float SmoothRamp(float value, float from, float to)
{
    const float share = (value - from) / (to - from);
    return Smoothstep(share < 0 ? 0 : share > 1 ? 1 : share);
}

// The square root, calculated in double.
float SqrtF(float value);
float InvSqrt(float value); // infinite for 0
float FloorF(float value);

Quat QuatFromAxisAngle(const Vec3& axis, float angle);
Quat QuatMultiply(const Quat& first, const Quat& second); // the rotation `first`, then `second`
void QuatFromMatrix(const Matrix44& matrix, Quat* out);
// `from` at t = 0, `to` at t = 1, along the shorter arc; not normalised.
void QuatSlerp(const Quat& to, const Quat& from, Quat* out, float t);

void MatrixFromQuat(Matrix44* out, const Quat& rotation);
void MatrixFromQuatPos(Matrix44* out, const Quat& rotation, const Vec3& position);
// These leave the fourth column and the translation as they are.
void MatrixSetRotationFromQuat(Matrix44* matrix, const Quat& rotation);
void MatrixSetRotationAxisAngle(Matrix44* matrix, const Vec3& axis, float angle); // an axis of length 1
void MatrixSetRotationX(Matrix44* matrix, float angle);
void MatrixSetRotationY(Matrix44* matrix, float angle);
void MatrixSetRotationZ(Matrix44* matrix, float angle);
// The same for a forward of length 1: right is level, and x for a forward that points up or down.
void MatrixFromForward(Matrix44* matrix, const Vec3& forward);
// Turns about x, then about y, then about z.
void MatrixSetRotationXYZ(Matrix44* matrix, float x, float y, float z);
// The angles for the above, z first. Where y is a quarter turn, z takes the turn about x too.
void MatrixGetRotationXYZ(const Matrix44& matrix, float* z, float* x, float* y);
// Rows 0 to 2, with their fourth elements.
void MatrixCopyRotation(const Matrix44& source, Matrix44* out);
void MatrixSetRotationIdentity(Matrix44* matrix);
void MatrixTranspose3x3(const Matrix44& source, Matrix44* out); // the rest of `out` stays
void MatrixRotationX(Matrix44* out, float angle);
void MatrixRotationY(Matrix44* out, float angle);
// Turns one direction onto another, both of length 1. Nothing when they lie on one line.
void MatrixRotationBetween(Matrix44* out, const Vec3& from, const Vec3& to);
void MatrixTranspose(Matrix44* out, const Matrix44& matrix);
// For a rotation with a translation only.
void MatrixInvertOrthonormal(Matrix44* out, const Matrix44& matrix);
// False, and out untouched, for a matrix without an inverse.
bool MatrixInverse(Matrix44* out, const Matrix44& matrix);

// A direction of any length as two bytes of a vertex: bytes 14 and 15 (A) or 12 and 13 (B). Zero counts as
// (0, 1, 0).
void PackVertexDirectionA(void* vertex, float x, float y, float z);
void PackVertexDirectionB(void* vertex, float x, float y, float z);

// What a camera sees, with z growing away from it. The field of view is across the width; the aspect is the
// width over the height.
void MatrixPerspective(Matrix44* out, float fieldOfView, float aspect, float nearPlane, float farPlane);

// Where a world point lies on the screen, in pixels, y downwards; out->z is the depth in front of the camera.
// False, and out untouched, for a point outside the view, unless forced.
bool WorldToScreen(const Matrix44& projection, const Matrix44& view, Vec3* out, const Vec3& point,
                   bool force);

// A camera or object path as it lies in level data.
struct KeyTrackKey
{
    Quat m_rotation;
    Vec3 m_position;
    float m_unused;
    float m_value;
    std::uint32_t m_step; // hold the key before, without blending into this one
};
static_assert(sizeof(KeyTrackKey) == 40);

struct KeyTrackSample
{
    Quat m_rotation;
    Vec3 m_position;
    float m_value;
    bool m_stepped;
};

// t runs from 0 to 1 over the whole track.
void SampleKeyTrack(KeyTrackSample* out, const KeyTrackKey* keys, std::uint32_t keyCount, float t);

// All draw from the C runtime's one generator, which the game seeds at each start: main thread only.
float RandFloat(float a, float b);
int RandInt(int high, int low); // the high end first; anything else gives `low`
inline int RandIntBetween(int low, int high)
{
    return RandInt(high, low);
}
bool RandChance(float probability);
// The first index whose running sum exceeds a draw from the whole; 0 when none does.
int PickWeighted(std::span<const float> weights);

// An affine matrix taken apart: translation, sign, rotation, and a stretch by `scale` along the axes that
// `stretchRotation` turns to.
struct AffineParts
{
    Vec4 m_translation;
    Quat m_rotation;
    Quat m_stretchRotation;
    Vec4 m_scale;
    float m_sign; // -1 when the matrix mirrors
};
void DecomposeMatrix(const Matrix44& matrix, AffineParts* out);
