/*
 * Turns the stored assignment, where each channel lists a pin for each of its bits, into a table
 * by pin that can be edited, and back. The constructor reads the shared arrays, the setters change
 * only the table, and `save` checks everything before it replaces the shared lines and stores
 * them. Under maintenance it then also stores and sends the on and off states. Channels that
 * aren't available must come out of a save unchanged.
 */
#include "engine/dialogs/digitalio/pintable.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/stores/configstores.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/polling/auxreplies.h"
#include "records/channel.h"
#include "records/vocabulary.h"

namespace engine::dialogs {
namespace {

using base::arrays;
using base::isAvailable;
using records::TSWDigXref;

constexpr int bitsPerPort = 8;
constexpr int pinsPerBoard = 32;
constexpr int boardsPerAuxBoard = 15;
constexpr int firstDigitalBoard = 2;
constexpr int bitsPerChannel = 8;
// Marks a bit of a channel to which no pin belongs.
constexpr quint16 noPin = 0xFFFF;

std::span<quint16, bitsPerChannel> linesOf(TSWDigXref &lines, PinDirection direction)
{
    // The span looks into the record itself, so writing through it changes the record.
    return direction == PinDirection::Output ? std::span(lines.DigOut) : std::span(lines.DigIN);
}

quint8 &maintenanceState(int pin)
{
    // A reference into the shared state: pin 37 is entry 5 of board 1.
    return arrays().maintDigIO[pin / pinsPerBoard].Dig_Out[pin % pinsPerBoard];
}

Result<void> refusal(int channel)
{
    return failure(
        QString("Channel %1 is not available. The pins are NOT saved.").arg(base::shownNumber(channel)));
}

} // namespace

// An auxiliary board serves 15 boards of 32 pins, so 480 pins. Pin 500 thus lies on the second
// one: 500 / 32 = 15 wraps to digital board 0 + 2, 500 % 32 = 20 gives port C, and 500 % 8 gives
// bit 4.
PinPlace::PinPlace(int pin)
    : auxBoardAddress(base::settings().Channel_Controller_Boards + pin / (pinsPerBoard * boardsPerAuxBoard)),
      digitalBoard(pin / pinsPerBoard % boardsPerAuxBoard + firstDigitalBoard),
      port(char('A' + pin % pinsPerBoard / bitsPerPort)),
      bit(pin % bitsPerPort)
{}

bool isInputPinOn(int pin)
{
    if (base::settings().Special_GUI != records::DigitalIoVariant)
        return link::isDigitalInputSet(pin);
    // In this variant inputs belong to channels in fixed groups of 8: pin 19 is bit 3 of channel
    // 2. A channel without information or without a reading counts as off.
    const int channel = pin / bitsPerChannel;
    return arrays().channelInfo.has(channel)
           && (arrays().channelInfo[channel].DigIN.value_or(0) >> pin % bitsPerChannel & 1);
}

PinTable::PinTable(PinDirection direction)
    : m_direction(direction),
      m_isUnderMaintenance(direction == PinDirection::Output && link::outputsAreUnderMaintenance()),
      m_pins(pinsPerBoard
             * (direction == PinDirection::Output ? base::settings().SW_DIG_OUT_Boards
                                                  : base::settings().SW_DIG_IN_Boards))
{
    for (int channel = 0; channel < arrays().digitalLines.count(); ++channel) {
        for (int bit = 0; const quint16 pin : linesOf(arrays().digitalLines[channel], direction)) {
            // Leaves out the mark for no pin as well as pins beyond the configured boards. If two
            // bits name the same pin, the later one wins.
            if (pin < count())
                m_pins[pin] = {channel, bit};
            ++bit;
        }
    }
    // Has to follow the loop above, which replaces whole pins and would wipe out their states.
    for (int pin = 0; m_isUnderMaintenance && pin < count(); ++pin)
        setOn(pin, maintenanceState(pin) != 0);
}

bool PinTable::mayChange(int pin) const
{
    const std::optional<int> channel = (*this)[pin].channel;
    // A pin without a channel can be changed by anyone.
    return !channel || isAvailable(*channel);
}

std::vector<int> PinTable::availableChannels()
{
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (isAvailable(channel))
            channels.push_back(channel);
    }
    return channels;
}

std::vector<int> PinTable::freeBits(int pin) const
{
    const Pin &own = (*this)[pin];
    std::vector<int> bits;
    for (int bit = 0; bit < bitsPerChannel; ++bit) {
        const auto hasIt = [&](const Pin &other) {
            // The pin itself is left out by its address, so its present bit stays on offer. If
            // other pins of the channel hold bits 0 and 3, the result is 1, 2, 4, 5, 6 and 7.
            return &other != &own && other.channel == own.channel && other.bit == bit;
        };
        if (std::ranges::none_of(m_pins, hasIt))
            bits.push_back(bit);
    }
    return bits;
}

void PinTable::setChannel(int pin, std::optional<int> channel)
{
    Pin &changed = m_pins.at(std::size_t(pin));
    // Set before `freeBits` is asked, because that looks at the pin's channel. The bit survives
    // the move if it is free on the new one.
    changed.channel = channel;
    if (channel && changed.bit && std::ranges::count(freeBits(pin), *changed.bit) == 0)
        changed.bit.reset();
}

Result<void> PinTable::save() const
{
    // The new lines are built in a copy, so a refusal further down leaves the shared ones as they
    // were.
    base::Array<TSWDigXref> lines = arrays().digitalLines;
    // Clears this direction only. The lines of the other one are carried over from the shared
    // array.
    for (TSWDigXref &each : lines)
        std::ranges::fill(linesOf(each, m_direction), noPin);
    for (int number = 0; number < count(); ++number) {
        // A pin lacking either a channel or a bit has no place in the lines, so that half of an
        // assignment isn't stored.
        if (const Pin &pin = (*this)[number]; pin.channel && pin.bit)
            linesOf(lines[*pin.channel], m_direction)[std::size_t(*pin.bit)] = quint16(number);
    }
    // Compares with the current lines, so it also catches a channel that became unavailable after
    // the pins were edited.
    for (int channel = 0; channel < lines.count(); ++channel) {
        if (!isAvailable(channel)
            && !std::ranges::equal(linesOf(lines[channel], m_direction),
                                   linesOf(arrays().digitalLines[channel], m_direction)))
            return refusal(channel);
    }
    // Before the swap, so that a refused switch doesn't leave the assignment half saved.
    if (const Result<void> allowed = checkSwitchedPins(); !allowed)
        return allowed;

    // After the swap `lines` holds the old assignment, which is put back if storing fails.
    std::swap(arrays().digitalLines, lines);
    if (const Result<void> stored = base::StoreSWDigXref(); !stored) {
        arrays().digitalLines = lines;
        return stored;
    }
    return m_isUnderMaintenance ? switchOutputs() : Result<void>();
}

Result<void> PinTable::checkSwitchedPins() const
{
    for (int pin = 0; m_isUnderMaintenance && pin < count(); ++pin) {
        // Only a pin with a channel can fail `mayChange`, so the channel read for the message is
        // there.
        if (!mayChange(pin) && (*this)[pin].isOn != (maintenanceState(pin) != 0))
            return refusal(*(*this)[pin].channel);
    }
    return {};
}

Result<void> PinTable::switchOutputs() const
{
    const auto before = arrays().maintDigIO;
    // One bit for each pin. Boards have 32 pins, so the count divides by 8 without a rest.
    QByteArray bitmap(count() / bitsPerPort, 0);
    for (int pin = 0; pin < count(); ++pin) {
        maintenanceState(pin) = (*this)[pin].isOn;
        // Pin 10 sets bit 2 of byte 1, that is 0x04.
        if ((*this)[pin].isOn)
            bitmap[pin / bitsPerPort] |= char(1 << pin % bitsPerPort);
    }
    // Stored before anything is sent: on a failure the old states return and the outputs aren't
    // touched.
    const Result<void> stored = base::StoreMaintDIO();
    if (stored)
        link::SendMaintDigitalOutputs(bitmap);
    else
        arrays().maintDigIO = before;
    return stored;
}

} // namespace engine::dialogs
