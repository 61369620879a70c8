/*
 * Splits a Matrix44 into a translation, a sign, a rotation and three scale factors along axes of
 * their own. DecomposeMatrix transposes the 3x3 part into column form, and DecomposePolar iterates
 * towards its orthogonal factor, handing singular input to CompleteRank2 and, below that,
 * CompleteRank1. DecomposeSpectral then diagonalises the stretch, and TurnToIdentity picks one of
 * the many equivalent sets of axes. The order matters: a mirror must be taken out before GetQuat,
 * which needs a proper rotation, and the factors are narrowed to float before TurnToIdentity
 * compares them for equality.
 */
#include "Base/Math.h"

#include <algorithm>
#include <cmath>

// An affine matrix as rotation times stretch: Shoemake's decomposition (Graphics Gems IV). The work is done
// in the column form, p' = A p, and in double, so that equal scales come out equal.

namespace
{
struct Matrix33
{
    // Row first, then column: m[i] can go straight to Dot and Cross, while a column has to be
    // copied out.
    double m[3][3];
};

constexpr Matrix33 Identity33 = { { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 } } };

double Dot(const double* a, const double* b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

void Cross(const double* a, const double* b, double* out)
{
    out[0] = a[1] * b[2] - a[2] * b[1];
    out[1] = a[2] * b[0] - a[0] * b[2];
    out[2] = a[0] * b[1] - a[1] * b[0];
}

Matrix33 Transpose(const Matrix33& a)
{
    Matrix33 out;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            out.m[i][j] = a.m[j][i];
    return out;
}

Matrix33 Multiply(const Matrix33& a, const Matrix33& b)
{
    Matrix33 out;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            out.m[i][j] = a.m[i][0] * b.m[0][j] + a.m[i][1] * b.m[1][j] + a.m[i][2] * b.m[2][j];
    return out;
}

double InfinityNorm(const Matrix33& a) // the largest row sum
{
    double norm = 0;
    for (const auto& row : a.m)
        norm = std::max(norm, std::fabs(row[0]) + std::fabs(row[1]) + std::fabs(row[2]));
    return norm;
}

double OneNorm(const Matrix33& a) // the largest column sum
{
    return InfinityNorm(Transpose(a));
}

// Row i is the cross product of the next two rows in cyclic order, which gives the cofactors their
// signs. Divided by the determinant, the result is the inverse transposed; without that division
// it also exists for a singular matrix.
Matrix33 AdjointTranspose(const Matrix33& a)
{
    Matrix33 out;
    for (int i = 0; i < 3; ++i)
        Cross(a.m[(i + 1) % 3], a.m[(i + 2) % 3], out.m[i]);
    return out;
}

// The column with the largest element; -1 when all are zero.
int FindLargestColumn(const Matrix33& a)
{
    double largest = 0;
    int column = -1;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if (std::fabs(a.m[i][j]) > largest)
            {
                largest = std::fabs(a.m[i][j]);
                column = j;
            }
    return column;
}

// A mirror that turns one vector onto the third axis: I - u u'.
struct Reflector
{
    double u[3];

    // Scales u so that u'u = 2, which makes I - u u' a reflection. For v = (3, 0, 4) the length is
    // 5 and u points along (3, 0, 9); the mirror sends v to (0, 0, -5). v must not be zero, as the
    // scale divides by the length of u.
    explicit Reflector(const double* v) : u{ v[0], v[1], v[2] }
    {
        const double length = std::sqrt(Dot(v, v));
        // The length takes the sign of the third element, so the two add up and never cancel. The
        // image of v therefore has the opposite sign on the third axis.
        u[2] += u[2] < 0 ? -length : length;
        const double scale = std::sqrt(2 / Dot(u, u));
        for (double& value : u)
            value *= scale;
    }
    // Multiplies by the mirror from the left, ReflectRows from the right. A mirror is its own
    // inverse, so the same call also undoes it.
    void ReflectColumns(Matrix33* a) const
    {
        for (int j = 0; j < 3; ++j)
        {
            const double s = u[0] * a->m[0][j] + u[1] * a->m[1][j] + u[2] * a->m[2][j];
            for (int i = 0; i < 3; ++i)
                a->m[i][j] -= u[i] * s;
        }
    }
    void ReflectRows(Matrix33* a) const
    {
        for (auto& row : a->m)
        {
            const double s = Dot(u, row);
            for (int j = 0; j < 3; ++j)
                row[j] -= u[j] * s;
        }
    }
};

// The orthogonal factor of a matrix of rank 1 or 0.
Matrix33 CompleteRank1(Matrix33 a)
{
    const int column = FindLargestColumn(a);
    if (column < 0)
        return Identity33;
    const double v[3] = { a.m[0][column], a.m[1][column], a.m[2][column] };
    const Reflector columns(v);
    // At rank 1 all columns are parallel, so this leaves only row 2, and the row mirror then
    // leaves only element [2][2].
    columns.ReflectColumns(&a);
    const Reflector rows(a.m[2]);
    rows.ReflectRows(&a);
    // The factor of that single element is its sign; the other two axes are free and stay as they
    // are. The mirrors then carry the result back to the original frame.
    Matrix33 q = Identity33;
    if (a.m[2][2] < 0)
        q.m[2][2] = -1;
    columns.ReflectColumns(&q);
    rows.ReflectRows(&q);
    return q;
}

// The orthogonal factor of a matrix of rank 2 or less.
Matrix33 CompleteRank2(Matrix33 a, const Matrix33& adjointTranspose)
{
    const int column = FindLargestColumn(adjointTranspose);
    if (column < 0)
        return CompleteRank1(a);
    // At rank 2 the columns of the cofactor matrix are perpendicular to the columns of a. Turning
    // that direction onto the third axis empties row 2 of a.
    const double v[3] = { adjointTranspose.m[0][column], adjointTranspose.m[1][column],
                          adjointTranspose.m[2][column] };
    const Reflector columns(v);
    columns.ReflectColumns(&a);
    // The normal of the two remaining rows goes onto the third axis in the same way, which empties
    // column 2.
    double normal[3];
    Cross(a.m[0], a.m[1], normal);
    const Reflector rows(normal);
    rows.ReflectRows(&a);

    // What is left is a 2x2 matrix: its nearest rotation or mirror.
    const double w = a.m[0][0], x = a.m[0][1], y = a.m[1][0], z = a.m[1][1];
    // The sign of the 2x2 determinant chooses between rotation and mirror. With w = 2, z = -3 and
    // x = y = 0 it is -1, so c = -5, s = 0, d = 5 and the 2x2 part of q is diagonal (1, -1).
    const double mirror = w * z > x * y ? 1 : -1;
    const double c = z + mirror * w;
    const double s = y - mirror * x;
    const double d = std::sqrt(c * c + s * s);
    Matrix33 q = { { { mirror * c / d, -mirror * s / d, 0 }, { s / d, c / d, 0 }, { 0, 0, 1 } } };
    columns.ReflectColumns(&q);
    rows.ReflectRows(&q);
    return q;
}

// a = rotation * stretch, the stretch symmetric. The rotation may mirror.
void DecomposePolar(const Matrix33& a, Matrix33* rotation, Matrix33* stretch)
{
    // The iteration runs on the transpose, so k ends as the inverse of the rotation and can
    // multiply a directly below.
    Matrix33 k = Transpose(a);
    // Newton's iteration: k is averaged with its inverse transposed until the step is below a
    // millionth of k's own size. The starting values only let the first pass in.
    for (double change = 1, size = 0; change > size * 1e-6;)
    {
        const Matrix33 adjointTranspose = AdjointTranspose(k);
        const double determinant = Dot(k.m[0], adjointTranspose.m[0]);
        // There is no inverse to average with, so the factor is built directly and the loop ends.
        if (determinant == 0)
        {
            k = CompleteRank2(k, adjointTranspose);
            break;
        }
        // Gamma balances the size of k against that of its inverse, to converge in fewer steps.
        // For k = 2I the cofactors are 4I and the determinant 8, so gamma = sqrt(2 / 8) = 0.5 and
        // the next k is 0.5 + 0.5 = 1 on the diagonal, in one step.
        const double gamma = std::sqrt(std::sqrt(OneNorm(adjointTranspose) * InfinityNorm(adjointTranspose) /
                                                 (OneNorm(k) * InfinityNorm(k))) /
                                       std::fabs(determinant));
        Matrix33 difference;
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
            {
                const double next =
                    gamma * 0.5 * k.m[i][j] + 0.5 / (gamma * determinant) * adjointTranspose.m[i][j];
                difference.m[i][j] = next - k.m[i][j];
                k.m[i][j] = next;
            }
        change = OneNorm(difference);
        size = OneNorm(k);
    }
    *rotation = Transpose(k);
    const Matrix33 product = Multiply(k, a);
    // The product is symmetric but for rounding; averaging it with its transpose makes it exactly
    // so, and DecomposeSpectral reads just one element of each mirrored pair.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            stretch->m[i][j] = 0.5 * (product.m[i][j] + product.m[j][i]);
}

// s = axes * diagonal(scale) * axes', by Jacobi rotations.
void DecomposeSpectral(const Matrix33& s, Matrix33* axes, double* scale)
{
    *axes = Identity33;
    double offDiagonal[3]; // by the index that the element leaves out
    for (int i = 0; i < 3; ++i)
    {
        scale[i] = s.m[i][i];
        offDiagonal[i] = s.m[(i + 1) % 3][(i + 2) % 3];
    }
    for (int sweep = 0; sweep < 20; ++sweep)
    {
        // The elements are compared with exact zero: each rotation sets one to zero and shrinks
        // what is left, until the rest underflows or the sweeps run out.
        if (std::fabs(offDiagonal[0]) + std::fabs(offDiagonal[1]) + std::fabs(offDiagonal[2]) == 0)
            break;
        for (int i = 2; i >= 0; --i)
        {
            const int p = (i + 1) % 3;
            const int q = (i + 2) % 3;
            const double off = offDiagonal[i];
            if (off == 0)
                continue;
            const double h = scale[q] - scale[p];
            double tangent;
            // What is left after some sweeps can be too small for a float, even beside an h of 0.
            if (h != 0 &&
                static_cast<float>(std::fabs(h) + 100 * std::fabs(off)) == static_cast<float>(std::fabs(h)))
                tangent = off / h;
            else
            {
                // The smaller of the two angles that clear the element. With equal diagonals of 2
                // and an off of 1, theta is 0 and the tangent 1, a turn of 45 degrees, which gives
                // the factors 1 and 3. copysign keeps the tangent at 1 or -1 there, where a plain
                // sign of 0 would give none.
                const double theta = 0.5 * h / off;
                tangent = std::copysign(1 / (std::fabs(theta) + std::sqrt(theta * theta + 1)), theta);
            }
            const double cosine = 1 / std::sqrt(tangent * tangent + 1);
            const double sine = tangent * cosine;
            const double tau = sine / (cosine + 1);
            // Turns a pair by the angle: a becomes cosine * a - sine * b, b becomes cosine * b +
            // sine * a. The form with tau adds a small correction to the old value, which loses
            // less to rounding.
            const auto rotate = [=](double* a, double* b)
            {
                const double first = *a;
                *a -= sine * (*b + tau * first);
                *b += sine * (first - tau * *b);
            };
            scale[p] -= tangent * off;
            scale[q] += tangent * off;
            offDiagonal[i] = 0;
            // The order is swapped because the elements are indexed by what they leave out:
            // offDiagonal[q] is the one joining i and p, offDiagonal[p] the one joining i and q.
            rotate(&offDiagonal[q], &offDiagonal[p]);
            // The columns of axes take the same turn, so column i stays the axis of scale[i].
            // Starting from the identity, they remain a proper rotation.
            for (auto& row : axes->m)
                rotate(&row[p], &row[q]);
        }
    }
}

// The quaternion of a rotation in column form.
Quat GetQuat(const Matrix33& rotation)
{
    // Matrix44 holds the transposed, row-vector form, hence the swapped indices below.
    Matrix44 rows = MatrixIdentity;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            rows.m[i][j] = static_cast<float>(rotation.m[j][i]);
    Quat out;
    QuatFromMatrix(rows, &out);
    return out;
}

// The axes of a stretch can be named and turned in 24 ways; this takes the way whose rotation is nearest to
// none, and the scale factors with it. Axes of equal scale are free to turn as well.
Quat TurnToIdentity(const Quat& rotation, float* scale)
{
    const float r = std::sqrt(0.5f);
    const Quat ways[] = {
        { 0, 0, 0, 1 },           { 1, 0, 0, 0 },           { 0, 1, 0, 0 },
        { 0, 0, 1, 0 },           { r, 0, 0, r },           { -r, 0, 0, r },
        { 0, r, 0, r },           { 0, -r, 0, r },          { 0, 0, r, r },
        { 0, 0, -r, r },          { r, r, 0, 0 },           { r, -r, 0, 0 },
        { r, 0, r, 0 },           { r, 0, -r, 0 },          { 0, r, r, 0 },
        { 0, r, -r, 0 },          { .5f, .5f, .5f, .5f },   { .5f, .5f, -.5f, .5f },
        { .5f, -.5f, .5f, .5f },  { .5f, -.5f, -.5f, .5f }, { -.5f, .5f, .5f, .5f },
        { -.5f, .5f, -.5f, .5f }, { -.5f, -.5f, .5f, .5f }, { -.5f, -.5f, -.5f, .5f },
    };

    // The index of the factor that differs from two equal ones, or -1 when all three differ. Three
    // equal factors give 0 and leave just below, since any axes fit them.
    const int distinct = scale[1] == scale[2] ? 0 : scale[2] == scale[0] ? 1 : scale[0] == scale[1] ? 2 : -1;
    if (distinct >= 0 && scale[0] == scale[1] && scale[1] == scale[2])
        return QuatIdentity;

    const Quat* best = &ways[0];
    Quat bestTurn = QuatIdentity;
    float bestW = 0;
    for (const Quat& way : ways)
    {
        const Quat around = QuatMultiply(rotation, way);
        Quat turn = QuatIdentity;
        float w = std::fabs(around.w);
        if (distinct >= 0)
        {
            // The turn about the distinct axis that makes w largest.
            const float part = distinct == 0 ? around.x : distinct == 1 ? around.y : around.z;
            // With around.w = 0.6 and part = 0.8, w becomes 1: the turn cancels the rotation
            // entirely. When both are 0, the turn stays at identity rather than dividing by 0.
            w = std::hypot(around.w, part);
            if (w > 0)
            {
                const float s = -part / w;
                turn = { distinct == 0 ? s : 0, distinct == 1 ? s : 0, distinct == 2 ? s : 0, around.w / w };
            }
        }
        // A larger w means a smaller angle. The margin lets the earlier way win a tie, so rounding
        // does not decide between equals.
        if (w > bestW + 1e-6f)
        {
            best = &way;
            bestTurn = turn;
            bestW = w;
        }
    }

    Matrix44 permutation;
    MatrixFromQuat(&permutation, *best);
    // Each row of the permutation has one element of 1 or -1, which tells where its factor comes
    // from; the sign of an axis does not matter to a scale. A quarter turn about x takes (1, 2, 3)
    // to (1, 3, 2). bestTurn needs no such step, as it mixes only axes of equal scale.
    const float old[3] = { scale[0], scale[1], scale[2] };
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if (std::fabs(permutation.m[i][j]) > 0.5f)
                scale[i] = old[j];

    const Quat out = QuatMultiply(*best, QuatMultiply(bestTurn, rotation));
    return out.w < 0 ? Quat{ -out.x, -out.y, -out.z, -out.w } : out;
}
}

void DecomposeMatrix(const Matrix44& matrix, AffineParts* out)
{
    Matrix33 a;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            a.m[i][j] = matrix.m[j][i];

    Matrix33 rotation;
    Matrix33 stretch;
    DecomposePolar(a, &rotation, &stretch);
    double normal[3];
    Cross(rotation.m[0], rotation.m[1], normal);
    // A negative triple product means that the factor mirrors. Negating all nine elements flips
    // the determinant in three dimensions, and m_sign keeps the flip: diagonal (-1, 1, 1) becomes
    // sign -1 with a half turn about x, and the scale factors stay 1.
    out->m_sign = 1;
    if (Dot(normal, rotation.m[2]) < 0)
    {
        out->m_sign = -1;
        for (auto& row : rotation.m)
            for (double& value : row)
                value = -value;
    }
    out->m_rotation = GetQuat(rotation);

    Matrix33 axes;
    double factors[3];
    DecomposeSpectral(stretch, &axes, factors);
    float scale[3] = { static_cast<float>(factors[0]), static_cast<float>(factors[1]),
                       static_cast<float>(factors[2]) };
    out->m_stretchRotation = TurnToIdentity(GetQuat(axes), scale);

    const Vec3 translation = matrix.GetTranslation();
    out->m_translation = ToVec4(translation);
    out->m_scale = { scale[0], scale[1], scale[2], 0 };
}
