/*
 * Gathers what is needed to read a channel's raw counts from three files of the tester into one
 * entry per channel. The boards come first, because the records of ext.cfg name a board and take
 * over the time factor worked out for it. Records count from 0 and channels from 1, hence the
 * shift by one in the callbacks.
 */
#include "formation/core/testerconfig.h"

#include "formats/config/recordfile.h"

namespace formation {
namespace {

constexpr int maxBoards = 257;

// The two special tics go before the board type: 1172 gives 30.0032, rounded to 30, and 1953 gives
// 49.9968, rounded to 50. Otherwise, an activeChan of 7 with a minorTic of 1250 gives 8 / 8 * 1 =
// 1.
double timeFactorOf(const records::BrdTypeStruct &board)
{
    if (board.minorTic == 1172 || board.minorTic == 1953)
        return std::nearbyint(board.minorTic / 10000.0 * 256);
    if (board.brdType == 3)
        return 0.00002;
    return (board.activeChan + 1) / 8.0 * board.minorTic / 1250;
}

} // namespace

quint16 ChannelConfig::countOf(double voltage) const
{
    const double span = double(parm.maxV) - parm.minV;
    // A channel without a record has no span, and dividing by it must be avoided. With a range of
    // 0 to 5 V, 1 V gives 13107, while 6 V would give 78642 and is clamped to 65535 before the
    // cast, which couldn't hold it.
    return span == 0
               ? quint16(0)
               : quint16(std::clamp(std::nearbyint((voltage - parm.minV) * 65535 / span), 0.0, 65535.0));
}

Result<std::vector<ChannelConfig>> ReadTesterConfig(const TShellSettings &settings)
{
    const QString &systemFolder = settings.SystemPath;
    const int channels = settings.MaxChannels;
    std::vector<ChannelConfig> configs(size_t(channels) + 1, {.systemType = settings.tester.SystemType});
    std::vector<double> timeFactors;
    // The factors are appended in the order of the records, so a board's number is its index in
    // the list.
    const auto boards = formats::readRecords<records::BrdTypeStruct>(
        systemFolder + "\\brd.cfg", maxBoards,
        [&](int, const records::BrdTypeStruct &board) { timeFactors.push_back(timeFactorOf(board)); });
    const auto parms = formats::readRecords<records::ChParm>(
        systemFolder + "\\ChData.cfg", channels,
        [&](int channel, const records::ChParm &parm) { configs[size_t(channel) + 1].parm = parm; });
    const auto extensions = formats::readRecords<records::ExtParam>(
        systemFolder + "\\ext.cfg", channels, [&](int channel, const records::ExtParam &ext) {
            ChannelConfig &config = configs[size_t(channel) + 1];
            config.ECCmax = ext.ECCmax;
            config.ELCmax = ext.ELCmax;
            // A board number outside the list leaves the factor at 0.
            if (const int board = ext.BrdNr; board >= 0 && board < std::ssize(timeFactors))
                config.timeFactor = timeFactors[size_t(board)];
        });
    // Looked at in this order, so if several files fail, the error of the first one here is
    // returned.
    for (const Result<void> &read : {boards, parms, extensions}) {
        if (!read)
            return failure(read.error());
    }
    return configs;
}

} // namespace formation
