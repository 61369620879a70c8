#pragma once

// Curves are natural cubic splines through keys in ascending x. Any thread.
struct CurveKey
{
    float x;
    float y;
    float m_secondDerivative;
};
static_assert(sizeof(CurveKey) == 12);

// Fills the second derivatives. Stored curves have them already.
void Math_BuildCurve(CurveKey* keys, int count);
void Math_BuildCurve(CurveKey* keys, int count, float* scratch); // with room for so many, instead of a heap
// Goes on beyond the first and last key. With fewer than two keys, x itself.
float Math_EvalCurve(const CurveKey* keys, int count, float x);
