#pragma once

#include <QStringList>

#include <optional>

namespace frontend {

// A channel's status record in engineering units. What can't be computed is absent.
struct PeekValues {
    int peekCycle = 0;
    int peekStep = 0;                                 // from 1
    std::optional<float> peekI;                       // A, without sign; only in a mode that measures it
    float peekV = 0;                                  // V
    std::optional<double> peekT;                      // the test time in s
    std::optional<float> peekMAmpHr, peekHC, peekLHC; // mAh by mass: all, this half cycle, the last
    std::optional<float> PeekMwattHr, PeekHCwatt, PeekLHCwatt; // Wh by mass, likewise
    std::optional<float> tFactor;                              // the hundredths of a second in a tick
};

// Tells of what is shown by mass, since neither captions nor axes can: they are for all channels.
inline constexpr char byMassHint[] = "Per gram if the test was started with a mass";

// Nothing when there is no such channel, or its status record is not its own.
std::optional<PeekValues> peek_values(int chanNr);
// Without that check. Both divide by a mass of 1 where none was entered.
PeekValues channelValues(int channel);

// In A, for the present mode and range. Without one, the current comes out as 0.
std::optional<float> currentFullScale(int channel);

struct AuxInput {
    int number = 0; // over all boards, from 1
    QString unit;   // three characters
};

// The inputs that are assigned to the channel, in their order.
std::vector<AuxInput> auxInputsOf(int channel);
// Of one of them; nothing while its board is lost, whose last reading may be of hours ago.
std::optional<float> auxValueOf(int channel, int index);

} // namespace frontend
