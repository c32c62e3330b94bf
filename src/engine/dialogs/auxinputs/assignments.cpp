/*
 * Keeps each channel's list of auxiliary inputs, and the descriptions of the inputs, in the
 * engine's shared arrays and records. The lists hold positions counted from 1, while callers pass
 * and get inputs counted from 0, so the conversion happens here in both directions.
 * AssignAuxInputs orders a new list, stores it, and only then marks the inputs and resizes the
 * readings that go with it. The queries read the shared lists afresh at each call, so they reflect
 * an assignment as soon as it is made.
 */
#include "engine/dialogs/auxinputs/assignments.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/stores/configstores.h"
#include "engine/link/readings/auxinput.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxassignment.h"
#include "records/devices/auxiliary.h"
#include "records/holdstest.h"

namespace engine::dialogs {
namespace {

using base::arrays;
using base::isAvailable;
using link::auxinput::Place;
namespace PanelKind = records::PanelKind;

constexpr std::size_t inputsInStatus = std::extent_v<decltype(records::Taux_data::AsWords)>;

// Goes through the kinds and, within each, through the existing inputs, which sorts the list and
// also drops duplicates and inputs beyond the last board. Given 5, 2 and 0, where 0 and 5 are
// Voltage and 2 is of a later kind, the positions become 1, 6, 3 and the count for Voltage is 2.
base::TAuxAssignment ordered(const std::vector<int> &inputs)
{
    base::TAuxAssignment assignment;
    for (int kind = PanelKind::Voltage; kind <= records::panelKinds; ++kind) {
        for (int input = 0; input < auxInputCount(); ++input) {
            if (Place(input).panelParameters().Kind == kind && std::ranges::count(inputs, input) != 0) {
                ++assignment.NrInput[kind - PanelKind::Voltage];
                assignment.AbsAuxPos.push_back(quint16(input + 1));
            }
        }
    }
    return assignment;
}

// Whether a test's limits need the input. Its calibration would leave the cell unwatched meanwhile.
bool isNeededByLimits(int input)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (records::holdsTest(base::shared().positions[channel])
            && std::ranges::count(records::inputsOfLimits(base::shared().chParms[channel]), input + 1) != 0)
            return true;
    }
    return false;
}

// Only the inputs of the channel that was changed last carry a channel number.
void markInputs(int channel)
{
    // Clears the marks of all inputs first, so those the channel has just lost don't keep its
    // number.
    for (int input = 0; input < auxInputCount(); ++input)
        Place(input).parameters().Chan.Channel = 0;
    for (const int input : inputsOf(channel)) {
        records::ChanParam &marks = Place(input).parameters().Chan;
        marks.Channel = quint16(channel + 1);
        marks.PosNotUsed = marks.BoardNotUsed = 0;
    }
}

std::span<std::byte> descriptionOf(int input)
{
    return std::span(Place(input).parameters().Descriptor).first(2 * records::auxDescriptionLength);
}

} // namespace

int auxInputCount()
{
    return base::shared().auxBoards.count() * records::auxInputsPerBoard;
}

std::vector<int> inputsOf(int channel)
{
    std::vector<int> inputs;
    for (const quint16 position : arrays().auxAssignments[channel].AbsAuxPos) {
        // A position of 0 ends the list, even if others follow it.
        if (position == 0)
            break;
        inputs.push_back(position - 1);
    }
    return inputs;
}

std::vector<int> channelsListing(int input)
{
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (std::ranges::count(arrays().auxAssignments[channel].AbsAuxPos, input + 1) != 0)
            channels.push_back(channel);
    }
    return channels;
}

std::vector<bool> inputsInUse()
{
    std::vector<bool> inUse(std::size_t(auxInputCount()), false);
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        for (const int input : inputsOf(channel)) {
            // A list may name an input beyond the present boards, which would index past the end
            // of inUse.
            if (input < auxInputCount())
                inUse[std::size_t(input)] = true;
        }
    }
    return inUse;
}

bool isInputIdle(int input)
{
    // An input that no channel lists passes the first test, since all_of is true for an empty
    // list; the limits can still need it.
    return std::ranges::all_of(channelsListing(input), isAvailable) && !isNeededByLimits(input);
}

Result<void> AssignAuxInputs(int channel, const std::vector<int> &inputs)
{
    if (!isAvailable(channel))
        return failure(QString("Channel %1 is not available. Its inputs are NOT changed.")
                           .arg(base::shownNumber(channel)));
    base::TAuxAssignment &assignment = arrays().auxAssignments[channel];
    // The new list goes into the shared array before the store, which takes no argument to pass it
    // in. The old one is kept to be put back if the store fails.
    const base::TAuxAssignment before = std::exchange(assignment, ordered(inputs));
    if (const Result<void> stored = base::StoreAuxAssignment(); !stored) {
        assignment = before;
        return stored;
    }
    markInputs(channel);
    const std::size_t count = assignment.AbsAuxPos.size();
    // Makes room, filled with zeros, for the readings that don't fit into the status. If that held
    // 8 inputs, a list of 10 would need 2 more and a list of 5 none: std::min keeps the unsigned
    // difference from wrapping around.
    arrays().extendedAuxReadings[channel].assign(count - std::min(count, inputsInStatus), 0);
    return {};
}

// Must run after the assignment, as it looks the input up in the stored list. If the channel now
// lists inputs 0, 4 and 7 of one kind and 4 is the new one, the text says that input 5 is number
// 2, in place of input 8. An input that isn't listed gives an empty text.
QString tellOfNewNumber(int channel, int input)
{
    const auto kindOf = [](int each) { return +Place(each).panelParameters().Kind; };
    std::vector<int> alike = inputsOf(channel);
    std::erase_if(alike, [&](int each) { return kindOf(each) != kindOf(input); });
    const auto found = std::ranges::find(alike, input);
    if (found == alike.end() || std::next(found) == alike.end())
        return {};
    return QString("Input %1 is now number %2 of its kind on channel %3, in place of input %4. Procedures go "
                   "by that number, and by those of the inputs behind it, which have moved up.")
        .arg(input + 1)
        .arg(found - alike.begin() + 1)
        .arg(base::shownNumber(channel))
        .arg(*std::next(found) + 1);
}

QStringList auxDescriptions()
{
    QStringList descriptions;
    for (int input = 0; input < auxInputCount(); ++input)
        descriptions << platform::trim(platform::narrowFieldText(descriptionOf(input)));
    return descriptions;
}

// Expects one description for each input, in order. Texts are compared trimmed, so added spaces at
// the ends alone don't cause a write.
Result<void> storeAuxDescriptions(const QStringList &descriptions)
{
    bool anyChanged = false;
    for (int input = 0; input < auxInputCount(); ++input) {
        const std::span<std::byte> stored = descriptionOf(input);
        if (const QString text = platform::trim(descriptions.at(input));
            text != platform::trim(platform::narrowFieldText(stored))) {
            platform::setNarrowField(stored, text);
            anyChanged = true;
        }
    }
    return anyChanged ? base::StoreAIDataCfg(base::allRecords) : Result<void>();
}

} // namespace engine::dialogs
