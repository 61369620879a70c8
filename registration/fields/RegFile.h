#pragma once

#include "registration/fields/FieldList.h"

#include <deque>
#include <string>

// The wizard's folder among the user's application data, made when it is missing. Empty when there is no such
// place.
std::wstring GetDataFolder();

// What the user entered, kept between runs in one file for all products that use the wizard: the main list,
// and for each product a list of its header fields and registered items. Passwords are neither written nor
// read.
class RegFile
{
public:
    // A file in the data folder, created empty when it is missing.
    explicit RegFile(const std::wstring& fileName);

    const std::wstring& GetPath() const { return m_path; }

    // Stops at the first record that is damaged.
    void ReadExistingFields();

    // False when the file holds, or may hold, more than ReadExistingFields has understood.
    bool IsWhollyRead() const { return m_readResult == ReadResult::Whole; }

    // Does nothing (false) when the file has gone, is read-only, or could not be read before: what it holds
    // is then unknown and would be lost. One that was read in part is kept under another name.
    bool Write();

    FieldList& GetMainList() { return m_mainList; }

    // The list of a product, new when there is none yet; the product becomes the current one. The reference
    // lasts as long as the object.
    FieldList& GetPrefsList(FourCharCode manufacturer, FourCharCode product);
    int CountProductLists() const { return static_cast<int>(m_productLists.size()); }

    void MergeIntoMain(const FieldList& list) { m_mainList.Merge(list); }

    // Merges the list into that of the product it names by MFGR and PROD; nothing when it names none.
    void StoreFields(const FieldList& list);

    // Whether the product that used the file last is the current one.
    bool IsSameProduct() const { return m_lastProduct == m_currentProduct; }

private:
    enum class ReadResult
    {
        Whole,
        Partial,
        Failed
    };

    bool SetFileAside() const;

    std::wstring m_path;
    ReadResult m_readResult = ReadResult::Whole;
    FieldList m_mainList;
    std::deque<FieldList> m_productLists;
    FourCharCode m_lastProduct;
    FourCharCode m_currentProduct;
};

// Replaces a file in the data folder by this text, in UTF-16. The name begins with a backslash.
bool WritePrefFile(const std::wstring& name, const std::wstring& text);
