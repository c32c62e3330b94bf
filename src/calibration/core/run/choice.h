#pragma once

#include "calibration/core/run/run.h"

// What the tab "Calibrate" says is to be calibrated.
namespace calibration {

inline constexpr char noModeChosen[] = "Choose Charge, Discharge or both.";

RunPlan planOf(const CalibrateOptions &options); // without its channels

struct ChosenChannels {
    std::vector<int> channels;
    QString leftOut; // a sentence for each that can't be calibrated now
};
ChosenChannels calibratable(const Session &session, const std::vector<int> &channels);
// Of a list such as "1-4,9" or "all". Fails when none is left.
Result<ChosenChannels> chooseChannels(const Session &session, const QString &list);

// Of the type, directions and ranges in the plan, as far as the channels have them.
std::vector<Target> chosenTargets(const Tester &tester, const RunPlan &plan,
                                  const std::vector<int> &channels);
// As new constants. External controllers have no defaults.
void setDefaults(Session &session, const std::vector<Target> &targets);

// When a single direction is calibrated, the other one can have the same constants. Asks once the channels
// are chosen: where the other one would lose constants of its own, Enter says No.
void AskCopyCalToOtherMode(Run &run, Take<bool> take);

} // namespace calibration
