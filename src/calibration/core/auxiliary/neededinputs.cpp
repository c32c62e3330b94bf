/*
 * Finds out which channels depend on an auxiliary input, from the limits in the channels'
 * parameters and from the pairs of channel and input in AuxAssignment.dat. Inputs are numbered
 * from 1 over all boards in both. One function refuses a calibration that would disturb a test,
 * the other lists the channels that record an input.
 */
#include "calibration/core/auxiliary/neededinputs.h"

#include "records/channel.h"
#include "records/devices/auxassignment.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"

#include <map>

namespace calibration {
namespace {

using Entry = records::AuxAssignmentEntry;

// Reads to the end of the file, as the number of entries isn't known beforehand.
Result<void> forAssignments(const Tester &tester, const std::function<void(const Entry &)> &take)
{
    return formats::readRecords<Entry>(tester.paths().inSystem("AuxAssignment.dat"),
                                       std::numeric_limits<int>::max(),
                                       [&](int, const Entry &entry) { take(entry); });
}

// The channels whose tests need an input, by the input's number.
Result<std::map<int, int>> neededInputs(const Tester &tester)
{
    std::map<int, int> needed;
    // The file may name channels that the tester no longer has, so their presence is checked
    // first. emplace keeps the first channel noted for an input, and that is the one the message
    // names.
    const auto note = [&](int channel, int input) {
        if (tester.PosData.has(channel) && tester.mayHoldTest(channel))
            needed.emplace(input, channel);
    };
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        for (const int input : records::inputsOfLimits(tester.ChParms[channel]))
            note(channel, input);
    }
    // Tables that can't be read make the whole result a failure. An incomplete map would let an
    // input pass that a test needs.
    return tester.ChParms.checkReadable()
        .and_then([&] {
            return forAssignments(tester, [&](const Entry &entry) { note(entry.channel, entry.input); });
        })
        .map([&] { return needed; });
}

} // namespace

Result<void> checkNotNeeded(const Tester &tester, AuxPanel place, const std::vector<int> &inputs)
{
    return neededInputs(tester).and_then([&](const std::map<int, int> &needed) -> Result<void> {
        for (const int input : inputs) {
            // Turns the place into the number that the map uses. Input 3 of panel 2 on board 1,
            // all from 0, becomes (auxPanelsPerBoard + 2) * auxInputsPerPanel + 4.
            const int panel = place.board * records::auxPanelsPerBoard + place.panel;
            const auto found = needed.find(panel * records::auxInputsPerPanel + input + 1);
            if (found != needed.end())
                return failure(QString("Channel %1 holds a test that needs position %2 of panel %3 as it is. "
                                       "End it in the tester program first.")
                                   .arg(tester.shownNumber(found->second))
                                   .arg(input + 1)
                                   .arg(place.panel + 1));
        }
        return {};
    });
}

// Lists channels in the order of the file, whether or not they hold a test. Inputs that only guard
// a channel by a limit aren't among them.
Result<std::vector<qint64>> channelsRecording(const Tester &tester, int input)
{
    std::vector<qint64> channels;
    return forAssignments(tester,
                          [&](const Entry &entry) {
                              if (entry.input == input)
                                  channels.push_back(tester.shownNumber(entry.channel));
                          })
        .map([&] { return channels; });
}

} // namespace calibration
