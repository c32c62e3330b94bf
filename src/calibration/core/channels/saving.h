#pragma once

#include "calibration/core/channels/specifications.h"
#include "calibration/core/link/commands.h"

// "Set" and "Reset": into the files first, and then to the boards.
namespace calibration {

// Of a list that a person types, such as "1-4,9" or "all".
Result<std::vector<int>> channelsIn(const Tester &tester, const QString &list);

// Why the channels' settings can't be changed now; the first reason counts. A privileged operator can change
// those of all channels without a test.
struct SetRights {
    bool hasController = true, isPrivileged = false;
    std::optional<int> shown; // the channel whose values they get
};
Result<void> checkSet(const Tester &tester, const std::vector<int> &channels, SetRights rights = {});

// Those of the channels that would get another full scale, such as "channels 9 to 16". Empty without any.
// The one on which the values were typed counts by what was typed: "Set" also evens out its lower ranges.
QString rescaledBy(const Specifications &specs, const Tester &tester, const std::vector<int> &channels);

// What to tell of those that have no temperature sensor yet and would get that of the typed values. Empty
// without any.
QString tellOfSharedSensor(const Specifications &specs, const Tester &tester,
                           const std::vector<int> &channels);

// Each other channel than the one on which they were typed keeps its own temperature sensor.
Result<void> storeSpecifications(Tester &tester, const std::vector<int> &channels,
                                 const Specifications &specs);
Result<void> resetChannel(Tester &tester, int channel);

// Stores the images too. Without a link only that.
void downloadCalConstants(const Tester &tester, Commands &commands, const std::vector<int> &channels,
                          const Commands::Done &done);

} // namespace calibration
