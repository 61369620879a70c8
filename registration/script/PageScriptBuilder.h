#pragma once

#include "registration/fields/FieldList.h"
#include "registration/fields/GVStrStream.h"
#include "registration/fields/LangCode.h"
#include "registration/fields/StringTables.h"
#include "registration/wizard/RegWind.h"

#include <deque>
#include <functional>
#include <memory>

struct GVFont;

// The text of the page script for a language. Without one for the language itself or for its first two
// letters it is the English one; without any the program ends.
GVStrStream OpenPageScript(LangCode language);

// Runs page scripts. They make the wizard window, its pages and the controls on them, and say all that the
// wizard shows, asks and checks.
//
// A script is a text of lines such as ">CAPTION -CAP 22 100 535 45 =CAPT:3". Everything between a keyword's
// last operand and the next '>' is passed over, and so is a word that is no keyword: CMNT begins a comment.
// Operands that are missing or wrong count as empty or 0. Window thread only.
class PageScriptBuilder
{
public:
    // Makes the wizard window from what follows the keyword WIND. Without a factory it is a plain RegWind.
    using WizardFactory =
        std::function<std::unique_ptr<RegWind>(GVStrStream& stream, PageScriptBuilder& builder)>;
    void SetWizardFactory(WizardFactory factory) { m_wizardFactory = std::move(factory); }

    // Header fields for GETCOMMANDLINEHEADERS. They must outlive the builder.
    void SetCommandLineFields(const FieldList& fields) { m_pCommandLineFields = &fields; }

    // Runs a script to its end. Afterwards the wizard hears of it (RegWind::ScriptFinished), unless this is a
    // piece of script that adds to the present pages.
    void Run(GVStrStream& stream, bool isPiece = false);

    // Forgets the script's lists and string tables, then runs the one of another language. The caller has
    // cleared the wizard's pages.
    void Reload(LangCode language);
    void Clear();

    // Where the next run puts its controls; null: on the wizard window. Returns the page before.
    GVRegPage* SetCurrentPage(GVRegPage* page);

    // The first list with this name; null when there is none.
    GVStringList* FindList(const std::wstring& name);

    // Null before WIND. It belongs to the builder and goes before all else in it.
    RegWind* GetWizard() const { return m_pWizard.get(); }

private:
    void Execute(const std::wstring& keyword, GVStrStream& stream);
    bool AddPage(const std::wstring& keyword, GVStrStream& stream);
    void EndGroup();
    void ReadIniList(GVStrStream& stream);
    void Include(const std::wstring& fileName);

    WizardFactory m_wizardFactory;
    const FieldList* m_pCommandLineFields = nullptr;
    std::deque<GVStringList> m_lists;
    GVWind* m_pParent = nullptr; // of the next control: a page, a group on it, or the wizard window
    const GVFont* m_pFont = nullptr;
    int m_includeDepth = 0;
    std::unique_ptr<RegWind> m_pWizard; // last: it uses the lists until its end
};
