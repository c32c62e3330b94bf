/*
 * Keeps an output byte for each cell and sends these bytes to the board a whole group at a time.
 * setOutputs and updatePassSignals change only the stored bytes, so SendGroupOutputs has to follow
 * before the board sees them, while forceOutputs does both.
 */
#include "engine/customer/vesk/outputs.h"

#include "engine/base/values/numbertexts.h"
#include "engine/link/commands/outputs.h"

namespace engine::customer::vesk {
namespace {

constexpr int outputBoard = 0;
enum Signal : quint8 { StepSignal = 1, PassSignal = 2 };

// Changes one bit and leaves the other: 3 with StepSignal off becomes 2.
void set(quint8 &outputs, Signal signal, bool on)
{
    outputs = quint8(on ? outputs | signal : outputs & ~signal);
}

} // namespace

void SendGroupOutputs(const Station &station, int channel)
{
    // With groups of four, channel 5 is in group 1 with the channels 4 to 7, and the board is told
    // group 2.
    const int group = channel / channelsPerGroup;
    GroupOutputs ports{};
    for (int port = 0; port < channelsPerGroup; ++port)
        ports[port] = station.VESKTestData[group * channelsPerGroup + port].OutB;
    link::SendAuxDigitalOutputs(outputBoard, group + 1, ports);
}

bool setOutputs(Station &station, int channel, const QString &note)
{
    constexpr QLatin1String keyword("DIGITAL_");
    quint8 &outputs = station.VESKTestData[channel].OutB;
    const DigitalOutputs option = station.SetupData.DigOutOption;
    // If a note holds both "DIGITAL_1" and "DIGITAL_0", on wins. For ByteOutput the two characters
    // after the first keyword are the byte, so "DIGITAL_A5" gives 165.
    const bool asksOn = note.contains(keyword + u'1');
    if (option == DigitalOutputs::Normal && (asksOn || note.contains(keyword + u'0')))
        set(outputs, StepSignal, asksOn);
    else if (option == DigitalOutputs::ByteOutput && note.contains(keyword))
        outputs = quint8(base::HexStrToIntDef(note.mid(note.indexOf(keyword) + keyword.size(), 2), 0));
    else
        return false;
    return true;
}

void updatePassSignals(Station &station)
{
    if (station.SetupData.DigOutOption != DigitalOutputs::Normal)
        return;
    for (int channel = 0; channel < channelCount; ++channel) {
        TVESKTestData &cell = station.VESKTestData[channel];
        set(cell.OutB, PassSignal, hasPassed(cell, channel));
    }
}

void forceOutputs(Station &station, int group, GroupOutputs ports)
{
    link::SendAuxDigitalOutputs(outputBoard, group, ports);
    // Stored as well, or the next SendGroupOutputs would bring back the old bytes.
    for (int channel = 0; channel < channelCount; ++channel) {
        if (channel / channelsPerGroup + 1 == group)
            station.VESKTestData[channel].OutB = ports[channel % channelsPerGroup];
    }
}

} // namespace engine::customer::vesk
