#pragma once

#include "platform/result.h"

#include <QStringList>

#include <vector>

// Which channel records which auxiliary inputs. An `input` counts from 0 over all boards: its "A Pos" less
// one.
namespace engine::dialogs {

int auxInputCount();

// In the order in which they are recorded.
std::vector<int> inputsOf(int channel);
std::vector<int> channelsListing(int input);
// For each input whether a channel lists it.
std::vector<bool> inputsInUse();
// No channel that lists it is more than available.
bool isInputIdle(int input);

// Puts them in order, by kind and then by number, and drops those without a kind. Fails, and changes nothing,
// when the channel is not available or the file can't be written.
Result<void> AssignAuxInputs(int channel, const std::vector<int> &inputs);

// Once the input is assigned: what to tell if it has the number of another one of its kind, by which
// procedures name it. Empty for the last of its kind.
QString tellOfNewNumber(int channel, int input);

QStringList auxDescriptions();
// Writes nothing when none has changed.
Result<void> storeAuxDescriptions(const QStringList &descriptions);

} // namespace engine::dialogs
