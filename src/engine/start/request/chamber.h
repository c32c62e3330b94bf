#pragma once

#include "engine/base/state/arrays.h"
#include "engine/start/request/objection.h"

// Giving a test its environmental chamber.
namespace engine::start {

// On such a tester every channel has a chamber of its own, on a CAN link.
bool hasCANChambers();

struct CANChamberSettings {
    qint32 testerBaseId = 0;
    qint32 chillerBaseId = 0;
    QString profile;
};

CANChamberSettings ReadCANChamberBaseIDs();
QString inCANFolder(const QString &name);
// Enters the profile and the identifier of the channel's chamber into its row, and returns the profile's
// name.
QString nameCANChamberProfile(int channel);

// Number 0 is no chamber, and always free. `code` is that of the objection.
Checked checkChamberIsFree(int number, StartResult code);
void assignChamber(int channel, int number);

// After a resume.
void restartCANChamber(int channel);
// Has the set point sent again.
void resetChamberState(int number);

} // namespace engine::start
