#pragma once

#include <QtGlobal>

#include <initializer_list>
#include <vector>

// The six lists that a step is made from. The numbers stay inside the editor; files hold the texts of
// names.h.
namespace editor {

// clang-format off
enum class StepKind : qint8 {
    None = -1,
    Charge, Discharge, Rest, Pause, AdvanceCycle, End, ExtChg, ExtDis,
    Do1, Do2, Do3, Do4, Loop1, Loop2, Loop3, Loop4,
    SubRoutine, PulseCharge, PulseDischarge, IoOut, Chamber, EndOnCycle, Scan, AcImp, AcImpC, Fra, PRate,
    SetSmb = 29,
    ZodeZaro = 35, ExternalPulseCharge, Eda, ChgFunc, DisFunc, SetSmbExt, EmlpChg, EmlpDis, CellBalance,
    SmbCharge, Amlp, SmbRefresh,
};

enum class ModeKind : qint8 {
    None = -1,
    Current, Voltage, Power, Resistance, FileName, Bits, CurrentHigh, ResistanceHigh, Address, PulseCount,
    PowerHigh, External, Cells, Activate, Deactivate, SmbVolt,
};

enum class LimitKind : qint8 {
    None = -1,
    Current, Voltage, Power, Resistance, Can,
    ResistanceLow = 6,
    PulseMode = 8, MinorTick, BoardSpeed, // hidden: what a two-level pulse keeps in its last three limits
    CurrentLow, PowerLow, RepeatCount, SuppressionCount, SmbVolt,
};

enum class EndKind : qint8; // of endkinds.h
inline constexpr EndKind noEnd{-1};

enum class Oper : qint8 {
    None = -1,
    Equal, Plus, Minus, AtLeast, AtMost, BelowPeak, PlusD1, MinusD1, PlusD2, MinusD2, Below,
    TimesLast,     // ">*"
    AboveD1, BelowD1,
    Colon,         // of a formula
    NotApplicable,
    PulseEqual,    // of the entries that carry a pulse in a file
};

enum class ReportKind : qint8 {
    None = -1,
    NoReport, LastOnly, StepTime, Current, Voltage, AmpHour, WattHour, AuxVolt, Thermocouple, ThermocoupleT,
    Thermistor, Pressure, IoIn, LoopCount, TestTime, ReportsPerStep, PulsesPerReport, SetVariable, SendCan,
    MaxDataRate, SendEmail, SetSmb, SetSmbExt, SetEvTemp, TempNtc, TempPtc,
};
// clang-format on

// `None` is never a member.
template<typename Code>
class CodeSet
{
public:
    constexpr CodeSet() = default;
    constexpr CodeSet(std::initializer_list<Code> codes)
    {
        for (const Code code : codes)
            m_bits |= bit(code);
    }
    static constexpr CodeSet range(Code first, Code last)
    {
        return fromBits((bit(last) - bit(first)) | bit(last));
    }

    constexpr bool contains(Code code) const { return m_bits & bit(code); }
    constexpr bool empty() const { return m_bits == 0; }
    std::vector<Code> members() const // in ascending order
    {
        std::vector<Code> codes;
        for (int index = 0; index < capacity; ++index) {
            if (contains(Code(index)))
                codes.push_back(Code(index));
        }
        return codes;
    }

    constexpr CodeSet operator|(CodeSet other) const { return fromBits(m_bits | other.m_bits); }
    constexpr CodeSet operator&(CodeSet other) const { return fromBits(m_bits & other.m_bits); }
    constexpr CodeSet operator-(CodeSet other) const { return fromBits(m_bits & ~other.m_bits); }
    constexpr CodeSet operator|(Code code) const { return fromBits(m_bits | bit(code)); }
    constexpr CodeSet operator-(Code code) const { return fromBits(m_bits & ~bit(code)); }
    constexpr CodeSet &operator|=(CodeSet other) { return *this = *this | other; }
    constexpr CodeSet &operator|=(Code code) { return *this = *this | code; }
    constexpr bool operator==(const CodeSet &) const = default;

private:
    static constexpr int capacity = 64;

    static constexpr quint64 bit(Code code)
    {
        return int(code) < 0 || int(code) >= capacity ? 0 : quint64(1) << int(code);
    }
    static constexpr CodeSet fromBits(quint64 bits)
    {
        CodeSet set;
        set.m_bits = bits;
        return set;
    }

    quint64 m_bits = 0;
};

using StepKinds = CodeSet<StepKind>;
using ModeKinds = CodeSet<ModeKind>;
using LimitKinds = CodeSet<LimitKind>;
using EndKinds = CodeSet<EndKind>;
using Opers = CodeSet<Oper>;
using ReportKinds = CodeSet<ReportKind>;

inline constexpr auto doSteps = StepKinds::range(StepKind::Do1, StepKind::Do4);
inline constexpr auto loopSteps = StepKinds::range(StepKind::Loop1, StepKind::Loop4);
inline constexpr StepKinds pulseSteps{StepKind::PulseCharge, StepKind::PulseDischarge};
inline constexpr StepKinds functionSteps{StepKind::ChgFunc, StepKind::DisFunc};
inline constexpr StepKinds emlpSteps{StepKind::EmlpChg, StepKind::EmlpDis};
inline constexpr StepKinds fraSteps{StepKind::Fra, StepKind::Eda};
// Their value is the name of a file.
inline constexpr auto fileSteps =
    emlpSteps | fraSteps | StepKinds{StepKind::SubRoutine, StepKind::ZodeZaro, StepKind::Amlp};
inline constexpr auto stepsWithoutOptions =
    doSteps | loopSteps
    | StepKinds{StepKind::Pause, StepKind::AdvanceCycle, StepKind::End, StepKind::SubRoutine};

inline constexpr LimitKinds hiddenLimits{LimitKind::PulseMode, LimitKind::MinorTick, LimitKind::BoardSpeed};

// Their value begins with the number of an auxiliary input.
inline constexpr ReportKinds auxiliaryReports{ReportKind::AuxVolt,    ReportKind::Thermocouple,
                                              ReportKind::Thermistor, ReportKind::Pressure,
                                              ReportKind::TempNtc,    ReportKind::TempPtc};
// Their value is a text: a formula or what to send.
inline constexpr ReportKinds textReports{ReportKind::SetVariable, ReportKind::SendCan, ReportKind::SetSmb,
                                         ReportKind::SetSmbExt, ReportKind::SetEvTemp};
inline constexpr ReportKinds reportsWithoutValue{ReportKind::NoReport, ReportKind::LastOnly,
                                                 ReportKind::MaxDataRate, ReportKind::SendEmail};
// They compare a change over the time EndDtime.
inline constexpr auto derivativeOpers =
    Opers::range(Oper::PlusD1, Oper::MinusD2) | Opers{Oper::AboveD1, Oper::BelowD1};

} // namespace editor
