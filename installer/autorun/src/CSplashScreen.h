#pragma once

#include "appkit/Dialog.h"
#include "installer/InstallerConfig.h"
#include "installer/Language.h"
#include "installer/PictureControl.h"

// The disc's menu: install or play, and what else the disc offers.
class CSplashScreen : public Dialog
{
public:
    enum EndCode
    {
        EndInstall = 100,
        EndDone = 101, // the game was started, or the user has had enough
    };

    // All of these must outlive the menu.
    CSplashScreen(const LanguageChoice& language, InstallerPaths& paths, InstallerConfig& config,
                  bool isInstalled, const ProductInfo& product);

    // EndInstall, or any other code: there is nothing to do.
    int RunModal();

protected:
    bool OnInitDialog() override;
    bool OnCommand(int id, int notification) override;

private:
    void ShowButton(int id, UINT message, bool isShown);
    std::wstring FindSupportPage() const;
    void OpenDiscFile(const std::wstring& path);

    const LanguageChoice& m_language;
    InstallerPaths& m_paths;
    InstallerConfig& m_config;
    const bool m_isInstalled;
    const ProductInfo& m_product;
    const std::wstring m_supportPage; // empty: none
    PictureControl m_picture;
};

// Starts the installed game.
void PlayGame(const ProductInfo& product);
