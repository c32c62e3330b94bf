/*
 * Turns the state of one channel and its cell into the tile that the grid draws: colours, two
 * large lines and smaller ones with tracking number and progress. channelTile looks up the cell
 * and the state once and hands both to the colour and headline helpers, whose tests run in order,
 * so the first match wins. Nothing is kept between calls.
 */
#include "engine/customer/vesk/windows/channeltile.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/customer/colors.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/procedures/stepparam.h"

namespace engine::customer::vesk {
namespace {

using records::ChannelState;
using enum records::ChannelState;
using platform::isOneOf;
using widgets::Tile;

constexpr int largePoints = 14, smallPoints = 8;

Tile coloredTile(const TVESKTestData &cell, int channel, ChannelState state)
{
    if (!cell.isUsable())
        return {cell.Bad ? Colors::grey : Colors::silver};
    // Relies on the order of the enumerators. A cell with a Fail text whose state is exactly
    // Active fails this test and stays yellow, in step with the headline, which then says TESTING.
    if (state > Active && !cell.Fail.isEmpty())
        return {Colors::red, Colors::white};
    if (isOneOf(state, Selected, Active, Suspended, Start, Starting))
        return {Colors::yellow};
    if (state == Available)
        return {Colors::white};
    if (hasPassed(cell, channel))
        return {Colors::lime};
    return {Colors::grey, Colors::white};
}

QString headline(const TVESKTestData &cell, int channel, ChannelState state)
{
    if (!cell.isUsable())
        return cell.Bad ? "DISABLED" : "EMPTY";
    if (state == Active)
        return "TESTING";
    if (!cell.Fail.isEmpty())
        return "FAIL";
    return hasPassed(cell, channel) ? "PASS" : link::stateLook(state).name.toString();
}

QStringList progressOf(int channel)
{
    const records::VBchInfoType &status = base::shared().status[channel];
    const auto &rows = base::procRows(channel).legacy;
    QStringList lines;
    // Step counts from 0 and the text from 1: a Step of 4 reads row 5 and shows "Step 5". Past the
    // last row the line is left out, which also keeps the index within rows.
    if (const int step = status.Step + 1; step < std::ssize(rows))
        lines << QString("Step %1: %2").arg(step).arg(platform::trimmedText(rows[step].SType));
    return lines << "Test time: " + durationText(link::ChannelTestTime(channel, status))
                 << "Voltage: " + platform::formatMask(u"0.000", link::ChannelVoltage(channel, status)) + " V"
                 << "Current: " + platform::formatMask(u"0.0000", link::ChannelCurrent(channel, status))
                        + " A";
}

} // namespace

Tile channelTile(const Station &station, int channel)
{
    const TVESKTestData &cell = station.VESKTestData[channel];
    const ChannelState state = stateOf(channel);
    Tile tile = coloredTile(cell, channel, state);
    // Channel 0 is shown as 1.
    tile.lines = {{QString::number(channel + 1), largePoints, true},
                  {headline(cell, channel, state), largePoints, true}};
    if (!cell.isUsable())
        return tile;
    tile.lines.push_back({"Tracking #", smallPoints, true});
    tile.lines.push_back({cell.TrackingNo, smallPoints, true});
    if (isOneOf(state, Selected, Active, Suspended, Completed, Start, Starting)) {
        for (const QString &line : progressOf(channel))
            tile.lines.push_back({line, smallPoints});
    }
    return tile;
}

QString durationText(double seconds)
{
    constexpr double roundingError = 0.0005; // a tick's length is a float
    // Seconds are cut, not rounded, after the small allowance: 59.9996 becomes 60 and reads
    // 00:01:00, while 59.9 reads 00:00:59. Hours aren't wrapped at 24. If roundTo yields no value,
    // the text is 00:00:00.
    const int whole = platform::roundTo<int>(std::floor(seconds + roundingError)).value_or(0);
    return QString::asprintf("%02d:%02d:%02d", whole / 3600, whole / 60 % 60, whole % 60);
}

} // namespace engine::customer::vesk
