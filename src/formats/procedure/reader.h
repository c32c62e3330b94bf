#pragma once

#include "formats/procedure/steprows.h"
#include "platform/result.h"
#include "records/procedures/rows.h"
#include "records/procedures/stepparam.h"

#include <vector>

namespace formats {

// A procedure, XML or binary, as 129 fixed rows and 129 text rows. Row 0 is the header.
class TReadProcFile
{
public:
    // A missing file, and content that is of neither form, give an empty reader; a file that can't be read
    // and malformed XML give a failure. Zero bytes in an XML file become blanks, in the file too if it can
    // be written.
    static Result<TReadProcFile> fromFile(const QString &path,
                                          ProcedureVariant variant = ProcedureVariant::Standard);
    static Result<TReadProcFile> fromBytes(QByteArray content,
                                           ProcedureVariant variant = ProcedureVariant::Standard);

    // Hands out the next fixed row, the header first; false behind the last step.
    bool Read000(records::StepParam &TestStep);
    QString Read000Desc() const { return ProcArrayStr[0].Listing; }

    // Without the header row, whatever the form.
    int stepCount() const { return IsWB000Format ? std::max(Count - 1, 0) : Count; }

    int Count = 0; // XML: the steps; binary: the records, header included
    int CurrentStep = -1;
    QString Description;
    quint16 WBV1 = 0, WBV2 = 0, WBV3 = 0, WBV4 = 0;
    qint32 FileFormatVersion = 0;
    bool IsWB000Format = true; // false for XML
    std::vector<records::StepParam> ProcArray = std::vector<records::StepParam>(records::maxProcedureRows);
    std::vector<StepParamStr> ProcArrayStr = std::vector<StepParamStr>(records::maxProcedureRows);
};

// The description from the first 1000 bytes of a procedure file; empty when there is none to be had.
QString ReadProcDescFast(const QString &path);

} // namespace formats
