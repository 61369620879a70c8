#pragma once

#include "registration/transport/HubwellClient.h"
#include "registration/wizard/RegWind.h"

#include <functional>

// The maker's wizard window: before a registration the user logs in to the maker's account service, or gets a
// new account there.
class TarsielRegWind : public RegWind
{
public:
    using RegWind::RegWind;

    void ScriptFinished() override;
    void Notify(GVWind& sender, int code, LPARAM argument) override;

protected:
    void ExcludeFields(FieldList& list) const override;

private:
    void LogIn();
    void CreateAccount();
    FieldList AskService(const std::function<FieldList(HubwellClient&)>& ask, int successStatus,
                         bool canBeTakenBack);
};
