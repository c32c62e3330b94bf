/*
 * Gives the boards their orders: driving and stopping channels, sending constants and
 * configuration, and loading firmware. An order becomes a chain of requests, of which sendNext
 * sends one at a time, so that each answer decides whether the next one goes. A channel is noted
 * as switched on before its order leaves and struck off once a stop is obeyed; failed stops are
 * tried again by a timer. Counting the orders per channel lets a later one cut off an earlier one,
 * and the link's generation shows whether a clear has forgotten pending work.
 */
#include "calibration/core/link/commands.h"

#include "boards/calibration.h"
#include "boards/configuration.h"
#include "boards/firmware.h"
#include "calibration/core/auxiliary/auxmessages.h"
#include "calibration/core/tester/channelrecords.h"
#include "platform/oneof.h"
#include "records/layouts.h"
#include "records/status.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using boards::ChannelCommand, boards::MsgType;
using platform::isOneOf;

constexpr auto stopRest = 65ms, settleTime = 100ms, stopInterval = 1000ms;
constexpr std::chrono::milliseconds blockInterval(boards::blockIntervalMs + 1);
constexpr quint8 dischargeFlag = 16;
constexpr quint8 selectCommand = 136; // the channel that the board measures for a calibration
constexpr int fullRange = 4, rangeStep = 0x11;
constexpr int modeOffset = 17, valueOffset = 18, rangeOffset = 48;

quint8 modeCode(const Output &output)
{
    // Below ECC, a control value of 1 gives 2 when charging and 2 + 16 = 18 when discharging. From
    // ECC on, the direction isn't part of the code.
    const int code = int(output.control) + 1;
    return quint8(!output.charges && output.control < ControlType::ECC ? code + dischargeFlag : code);
}

Request pollRequest(int board)
{
    Request request;
    boards::BuildPollMessage(board, request.message);
    return request;
}

// The tester compares it with the image on the disk when it starts, and resets the board.
Result<void> forgetBinFooter(const Tester &tester, int board)
{
    constexpr double ofNoImage = -1;
    return formats::updateRecords<records::TBinFooter>(
        tester.paths().inSystem("BinFooters.dat"), {board, 1},
        [](int, records::TBinFooter &footer) { footer = {.TimeDate = ofNoImage}; });
}

} // namespace

// An order on its way. The callback of the request under way holds it by shared_ptr, so clearing
// the link drops the chain too, and then done isn't called.
struct Commands::Chain {
    int board = 0;
    std::vector<Request> requests;
    Done done;
    AfterFailure after = AfterFailure::End;
    std::function<bool()> isOvertaken{}; // by a later order to the same channel
    std::size_t next = 0;
    Result<void> outcome{};
};

Commands::Commands(const Tester &tester, BoardLink &link, SwitchedOn &switchedOn)
    : m_tester(tester), m_link(link), m_switchedOn(switchedOn)
{
    m_repeats.callOnTimeout([this] { repeatStops(); });
}

Result<void> Commands::checkChannel(int channel) const
{
    if (!m_link.isOpen())
        return failure(
            "There is no link to the boards. Set the network adapter and start this program again.");
    if (m_tester.mayHoldTest(channel))
        return failure(QString("Channel %1 holds a test. End it in the tester program first.")
                           .arg(m_tester.shownNumber(channel)));
    if (!m_tester.mayPoll(m_tester.boardOf(channel)))
        return failure(QString("A test may still run on the board with address %1. Start the tester program "
                               "first: it fetches "
                               "the test's data points.")
                           .arg(m_tester.boardOf(channel)));
    return {};
}

// One channel that may not be touched blocks the whole board, because configuration and firmware
// concern all of its channels.
Result<void> Commands::checkBoard(int board) const
{
    for (const int channel : m_tester.channelsOf(board)) {
        if (const auto checked = checkChannel(channel); !checked)
            return checked;
    }
    return {};
}

void Commands::stop(int channel, Done done)
{
    // A channel noted as on keeps its note when no stop can be sent, and the failure then warns
    // that it may still be on.
    if (const auto checked = checkChannel(channel); !checked) {
        if (done)
            done(m_switchedOn.holds(placeNameOf(channel)) ? mayBeOn(channel, checked.error()) : checked);
        return;
    }
    const QString place = placeNameOf(channel);
    if (m_switchedOn.holds(place)) {
        // While this number equals the link's, the stop counts as under way and repeatStops leaves
        // the channel alone.
        m_unstopped[place] = m_link.generation(); // a cleared link forgets the orders
        if (!m_repeats.isActive())
            m_repeats.start(stopInterval);
    }
    const auto isOvertaken = countOrder(place);
    // If a later order has come meanwhile, the result is passed on without touching the notes.
    // Otherwise the success of an old stop would strike off a channel that has just been driven
    // again.
    const Done note = [=, this](const Result<void> &stopped) {
        const auto outcome = isOvertaken() ? stopped : noteStop(channel, stopped);
        if (done)
            done(outcome);
    };
    sendNext(std::make_shared<Chain>(m_tester.boardOf(channel), stopRequests(channel), note,
                                     AfterFailure::GoOn, isOvertaken));
}

std::function<bool()> Commands::countOrder(const QString &place)
{
    // Each order takes the next number for its place. If the first holds 1 and a second raises the
    // count to 2, the first finds itself overtaken.
    return [this, place, order = ++m_orders[place]] { return order != m_orders[place]; };
}

std::vector<Request> Commands::stopRequests(int channel) const
{
    std::vector<Request> requests;
    // The extra Maintenance comes first, so the front request is a Maintenance for every system
    // type; repeatStops relies on that.
    if (m_tester.settings.SystemType == 4)
        requests.push_back(
            {.message = channelRequest(placeOf(channel), ChannelCommand::Maintenance), .rest = 1s});
    for (const auto command : {ChannelCommand::Maintenance, ChannelCommand::Terminate, ChannelCommand::Stop})
        requests.push_back({.message = channelRequest(placeOf(channel), command), .rest = stopRest});
    return requests;
}

Result<void> Commands::noteStop(int channel, const Result<void> &stopped)
{
    const QString place = placeNameOf(channel);
    if (stopped) {
        m_unstopped.erase(place);
        m_switchedOn.note(place, false);
        return stopped;
    }
    if (!isStopping(channel))
        return stopped;
    // An entry without a generation differs from the link's number, so needsNewStop holds and the
    // timer tries again.
    m_unstopped[place].reset();
    return mayBeOn(channel, stopped.error());
}

Result<void> Commands::mayBeOn(int channel, const QString &reason) const
{
    return failure(QString("CHANNEL %1 MAY STILL BE ON. %2").arg(m_tester.shownNumber(channel)).arg(reason));
}

// True for a stop that has failed and for one that a clear has forgotten, but not for one still
// under way.
bool Commands::needsNewStop(int channel) const
{
    const auto unstopped = m_unstopped.find(placeNameOf(channel));
    return unstopped != m_unstopped.end() && unstopped->second != m_link.generation();
}

// A silent board is asked for one channel only: it keeps the others waiting.
void Commands::repeatStops()
{
    if (m_unstopped.empty())
        return m_repeats.stop();
    for (int channel = 0; channel < m_tester.channelCount(); ++channel) {
        const int board = m_tester.boardOf(channel);
        const auto asked = m_knocks.find(board);
        // A board gets one request at a time: the entry made in m_knocks below also holds back its
        // other channels in this same pass. After a clear the entry's generation is outdated, so
        // the board is asked again. A board that is loading firmware is left alone.
        if (!needsNewStop(channel) || !checkChannel(channel) || isLoading(board)
            || (asked != m_knocks.end() && asked->second == m_link.generation()))
            continue;
        m_knocks[board] = m_link.generation();
        Request request = stopRequests(channel).front();
        // A single attempt without a rest costs the queue one wait when the board is silent,
        // instead of a full list of stops.
        request.attempts = 1;
        request.rest = 0ms;
        request.answered = [this, board](const Answer &answer) {
            m_knocks.erase(board);
            // An answer from the loader is a sign of life too. Each channel of the board that
            // still needs it then gets its complete stop.
            for (const int each : answer.hasCome() ? m_tester.channelsOf(board) : std::vector<int>()) {
                if (needsNewStop(each))
                    stop(each);
            }
        };
        m_link.send(std::move(request));
    }
}

std::vector<int> Commands::drivenChannels() const
{
    std::vector<int> channels;
    for (int channel = 0; channel < m_tester.channelCount(); ++channel) {
        if (m_switchedOn.holds(placeNameOf(channel)))
            channels.push_back(channel);
    }
    return channels;
}

// Nothing is sent. The channel is no longer listed as driven, and its stop is no longer repeated.
void Commands::leaveToTester(int channel)
{
    m_unstopped.erase(placeNameOf(channel));
    m_switchedOn.note(placeNameOf(channel), false);
}

void Commands::drive(int channel, const Output &output, Done done)
{
    if (const auto checked = checkChannel(channel); !checked)
        return done(checked);
    // Constants and channel selection go ahead of the order that switches on. The chain ends at
    // the first failure, so the output stays unordered if the board hasn't taken them.
    std::vector<Request> requests;
    if (isOneOf(m_tester.settings.SystemType, 0, 4))
        addCalibration(requests, channel);
    if (isOneOf(m_tester.settings.SystemType, 1, 2) && !output.isForRun)
        requests.push_back({.message = boards::boardRequest(m_tester.boardOf(channel), selectCommand)});
    // A run in ECC or a later control type gets the constants of range 4, whatever range the
    // output names.
    if (m_tester.settings.SystemType == 2)
        requests.push_back(rangeCalibration(
            channel, output.isForRun && output.control >= ControlType::ECC ? fullRange : output.range));
    MsgType message = channelRequest(placeOf(channel), ChannelCommand::Maintenance);
    boards::put<quint8>(message, modeOffset, modeCode(output));
    boards::put<quint32>(message, valueOffset, output.value);
    // Puts the distance from the top range into both halves of the byte: range 4 gives 0x00, range
    // 3 gives 0x11 and range 1 gives 0x33.
    boards::put<quint8>(message, rangeOffset, quint8((fullRange - output.range) * rangeStep));
    requests.push_back({.message = message});
    const QString place = placeNameOf(channel);
    // Without this, repeatStops could switch the channel off again after it has been driven.
    m_unstopped.erase(place);
    // Noted before the order leaves, because a board whose answer is lost may have switched on all
    // the same.
    m_switchedOn.note(place, true);
    sendNext(std::make_shared<Chain>(m_tester.boardOf(channel), std::move(requests), std::move(done),
                                     AfterFailure::End, countOrder(place)));
}

void Commands::selectCalChannel(int channel, Done done)
{
    choose(channel, quint8(m_tester.ExtParams[channel].BrdPos), true, done);
}

void Commands::releaseCalChannel(int channel, Done done)
{
    choose(channel, 0, false, done);
}

// For system types other than 1 and 2 nothing is sent, and done is told of success.
void Commands::choose(int channel, quint8 position, bool isSelected, const Done &done)
{
    if (!isOneOf(m_tester.settings.SystemType, 1, 2))
        return done({});
    if (const auto checked = checkChannel(channel); !checked)
        return done(checked);
    const int board = m_tester.boardOf(channel);
    MsgType message = boards::boardRequest(board, selectCommand);
    boards::put<quint8>(message, boards::parametersOffset, position);
    boards::put<quint8>(message, boards::parametersOffset + 1, isSelected);
    run(board, {{.message = message}}, done);
}

void Commands::sendCalibrations(const std::vector<int> &channels, Done done)
{
    // The boards one after the other, so that a failure names the right one.
    const auto waiting = std::make_shared<std::deque<int>>(channels.begin(), channels.end());
    // Channels that may not be given orders now are left out without counting as a failure.
    std::erase_if(*waiting, [this](int channel) { return !checkChannel(channel); });
    const auto outcome = std::make_shared<Result<void>>(); // the first failure; the other boards get theirs
    const auto sendOne = [this, waiting, outcome, done](const auto &self) -> void {
        if (waiting->empty())
            return done ? done(*outcome) : void();
        const int channel = waiting->front();
        waiting->pop_front();
        std::vector<Request> requests;
        addCalibration(requests, channel);
        const int board = m_tester.boardOf(channel);
        // Goes on with the next channel whatever the result, and keeps the first failure for done.
        const Done next = [self, outcome](const Result<void> &sent) {
            if (!sent && *outcome)
                *outcome = sent;
            self(self);
        };
        run(board, std::move(requests), [this, next, waiting, board](const Result<void> &sent) {
            if (sent)
                return next(sent);
            // The board's other channels are dropped as well: either it doesn't respond, or
            // loading its firmware sends the constants of all its channels.
            std::erase_if(*waiting, [&](int other) { return m_tester.boardOf(other) == board; });
            // The failure of a chain is just a text, so a poll finds out whether the board waits
            // in its loader. If the firmware then loads well, the first failure isn't reported.
            poll(board, [=, this](const Answer &answer) {
                if (answer.outcome == boards::Outcome::WantsFirmware)
                    loadFirmware(board, next); // all its constants come with it
                else
                    next(sent);
            });
        });
    };
    sendOne(sendOne);
}

void Commands::configure(int board, Done done)
{
    const auto leaveToTester = [this, board, done](const Result<void> &outcome) {
        // After a failure the footer is voided, so that the tester program resets the board when
        // it starts. The original failure is still the one reported, unless writing the footer
        // fails too.
        const auto left =
            outcome ? outcome : forgetBinFooter(m_tester, board).and_then([&] { return outcome; });
        if (done)
            done(left);
    };
    if (const auto checked = checkBoard(board); !checked)
        return leaveToTester(checked);
    run(board, {configurationOf(board)}, leaveToTester);
}

Result<std::vector<MsgType>> Commands::firmwareOf(int board) const
{
    const int type = m_tester.settings.SystemType;
    if (isOneOf(type, 6, 7))
        return failure(QString("Only the tester program can load the firmware of the board with address %1.")
                           .arg(board));
    records::TVBBrdTypeStruct record{};
    if (m_tester.BrdTypes.has(board))
        BrdTypeToVB(m_tester.BrdTypes[board], record);
    // A board without a type record gets the image of the auxiliary boards. For the others the
    // image depends on the system type, the board's record and whether it is reached by UDP.
    const QString image =
        m_tester.paths().TrevikPath + u'\\'
        + (m_tester.BrdTypes.has(board) ? boards::channelBoardImage(type, record, m_link.isOnUdp(board))
                                        : boards::auxBoardImage);
    if (platform::isMissing(image))
        return failure(
            QString("The board with address %1 needs its firmware, but \"%2\" is missing. Restore the file.")
                .arg(board)
                .arg(image));
    // An image without frames is refused here, because loadFirmware needs a last request to put
    // its rest on.
    return boards::fileFrames(board, image).and_then([&](std::vector<MsgType> frames) {
        return frames.empty() ? Result<std::vector<MsgType>>(failure(image + " is empty."))
                              : std::move(frames);
    });
}

// A download of an earlier generation was cut off by a clear and no longer counts, so a new one
// may start.
bool Commands::isLoading(int board) const
{
    const auto running = m_downloads.find(board);
    return running != m_downloads.end() && running->second.generation == m_link.generation();
}

void Commands::loadFirmware(int board, Done done)
{
    // Whoever asks during a download joins it and is told its outcome, so that the blocks aren't
    // sent twice.
    if (isLoading(board))
        return m_downloads.at(board).waiting.push_back(std::move(done));
    const auto frames = firmwareOf(board);
    if (!frames)
        return done(failure(frames.error()));
    // Voided before the first block, so that a download that breaks off midway is also noticed
    // when the tester program starts.
    if (const auto forgotten = forgetBinFooter(m_tester, board); !forgotten)
        return done(forgotten);

    std::vector<Request> requests;
    // Blocks leave at a fixed distance, even if a reply comes early, and each is sent once.
    for (const MsgType &frame : *frames)
        requests.push_back({.message = frame, .wait = blockInterval, .waitsInFull = true, .attempts = 1});
    requests.back().rest = settleTime;
    m_downloads[board] = {m_link.generation(), {std::move(done)}};
    // The loader needn't acknowledge its blocks. What comes after them tells whether it has started.
    run(
        board, std::move(requests),
        [this, board](const Result<void> &) {
            // The entry leaves the map once the blocks are out, before the configuration goes. If
            // it stayed, a loadFirmware called from sendCalibrations below would join the very
            // download that waits for it, and neither would end.
            const Done loaded = [waiting = m_downloads.extract(board).mapped().waiting](const auto &outcome) {
                for (const Done &each : waiting)
                    each(outcome);
            };
            // Such a board gets no configuration or constants. A poll that is answered by its
            // program, not its loader, shows that it has started.
            if (!m_tester.BrdTypes.has(board)) {
                Request poll = pollRequest(board);
                poll.wait = 300ms;
                return run(board, {poll}, loaded);
            }
            run(board, {configurationOf(board)}, [this, board, loaded](const Result<void> &configured) {
                // The constants follow only a configuration that was taken; otherwise its failure
                // is the outcome.
                if (configured)
                    sendCalibrations(m_tester.channelsOf(board), loaded);
                else
                    loaded(configured);
            });
        },
        AfterFailure::GoOn);
}

void Commands::reloadFirmware(int board, Done done)
{
    // firmwareOf is asked ahead of the reset for its failures alone: a missing image is then
    // noticed while the board still has its running program.
    const auto checked =
        forgetBinFooter(m_tester, board).and_then([&] { return checkBoard(board); }).and_then([&] {
            return firmwareOf(board).map([](const auto &) {});
        });
    if (!checked)
        return done(checked);
    // Whether the reset was answered doesn't matter, since awaitLoader finds out what became of
    // it.
    run(board, {{.message = boards::boardRequest(board, boards::resetCommand), .attempts = 1}},
        [this, board, done](const Result<void> &) { awaitLoader(board, 100, done); });
}

// A running board would take the blocks of its firmware for orders.
void Commands::awaitLoader(int board, int attempts, const Done &done)
{
    if (attempts == 0)
        return done(
            failure(QString("The board with address %1 did not ask for its firmware after a reset, so "
                            "it got none.")
                        .arg(board)));
    // Each try waits up to 170 ms and rests 100 ms, so 100 tries on a silent board take about 27
    // s.
    Request request = pollRequest(board);
    request.attempts = 1;
    request.rest = 100ms;
    request.answered = [this, board, attempts, done](const Answer &answer) {
        if (answer.outcome == boards::Outcome::WantsFirmware)
            loadFirmware(board, done);
        else
            awaitLoader(board, attempts - 1, done);
    };
    m_link.send(std::move(request));
}

void Commands::switchPanel(AuxPanel panel, bool on)
{
    // A panel's board counts from ChanContBrd. Without a link, or with a board number beyond
    // AddInputBrd, nothing is sent, and a failure is told to nobody.
    const int board = m_tester.settings.ChanContBrd + panel.board;
    if (m_link.isOpen() && panel.board < m_tester.settings.AddInputBrd)
        run(board, {{.message = panelRequest(board, panel.panel, on), .wait = 300ms}}, {});
}

void Commands::poll(int board, std::function<void(const Answer &)> answered)
{
    // The answer is then the default one, a time-out, and it comes before this call returns. A
    // board without a type record is polled without asking mayPoll.
    if (!m_link.isOpen() || (m_tester.BrdTypes.has(board) && !m_tester.mayPoll(board)))
        return answered({});
    Request request = pollRequest(board);
    request.attempts = 1;
    request.answered = std::move(answered);
    m_link.send(std::move(request));
}

std::optional<ChannelReading> Commands::readingIn(const Answer &answer, int board) const
{
    // The size is checked before the data is read as a chInfoType; other outcomes and shorter data
    // give no reading.
    if (!isOneOf(answer.outcome, boards::Outcome::Status, boards::Outcome::DataPoint, boards::Outcome::Class3)
        || answer.data.size() < qsizetype(sizeof(records::chInfoType)))
        return std::nullopt;
    const auto status = platform::valueAt<records::chInfoType>(answer.data);
    // Reads the three 16-bit words from test_time on as raw values.
    const auto raw =
        platform::valueAt<std::array<quint16, 3>>(answer.data, offsetof(records::chInfoType, test_time));
    // The remainder is the position on the board: with 8 positions, Chan 10 gives 2.
    const auto channel = m_tester.channelAt(board, status.Chan % m_tester.positionsPerBoard());
    if (!channel)
        return std::nullopt;
    return ChannelReading{*channel, status.current, status.voltage, raw[0], raw[1], raw[2]};
}

void Commands::run(int board, std::vector<Request> requests, Done done, AfterFailure after)
{
    sendNext(std::make_shared<Chain>(board, std::move(requests), std::move(done), after));
}

void Commands::sendNext(const std::shared_ptr<Chain> &chain)
{
    // Ends when all is sent, after a failure that isn't to be passed over, or when a later order
    // has overtaken this one. In each case done gets the outcome so far.
    if (chain->next == chain->requests.size() || (!chain->outcome && chain->after == AfterFailure::End)
        || (chain->isOvertaken && chain->isOvertaken())) {
        if (chain->done)
            chain->done(chain->outcome);
        return;
    }
    Request request = chain->requests[chain->next++];
    request.answered = [this, chain](const Answer &answer) {
        // A board in its loader drives no channel, so a stop has nothing left to do there.
        const bool isObeyed = chain->after == AfterFailure::GoOn ? answer.hasCome() : answer.isGood();
        // The first failure is kept, even if the chain goes on and later requests are obeyed.
        if (!isObeyed && chain->outcome) {
            chain->outcome = failure(
                QString(answer.hasCome()
                            ? "The board with address %1 has no firmware and could not obey."
                            : "The board with address %1 did not answer. Check its power and its network "
                              "cable.")
                    .arg(chain->board));
        }
        sendNext(chain);
    };
    m_link.send(std::move(request));
}

boards::Place Commands::placeOf(int channel) const
{
    const records::ExtParam &place = m_tester.ExtParams[channel];
    return {m_tester.settings.SystemType, place.BrdNr, place.BrdPos};
}

// The key under which m_switchedOn, m_unstopped and m_orders hold a channel, so all of them have
// to be given this same text.
QString Commands::placeNameOf(int channel) const
{
    const records::ExtParam &place = m_tester.ExtParams[channel];
    return QString("Board %1, position %2").arg(place.BrdNr).arg(place.BrdPos);
}

// The board knows one set of constants, and gets that of the range.
Request Commands::rangeCalibration(int channel, int range) const
{
    ChannelRecords records(m_tester, channel);
    // The range's constants are copied over those of the top range. The Islope and Ioffset names
    // start without a number, so they lag by one: range 3 takes IoutSlope3 but Islope2, and range
    // 1 takes IoutSlope1 and Islope. Range 4 matches no branch and goes as it stands.
    for (records::CdParm *side : {&records.channel.chg, &records.channel.dis}) {
        if (range == 3) {
            side->IoutSlope4 = side->IoutSlope3, side->IoutOffset4 = side->IoutOffset3;
            side->Islope3 = side->Islope2, side->Ioffset3 = side->Ioffset2;
        } else if (range == 2) {
            side->IoutSlope4 = side->IoutSlope2, side->IoutOffset4 = side->IoutOffset2;
            side->Islope3 = side->Islope1, side->Ioffset3 = side->Ioffset1;
        } else if (range == 1) {
            side->IoutSlope4 = side->IoutSlope1, side->IoutOffset4 = side->IoutOffset1;
            side->Islope3 = side->Islope, side->Ioffset3 = side->Ioffset;
        }
    }
    return {.message = calibrationRequest(records.source(), boards::CalMessageType::Load),
            .wait = 300ms,
            .rest = stopRest};
}

void Commands::addCalibration(std::vector<Request> &requests, int channel) const
{
    const ChannelRecords records(m_tester, channel);
    const std::vector<MsgType> messages = boards::calibrationRequests(records.source());
    for (const MsgType &message : messages)
        requests.push_back({.message = message, .wait = 300ms});
    // The pause belongs after the first of the messages just added, which is counted from the end
    // because the list may already hold others: with 5 requests of which 2 are new, it is number 3
    // from 0.
    if (isOneOf(m_tester.settings.SystemType, 4, 5) && messages.size() > 1)
        requests[requests.size() - messages.size()].rest =
            std::chrono::milliseconds(boards::pauseBeforeTableMs);
}

Request Commands::configurationOf(int number) const
{
    const int type = m_tester.settings.SystemType;
    records::TVBBrdTypeStruct board{};
    BrdTypeToVB(m_tester.BrdTypes[number], board);
    board.ad_speed = type == 6;
    const std::vector<int> channels = m_tester.channelsOf(number);
    // One strong channel is enough to choose the switching delays of the whole board.
    const bool hasStrongChannel = std::ranges::any_of(channels, [&](int channel) {
        return boards::isStrong(type, ChannelRecords(m_tester, channel).channel);
    });
    boards::Configuration configuration{type, board, boards::switchingDelays(board, hasStrongChannel)};
    if (type == 5) {
        configuration.type5Options = m_tester.settings.R950Options;
        for (const int channel : channels) {
            // Sets one bit for each position in use: positions 0 and 3 give 1 + 8 = 9. The mask
            // keeps the shift within the byte.
            if (m_tester.stateOf(channel) != records::ChannelState::NotUsed)
                configuration.usedPositions |= quint8(1 << (m_tester.ExtParams[channel].BrdPos & 7));
        }
    }
    return {.message = configurationRequest(number, configuration), .wait = 300ms};
}

} // namespace calibration
