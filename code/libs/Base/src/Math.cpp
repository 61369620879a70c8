/*
 * Implements vector, quaternion and matrix arithmetic, the sampling of key tracks and random
 * draws. Transform treats vectors as rows, so in a * b the matrix a acts first and the translation
 * sits in the fourth row. The MatrixSetRotation functions write the upper three rows and keep that
 * translation, while MatrixRotationX, MatrixFromQuat and their like start from the identity. Turns
 * about a free axis go through QuatFromAxisAngle and MatrixSetRotationFromQuat, which expect unit
 * input and do not normalize it.
 */
#include "Base/Math.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <numeric>

float SqrtF(float value)
{
    return static_cast<float>(std::sqrt(static_cast<double>(value)));
}

float InvSqrt(float value)
{
    return 1 / SqrtF(value);
}

float FloorF(float value)
{
    return std::floor(value);
}

bool Vec3::IsZero() const
{
    return LengthSquared() == 0;
}

// Returns the length from before the change. A zero or infinite vector has no usable direction and
// becomes (0, 1, 0), so only the returned length tells it from a real one.
float Vec3::Normalize()
{
    const float length = Length();
    *this = length == 0 || std::isinf(length) ? Vec3{ 0, 1, 0 } : *this * (1 / length);
    return length;
}

Vec3 Vec3::Normalized() const
{
    Vec3 unit = *this;
    unit.Normalize();
    return unit;
}

// The axis must have unit length. Dotting v with the rows turns it the opposite way to Transform
// with the same matrix: a quarter turn about z takes (1, 0, 0) to (0, -1, 0).
void Vec3::RotateAroundAxis(const Vec3& axis, Vec3* v, float angle)
{
    Matrix44 matrix;
    MatrixFromQuat(&matrix, QuatFromAxisAngle(axis, angle));
    *v = { matrix.GetRow(0).Dot(*v), matrix.GetRow(1).Dot(*v), matrix.GetRow(2).Dot(*v) };
}

Vec3 GetLevelDirection(const Vec3& v, const Vec3& fallback)
{
    // Compared with a squared length, so level parts up to 1e-5 long take the fallback. Without
    // the test, Normalized would answer a zero vector with (0, 1, 0), which is not level.
    constexpr float TinySquared = 1e-10f;
    const Vec3 level = Flattened(v);
    return level.LengthSquared() > TinySquared ? level.Normalized() : fallback;
}

Vec3 RotateAboutVertical(const Vec3& v, float angle)
{
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    return { cosine * v.x + sine * v.z, v.y, cosine * v.z - sine * v.x };
}

Matrix44 Matrix44::operator*(const Matrix44& right) const
{
    Matrix44 product;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            product.m[row][column] = m[row][0] * right.m[0][column] + m[row][1] * right.m[1][column] +
                                     m[row][2] * right.m[2][column] + m[row][3] * right.m[3][column];
    return product;
}

Vec4 Matrix44::Transform(const Vec4& v) const
{
    float out[4];
    for (int column = 0; column < 4; ++column)
        out[column] = v.x * m[0][column] + v.y * m[1][column] + v.z * m[2][column] + v.w * m[3][column];
    return { out[0], out[1], out[2], out[3] };
}

Quat QuatFromAxisAngle(const Vec3& axis, float angle)
{
    const float s = std::sin(angle * 0.5f);
    return { axis.x * s, axis.y * s, axis.z * s, std::cos(angle * 0.5f) };
}

// The result turns by first and then by second, like the matrix product first * second; hence b
// cross a and not a cross b.
Quat QuatMultiply(const Quat& first, const Quat& second)
{
    const Vec3 a = { first.x, first.y, first.z };
    const Vec3 b = { second.x, second.y, second.z };
    const Vec3 v = a * second.w + b * first.w + b.Cross(a);
    return { v.x, v.y, v.z, first.w * second.w - a.Dot(b) };
}

void QuatFromMatrix(const Matrix44& matrix, Quat* out)
{
    const auto& m = matrix.m;
    const float trace = m[0][0] + m[1][1] + m[2][2];
    if (trace > 0)
    {
        // Here s is 2w and each difference below is 4w times a component, so f is 1 / (4w). The
        // identity has trace 3, which gives s = 2 and w = 1.
        const float s = SqrtF(trace + 1);
        const float f = 0.5f / s;
        *out = { (m[1][2] - m[2][1]) * f, (m[2][0] - m[0][2]) * f, (m[0][1] - m[1][0]) * f, s * 0.5f };
        return;
    }

    // The largest component first: the others are divided by it.
    int i = m[1][1] > m[0][0] ? 1 : 0;
    if (m[2][2] > m[i][i])
        i = 2;
    const int j = (i + 1) % 3;
    const int k = (j + 1) % 3;
    // s is twice component i. A half turn about x has the diagonal 1, -1, -1, so i is 0, s is 2
    // and the result is (1, 0, 0, 0).
    const float s = SqrtF(m[i][i] - (m[k][k] + m[j][j]) + 1);
    const float f = 0.5f / s;
    float q[3];
    q[i] = s * 0.5f;
    q[j] = (m[j][i] + m[i][j]) * f;
    q[k] = (m[k][i] + m[i][k]) * f;
    *out = { q[0], q[1], q[2], (m[j][k] - m[k][j]) * f };
}

// t = 0 gives from and t = 1 gives to, up to its sign, although to is the first parameter.
void QuatSlerp(const Quat& to, const Quat& from, Quat* out, float t)
{
    float cosine = from.x * to.x + from.y * to.y + from.z * to.z + from.w * to.w;
    // A quaternion and its negative are the same rotation, so flipping one of them takes the
    // shorter arc.
    const float sign = cosine < 0 ? -1.0f : 1.0f;
    cosine *= sign;
    float a = 1 - t;
    float b = t;
    // Nearly equal rotations keep the linear weights, because sine would be a divisor close to
    // zero. A cosine that rounding lifts above 1 skips this branch too, so acos does not see it.
    if (1 - cosine > 1e-5f)
    {
        const float angle = std::acos(cosine);
        const float sine = std::sin(angle);
        a = std::sin((1 - t) * angle) / sine;
        b = std::sin(t * angle) / sine;
    }
    b *= sign;
    *out = { a * from.x + b * to.x, a * from.y + b * to.y, a * from.z + b * to.z, a * from.w + b * to.w };
}

void MatrixFromQuat(Matrix44* out, const Quat& rotation)
{
    MatrixFromQuatPos(out, rotation, { 0, 0, 0 });
}

void MatrixFromQuatPos(Matrix44* out, const Quat& rotation, const Vec3& position)
{
    *out = MatrixIdentity;
    MatrixSetRotationFromQuat(out, rotation);
    out->SetTranslation(position);
}

// Needs a unit quaternion; any other length would distort the rows.
void MatrixSetRotationFromQuat(Matrix44* matrix, const Quat& rotation)
{
    const auto [x, y, z, w] = rotation;
    matrix->SetRow(0, { 1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y) });
    matrix->SetRow(1, { 2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x) });
    matrix->SetRow(2, { 2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y) });
}

void MatrixSetRotationAxisAngle(Matrix44* matrix, const Vec3& axis, float angle)
{
    MatrixSetRotationFromQuat(matrix, QuatFromAxisAngle(axis, angle));
}

void MatrixSetRotationX(Matrix44* matrix, float angle)
{
    const float c = std::cos(angle);
    const float s = std::sin(angle);
    matrix->SetRow(0, { 1, 0, 0 });
    matrix->SetRow(1, { 0, c, s });
    matrix->SetRow(2, { 0, -s, c });
}

void MatrixSetRotationY(Matrix44* matrix, float angle)
{
    const float c = std::cos(angle);
    const float s = std::sin(angle);
    matrix->SetRow(0, { c, 0, -s });
    matrix->SetRow(1, { 0, 1, 0 });
    matrix->SetRow(2, { s, 0, c });
}

void MatrixSetRotationZ(Matrix44* matrix, float angle)
{
    const float c = std::cos(angle);
    const float s = std::sin(angle);
    matrix->SetRow(0, { c, s, 0 });
    matrix->SetRow(1, { -s, c, 0 });
    matrix->SetRow(2, { 0, 0, 1 });
}

// Right is the vertical axis crossed with forward, and up is forward crossed with right. Forward
// is stored as it is, so it must have unit length; (0, 0, 1) gives the identity rotation.
void MatrixFromForward(Matrix44* matrix, const Vec3& forward)
{
    const Vec3 level = { forward.z, 0, -forward.x };
    const Vec3 right = level.LengthSquared() > 0.0001f ? level.Normalized() : Vec3{ 1, 0, 0 };
    matrix->SetRow(0, right);
    matrix->SetRow(1, forward.Cross(right));
    matrix->SetRow(2, forward);
}

Matrix44 MakeFrame(const Vec3& forward, const Vec3& position)
{
    Matrix44 frame = MakeTranslation(position);
    MatrixFromForward(&frame, forward);
    return frame;
}

// The written-out product of the turns about x, then y, then z.
void MatrixSetRotationXYZ(Matrix44* matrix, float x, float y, float z)
{
    const float sx = std::sin(x), cx = std::cos(x);
    const float sy = std::sin(y), cy = std::cos(y);
    const float sz = std::sin(z), cz = std::cos(z);
    matrix->SetRow(0, { cy * cz, cy * sz, -sy });
    matrix->SetRow(1, { sx * sy * cz - cx * sz, sx * sy * sz + cx * cz, sx * cy });
    matrix->SetRow(2, { cx * sy * cz + sx * sz, cx * sy * sz - sx * cz, cx * cy });
}

void MatrixGetRotationXYZ(const Matrix44& matrix, float* z, float* x, float* y)
{
    const auto& m = matrix.m;
    *y = -std::asin(std::clamp(m[0][2], -1.0f, 1.0f)); // rounding may lead beyond
    // With y at a quarter turn, x and z turn about the same line and only their combination can be
    // recovered. x is then set to 0 and z is read from row 1, which is (-sin z, cos z, 0) in that
    // case.
    const bool axesCoincide = Pi / 2 - std::fabs(*y) <= 0.0001;
    *x = axesCoincide ? 0 : std::atan2(m[1][2], m[2][2]);
    *z = axesCoincide ? std::atan2(-m[1][0], m[1][1]) : std::atan2(m[0][1], m[0][0]);
}

void MatrixCopyRotation(const Matrix44& source, Matrix44* out)
{
    // Copies three whole rows, the fourth column included, and leaves the translation. memmove
    // allows both to be the same matrix.
    memmove(out->m, source.m, 3 * sizeof source.m[0]);
}

void MatrixSetRotationIdentity(Matrix44* matrix)
{
    MatrixCopyRotation(MatrixIdentity, matrix);
}

void MatrixTranspose3x3(const Matrix44& source, Matrix44* out)
{
    // Read before a row is written, so out may be the source.
    const Vec3 x = source.GetRow(0), y = source.GetRow(1), z = source.GetRow(2);
    out->SetRow(0, { x.x, y.x, z.x });
    out->SetRow(1, { x.y, y.y, z.y });
    out->SetRow(2, { x.z, y.z, z.z });
}

void MatrixRotationX(Matrix44* out, float angle)
{
    *out = MatrixIdentity;
    MatrixSetRotationX(out, angle);
}

void MatrixRotationY(Matrix44* out, float angle)
{
    *out = MatrixIdentity;
    MatrixSetRotationY(out, angle);
}

// Both directions must have unit length, since their dot product is used as the cosine.
void MatrixRotationBetween(Matrix44* out, const Vec3& from, const Vec3& to)
{
    *out = MatrixIdentity;
    Vec3 axis = from.Cross(to);
    if (axis.LengthSquared() <= 1e-8f)
        return;
    axis.Normalize();
    const float cosine = std::clamp(from.Dot(to), -1.0f, 1.0f); // rounding may lead beyond
    MatrixSetRotationAxisAngle(out, axis, std::acos(cosine));
}

// The field of view is horizontal, since aspect multiplies only the y scale. nearPlane maps to 0
// and farPlane to 1: for planes 1 and 5, depth is 1.25 and z = 5 gives (6.25 - 1.25) / 5 = 1.
void MatrixPerspective(Matrix44* out, float fieldOfView, float aspect, float nearPlane, float farPlane)
{
    const float scale = 1 / std::tan(fieldOfView / 2);
    const float depth = farPlane / (farPlane - nearPlane);
    *out = { { { scale, 0, 0, 0 },
               { 0, aspect * scale, 0, 0 },
               { 0, 0, depth, 1 },
               { 0, 0, -nearPlane * depth, 0 } } };
}

void MatrixTranspose(Matrix44* out, const Matrix44& matrix)
{
    const Matrix44 source = matrix; // out may be the same matrix
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            out->m[row][column] = source.m[column][row];
}

// Holds only for perpendicular unit rows, whose transpose is their inverse. The result is built in
// a local, so out may be the input.
void MatrixInvertOrthonormal(Matrix44* out, const Matrix44& matrix)
{
    const Vec3 translation = matrix.GetTranslation();
    Matrix44 inverse = MatrixIdentity;
    MatrixTranspose3x3(matrix, &inverse);
    inverse.SetTranslation(-inverse.TransformDirection(translation));
    *out = inverse;
}

// The row operations that reduce the left half to the identity turn the identity in the right half
// into the inverse. On false, out is untouched.
bool MatrixInverse(Matrix44* out, const Matrix44& matrix)
{
    // Gauss and Jordan, always with the largest pivot left in the column.
    double rows[4][8] = {};
    for (int row = 0; row < 4; ++row)
    {
        for (int column = 0; column < 4; ++column)
            rows[row][column] = matrix.m[row][column];
        rows[row][4 + row] = 1;
    }
    for (int column = 0; column < 4; ++column)
    {
        int pivot = column;
        for (int row = column + 1; row < 4; ++row)
            if (std::fabs(rows[row][column]) > std::fabs(rows[pivot][column]))
                pivot = row;
        // Written as a negation so that a NaN pivot is rejected as well.
        if (!(std::fabs(rows[pivot][column]) > 0))
            return false;
        std::swap(rows[column], rows[pivot]);
        const double scale = 1 / rows[column][column];
        for (double& value : rows[column])
            value *= scale;
        for (int row = 0; row < 4; ++row)
        {
            // Kept in a copy, because the loop below overwrites rows[row][column] while the factor
            // is still needed.
            const double factor = rows[row][column];
            if (row != column)
                for (int i = 0; i < 8; ++i)
                    rows[row][i] -= factor * rows[column][i];
        }
    }
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            out->m[row][column] = static_cast<float>(rows[row][4 + column]);
    return true;
}

// The direction is projected onto an octahedron; the half of the first byte's range tells the sign of z.
static void PackDirection(std::uint8_t* out, float x, float y, float z)
{
    const float sum = std::fabs(x) + std::fabs(y) + std::fabs(z);
    // A zero, NaN or infinite sum gives no direction and is packed as (0, 1, 0). The sum of that
    // is 1, so the recursion ends after one step.
    if (!(sum > 0) || std::isinf(sum))
        return PackDirection(out, 0, 1, 0);
    // This byte is 129 to 255 for z >= 0 and 1 to 127 for z < 0: (1, 0, 0) packs as 255, 64 and
    // (0, 0, -1) as 64, 64.
    out[0] = static_cast<std::uint8_t>((z < 0 ? -1.0f : 1.0f) * (64 + 63 * x / sum) + 128);
    out[1] = static_cast<std::uint8_t>(64 + 63 * y / sum);
}

void PackVertexDirectionA(void* vertex, float x, float y, float z)
{
    PackDirection(static_cast<std::uint8_t*>(vertex) + 14, x, y, z);
}

void PackVertexDirectionB(void* vertex, float x, float y, float z)
{
    PackDirection(static_cast<std::uint8_t*>(vertex) + 12, x, y, z);
}

void SampleKeyTrack(KeyTrackSample* out, const KeyTrackKey* keys, std::uint32_t keyCount, float t)
{
    if (keyCount == 0)
        return;
    // Five keys at t = 0.6 give position 2.4: key 2, next key 3, fraction 0.4. At t = 1 the next
    // key wraps round to key 0, but the fraction is 0 and the last key comes out unmixed.
    const float position = static_cast<float>(keyCount - 1) * t;
    const int whole = static_cast<int>(position);
    const KeyTrackKey& key = keys[static_cast<std::uint32_t>(whole) % keyCount];
    const KeyTrackKey& next = keys[(static_cast<std::uint32_t>(whole) % keyCount + 1) % keyCount];
    // A step key is not blended towards; the key before it holds until the step is reached.
    const float fraction = next.m_step ? 0 : position - static_cast<float>(whole);
    QuatSlerp(next.m_rotation, key.m_rotation, &out->m_rotation, fraction);
    out->m_position = key.m_position + (next.m_position - key.m_position) * fraction;
    out->m_value = key.m_value + (next.m_value - key.m_value) * fraction;
    out->m_stepped = next.m_step == 1;
}

// The result runs from b to a, both included, and either may be the larger. Equal ends return
// without a draw.
float RandFloat(float a, float b)
{
    if (a == b)
        return b;
    return b + static_cast<float>(rand() / 32767.0) * (a - b);
}

// Both bounds can come up. Equal or reversed bounds give low without a draw, so high 5 and low 9
// give 9.
int RandInt(int high, int low)
{
    return high > low ? low + rand() % (high - low + 1) : low;
}

// The draw lies between 0.0001 and 1, so probability 0 never succeeds and 1 always does.
bool RandChance(float probability)
{
    return probability >= static_cast<float>(0.0001 + 0.9999 * (rand() / 32767.0));
}

int PickWeighted(std::span<const float> weights)
{
    const float draw = RandFloat(std::accumulate(weights.begin(), weights.end(), 0.0f), 0);
    float sum = 0;
    for (std::size_t i = 0; i < weights.size(); ++i)
        if ((sum += weights[i]) > draw)
            return static_cast<int>(i);
    // Reached when there are no weights, when all are zero or when the draw equals the total.
    return 0;
}
