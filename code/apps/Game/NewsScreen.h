#pragma once

class NewsScreen
{
public:
    static void Open(bool magazine);
    static void Update();
    static void Close();
};

class RadioScreen
{
public:
    static void Open();
    static void Update();
    static void Close();
};
