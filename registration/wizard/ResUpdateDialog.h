#pragma once

#include "appkit/Dialog.h"
#include "registration/fields/FieldList.h"

#include <memory>

class RegWind;
class UpdateWorker;
enum class UpdateText;

// Asks the update server for a newer page script and shows how that gets on. A new script is stored, and the
// wizard goes on with it at once.
class ResUpdateDialog : public Dialog
{
public:
    // The fields name the product and its versions.
    ResUpdateDialog(RegWind& wizard, const FieldList& fields) : m_wizard(wizard), m_fields(fields) {}

    void RunModal();

protected:
    bool OnInitDialog() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void ShowProgress(UpdateText text, int percent);
    void ApplyUpdate();
    void ShowOk();

    RegWind& m_wizard;
    const FieldList m_fields;
    std::shared_ptr<UpdateWorker> m_pWorker;
};
