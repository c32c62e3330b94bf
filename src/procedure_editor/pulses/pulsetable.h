#pragma once

#include "platform/result.h"
#include "procedure_editor/pulses/boardspeed.h"
#include "records/channel.h"

#include <QPointF>

// A pulse while it is edited: the texts and choices of its dialog, and the rules between them.
namespace editor {

enum class TimeUnit { Seconds, Milliseconds, Microseconds };

struct PulseLevel {
    QString value, voltageEnd, time, options;
    QString formula; // of the first two levels; empty for none
};

inline constexpr char defaultLevelOptions[] = "4NNN";

struct PulseTable {
    StepKind PulseType = StepKind::PulseCharge;
    std::vector<PulseLevel> levels = std::vector<PulseLevel>(mostLevels);
    TimeUnit unit = TimeUnit::Milliseconds;
    int pMode = 0; // an index into pulse::controls
    pulse::Mode modeByHand = pulse::Mode::None;
    QString reportInterval, stepDuration;
    bool endsOnVoltage = false;

    std::vector<BoardSpeedChoice> choices = boardSpeedChoices();
    std::vector<records::BrdTypeStruct> boards = readBoards();
    int choiceIndex = 0;
    int boardIndex = 0;
    double BoardSpeed = 0;       // ms
    double storedSpeed = 0;      // the step's own
    bool BrdSpdChanged = false;  // the user has typed a speed, so that the step's counts before the board's
    bool HighSpeedPulse = false; // it will be stored in the multi-level form

    const BoardSpeedChoice &choice() const { return choices[size_t(choiceIndex)]; }
    void choose(int index); // the last choice, on a system that has fewer
    void typeBoardSpeed(const QString &text);
    void restoreChoice(int index); // of a stored pulse, without what it brings along

    std::span<const PulseLevel> shownLevels() const;
    std::vector<PulseLevel> filledLevels() const; // what a multi-level pulse is stored with
    double timeMs(const PulseLevel &level) const; // 0 for a text that is no number
    QString timeText(double ms, QStringView mask) const;
    PulseTiming timing() const;
    bool isTimeSuspect(int level) const;
    bool isHighTimeRounded() const; // by the board, to its whole ticks
    // With the second time still empty, the period becomes one tick.
    void completePeriod();

    // In the chosen unit.
    double PulsePeriod() const;
    std::vector<QPointF> profile(int repetitions) const;

    // The limits of the high-speed boards.
    Result<void> CheckMLP() const;
};

} // namespace editor
