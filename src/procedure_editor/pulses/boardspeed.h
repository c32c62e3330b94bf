#pragma once

#include "procedure_editor/core/steps/pulseslots.h"
#include "records/forward.h"

#include <QStringList>

// How fast a controller board is, and what that means for the timing of a pulse.
namespace editor {

inline constexpr int twoLevels = 2, mostLevels = 16;

struct BoardSpeedChoice {
    QString name;
    double speedMs = 10;
    int channels = 0;         // a board that runs just so many has a speed of its own
    bool isHighSpeed = false; // its pulses have the multi-level form
    bool isGsm = false;
    bool offersModes = false;
    bool offersFormulas = false;
    QStringList rules;
};

// The choices of the standard system.
enum StandardChoice { HighSpeed, Gsm, FourChannels, EightChannels };

// Of this system. One that offers none has a single one without a name.
std::vector<BoardSpeedChoice> boardSpeedChoices();

// From Brd.cfg, one for each controller board; zeros for what can't be read.
std::vector<records::BrdTypeStruct> readBoards();

struct PulseTiming {
    qint64 tickUs = 0;
    qint64 highUs = 0;
    qint64 periodUs = 0;
};

pulse::Mode GetPulseMode(PulseTiming timing, bool isGsm);
bool isHighTimeOffTick(PulseTiming timing);
bool isPeriodOffTick(PulseTiming timing);

StandardChoice choiceForMode(pulse::Mode mode);
// For a pulse that was stored without its tick.
StandardChoice choiceForPeriod(pulse::Mode mode, qint64 periodUs);

} // namespace editor
