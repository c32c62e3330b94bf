#pragma once

#include "formats/procedure/steprows.h"
#include "platform/result.h"
#include "records/procedures/rows.h"

#include <vector>

namespace formats {

// Writes a procedure as XML: fill in the header fields and rows 1 to n, then call WriteDeactive.
class TWriteXMLProcFile
{
public:
    explicit TWriteXMLProcFile(QString fileName = {}, ProcedureVariant variant = ProcedureVariant::Standard);

    // The file's bytes. Characters that XML forbids, zeros above all, are left out.
    Result<QByteArray> content() const;
    // Replaces the file; after a failure it is as it was.
    Result<void> WriteDeactive() const;

    QString FileName;
    QString Description;
    // The writing program's version. One that marks a file as code-page text gives way to 1.5.0.150 where
    // a reader would change the texts because of it, and always in the engine's variant.
    quint16 WBV1 = 0, WBV2 = 0, WBV3 = 0, WBV4 = 0;
    qint32 WBVer = 0;
    bool VESK_ENG_MODE = false;
    // Row 0 is not written; the first row without a step type ends the procedure.
    std::vector<StepParamStr> ProcArrayStr = std::vector<StepParamStr>(records::maxProcedureRows);

private:
    ProcedureVariant m_variant;
};

} // namespace formats
