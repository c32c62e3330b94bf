/*
 * Empties the session's verification results, then refills verifyData from the logs.
 */
#include "calibration/core/session.h"

namespace calibration {

QStringList Session::loadVerifications()
{
    verifyData = {};
    newConstants.clear();
    failedCalibrations.clear();
    return verifyLogs.load(verifyData);
}

} // namespace calibration
