#pragma once

#include <QString>

#include <array>

namespace datastore {

// What the MD column, the filter and find call a record's kind of step.
enum class StepCode : quint8 { C, D, R, EC, ED, PC, PD, SBw, SBr, DIG, SC, SD, WFC, WFD, FRA, ACR, S, O, P };
inline constexpr std::array<QStringView, size_t(StepCode::P) + 1> stepCodeTexts = {
    u"C",  u"D",  u"R",   u"EC",  u"ED",  u"PC",  u"PD", u"SBw", u"SBr", u"DIG",
    u"SC", u"SD", u"WFC", u"WFD", u"FRA", u"ACR", u"S",  u"O",   u"P"};

constexpr QStringView StepCodeText(StepCode code)
{
    return stepCodeTexts[size_t(code)];
}

// What is kept of every data point: enough for the usual columns and for all that filter and find can ask.
struct Record {
    double DPtTime, TestTime, StepTime, Capacity, Energy, Current, Voltage;
    quint32 RecNum;
    qint32 CycleNumProc, HalfCycleNum;
    quint32 subLevel; // among the store's texts
    quint16 StepNum;
    quint8 Mode, EndCode, Range;
    StepCode shownMode;
    StepCode code; // the same, but that an NG file's "FRA" is "WFD" here
    char MainMode; // "C", "D", "R" or "E"; see TTimeData

    qint64 countedCycle() const { return (qint64(HalfCycleNum) - 1) / 2 + 1; }
    qint64 cycle() const { return CycleNumProc != 0 ? CycleNumProc : countedCycle(); }
    double current(bool withSign) const;
};
static_assert(sizeof(Record) == 80, "A file of millions of records is held in memory");

} // namespace datastore
