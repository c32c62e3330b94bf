/*
 * Holds the lists that give a procedure's code texts their numbers, and declares the two lookups.
 * A number is the position in its list, so entries can't be moved or removed without changing the
 * meaning of stored data. The comment behind a row of entries is the index of its first one.
 */
#pragma once

#include <QStringView>

#include <array>
#include <span>

// The numbers of a procedure's code texts: each is its index in one of these lists.
namespace formats::ng {

// Fills the numbers that have no text, which keeps the later entries in place. codeOf reports this
// text as malformed although the lists contain it.
inline constexpr QStringView noCode = u"XXXXXXXXXX";

// clang-format off
inline constexpr std::array<QStringView, 42> stepTypes = {
    u"None", u"Charge", u"Dischrge", u"AdvCycle", u"Rest", // 0
    u"Pause", u"", u"End", u"Ext Chg", u"Ext Dis", // 5
    u"Do 1", u"Do 2", u"Do 3", u"Do 4", u"Loop 1", // 10
    u"Loop 2", u"Loop 3", u"Loop 4", u"AMLP", u"Pls Chg", // 15
    u"Pls Dis", u"I/O Out", u"YYYYYYYYYY", u"Scan", noCode, // 20
    u"ZodeZaro", noCode, u"AC Imp", u"AC Imp C", noCode, // 25
    u"EndOnCyc", u"SubRout", u"EnvChmbr", u"FRA", noCode, // 30
    u"Chg Func", u"Dis Func", u"Cell Bal", noCode, noCode, // 35
    noCode, u"SMB Chg", // 40
};

// The lists aren't interchangeable: "Voltage" is 1 here and in limitTypes, but 5 in endTypes and
// reportTypes.
inline constexpr std::array<QStringView, 8> modes = {
    u"Current", u"Voltage", u"Power", u"Resis", u"Kmode", // 0
    u"EXTERNAL", u"Cells", noCode, // 5
};

inline constexpr std::array<QStringView, 11> limitTypes = {
    u"Current", u"Voltage", u"Power", u"Resis", noCode, // 0
    noCode, noCode, u"CAN", u"RptCnt", u"SupprCnt", // 5
    u"SMBVolt", // 10
};

// The array size must match the entries: too many don't compile, while too few leave empty texts
// at the end.
inline constexpr std::array<QStringView, 44> endTypes = {
    u"None", u"StepTime", u"TestTime", u"CycleNum", u"Current", // 0
    u"Voltage", u"Power", u"Resist", u"Amp Hour", u"Watt Hr", // 5
    u"HC AHr", u"HC WHr", noCode, noCode, noCode, // 10
    noCode, u"LHC Ahr", u"LHC Whr", noCode, u"Loop Cnt", // 15
    u"I/O : In", noCode, noCode, noCode, noCode, // 20
    noCode, noCode, noCode, noCode, u"PulseLow", // 25
    u"Aux Volt", u"Themocpl", u"T_NTC", u"T_PTC", u"Pressure", // 30
    u"DegreesC", u"RelHum%", u"EVDigOut", u"EVProced", u"User Def", // 35
    u"Sample T", u"Finish T", u"Toleranc", u"EVRamp", // 40
};

// Shares many texts with endTypes under other numbers: "Loop Cnt" is 12 here and 19 there.
inline constexpr std::array<QStringView, 31> reportTypes = {
    u"None", u"StepTime", noCode, noCode, u"Current", // 0
    u"Voltage", noCode, noCode, u"Amp Hour", u"Watt Hr", // 5
    u"No Rpt", u"I/O : In", u"Loop Cnt", noCode, noCode, // 10
    noCode, noCode, noCode, noCode, noCode, // 15
    u"Aux Volt", u"Themocpl", u"T_NTC", u"T_PTC", u"Pressure", // 20
    u"SetVar", u"Send CAN", u"SendMail", u"Set SMB", u"SMB Ext", // 25
    u"Set EVT", // 30
};
// clang-format on

inline constexpr qint32 absent = -1;
// Both results are negative, so they can't be mistaken for an index.
inline constexpr qint32 malformed = -2;

// `absent` for a blank text, `malformed` for one that isn't in the list.
qint32 codeOf(std::span<const QStringView> list, QStringView text);

// 1 "=", 2 ">=", 3 "<=", 4 "+", 5 "-", 6 "<pk", 7 ">vy", 8 "+d1", 9 "-d1", 10 ">*", 11 "<*", 12 "+d2",
// 13 "-d2", 14 ">d1", 15 "<d1", 16 ":"; anything else counts as "=".
qint32 operatorCode(QStringView text);

} // namespace formats::ng
