#pragma once

#include "formats/procedure/ngsteps.h"
#include "formats/procedure/steprows.h"
#include "platform/result.h"
#include "records/procedures/rows.h"

#include <vector>

namespace formats::ng {

// The procedure of an NG data file, as 129 numeric rows and 129 text rows; row 0 carries the description.
// It searches for tags instead of parsing XML, so whatever is missing or damaged merely stays unset.
class TReadProcFile
{
public:
    static Result<TReadProcFile> fromFile(const QString &path); // empty for a missing file
    static TReadProcFile fromBytes(const QByteArray &content);  // empty for what is no XML procedure

    // Clears the copies of step 1's channel safety ends in numeric rows 2 to StepCount - 1.
    // False when step 1 has none.
    bool RemoveChanSafetyEnds();

    int StepCount = 0;
    QString Description;
    quint16 WBV1 = 0, WBV2 = 0, WBV3 = 0, WBV4 = 0;
    qint32 FileFormatVersion = 0;
    std::vector<TProcStep> ProcArray = std::vector<TProcStep>(records::maxProcedureRows);
    std::vector<StepParamStr> ProcArrayStr = std::vector<StepParamStr>(records::maxProcedureRows);
};

} // namespace formats::ng
