#pragma once

#include <QString>

#include <array>

// A procedure step as texts: what the procedure readers produce and the writer consumes.
namespace formats {

struct LimitParamStr {
    QString Mode;
    QString Value;
    bool operator==(const LimitParamStr &) const = default;
};

struct EndParamStr {
    QString SType;
    QString Oper;
    QString Value;
    QString Step; // where to go when the end is met
    QString aiId; // "CAN" for an end on a CAN signal; "0" or "1" in rows made from binary records
    bool ChanSafetyEnd = false;
    bool SentToFW = false; // set by the step compiler for an end that the board evaluates
    bool operator==(const EndParamStr &) const = default;
};

struct ReportParamStr {
    QString SType;
    QString Value;
    bool operator==(const ReportParamStr &) const = default;
};

struct StepParamStr {
    QString SType;
    QString Mode;
    QString Value;
    char Range = 0;
    char Option1 = 0, Option2 = 0, Option3 = 0, Option4 = 0;
    std::array<LimitParamStr, 4> Limit;
    std::array<EndParamStr, 16> Ends; // in the order of evaluation
    std::array<ReportParamStr, 8> Report;
    QString Listing; // the step's note; in row 0 the procedure's description
    bool operator==(const StepParamStr &) const = default;
};

// The engine knows no fourth option and no "SMBVolt" limit, and keeps long EMLP file names in fixed rows.
enum class ProcedureVariant { Standard, Engine };

} // namespace formats
