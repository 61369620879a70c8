#pragma once

// The issues of the newspaper or the magazine that the location has; those that were found can be read.
class NewsScreen
{
public:
    static void Open(bool magazine);
    static void Update();
    static void Close();
};

// The same for broadcasts, which are heard.
class RadioScreen
{
public:
    static void Open();
    static void Update();
    static void Close();
};
