#include "appkit/Application.h"
#include "registration/controls/GVFont.h"
#include "registration/fields/GVCommandLineInfo.h"
#include "registration/fields/LangCode.h"
#include "registration/script/PageScriptBuilder.h"
#include "registration/wizard/TarsielRegWind.h"

#include <commctrl.h>

// The registration wizard: a shortcut starts it, whose command line names the product.
class TarsielRegApp : public Application
{
protected:
    bool InitInstance() override;

private:
    FieldList m_headers; // of the command line
    GVCommandLineInfo m_commandLine{ m_headers };
    FontInstaller m_fonts;
    PageScriptBuilder m_builder; // with the wizard window
};

bool TarsielRegApp::InitInstance()
{
    const INITCOMMONCONTROLSEX allControls = { sizeof allControls, 255 };
    InitCommonControlsEx(&allControls);
    SetRegistryKey(L"Trellwick");
    m_commandLine.Parse();

    LangCode::AddMapping(LangCode(L"CHS"), LangCode(L"ZH")); // Windows' name for Simplified Chinese
    const LangCode language = m_commandLine.GetLanguage();
    SetInterfaceLanguage(language == LangCode() ? GetUserLanguage() : language);
    if (!m_fonts.InstallResourceFont(L"QUILLSANS.TTF"))
        return false;

    m_builder.SetWizardFactory([](GVStrStream& stream, PageScriptBuilder& builder)
                               { return std::make_unique<TarsielRegWind>(stream, builder); });
    m_builder.SetCommandLineFields(m_headers);
    GVStrStream script = OpenPageScript(GetInterfaceLanguage());
    m_builder.Run(script);

    RegWind* const wizard = m_builder.GetWizard();
    if (!wizard || !wizard->StartUp(m_commandLine))
        return false;
    SetMainWindow(wizard);
    wizard->ChooseFirstPage();
    return true;
}

int WINAPI WinMain(HINSTANCE, HINSTANCE, LPSTR, int)
{
    return TarsielRegApp().Run();
}
