#pragma once

#include "formats/procedure/ngcodes.h"

#include <QString>

// A procedure step with its codes as numbers and its values parsed. The ...Str fields hold the trimmed texts.
namespace formats::ng {

// ValueRateMode: the unit letter that ended the number, or `absent`.
enum RateMode : qint32 {
    CurrentRate = 0,
    VoltageRate = 1,
    PowerRate = 2,
    ResistanceRate = 3,
    SmbVoltageRate = 10
};

// ValueConvertInfo: one of these, `absent` (not parsed) or `malformed`.
inline constexpr qint32 parsed = 0;
inline constexpr qint32 textOnly = 1;

struct TLimit {
    QString ModeStr;
    qint32 Mode = absent;
    QString ValueStr;
    float Value = 0;
    qint32 ValueRateMode = absent, ValueConvertInfo = absent;
};

struct TEnd {
    QString EndTypeStr;
    qint32 EndType = absent;
    QString OperStr;
    qint32 Oper = absent;
    QString ValueStr;
    qint32 AuxChan = absent;
    double FloatValueA = 0;
    double FloatValueB = 0; // the time of a delta operator
    qint32 IntValue = 0;    // a loop count
    qint32 ValueRateMode = absent, ValueConvertInfo = absent;
    qint32 GotoStep = absent;
    QString aiId; // "CAN" or empty
    bool ChanSafetyEnd = false;
};

struct TReport {
    QString ReportTypeStr;
    qint32 ReportType = absent;
    QString ValueStr;
    qint32 AuxChan = absent;
    float FloatValue = 0;
    qint32 IntValue = 0;
    qint32 ValueRateMode = absent, ValueConvertInfo = absent;
};

struct TProcStep {
    QString StepTypeStr;
    qint32 StepType = absent;
    QString ModeStr;
    qint32 Mode = absent;
    QString ValueStr;
    float Value = 0;
    qint32 ValueRateMode = absent, ValueConvertInfo = absent;
    char Range = 0;
    char Option1 = 0, Option2 = 0, Option3 = 0, Option4 = 0;
    std::array<TLimit, 4> Limits;
    std::array<TEnd, 16> Ends;
    std::array<TReport, 8> Reports;
    QString StepNote;
};

// Each turns ValueStr into numbers, as the codes beside it demand.
void ParseStepValue(TProcStep &step);
void ParseLimitValues(TProcStep &step);
void ParseEndValue(TEnd &end);
void ParseReportValue(TReport &report);

// Seconds from "h:m:s", "h:s" or "s"; a part that is no number counts as 0.
double ParseTimeText(QString text);

} // namespace formats::ng
