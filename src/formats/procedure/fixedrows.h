#pragma once

#include "formats/procedure/steprows.h"
#include "records/fields.h"
#include "records/forward.h"

// Between the two forms of a step.
namespace formats {

// Where row 0 holds "VESK_ENG" for procedures of that mode.
inline constexpr size_t specialModeOffset = 24;

// Cut or filled up with blanks; an empty text gives zeros.
records::Text8<8> StrToA8(QStringView text);
records::Text8<16> StrToA16(QStringView text);
records::Text8<3> StrToA3(QStringView text); // "000" gives zeros too

// The name of a procedure or another file that the step calls, which may fill several fields.
QString fileNameIn(const records::StepParam &row);
// The value as tables show it: of such a name the first eight letters.
QString shownValue(const records::StepParam &row);

records::StepParam fixedHeaderRow(QStringView description, bool veskEng);
records::StepParam fixedRow(const StepParamStr &step, ProcedureVariant variant);

// The texts of a binary procedure's record. Brings the record up to date as well: old step types get
// their present names, and the value is left-aligned.
StepParamStr RowToStrings(records::StepParam &row, ProcedureVariant variant = ProcedureVariant::Standard);

} // namespace formats
