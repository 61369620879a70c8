/*
 * Fits a natural cubic spline through keys in ascending x and evaluates it at a point. Building
 * stores a second derivative in each key and evaluation combines it with the two keys around x, so
 * a moved key needs a new build first. The shorter build function just lends the other its scratch
 * array.
 */
#include "AnimMgr/Curve.h"

#include "AnimMgr/src/AnimMemory.h"

static double Quotient(double dividend, double divisor)
{
    return divisor == 0 ? 0 : dividend / divisor;
}

void Math_BuildCurve(CurveKey* keys, int count)
{
    float* scratch = AnimAlloc<float>("Math_BuildCurve::cache", count < 2 ? 0 : count, HEAP_MAIN);
    Math_BuildCurve(keys, count, scratch);
    AnimFree(scratch, HEAP_MAIN);
}

// The keys' equations form a tridiagonal system: one sweep forwards, one back.
void Math_BuildCurve(CurveKey* keys, int count, float* carried)
{
    if (count < 2)
        return;
    // With second derivatives of 0 the curve has no bend at either end. Until the backward sweep,
    // the field of the inner keys holds the sweep's factor, and carried holds its constant.
    carried[0] = 0;
    keys[0].m_secondDerivative = keys[count - 1].m_secondDerivative = 0;
    for (int i = 1; i < count - 1; ++i)
    {
        const CurveKey& before = keys[i - 1];
        const CurveKey& after = keys[i + 1];
        CurveKey& key = keys[i];
        const float span = after.x - before.x;
        const float left = key.x - before.x;
        const float right = after.x - key.x;
        const double share = Quotient(left, span);
        const double pivot = share * before.m_secondDerivative + 2;
        const double bend =
            left == 0 || right == 0 ? 0 : double(after.y - key.y) / right - double(key.y - before.y) / left;
        key.m_secondDerivative = Quotient(share - 1, pivot);
        carried[i] = right == 0 ? 0 : Quotient(Quotient(6 * bend, span) - share * carried[i - 1], pivot);
    }
    for (int i = count - 2; i >= 0; --i)
        keys[i].m_secondDerivative =
            double(keys[i].m_secondDerivative) * keys[i + 1].m_secondDerivative + carried[i];
}

float Math_EvalCurve(const CurveKey* keys, int count, float x)
{
    if (count < 2)
        return x;
    int low = 0;
    // Ends with the pair of keys around x. Outside the keys it is the first or last pair, whose
    // cubic then simply continues.
    for (int high = count - 1; high - low > 1;)
    {
        const int middle = (low + high) / 2;
        (keys[middle].x > x ? high : low) = middle;
    }
    const CurveKey& from = keys[low];
    const CurveKey& to = keys[low + 1];
    const float width = to.x - from.x;
    // Between keys (0, 0) and (10, 5) without bend, x = 4 gives a = 0.4, b = 0.6 and the result 2.
    const double a = Quotient(x - from.x, width);
    const double b = Quotient(to.x - x, width);
    const double bend = (a * a * a - a) * to.m_secondDerivative + (b * b * b - b) * from.m_secondDerivative;
    return static_cast<float>(b * from.y + a * to.y + bend * width * width / 6);
}
