#pragma once

#include <array>

namespace VP6
{
// cos(k x pi / 16), in 65536ths.
constexpr int C1 = 64277, C2 = 60547, C3 = 54491, C4 = 46341, C5 = 36410, C6 = 25080, C7 = 12785;

// One pass of the inverse DCT, in 16 bits that wrap. A Value is one number or eight side by side: it has +,
// - and Times(cosine), which rounds down. The format fixes where each product is rounded. With `IsLowHalf`
// the last four inputs count as 0.
template<bool IsLowHalf, class Value>
[[gnu::always_inline]] inline std::array<Value, 8> TransformPass(const std::array<Value, 8>& inputs)
{
    const auto& [x0, x1, x2, x3, x4, x5, x6, x7] = inputs;
    Value p = x1.Times(C1), q = x1.Times(C7), r = x3.Times(C3), s = Value() - x3.Times(C5);
    Value g = x2.Times(C2), h = x2.Times(C6), e, f;
    if constexpr (IsLowHalf)
        e = f = x0.Times(C4);
    else
    {
        p = p + x7.Times(C7);
        q = q - x7.Times(C1);
        r = r + x5.Times(C5);
        s = s + x5.Times(C3);
        g = g + x6.Times(C6);
        h = h - x6.Times(C2);
        e = (x0 + x4).Times(C4);
        f = (x0 - x4).Times(C4);
    }
    const Value u = (p - r).Times(C4), w = (q - s).Times(C4);
    return { (e + g) + (p + r), (f + u) + (w + h), (f + u) - (w + h), (e - g) + (q + s),
             (e - g) - (q + s), (f - u) + (w - h), (f - u) - (w - h), (e + g) - (p + r) };
}

// Both passes, for a block that has only its DC.
constexpr short TransformDc(short coefficient, short factor)
{
    return static_cast<short>((static_cast<short>(coefficient * factor) + 15) >> 5);
}
}
