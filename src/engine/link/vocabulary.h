#pragma once

#include "platform/oneof.h"
#include "records/channelstate.h"
#include "records/numbers.h"
#include "records/vocabulary.h"

#include <QString>

// The names that procedures, screens and reports use for the boards' codes. Blanks are part of a name.
namespace engine::link {

using records::stepTypeNames;

inline constexpr std::array<QStringView, 5> limitModeNames = {u"        ", u"Current ", u"Voltage ",
                                                              u" Power  ", u" Resis  "};

using records::Mode;
using records::modeOf;

using platform::isOneOf;

constexpr bool isCharging(Mode mode)
{
    return isOneOf(mode, Mode::Charge, Mode::PulseCharge, Mode::ScanCharge);
}

// Includes the modes without a current that the boards measure on the discharge side.
constexpr bool isDischarging(Mode mode)
{
    using enum Mode;
    return isOneOf(mode, Discharge, Rest, End, PulseDischarge, ScanDischarge, Suspended, EndOfProcedure);
}

// Whether the board runs a step, or waits in one.
constexpr bool runs(Mode mode)
{
    using enum Mode;
    return !isOneOf(mode, Idle, Problem, Suspended, EndOfProcedure);
}

struct StateLook {
    QStringView name;
    records::Color textColor = 0;
    records::Color backColor = 0;
};

// A value that is no state has no name and is black on white.
StateLook stateLook(records::ChannelState state);

// The display text of the reason for which a data point was taken, a step ended or a channel stopped.
QString ChannelEndTypeText(unsigned code);

// -1 unless `name` is exactly one of stepTypeNames.
int StepTypeCode(QStringView name);

} // namespace engine::link
