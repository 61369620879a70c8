#pragma once

#include "ceFrontEnd/BmpFont.h"
#include "ceFrontEnd/CeObject.h"

#include <cstdint>

struct CeButton;
struct CeGameLink;
struct CeMovie;
struct CePackage;

// What the player did, as navigation links ask for it.
enum CeInputCode : std::int32_t
{
    CE_INPUT_UP = 1, // once for each push
    CE_INPUT_DOWN = 2,
    CE_INPUT_LEFT = 3,
    CE_INPUT_RIGHT = 4,
    CE_INPUT_HOLD_UP = 5, // once, and after 300 ms in every frame
    CE_INPUT_HOLD_DOWN = 6,
    CE_INPUT_HOLD_LEFT = 7,
    CE_INPUT_HOLD_RIGHT = 8,
    CE_INPUT_ACCEPT = 9,
    CE_INPUT_PAD_Y = 10,
    CE_INPUT_PAD_X = 11,
    CE_INPUT_BACK = 13,
    CE_INPUT_START = 14,
    CE_INPUT_HOLD_ACCEPT = 15,
    CE_INPUT_LEFT_SHOULDER = 22,
    CE_INPUT_RIGHT_SHOULDER = 25,
    CE_INPUT_LEFT_STICK = 28, // the link whose angle is nearest to the stick's
    CE_INPUT_RIGHT_STICK = 29,
    CE_INPUT_LEFT_STICK_STAY = 30, // the same, but the focus stays when the stick is let go
    CE_INPUT_RIGHT_STICK_STAY = 31,
    CE_INPUT_FIRST_EXTRA = 32, // no device of ours gives these
    CE_INPUT_LAST_EXTRA = 35,
    CE_INPUT_CODE_COUNT = 40,
};

struct CeNavLink
{
    Ptr32<CeNavLink> m_pNext;
    CeInputCode m_code;
    Ptr32<CeButton> m_pTarget; // may be null, as the movie
    Ptr32<CeMovie> m_pMovie;
    float m_angle; // for the sticks, in degrees: 0 is up, 90 right
};
static_assert(sizeof(CeNavLink) == 20);

struct CeButton : CeDrawable
{
    static constexpr std::uint32_t TiltsFirstChild = 1; // towards the pointer

    std::int32_t m_name;
    Ptr32<CeMovie> m_pShowMovie;
    Ptr32<CeMovie> m_pFocusMovie;
    Ptr32<CeMovie> m_pPressMovie;
    Ptr32<CeMovie> m_pDisabledMovie;
    std::uint32_t m_focusable;
    std::uint32_t m_flags;
    Ptr32<CeNavLink> m_pLinks;
    std::uint32_t m_shownFocusable; // what the disabled movie shows now
};
static_assert(sizeof(CeButton) == 128);

// What a text object shows, or a variable holds: the text of the id, else the pointer's, else the name's.
struct CeTextValue
{
    static constexpr std::int32_t WideText = -1; // as the id: the pointer's text is UTF-16

    std::int32_t m_word; // the name; in a variable of another type its value
    std::int32_t m_stringId;
    Ptr32<const void> m_pText;
};

struct CeText : CeDrawable
{
    CeTextValue m_text;
    std::uint32_t m_unused104;
    float m_width; // lines are wrapped at it, or squeezed into it; 0: neither
    std::uint32_t m_wraps;
    TextAlignment m_horizontal;
    TextAlignment m_vertical;
    std::int8_t m_letterSpacing; // in pixels of the font, as the next
    std::int8_t m_lineSpacing;
    std::int32_t m_fontName;
    float m_measuredWidth; // as last drawn
    float m_measuredHeight;
    Ptr32<const BmpFont> m_pFont; // chosen when first drawn
    float m_textScale;            // the font's size over the one asked for

    const NameTable& GetNames() const { return *static_cast<const NameTable*>(m_pOwner.Get()); }
};
static_assert(sizeof(CeText) == 140);

enum CeVarType : std::uint32_t
{
    CE_VAR_FLOAT,
    CE_VAR_TEXT,
    CE_VAR_BOOL,
    CE_VAR_INT,
};

// Where the game's code and a screen's movies meet.
struct CeScreenVar
{
    Ptr32<CeScreenVar> m_pNext;
    std::int32_t m_name;
    CeVarType m_type;
    CeTextValue m_value;
};
static_assert(sizeof(CeScreenVar) == 24);

struct CeScreen : CeDrawable
{
    enum Flags : std::uint32_t
    {
        INPUT_SUSPENDED = 2, // cleared by each display, as NO_INPUT
        STAYS_VISIBLE = 4,   // below a screen that takes input
        NO_INPUT = 8,
    };

    Ptr32<CeCamera> m_pCamera;
    Ptr32<CeObject> m_pCameraPlace;
    Ptr32<CeMovie> m_pShowMovie; // loops while it is shown, as the idle movie
    Ptr32<CeMovie> m_pIdleMovie;
    Ptr32<CeMovie> m_pIntroMovie;
    Ptr32<CeMovie> m_pAlternativeIntroMovie;
    Ptr32<CeMovie> m_pBackMovie;
    Ptr32<CeMovie> m_pCloseMovie; // must remove the screen itself
    Ptr32<CeButton> m_pDefaultFocus;
    std::int32_t m_name;
    Ptr32<CeButton> m_pButtons;
    Ptr32<CeDrawable> m_pSprites;
    Ptr32<CeText> m_pTexts;
    Ptr32<CeNodeSet> m_pNodeSets;
    Ptr32<CeInstance> m_pInstances;
    Ptr32<CeNamedObject> m_pNamedObjects;
    Ptr32<CeGameLink> m_pGameLinks;
    Ptr32<NameTable> m_pNames;
    Ptr32<CeScreenVar> m_pVariables;
    std::uint32_t m_flags;
    Ptr32<CeNavLink> m_pLinks;

    CePackage* GetPackage() const { return static_cast<CePackage*>(m_pOwner.Get()); }
    const char* GetName() const { return m_pNames ? m_pNames->GetText(m_name) : nullptr; }
};
static_assert(sizeof(CeScreen) == 176);
