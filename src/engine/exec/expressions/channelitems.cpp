/*
 * Finds what the names in a formula stand for on one channel. Three questions are kept apart:
 * hasItem tells whether the channel has the thing at all, hasArrived whether its value can be used
 * yet, and valueOf what it is. For several kinds valueOf answers 0 when a device is silent or
 * lacking, so a caller who cares must ask hasArrived or hasItem as well. Measurements are
 * converted once per ChannelItems object, while the rest is looked up at each call.
 */
#include "engine/exec/expressions/channelitems.h"

#include "engine/api/link.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/exec/expressions/smbreadings.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/start/preparation/channeltarget.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/system.h"

namespace engine::exec {
namespace {

using base::shared;
using formats::Item;
using formats::ItemKind;

int auxCount(int channel, const Item &item)
{
    return AuxAssignmentNrInput(channel, int(item.auxKind));
}

// Turns a number that counts from 1 within one kind into the index from 0 over all the channel's
// auxiliary inputs, which is what the value lookups take.
int auxIndex(int channel, const Item &item, int number)
{
    return link::AuxKindOffset(channel, int(item.auxKind), number - 1);
}

double auxValue(int channel, const Item &item, int number)
{
    return GetAuxValueRel(channel, auxIndex(channel, item, number));
}

bool haveAuxInputsArrived(int channel, const Item &item)
{
    // Serves single inputs and ranges alike. A single input 3 with last at 0 checks just 3; a
    // range 2 to 5 on a channel with 4 inputs checks 2 to 4. If none of them exists the loop
    // doesn't run and the answer is true, as there is nothing to wait for.
    const int last = std::min(std::max(item.number, item.last), auxCount(channel, item));
    for (int number = std::max(item.number, 1); number <= last; ++number) {
        if (!link::firmAuxValue(channel, auxIndex(channel, item, number)))
            return false;
    }
    return true;
}

std::optional<double> auxInput(int channel, const Item &item)
{
    // No value, rather than 0, makes the formula fail when it names an input that the channel
    // hasn't got.
    if (item.number < 1 || item.number > auxCount(channel, item))
        return {};
    return auxValue(channel, item, item.number);
}

double auxExtreme(int channel, const Item &item)
{
    constexpr double beyondAnyReading = 3.4E38;
    const int count = auxCount(channel, item);
    // The whole range lies past the last input, so without this the start value below would come
    // out as the result.
    if (item.number > count)
        return 0;
    const bool wantsLargest = item.kind == ItemKind::AuxMaximum;
    // Starts at the far end, so that the first reading replaces it. For the maximum of inputs 2 to
    // 5 where 3 exist, readings of 21.5 and 23 give 23.
    double extreme = wantsLargest ? -beyondAnyReading : beyondAnyReading;
    for (int number = std::max(item.number, 1); number <= std::min(item.last, count); ++number) {
        const double value = auxValue(channel, item, number);
        extreme = wantsLargest ? std::max(extreme, value) : std::min(extreme, value);
    }
    return extreme;
}

int canRequest(int channel, const Item &item)
{
    return neighbours::devices().FindCANDataReq(canPositionOf(channel), item.signal);
}

double canSignal(int channel, const Item &item)
{
    const int request = canRequest(channel, item);
    // Both a signal that nobody requested and a request still without a value give 0;
    // hasCanSignalArrived tells the two apart.
    return request < 0
               ? 0
               : neighbours::devices().GetCANDataReqValue(canPositionOf(channel), request).value_or(0);
}

bool hasCanSignalArrived(int channel, const Item &item)
{
    const int request = canRequest(channel, item);
    // A signal that isn't requested counts as arrived, or the formula would wait for it forever.
    // For a requested one it is the presence of a value that counts, so a received 0 has arrived
    // too.
    return request < 0 || neighbours::devices().GetCANDataReqValue(canPositionOf(channel), request);
}

const records::TEVChamberStatus &chamberOf(int channel)
{
    return shared().chambers[shared().positions[channel].EVchamber];
}

// A number in brackets names a channel. One that is no channel's means the own channel.
int ownerOf(int channel, const Item &item)
{
    return item.channel >= 1 && item.channel <= base::channelCount() ? item.channel - 1 : channel;
}

// Whether an assignment to the variable waits for its value.
bool isStillToCome(int channel, int variable)
{
    // Variables and flags are numbered separately, so the kind is compared along with the number.
    // A late assignment without a target holds up nobody.
    return std::ranges::any_of(procData(channel).lateAssignments, [&](const TLateAssignment &late) {
        const std::optional<Item> &target = late.assignment.target;
        return target && target->kind == ItemKind::Variable && target->number == variable;
    });
}

} // namespace

const records::ChannelMeasurements &ChannelItems::readings()
{
    // Converted at the first need and then kept, so all names in a formula see the same moment.
    // Fresh readings need a new ChannelItems.
    if (!m_readings)
        m_readings = link::measureChannel(m_channel, m_status);
    return *m_readings;
}

std::optional<double> ChannelItems::valueOf(const Item &item)
{
    // clang-format off
    switch (item.kind) {
    case ItemKind::Voltage: return double(readings().Voltage);
    case ItemKind::Current: return double(readings().Current);
    case ItemKind::Capacity: return double(readings().Capacity);
    case ItemKind::Energy: return double(readings().Energy);
    // Times come straight from the tick counters, multiplied as doubles, and so don't trigger the
    // conversion in readings().
    case ItemKind::TestTime: return double(m_status.test_time) * link::exactTickSeconds(m_channel);
    case ItemKind::StepTime: return double(m_status.step_time) * link::exactTickSeconds(m_channel);
    // Steps count from 0 in the readings and from 1 in formulas.
    case ItemKind::Step: return readings().Step + 1;
    case ItemKind::Cycle: return double(readings().Cycle);
    case ItemKind::ACimp: return base::arrays().channelInfo[m_channel].ACimp;
    case ItemKind::SmbWord: return GetChannelSmbWord(m_channel, item.device, item.number).value_or(0);
    case ItemKind::SmbValue: return smbValue(m_channel, item.device, item.number);
    case ItemKind::SmbReadStatus: return smbReadStatus(m_channel, item.device, item.number);
    case ItemKind::SmbReadAge: return smbReadAge(m_channel);
    case ItemKind::SmbClientStatus: return smbClientStatus(m_channel);
    case ItemKind::AuxInput: return auxInput(m_channel, item);
    case ItemKind::AuxMaximum:
    case ItemKind::AuxMinimum: return auxExtreme(m_channel, item);
    case ItemKind::CanSignal: return canSignal(m_channel, item);
    case ItemKind::ChamberTemperature: return chamberOf(m_channel).ActTemp;
    case ItemKind::ChamberHumidity: return chamberOf(m_channel).ActHum;
    // Compares only the inputs in the mask and gives 1 or 0. With mask 6 and bits 2, the second
    // input must be on and the third off, whatever the others do.
    case ItemKind::ChamberInputs: return (chamberOf(m_channel).DigIn & item.inputMask) == item.inputBits;
    case ItemKind::Rate: return start::enteredValue(ownerOf(m_channel, item), item.rate);
    case ItemKind::Variable: return userVariable(ownerOf(m_channel, item), item.number);
    // Flags count from 1: flag 3 is shifted down by 2 and then cut to its single bit.
    case ItemKind::Flag: return base::arrays().globalFlags >> (item.number - 1) & 1;
    }
    // clang-format on
    return {};
}

bool ChannelItems::hasArrived(const Item &item)
{
    switch (item.kind) {
    case ItemKind::SmbWord:
    case ItemKind::SmbValue:
        // A register that isn't scanned will never answer, so it isn't waited for.
        return GetChannelSmbWord(m_channel, item.device, item.number) || !hasItem(m_channel, item);
    case ItemKind::AuxInput:
    case ItemKind::AuxMaximum:
    case ItemKind::AuxMinimum:
        return haveAuxInputsArrived(m_channel, item);
    case ItemKind::CanSignal:
        return hasCanSignalArrived(m_channel, item);
    case ItemKind::ChamberTemperature:
    case ItemKind::ChamberHumidity:
    case ItemKind::ChamberInputs:
        return chamberOf(m_channel).ReadTime > 0 || !hasItem(m_channel, item);
    case ItemKind::Variable:
        // Only the channel's own late assignments hold a variable back. Another channel's variable
        // is taken as it stands.
        return ownerOf(m_channel, item) != m_channel || !isStillToCome(m_channel, item.number);
    default:
        // The remaining kinds come from memory and are there at any time.
        return true;
    }
}

bool hasItem(int channel, const Item &item)
{
    switch (item.kind) {
    case ItemKind::SmbWord:
    case ItemKind::SmbValue:
        return isSmbRegisterScanned(channel, item.device, item.number);
    case ItemKind::AuxInput:
        return item.number >= 1 && item.number <= auxCount(channel, item);
    case ItemKind::AuxMaximum:
    case ItemKind::AuxMinimum:
        // Asks whether at least one input of the range exists. Inputs 2 to 5 on a channel with one
        // input give 2 <= 1, so no.
        return std::max(item.number, 1) <= std::min(item.last, auxCount(channel, item));
    case ItemKind::CanSignal:
        return canRequest(channel, item) >= 0;
    case ItemKind::ChamberTemperature:
    case ItemKind::ChamberHumidity:
    case ItemKind::ChamberInputs:
        return shared().positions[channel].EVchamber != 0;
    default:
        return true;
    }
}

double userVariable(int channel, int number)
{
    const float shown = shared().positionExts[channel].VarF[number - 1];
    const double exact = procData(channel).exactVariables[std::size_t(number - 1)];
    // The shared record holds only a single, while SetVar keeps the full double beside it. As long
    // as the double still rounds to that single it is the better value. If they differ, the single
    // was set by other means, and it is rounded so that a tail like that of 0.300000012 for 0.3
    // doesn't enter the formula.
    return float(exact) == shown ? exact : formats::roundedTo(formats::singleDigits, shown);
}

int canPositionOf(int channel)
{
    // CANpos counts from 1 with 0 for none: 4 becomes 3, and 0 becomes -1.
    return shared().positions[channel].CANpos - 1;
}

} // namespace engine::exec
