#pragma once

// A value that eases to its latest target, which may come while it is still on its way to those before.
class EasedValue
{
public:
    void Reset(float value);
    void SetTarget(float now, float value, float duration);
    float Evaluate(float now);
    float Get() const { return m_output; } // as it was last evaluated

private:
    static constexpr int KeyCount = 3;

    struct Key
    {
        float m_value = 0;
        float m_start = 0;
        float m_duration = 0;
        bool m_done = true;

        float EaseFrom(float from, float now);
    };

    Key m_keys[KeyCount];
    int m_newest = 0;
    float m_output = 0;
};
