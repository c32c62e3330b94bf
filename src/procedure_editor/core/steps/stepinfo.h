#pragma once

#include "procedure_editor/core/vocabulary/codes.h"

#include <QString>

#include <array>

// A step as the editor holds it. Every record starts out empty: `slot = {}` clears it.
namespace editor {

inline constexpr int limitSlots = 4, shownLimits = 3;
inline constexpr int endSlots = 24, shownEnds = 16;
inline constexpr int reportSlots = 8;

// What a value slot holds: one of these, or the unit letter that was typed behind the number.
using ValueMarker = char16_t;
inline constexpr ValueMarker noValue = 0;
inline constexpr ValueMarker rejectedValue = 1; // the text as typed is in the slot's Err... field
inline constexpr ValueMarker plainValue = u' ';
inline constexpr ValueMarker tildeValue = u'~'; // stands in front of a set point

inline constexpr int noGoto = -1;

// What a GOTO is for. Its number doesn't tell where an "End" was written over, or is still to come.
enum class GotoAim : quint8 {
    Shown, // the step to which it leads
    Step,  // the same, of a copied GOTO, or where an "End" has been written over that step
    Next,  // to go on, from the step directly before the "End"
    End,   // to end the test
};

struct TValue {
    QString StringValue;
    float Value = 0;
    quint16 BitValue = 0;
    quint16 BitMask = 0; // the bits that don't matter
    bool operator==(const TValue &) const = default;
};

struct LimitSlot {
    LimitKind Limit = LimitKind::None;
    float LimitValue = 0;
    QString LimitSValue; // the formula, or the text of a waveform's CAN limit
    QString ErrLimitValue;
    ValueMarker LimitParam = noValue;
    quint16 LimitAuxSMB = 0;
    bool operator==(const LimitSlot &) const = default;
};

struct EndSlot {
    EndKind EndType = noEnd;
    QString EndTypeStr; // the signal of a CAN end
    Oper EndOp = Oper::None;
    TValue EndValue;
    bool ChanSafetyEnds = false; // in step 1 only
    QString ErrEndValue;
    quint16 EndAuxSMB = 0;
    float EndDtime = 0;
    ValueMarker EndParam = noValue;
    int EndGoto = noGoto; // the number in the cell, less one: a step's index or a tray action
    QString ErrGoto;
    // Both until a number is typed; see movedgotos.h.
    GotoAim aim = GotoAim::Shown;
    bool isJump = false; // though it leads to the next step now, as after a deletion

    void clearValue();
    void leadTo(int step);
    bool operator==(const EndSlot &) const = default;
};

struct ReportSlot {
    ReportKind RptType = ReportKind::None;
    TValue RptValue;
    QString ErrRptValue;
    quint16 RptAux = 0;
    ValueMarker RptParam = noValue;
    bool operator==(const ReportSlot &) const = default;
};

// Zeros in a step that has no options; the others are "Y" or "N".
struct StepOptions {
    char StepRange = 0; // "1" to "4", or "A" for automatic
    char Option1 = 0;   // inhibit step time reset
    char Option2 = 0;   // inhibit Ah and Wh reset
    char Option3 = 0;   // count Ah and Wh down
    char Option4 = 0;   // show scope trace

    QString text() const; // "4NNN"
    static StepOptions fromText(QStringView text);
    bool operator==(const StepOptions &) const = default;
};

struct TStepInfo {
    StepKind StepType = StepKind::None;
    ModeKind StepMode = ModeKind::None;
    TValue ModeValue;
    QString ErrModeValue;
    ValueMarker ModeParam = noValue;
    std::array<LimitSlot, limitSlots> Limits;
    std::array<EndSlot, endSlots> Ends;
    std::array<ReportSlot, reportSlots> Reports;
    StepOptions Options;
    bool ManPulseMode = false;
    bool MultiLevelPulseStep = false; // one level between the Do and the Loop of a pulse
    QString StepNote;
    QString Misc; // the name of the step's file
    bool operator==(const TStepInfo &) const = default;
};

// 0, or the code of what is wrong with the cell.
using ErrorMark = quint8;

struct TStepError {
    ErrorMark TypeErr = 0, ModeErr = 0, ModeValueErr = 0;
    std::array<ErrorMark, limitSlots> LimitTypeErr{}, LimitValueErr{};
    std::array<ErrorMark, endSlots> EndTypeErr{}, EndOpErr{}, EndValueErr{}, GotoErr{};
    std::array<ErrorMark, reportSlots> RptTypeErr{}, RptValueErr{};
    ErrorMark OptionErr = 0;
    bool operator==(const TStepError &) const = default;
};

// Always records::maxProcedureSteps of each.
using Steps = std::vector<TStepInfo>;
using StepErrors = std::vector<TStepError>;

} // namespace editor
