/*
 * Changes the records of channels so that memory and files stay in step, and sends calibrations to
 * the boards. changeAndStore copies the records, lets the caller's function change them and stores
 * them; if that fails it puts the copies back and stores again. sendToBoards is a separate step
 * that undoes nothing: it reports the channels whose board did not take the values.
 */
#include "engine/calibration/channel/recordchange.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/combinations.h"
#include "engine/base/stores/configstores.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/requests.h"
#include "engine/start/board/calibration.h"
#include "records/channel.h"

namespace engine::calibration {
namespace {

using base::shared;

// A copy of what a change may touch for one channel, taken when the object is made. A change to
// any other record is not undone by putBack.
struct Records {
    explicit Records(int index)
        : channel(index),
          parameters(shared().chParms[index]),
          extension(shared().extParams[index]),
          combination(shared().combinedChannels[index]),
          state(base::stateOf(index))
    {}

    void putBack() const
    {
        shared().chParms[channel] = parameters;
        shared().extParams[channel] = extension;
        shared().combinedChannels[channel] = combination;
        base::publishState(channel, state, base::Stored::Later);
    }

    int channel;
    records::TVBChParm parameters;
    records::TVBExtParam extension;
    records::TCombChan combination;
    records::ChannelState state;
};

// It goes on after a failure, so that it also serves to undo what was half stored.
Result<void> store(const std::vector<int> &channels, Files files)
{
    Result<void> outcome;
    // Keeps the first error: once outcome has failed, later results no longer replace it, though
    // the storing goes on.
    const auto note = [&](Result<void> stored) { outcome = outcome ? stored : outcome; };
    if (files == Files::Combinations)
        note(base::StoreCombinedChannels());
    for (const int channel : channels) {
        note(base::StoreChDataCfg(channel));
        if (files == Files::Specifications)
            note(base::StoreExtCfg(channel));
    }
    return outcome;
}

} // namespace

Result<void> changeAndStore(const std::vector<int> &channels, Files files,
                            const std::function<void()> &change)
{
    // Must be copied before change runs, or there would be nothing to go back to.
    const std::vector<Records> before(channels.begin(), channels.end());
    change();
    const Result<void> stored = store(channels, files);
    if (stored)
        return {};
    // Memory first, because store writes the files from it. The second result is dropped, so the
    // caller hears of the error that started this.
    std::ranges::for_each(before, &Records::putBack);
    std::ignore = store(channels, files);
    return failure("Nothing was changed. " + stored.error());
}

Result<void> sendToBoards(const std::vector<int> &channels)
{
    std::vector<int> missed;
    for (const int channel : channels) {
        // Each request to a board that is down would hold up the others.
        const bool isDown = !missed.empty() && link::BoardLinkState(link::boardNumberOf(channel)) == 0;
        // The link is asked about only after a first miss, so with no failure so far each channel
        // is tried. A channel whose board is down is noted as missed without a request.
        if (isDown || !start::deliverCalibration(channel))
            missed.push_back(channel);
        // Once per channel, so that the boards due for polling are served while a long list is
        // delivered.
        link::pollDueBoards();
    }
    if (missed.empty())
        return {};
    // missed has at least one entry here. Board numbers count from 0 and are shown from 1, so
    // board 0 reads as board 1.
    return failure(QString("The calibration is not downloaded correctly.\n"
                           "The values of channel %1 are stored, but board %2 did not take them.")
                       .arg(channelList(missed))
                       .arg(link::boardNumberOf(missed.front()) + 1));
}

// Gives the numbers as the user sees them, in the order of the list and without sorting, such as
// "3, 4, 7".
QString channelList(const std::vector<int> &channels)
{
    QStringList numbers;
    for (const int channel : channels)
        numbers << QString::number(base::shownNumber(channel));
    return numbers.join(", ");
}

} // namespace engine::calibration
