/*
 * Turns text messages from the editor into changes of named data. A value is first taken apart
 * into a Value by TakeWord and ParseValue, where the z axis is turned, and only then written: by
 * SetAttribute to an attribute of an existing node, or by AddAttribute to a new one.
 * OnValueMessage passes the changed node round to the managers. OnCreateMessage fills an editor
 * node of LevelMgr and then has it made, and OnDeleteMessage goes straight to the entities.
 */
#include "LevelMgr/LiveEdit.h"

#include "AI/SquadMgr.h"
#include "Base/CommsMessageData.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityMgr.h"
#include "GameDB/NamedData.h"
#include "LevelMgr/LevelMgr.h"
#include "PathMgr/PathMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "Spells/SpellsMgr.h"

#include <cstdio>
#include <cstring>
#include <string_view>

namespace
{
constexpr std::size_t NameSize = 64;  // with the NUL
constexpr std::size_t TextSize = 260; // the same
constexpr char Blanks[] = " \t\r\n";

// Takes the next word off the text, empty at its end. False when the word is too long.
template<std::size_t Size>
bool TakeWord(const char*& text, char (&word)[Size])
{
    text += strspn(text, Blanks);
    const std::size_t length = strcspn(text, Blanks);
    // One place is kept for the NUL: a buffer of 64 takes words of up to 63 characters. The word
    // is left unwritten when it does not fit.
    if (length >= Size)
        return false;
    memcpy(word, text, length);
    word[length] = 0;
    text += length;
    return true;
}

struct Value
{
    NamedDataType m_type;
    std::int32_t m_int; // also bools and colours
    Quat m_floats;      // as many as the type has
    char m_text[TextSize];

    Vec3 GetVector() const { return { m_floats.x, m_floats.y, m_floats.z }; }
};

std::int32_t PackColour(const Quat& rgba)
{
    // The fraction is cut off and the low byte kept. Red 255, green 128, blue 0 and alpha 255 give
    // 0xFFFF8000, with alpha on top.
    const auto toByte = [](float part) { return static_cast<std::uint32_t>(static_cast<int>(part)) & 0xFF; };
    return static_cast<std::int32_t>(toByte(rgba.w) << 24 | toByte(rgba.x) << 16 | toByte(rgba.y) << 8 |
                                     toByte(rgba.z));
}

// False for a type that is not known, and for a value that is not of its type.
bool ParseValue(std::string_view type, std::string_view attribute, const char* text, Value* out)
{
    *out = {};
    Quat& floats = out->m_floats;
    // Tried for every type; the types made of numbers then ask whether enough of them were read.
    const int floatCount = sscanf(text, "%f, %f, %f, %f", &floats.x, &floats.y, &floats.z, &floats.w);
    // Sets the type before it compares, so the last call made decides m_type. The chain below
    // stops at its first hit and thereby keeps the right one. Only the beginning is compared:
    // "vector3" is a vector as well.
    const auto is = [&](std::string_view name, NamedDataType storedAs)
    {
        out->m_type = storedAs;
        return type.starts_with(name);
    };
    if (is("int", NAMED_DATA_INT))
        return sscanf(text, "%d", &out->m_int) == 1;
    if (is("float", NAMED_DATA_FLOAT))
        return floatCount >= 1;
    if (is("color", NAMED_DATA_INT))
    {
        out->m_int = PackColour(floats);
        return floatCount == 4;
    }
    if (is("vector", NAMED_DATA_VECTOR))
    {
        // Scales have no direction and keep their sign. For Position, "1, 0, 5" becomes 1, 0, -5.
        if (!attribute.starts_with("Scale"))
            floats.z = -floats.z;
        return floatCount >= 3;
    }
    if (is("angle", NAMED_DATA_QUATERNION))
    {
        floats.z = -floats.z;
        return floatCount == 4;
    }
    const bool isWord = is("bool", NAMED_DATA_BOOL) || is("ref", NAMED_DATA_NAME) ||
                        is("name", NAMED_DATA_NAME) || is("string", NAMED_DATA_STRING);
    if (!isWord || !TakeWord(text, out->m_text))
        return false;
    // Any word but "true", in small letters, counts as false.
    out->m_int = strcmp(out->m_text, "true") == 0;
    return true;
}

void SetAttribute(NamedData* node, const char* attribute, const Value& value)
{
    switch (value.m_type)
    {
    case NAMED_DATA_INT:
        return node->SetInt(attribute, value.m_int);
    case NAMED_DATA_FLOAT:
        return node->SetFloat(attribute, value.m_floats.x);
    case NAMED_DATA_VECTOR:
        return node->SetVector(attribute, value.GetVector());
    case NAMED_DATA_QUATERNION:
        return node->SetQuaternion(attribute, value.m_floats);
    case NAMED_DATA_NAME:
        // Longer names are ignored and the attribute keeps its old value.
        if (strlen(value.m_text) < NameSize)
            node->SetString(attribute, value.m_text);
        return;
    default:
        return; // strings name files, which are not loaded again
    }
}

// The packs' files are named from the folder of the exported art.
const char* SkipArtFolder(const char* path)
{
    constexpr std::string_view Folder = "$(project)/export/art/";
    // "$(project)/export/art/a/b.tex" becomes "a/b.tex"; other paths stay as they are.
    return std::string_view(path).starts_with(Folder) ? path + Folder.size() : path;
}

// What finds no room is left out.
void AddAttribute(NamedData* node, const char* attribute, const Value& value)
{
    const NamedDataHeader& header = *node->m_pHeader;
    // The header's room is fixed when the node is made, so each addition is preceded by a look at
    // what is left. Vectors and quaternions need a place in their own pool besides the element.
    if (header.m_freeElements == 0)
        return;
    switch (value.m_type)
    {
    case NAMED_DATA_BOOL:
        return node->AddBool(attribute, value.m_int != 0);
    case NAMED_DATA_INT:
        return node->AddInt(attribute, value.m_int);
    case NAMED_DATA_FLOAT:
        return node->AddFloat(attribute, value.m_floats.x);
    case NAMED_DATA_VECTOR:
        if (header.m_freeVectors > 0)
            node->AddVector(attribute, value.GetVector());
        return;
    case NAMED_DATA_QUATERNION:
        if (header.m_freeQuaternions > 0)
            node->AddQuaternion(attribute, value.m_floats);
        return;
    case NAMED_DATA_NAME:
        return node->AddString(attribute, value.m_text);
    default:
        return node->AddText(attribute, SkipArtFolder(value.m_text));
    }
}

void AddAttributes(const CommsMessageData& message, NamedData* node)
{
    CommsField field;
    for (int position = 0; message.NextField(&position, &field);)
    {
        const char* text = field.GetText();
        char type[NameSize];
        Value value;
        // TakeWord moves text past the type, so ParseValue sees the value alone: of "vector 1, 0,
        // 5" it gets " 1, 0, 5". A field that cannot be read is skipped and the others are still
        // added.
        if (text && TakeWord(text, type) && ParseValue(type, field.m_pName, text, &value))
            AddAttribute(node, field.m_pName, value);
    }
}
}

NamedData* LiveEdit::SetValue(const CommsMessageData& message)
{
    const char* text = message.GetString("Value");
    char type[NameSize], name[NameSize], attribute[NameSize];
    Value value;
    // The whole message is read before a node is looked up, so a bad one leaves no half change.
    // The test for remaining text is needed because TakeWord would accept an empty word as a
    // string or name. Bools cannot be changed this way.
    if (!text || !TakeWord(text, type) || !TakeWord(text, name) || !TakeWord(text, attribute) ||
        !text[strspn(text, Blanks)] || !ParseValue(type, attribute, text, &value) ||
        value.m_type == NAMED_DATA_BOOL)
        return nullptr;
    NamedData* node = LevelMgr::FindActiveNamedData(name);
    if (node)
        SetAttribute(node, attribute, value);
    return node;
}

void LiveEdit::OnValueMessage(const CommsMessageData& message, void*)
{
    NamedData* node = SetValue(message);
    if (!node)
        return;
    // Everyone is told about the node, even if the attribute was missing or its value not taken
    // over, since SetValue does not report that.
    CameraMgr::BroadcastLiveformUpdate(node);
    EntityMgr::LiveEdit(node);
    PathMgr::OnLiveEditAll(node);
    PlayerMgr::OnLiveEdit(node);
    SpellsMgr::OnLiveEdit(node);
    SquadMgr::Broadcast(node);
    RegionMgr::OnLiveEditAll(node);
}

void LiveEdit::OnCreateMessage(const CommsMessageData& message, void*)
{
    NamedData* node = LevelMgr::AddEditorNode();
    if (!node)
        return;
    // The attributes must be in place first, because "Creation" among them decides whether
    // anything is made at once.
    AddAttributes(message, node);
    LevelMgr::CreateIfImmediate(node);
}

void LiveEdit::OnDeleteMessage(const CommsMessageData& message, void*)
{
    int position = 0;
    CommsField first;
    // Only the entity is addressed; the node data it was made from is not touched here.
    if (message.NextField(&position, &first) && first.GetText())
        EntityMgr::DeleteByName(first.GetText());
}
