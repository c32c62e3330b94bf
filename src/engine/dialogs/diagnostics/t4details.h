#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

#include <QStringList>

// System types 4 and 5: follows the capacitor banks and start sequences every half second, and writes the T4
// log of the chosen channel. It goes on while the window is closed.
namespace engine::dialogs {

inline constexpr int startProgressEnd = 50;

struct T4Details {
    int channel = 0;
    bool LogT4Data = false;
    std::vector<int> ProgressValues; // for each channel
    quint8 LastSTFLAG = 0;
    QStringList startSteps;
    std::function<void()> ticked; // for the window
};

Unit &t4DetailsUnit();
T4Details &t4Details();

void StartT4Details();
// Takes the switch of the log from Debug.ini.
void chooseT4Channel(int channel);

const records::TAuxBlockSettings &auxBlockOf(int channel);
QStringList auxBlockFields();
QStringList auxBlockValues(int channel);
double capacitorVoltage(int channel);

// Adds the chosen channel's step to startSteps when it is a new one, and says so.
bool noteStartStep();

} // namespace engine::dialogs
