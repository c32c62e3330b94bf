#pragma once

#include <QString>

#include <array>

namespace engine::link {

// By the type code of an end or report condition. Blanks are part of a name.
inline constexpr std::array<QStringView, 57> endTypeNames = {
    u"  None  ", u"StepTime", u"TestTime", u"CycleNum", u"Current ", u"Voltage ", u" Power  ", u" Resist ",
    u"Amp Hour", u"Watt Hr ", u" HC AHr ", u" HC WHr ", u"Prev Ahr", u"Prev Whr", u"HC1 AHr ", u"HC1 WHr ",
    u"LHC Ahr ", u"LHC Whr ", u"External", u"Loop Cnt", u" No Rpt ", u"PulseLow", u"Volt/hr ", u"AHr Prev",
    u" HC AHr ", u"HC Time ", u"Delta I ", u"-Delta V", u" mA/hr  ", u"Aux Volt", u"Themocpl", u"Thermstr",
    u"Pressure", u"Temp_SMB", u" Therm_T", u"DegreesC", u"NoIniRec", u"I/O : In", u"Current ", u"Reps    ",
    u"SMB Val ", u"Imp     ", u"CAN     ", u"User Def", u" SetVar ", u"RelHum% ", u"Send CAN", u"Max Rate",
    u"SendMail", u"EVDigOut", u"EVProced", u"Set SMB ", u"SMB Ext ", u"Sample T", u"Finish T", u"Toleranc",
    u"Set EVT "};

// A step that ends by one of them, or a data point, has this plus the type code as its reason (RF2). Behind
// these reasons come those of the boards' own safeties, from 189 on: "Safety Capacity".
inline constexpr int firstEndCode = 128;
static_assert(firstEndCode + endTypeNames.size() <= 189);

// -1 unless `name` is exactly one of them; of two equal names the first counts.
int EndTypeCode(QStringView name);

} // namespace engine::link
