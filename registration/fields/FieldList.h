#pragma once

#include "registration/fields/FourCharCode.h"

#include <string>
#include <string_view>
#include <vector>

// A piece of registration data: a text under a tag.
struct Field
{
    FourCharCode m_tag;
    std::wstring m_value;

    // Takes "TAGS:value"; false, and nothing changed, when the text has not this form.
    bool SetFromText(std::wstring_view text);

    // Appends the form of modem packets: tag, ':', the value in UTF-8 and a zero byte.
    void WritePacketForm(std::string& out) const;
};

// True for the tags that the wizard keeps to itself: they begin with '-', ';', '_' or a lower-case letter.
bool IsInternalTag(FourCharCode tag);

// True for the password and its confirmation, which are never stored or sent with a registration.
bool IsPasswordTag(FourCharCode tag);

// Fields in order, each tag once. Pointers and references to fields hold until the list changes.
class FieldList
{
public:
    Field* Find(FourCharCode tag);
    const Field* Find(FourCharCode tag) const;

    // Empty when no field has the tag.
    std::wstring GetValue(FourCharCode tag) const;

    // Replaces the value in its place, or appends a new field.
    void SetField(FourCharCode tag, std::wstring_view value);
    void SetField(const Field& field) { SetField(field.m_tag, field.m_value); }

    // Sets every field of the other list, in its order.
    void Merge(const FieldList& other);

    void Remove(FourCharCode tag);
    void RemoveAll() { m_fields.clear(); }

    // Positions count from 1; the field ends at `to`. Nothing happens for a position outside the list.
    void Move(int from, int to);

    // Brings the fields that the model has into its order, before all others.
    void Reorder(const FieldList& model);

    static constexpr unsigned SkipInternal = 1; // a flag of the functions below

    // "[TAGS:Base64 of the UTF-8 value]" and the separator for each field. A carriage return as separator is
    // followed by a line feed, in the next function too.
    void WriteToStream(std::wstring& out, wchar_t separator, unsigned flags = 0) const;

    // "TAGS:value" and the separator for each field. A separator in a value becomes a blank.
    void WriteTagged(std::wstring& out, wchar_t separator, unsigned flags = 0) const;

    // Replaces the list by the fields of a modem packet's payload, up to the closing field "ZZZZ" or the
    // first field that is cut off. SkipInternal leaves out the internal tags, but not those that begin with
    // '-'.
    void ReadFromPacket(std::string_view payload, unsigned flags = 0);

    static constexpr unsigned SkipLowerCase = 1; // flags of WriteToPacket
    static constexpr unsigned SkipUnderscore = 2;

    // Appends the payload of a modem packet: every field in its packet form and the closing field.
    void WriteToPacket(std::string& payload, unsigned flags = 0) const;

    bool IsEmpty() const { return m_fields.empty(); }
    int GetCount() const { return static_cast<int>(m_fields.size()); }
    auto begin() { return m_fields.begin(); }
    auto end() { return m_fields.end(); }
    auto begin() const { return m_fields.begin(); }
    auto end() const { return m_fields.end(); }

private:
    std::vector<Field> m_fields;
};

FieldList WithoutPasswords(const FieldList& fields);

// The fields for the program that receives registrations by e-mail or on paper, which finds them between two
// marks. Internal ones are left out.
std::string MakeBase64Section(const FieldList& fields);

// One data file serves several items: "rgit" of the product list collects the first characters of the "itcd"
// of all items registered so far.
bool IsItemRegistered(const FieldList& fields, const FieldList& productList);
void MarkItemRegistered(const FieldList& fields, FieldList& productList);
