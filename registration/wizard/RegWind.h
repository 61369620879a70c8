#pragma once

#include "appkit/Dialog.h"
#include "registration/controls/DisplaySettings.h"
#include "registration/controls/GVWind.h"
#include "registration/fields/FieldList.h"
#include "registration/fields/GVCommandLineInfo.h"
#include "registration/fields/GVStrStream.h"
#include "registration/fields/LangCode.h"
#include "registration/fields/RegFile.h"
#include "registration/fields/RegNumberMaker.h"
#include "registration/fields/RegStatus.h"
#include "registration/wizard/Reminder.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

struct GVStringList;
class GVRegPage;
class MethodPage;
class PageScriptBuilder;

// What the page script says about the registration. The wizard reads each value when it comes to it, so a
// later line of the script replaces an earlier one.
struct RegSettings
{
    enum class UpdateCheck
    {
        Never,
        AskFirst,
        Always
    };

    // When the wizard removes itself, and what goes with it.
    enum Cleanup : unsigned
    {
        AfterSending = 1,
        AfterRefusal = 2,
        WithDataFile = 8
    };

    FourCharCode m_successPage;     // after sending; "QUIT" ends the program, "????" is the last page
    int m_defaultCancelCommand = 0; // of the Escape key and the close box; 0: none
    std::wstring m_webSite;         // to register on the web
    std::wstring m_redirectUrl;     // of the file that names the registration server
    std::wstring m_backupMethod;    // a method code such as ";EMR", offered when another method failed
    std::wstring m_mailRecipient;
    bool m_usesMailClient = true; // else a registration by e-mail is saved to a file
    FieldCode m_fieldCode;
    FourCharCode m_productNameTag = "PRNM"; // the field that names the product in the registry
    int m_reminderDays = 14;
    int m_reminderDialog = 0;                              // the cancel dialog's template; 0: the usual one
    std::wstring m_reminderTitle = L"<PRNM> Registration"; // of the shortcut
    UpdateCheck m_updateCheck = UpdateCheck::Never;
    unsigned m_cleanup = 0;
};

// The wizard window. It shows the pages of the page script one at a time, carries the fields from page to
// page and carries out the commands of all buttons. Window thread only.
class RegWind : public Dialog, public GVWind
{
public:
    static constexpr unsigned StoresNothing = 0x200; // neither reads nor writes the data file
    static constexpr unsigned IsTopmost = 0x10000;
    static constexpr unsigned StaysHidden = 0x20000;
    static constexpr unsigned IsSizeInside = 0x400000; // the script gives the size without the frame

    // Reads what follows the keyword WIND. The builder must outlive the window.
    RegWind(GVStrStream& stream, PageScriptBuilder& builder);
    ~RegWind() override;

    // For the page script ---------------------------------------------------------------------------------

    RegSettings m_settings;

    // For a page that has no controls yet. False: the run of this script must end at once. There are too many
    // pages, or a newer script, stored by an earlier update, has taken its place; the page is gone then.
    bool AddPage(GVRegPage& page);

    // Indexes of the pages to begin with; for a reminder and for fields of another program 0 means the normal
    // one.
    void SetStartPages(int normal, int reminder, int external);

    // The field that receives the registration number.
    void SetNumberTag(FourCharCode tag) { m_numberTag = tag; }

    // Keeps what the user enters in another file of the data folder, and takes the presets from there.
    void UseDataFile(const std::wstring& fileName);

    // Whether another program has given the fields of this registration.
    void SetHasExternalFields(bool hasExternalFields) { m_hasExternalFields = hasExternalFields; }

    // Replaces the references to fields in all items.
    void SubstituteList(GVStringList& list) const;

    // The tags of the fields that come first on a printed form.
    void SetOutputOrder(const GVStringList& tags);

    // The fields that tell product and versions. Called at the end of every run, and before GETREGISTRY reads
    // from the product's own key.
    void SetVersionHeaders() { ::SetVersionHeaders(GetListByKind(Headers)); }

    // Opens the registry key of the product that the fields name. Without a name nothing happens.
    void SetupProductKey();

    // Tells the user, also of what a script asks in vain.
    void ShowMessage(const std::wstring& text);

    // Called at the end of a whole script: the user's word from earlier runs, as far as it holds over what
    // the script and the command line have just set.
    void KeepStoredEntries();

    // A whole script has come to its end, not one that it includes nor a piece of one.
    virtual void ScriptFinished() { ShowPage(0); }

    // Changes to the language of the user's Windows once no message waits. Only the first call counts.
    void RequestUserLanguage();

    // Fields ----------------------------------------------------------------------------------------------

    // By the numbers that page scripts use. A field's current value is that of the Alternatives, else of the
    // Headers, else of the SetFields. What has stood on a page before the user takes the place of a header
    // with the same tag: his word holds over the command line's and the script's.
    enum ListKind
    {
        SetFields,    // the values of all pages and of the script
        Headers,      // product, manufacturer, versions, language
        Presets,      // what controls start with
        Alternatives, // what is sent for a text that the user sees: "CA" for "Canada"
        Blanks,       // what is sent for an empty field
        External,     // instructions of the program that gave the fields
        Derived       // texts with references that become fields when they are sent
    };
    FieldList& GetListByKind(ListKind kind) { return m_lists[kind]; }

    // A list of the page script; null when there is none.
    const GVStringList* FindList(const std::wstring& name) const;

    // The current value, also of a control on the current page. Collects that page's fields first, and so
    // changes the lists.
    std::wstring GetFieldValue(FourCharCode tag);

    // Whether the user has unticked the box with this tag, now or in an earlier run. The script's rules and
    // initial values then leave it so, until he ticks it or logs in to an account that says otherwise.
    bool IsRefused(FourCharCode tag) const;

    // Changes the value in the lists that have the field.
    void SetFieldValue(FourCharCode tag, const std::wstring& text);

    // Empties the control and, when asked, takes the field out of all lists.
    void ClearField(FourCharCode tag, bool isRemoved);

    // Fields that are set are not checked.
    void SetFlagField(FourCharCode tag, bool isSet);

    void EnableConstraint(const std::wstring& name, bool isRequired);

    // The text with the values of its references: to fields, such as "<EMAL>", and to "<$APP.currentyear>"
    // and the like, which ":raw" behind the name keeps from being URL-encoded. Passwords count as empty:
    // servers have a say in such texts, and the result may leave the program. A text with a reference has the
    // current page's fields collected first, as GetFieldValue does.
    std::wstring SubstituteText(const std::wstring& text, bool isUrlEncoded) override;

    // The same with the passwords, for a text that is compared and then forgotten.
    std::wstring SubstituteForComparison(const std::wstring& text);

    // As SubstituteText, for references to fields only, with the values that have been collected so far.
    void SubstituteFieldsInPlace(std::wstring& text, bool isUrlEncoded) const;

    // Pages -----------------------------------------------------------------------------------------------

    // Carries out the switches of the command line. False: the program is to end without a window.
    bool StartUp(const GVCommandLineInfo& commandLine);

    // Shows the window with its start page, or with a page behind the first.
    void ChooseFirstPage(int index = -1);

    // Leaves the current page, checking it when it goes forward, and shows the page nearest to the index.
    void ShowPage(int index, bool isChecked = true);

    // The first page when none has the tag.
    void GoToPageByTag(FourCharCode tag, bool isChecked = true);

    // Collects the values of the current page. False when there is no page, or when a check fails.
    bool SavePage(bool isChecked);

    // These four delete all pages: never call them while a control is at work, but from a message.
    void ClearPages();
    void ReloadLanguage(LangCode language); // shows the same page again
    void RunUpdatedScript(GVStrStream& script);
    bool TryUpdate(const std::wstring& script); // false: it has no pages, and those from before are back

    // Runs a piece of script against the current page.
    void RunScriptText(const std::wstring& text);

    // Carries out what the server sends after a registration by modem: SETF puts the text into the control
    // with the tag, SHOF and HIDF show and hide it, NSCR and PSCR turn the page, TCMD is a piece of script.
    // It may also send commands that mean nothing to the wizard.
    void ApplyRemoteCommand(FourCharCode command, FourCharCode tag, const std::wstring& text);

    // Hears from all controls and carries out the commands of buttons.
    void Notify(GVWind& sender, int code, LPARAM argument) override;
    void OnBoxClicked(FourCharCode tag, bool isTicked) override;

protected:
    bool OnInitDialog() override { return false; } // no focus before there is a page
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    bool OnCommand(int id, int notification) override;

    // Takes out what is not to be sent: the base the fields that are not checked.
    virtual void ExcludeFields(FieldList& list) const;

    GVRegPage* CurrentPage() const; // null before one is shown
    GVRegPage* FirstPage() const { return m_pages.empty() ? nullptr : m_pages.front(); }

    // The current values of all fields, as far as they have been collected.
    FieldList MergedFields() const;

    // Sets a field to what an account says of the user: it counts as entered by him.
    void StoreField(FourCharCode tag, const std::wstring& value);

    // Brings the texts of the object and those inside it up to date that have references.
    void RefreshSubstitutedTexts(GVWind& object);

private:
    static constexpr FourCharCode LanguageTag = "-Lng"; // of the list of languages

    // A change of language deletes the pages, so it waits for a message of its own.
    static constexpr UINT LanguageChosenMessage = WM_USER + 50;
    static constexpr UINT UserLanguageMessage = WM_USER + 51;

    bool OnFirstPage();
    void FindProductList();
    bool LoadUpdatedScript();
    void CheckForUpdates();
    bool RunMode(int mode);
    void SaveDataFile();

    int GetPageCount() const { return static_cast<int>(m_pages.size()); }
    std::optional<int> FindPage(FourCharCode tag) const;
    void PushListToPage(const FieldList& list, bool isFirstVisit);
    void SetChildValue(FourCharCode tag, const std::wstring& text, bool isFirstVisit);
    bool CollectValues(GVWind& object, FieldList& list, bool isChecked);
    void EnterField(const Field& field);
    void ShowErrorPage(FourCharCode target);
    void FollowPageRule();
    void ShowNextPage();
    void GoToBoundPage(GVWind& sender);
    void OnLanguageChosen();
    void StoreRegNumber();

    bool SendRegistration(const std::wstring& methodCode = {});
    bool SendByModem();
    bool SendByEmail();
    bool SendByXmlRpc();
    bool PrintForm(bool isMailForm);
    bool PrintMailForm() { return PrintForm(true); }
    bool PrintFaxForm() { return PrintForm(false); }

    FieldList GetProductFields() const;
    FieldList GatherSendFields() const;
    void CompleteFields(FieldList& fields) const;
    void AddOutputOrderFields(FieldList& list) const;

    void HandleRegCommand(const std::wstring& answer);
    void ShowSuccessPage();
    void OpenThankYouPage();
    void SetRegStatus(wchar_t letter);
    void OnRegistered();
    void WritePrivatePrefFile(const std::vector<std::wstring>& tags) const;

    ReminderShortcut GetReminder() const;
    bool OnCancelRegistration(bool isReminderOnly);
    void Uninstall();

    void Quit();
    static void OpenAddress(const std::wstring& address);
    void SetTopmost(bool isTopmost);

    PageScriptBuilder& m_builder;
    PageBackground m_background;

    std::vector<GVRegPage*> m_pages; // children
    MethodPage* m_pMethodPage = nullptr;
    int m_currentPage = -1;
    int m_previousPage = -1;
    int m_normalStart = 0;
    int m_reminderStart = 0;
    int m_externalStart = 0;
    bool m_isReminderRun = false;
    bool m_hasExternalFields = false;
    bool m_hasUserLanguage = false; // or has asked for it
    bool m_hasReadUpdate = false;   // or found none
    bool m_hasCheckedForUpdates = false;
    bool m_isOpened = false; // else nothing is stored at the end

    FieldList m_lists[Derived + 1];
    FieldList m_entered;   // the tags of what the user has entered
    FieldList m_boxes;     // what he has made of check boxes, now or in an earlier run
    FieldList m_unchecked; // set by SetFlagField
    FieldList m_outputOrder;
    std::wstring m_parameterText;   // header fields of the command line, for the reminder
    wchar_t m_statusLetter = 0;     // the last one written in this run
    std::wstring m_thankYouAddress; // from the registration server
    bool m_hasServerTurnedPage = false;

    std::wstring m_dataFileName;
    std::unique_ptr<RegFile> m_pDataFile;
    FieldList* m_pProductList = nullptr; // of the data file
    bool m_isSameProduct = false;        // as the one that used the data file last

    RegNumberMaker m_numberMaker;
    FourCharCode m_numberTag;
    bool m_isNumberWanted = false;
    bool m_isNumberStored = false;
};
