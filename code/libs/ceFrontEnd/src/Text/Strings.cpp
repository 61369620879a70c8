// The string tables, and the tokens in their texts.
#include "Base/HashDict.h"
#include "Base/WideNameHash.h"
#include "GameSys/Input.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/src/CeFrontEndLocal.h"
#include "ceFrontEnd/src/CeStoredBlock.h"

#include <algorithm>

namespace
{
// Keeps the string tables findable, picks a text by its id, and replaces bracketed tokens in
// texts. A table is registered once its block is relocated and its texts are known to end inside
// it. A token keeps pointers to its text and no copy, so the unload of a table also clears the
// tokens that point into it. SetToken and the unload both hold the database's lock for this.
// ExpandTokens writes to one shared buffer, so its result lasts until the next call.
HashDict<BmpFontToken> s_tokens;

class Expansion
{
public:
    void Clear() { m_length = 0; }

    template<class Char>
    void Append(std::basic_string_view<Char> text)
    {
        // What exceeds MaxTextLength is cut off without a sign, which keeps m_length within the
        // buffer.
        for (const Char c : text.substr(0, BmpFontMgr::MaxTextLength - m_length))
            m_text[m_length++] = static_cast<std::make_unsigned_t<Char>>(c);
    }

    std::wstring_view Finish()
    {
        // The array's one extra element is for this terminator, so it fits a full text too.
        m_text[m_length] = 0;
        return { m_text, m_length };
    }

private:
    wchar_t m_text[BmpFontMgr::MaxTextLength + 1];
    std::size_t m_length;
} s_expansion;

// False when the text does not begin with a token that has a value.
bool ExpandFirstToken(std::wstring_view* text)
{
    const std::size_t end = text->starts_with('[') ? text->find(']') : text->npos;
    // The hash covers the brackets too, so a token's name has to be set with them.
    const BmpFontToken* const token =
        end == text->npos ? nullptr : BmpFontMgr::FindToken(NameHash(text->substr(0, end + 1)));
    if (token && token->m_pText)
        s_expansion.Append(std::wstring_view(token->m_pText));
    else if (token && token->m_pLiteral)
        s_expansion.Append(std::string_view(token->m_pLiteral));
    else
        return false;
    // The value is not scanned again, so brackets inside it stay as they are.
    text->remove_prefix(end + 1);
    return true;
}

const BmpFontStringEntry* FindEntry(const BmpStringTable& table, std::int32_t id)
{
    const std::span entries(table.m_pEntries.Get(), table.m_count);
    // Needs the entries in ascending order of m_id, compared as signed numbers.
    const auto found = std::ranges::lower_bound(entries, id, {}, &BmpFontStringEntry::m_id);
    return found != entries.end() && found->m_id == id ? &*found : nullptr;
}

void ResolveText(CeStoredBlock& block, Ptr32<wchar_t>& field)
{
    const wchar_t* const text = block.Follow(field);
    if (!text || !block.Require(field.GetAddress() % alignof(wchar_t) == 0))
        return;
    // The search for the terminator ends with the block, so a text without one is refused and not
    // read past the end.
    const std::wstring_view room(text, block.GetBytesFrom(text) / sizeof(wchar_t));
    // Marked so, its end cannot lie in a field that the load still changes.
    if (const std::size_t end = room.find(L'\0'); block.Require(end != room.npos))
        block.Mark(&room[end], sizeof(wchar_t), CeStoredBlock::WRITTEN);
}

bool Relocate(CeStoredBlock& block, BmpStringTable* table)
{
    if (!block.Claim(table) || !block.Claim(block.Follow(table->m_pEntries), table->m_count))
        return false;
    block.Protect(table->m_handle);
    for (BmpFontStringEntry& entry : std::span(table->m_pEntries.Get(), table->m_count))
    {
        ResolveText(block, entry.m_pKeyboardText);
        ResolveText(block, entry.m_pPadText);
    }
    return block.IsSound();
}

// Tokens outlive the tables.
void ForgetTextsOf(const BmpStringTable& table)
{
    // Compares addresses, not contents. A token cleared here has no literal either, so
    // ExpandTokens leaves its name in the text, brackets included.
    for (const BmpFontStringEntry& entry : std::span(table.m_pEntries.Get(), table.m_count))
        for (int i = 0; i < s_tokens.GetCount(); ++i)
            if (const wchar_t*& text = s_tokens[i].m_pText;
                text == entry.m_pKeyboardText || text == entry.m_pPadText)
                text = nullptr;
}
}

void BmpFontMgr::Init()
{
    s_tokens.Init("BmpFontMgr::StringTable", HEAP_MAIN, 32);
}

void BmpFontMgr::Shutdown()
{
    s_tokens.Clear();
}

const wchar_t* BmpFontMgr::GetText(std::uint32_t id)
{
    const BmpFontStringEntry* const entry = AskResources<BmpStringTable>(
        RESTYPE_HAL9000, [id](const BmpStringTable& table) { return FindEntry(table, id); });
    if (!entry)
        return nullptr;
    // Chosen at each call, so a change of device shows at the next one. A token set from a table
    // keeps the text of the device in use at that time.
    return Input::GetLastDevice() == InputDevice::Pad ? entry->m_pPadText : entry->m_pKeyboardText;
}

const wchar_t* BmpFontMgr::GetTextByName(const char* idName, std::uint32_t id)
{
    // A name goes before the number, and its hash is the id that the tables are searched for.
    if (idName)
        return GetText(NameHash(idName));
    return id != 0 ? GetText(id) : nullptr;
}

BmpFontToken* BmpFontMgr::FindToken(std::uint32_t hash)
{
    // The hash is the whole key, so two names with the same hash are one token.
    return s_tokens.Find(hash, hash);
}

BmpFontToken* BmpFontMgr::FindOrAddToken(std::uint32_t hash)
{
    return s_tokens.FindOrAdd(hash, hash);
}

void BmpFontMgr::SetToken(const char* tokenName, const char* text, bool useStringTable)
{
    const GameDBLock lock; // a load sets tokens too, while the loading screen expands them
    // A text that no table knows is kept as the literal itself; its memory must last as long as
    // the token uses it.
    const wchar_t* const tableText = text && *text && useStringTable ? GetText(NameHash(text)) : nullptr;
    *FindOrAddToken(NameHash(tokenName)) = { tableText, tableText ? nullptr : text };
}

std::wstring_view BmpFontMgr::ExpandTokens(std::wstring_view text)
{
    // The given text must not be a view of an earlier result, as this buffer is written while the
    // text is read.
    s_expansion.Clear();
    while (!text.empty())
    {
        if (ExpandFirstToken(&text))
            continue;
        // The search starts at 1, so a bracket that opens no known token is copied and the loop
        // moves on. With "[x [A]", "[x " is copied first, and then "[A]" is tried as a token.
        const std::wstring_view plain = text.substr(0, text.find('[', 1));
        s_expansion.Append(plain);
        text.remove_prefix(plain.size());
    }
    return s_expansion.Finish();
}

void BmpFontMgr::OnStringTableLoad(GDBResType type, const char* name, void* data, int)
{
    BmpStringTable* const table = static_cast<BmpStringTable*>(data);
    if (CeStoredBlock block(name, data); Relocate(block, table))
        GameDB::Add(&table->m_handle, type, name, table);
}

void BmpFontMgr::OnStringTableUnload(GDBResType type, const char*, void* data, int)
{
    const GameDBLock lock;
    if (GDBHandle* const handle = FindHandleOf(type, data))
    {
        // Done before the lock is released, so that no expansion under the lock meets a pointer
        // into the departing table.
        ForgetTextsOf(*static_cast<BmpStringTable*>(data));
        GameDB::Remove(handle);
    }
}
