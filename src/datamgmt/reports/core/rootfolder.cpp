/*
 * Takes the user folder of the first installation found, asking for TG before NG, and gives an
 * empty text without either.
 */
#include "datamgmt/reports/core/rootfolder.h"

#include "datamgmt/core/settings/generalsettings.h"
#include "formats/config/installation.h"

namespace datamgmt {

QString rootFolder()
{
    using enum formats::Tester;
    for (const formats::Tester tester : {TG, NG}) {
        if (const auto found = formats::findInstallation(tester))
            return asFolder(found->userFolder);
    }
    return {};
}

} // namespace datamgmt
