#include "engine/calibration/runs/servicecode.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/prompts/passworddlg.h"
#include "formats/config/testerid.h"
#include "records/system.h"

#include <QDate>

namespace engine::calibration {

bool isLabAsR950()
{
    return base::ReadDebugIniBool(u"ISO_Testing", u"LabAsR950", false);
}

bool offersVerification()
{
    return base::settings().SystemType == 7 || isLabAsR950();
}

bool isMonthlyServiceCode(const QString &typed)
{
    const QString head = formats::customerInitials(base::shared().paths.SysPath)
                         + QString::number(QDate::currentDate().month());
    return typed.size() > head.size() && typed.startsWith(head)
           && prompts::matchesSetting(passwords::verificationSuffix, typed.sliced(head.size()));
}

} // namespace engine::calibration
