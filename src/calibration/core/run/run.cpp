/*
 * Takes one run at a time from Idle through Running and Stopping back to Idle. The work is queued
 * in `steps`; its last step, stop() and fail() all lead to finish(), which drops what is left
 * there and queues the cleanup in `m_rest`. What the cleanup must see to is noted along the way:
 * channels that may be on, the selected channel, and channels whose boards don't know their stored
 * constants yet. A note is made before the order goes out and is dropped only when the matching
 * order has succeeded, so an interruption in between is covered.
 */
#include "calibration/core/run/run.h"

#include "calibration/core/channels/saving.h"
#include "calibration/core/constants/saving.h"
#include "calibration/core/session.h"

namespace calibration {

Run::Run(Session &session) : session(session) {}

Result<void> Run::start(const RunPlan &runPlan, std::function<void()> begin, Take<Ending> ended)
{
    // A run that is still coming to rest refuses as well, since its cleanup uses the members that
    // are reset below.
    if (m_state != State::Idle)
        return failure("Calibration is already running!");
    plan = runPlan;
    activity = {.started = QDateTime::currentDateTime()};
    m_reason.clear();
    m_ended = std::move(ended);
    m_silentBoard = -1;
    NewValuesSaved = false;
    session.output.restart();
    enter(State::Running);
    steps.then(std::move(begin));
    // Steps that `begin` adds have to run ahead of this one, or the run would end before its work.
    steps.then([this] { finish(Ending::Complete); });
    return {};
}

void Run::stop()
{
    // A run that is already stopping keeps its cleanup and its ending.
    if (isRunning())
        finish(Ending::Stopped);
}

void Run::quit()
{
    // Set before stop(), and also when the run is stopping already, because the cleanup looks at
    // it later. Returning to Idle resets it.
    m_asksNobody = m_state != State::Idle;
    stop();
}

void Run::fail(const QString &reason)
{
    // Only the first failure counts. Later ones find the run stopping and change neither its
    // reason nor its ending.
    if (!isRunning())
        return;
    m_reason = reason;
    finish(Ending::Failed);
}

// The cleanup has a sequence of its own, so that clearing `steps` can't touch it. Its order is:
// channels off, constants told, selection released, equipment and meter to rest, logs written, and
// only then Idle.
void Run::finish(Ending ending)
{
    steps.clear();
    if (ending != Ending::Complete)
        session.link.clear(); // whatever an order still waits for
    m_ending = ending;
    enter(State::Stopping);
    // A failure during cleanup is added to the reason and doesn't keep the rest from running. A
    // text that the reason already contains isn't added again, so a board that fails in the same
    // way for several channels is named once.
    const auto note = [this](const Result<void> &outcome) {
        if (!outcome && !m_reason.contains(outcome.error()))
            m_reason += (m_reason.isEmpty() ? "" : "\r\n") + outcome.error();
    };
    // The board that is silent keeps the others waiting.
    std::ranges::stable_partition(
        m_driven, [this](int channel) { return session.tester.boardOf(channel) != m_silentBoard; });
    // The list is emptied as it is taken, so the next run starts without these channels.
    for (const int channel : std::exchange(m_driven, {})) {
        m_rest.then([=, this] {
            status(0, QString("Stopping Channel %1").arg(session.tester.shownNumber(channel)));
        });
        await<Result<void>>(
            m_rest, [=, this](const Done &off) { session.commands.stop(channel, off); }, note);
    }
    // Filled only if the run ended between storing constants and the confirmed download. Without
    // this the boards would go on with other constants than the stored ones.
    if (const auto untold = std::exchange(m_untold, {}); !untold.empty())
        await<Result<void>>(
            m_rest,
            [=, this](const Done &told) {
                downloadCalConstants(session.tester, session.commands, untold, told);
            },
            note);
    if (const auto selected = std::exchange(m_selected, {}))
        await<Result<void>>(
            m_rest, [=, this](const Done &done) { session.commands.releaseCalChannel(*selected, done); },
            note);
    m_rest.then([=, this] { session.equipment.rest(m_rest, note); });
    // The question is passed as a function, and not as a value, because quit() may still come
    // while the cleanup runs.
    if (plan.isAutomatic)
        session.meter.SetMeterLocal(m_rest, [this] { return !m_asksNobody; });
    // The logs are written apart from the steps. Their outcome is complete only when the writer is
    // idle, and has to be noted before the reason is shown.
    m_rest.until([this] { return session.verifyLogs.isIdle(); });
    m_rest.then([=, this] { note(session.verifyLogs.takeOutcome()); });
    m_rest.then([this] {
        // Idle comes first, so that `ended` may start the next run. For the same reason `m_ended`
        // is emptied before the call: start() sets it anew.
        enter(State::Idle);
        if (!m_reason.isEmpty())
            platform::notify({.text = m_reason, .severity = platform::Severity::Error});
        if (const auto ended = std::exchange(m_ended, {}))
            ended(m_ending);
    });
}

Result<void> Run::checkIdle() const
{
    return m_state == State::Idle ? Result<void>() : failure("Stop the run first, or wait for its end.");
}

Result<void> Run::checkEquipment() const
{
    // While the run is stopping this refuses even with `leavesEquipment`, because the cleanup then
    // brings the equipment to rest.
    return isRunning() && plan.leavesEquipment ? Result<void>() : checkIdle();
}

// An empty `next` means that success needs nothing more; the sequence simply goes on.
Done Run::orFail(std::function<void()> next)
{
    return [this, next = std::move(next)](const Result<void> &outcome) {
        if (!outcome)
            fail(outcome.error());
        else if (next)
            next();
    };
}

void Run::setOutput(const Target &target, double amperes, ControlType control)
{
    // Wrapped in a step so that the channel is noted as driven when its turn comes, not when the
    // step is queued.
    steps.then([=, this] {
        noteDriven(target.channel);
        // A voltage target has no range of its own to drive, so the full range is used.
        const int range = target.isVoltage() ? fullRange : target.range;
        session.output.SetCalOutput(steps, target.channel, target.charges, range, amperes,
                                    orFailAt(target.channel), control);
    });
}

void Run::SetChannelOutput(int channel, const Output &output)
{
    await<Result<void>>(
        steps,
        [=, this](const Done &driven) {
            // Noted before the order: even one that fails may have switched the channel on.
            noteDriven(channel);
            Output forRun = output;
            forRun.isForRun = true;
            session.commands.drive(channel, forRun, driven);
        },
        orFailAt(channel));
}

// Keeps each channel once, in the order of first use, so that finish() stops it once.
void Run::noteDriven(int channel)
{
    if (std::ranges::find(m_driven, channel) == m_driven.end())
        m_driven.push_back(channel);
}

Done Run::orFailAt(int channel)
{
    return [=, this](const Result<void> &obeyed) {
        if (obeyed)
            return;
        // Has to be set before fail(), which sorts the channels by it at once. If channel 5 fails
        // and shares its board with channel 6, these two are stopped after the channels of other
        // boards.
        m_silentBoard = session.tester.boardOf(channel);
        fail(obeyed.error());
    };
}

void Run::switchOff(int channel)
{
    await<Result<void>>(
        steps,
        [=, this](const Done &off) {
            noteDriven(channel); // until the last of its orders is obeyed
            session.commands.stop(channel, off);
        },
        orFail([=, this] { std::erase(m_driven, channel); }));
}

void Run::loadFirmware(int board)
{
    steps.then([=, this] { status(0, QString("Status: DownLoading Controller %1").arg(board)); });
    await<Result<void>>(
        steps, [=, this](const Done &loaded) { session.commands.loadFirmware(board, loaded); },
        orFail([this] { status(0, "Status: Active"); }));
}

void Run::SelectCalChannel(int channel)
{
    await<Result<void>>(
        steps,
        [=, this](const Done &selected) {
            // Noted before the order is obeyed, so that a stop in the meantime still releases the
            // channel.
            m_selected = channel;
            session.commands.selectCalChannel(channel, selected);
        },
        orFail());
}

void Run::ReleaseCalChannel(int channel)
{
    // The note goes only after success. If the release fails, finish() tries it once more.
    await<Result<void>>(
        steps, [=, this](const Done &done) { session.commands.releaseCalChannel(channel, done); },
        orFail([this] { m_selected.reset(); }));
}

// Storing comes before the download, and `m_untold` bridges the two: it is cleared when the boards
// have confirmed, and otherwise finish() sends the constants again. When no channel was changed
// there is nothing to send, and `NewValuesSaved` stays as it was.
void Run::save(const std::vector<Target> &targets)
{
    steps.then([=, this] {
        const auto saved = storeNewConstants(session, targets);
        if (!saved)
            return fail(saved.error());
        changed();
        if (saved->channels.empty())
            return;
        NewValuesSaved = true;
        m_untold = saved->channels;
        await<Result<void>>(
            steps,
            [=, this](const Done &told) {
                downloadCalConstants(session.tester, session.commands, m_untold, told);
            },
            orFail([this] { m_untold.clear(); }));
    });
}

void Run::tell(const QString &text, platform::Severity severity)
{
    ask(steps, {.text = text, .severity = severity});
}

SummaryRow &Run::begin(const Target &target, Phase phase)
{
    showTarget(target, phase == Phase::Calibrate ? "Calibrating" : "Verifying");
    SummaryRow &row = activity.begin(target, phase);
    changed();
    return row;
}

void Run::showTarget(const Target &target, const QString &action)
{
    status(1, "Control Type: " + action);
    status(2, "Mode: " + ModeName(target.charges));
    status(3, QString("Channel: %1").arg(session.tester.shownNumber(target.channel)));
    // For voltages and external targets the panel is emptied, so that the range of an earlier
    // target doesn't linger.
    const bool hasRange = !target.isVoltage() && !target.isExternal();
    status(4, hasRange ? QString("Range: %1").arg(target.range) : "Range: ");
}

void Run::showPoint(int point)
{
    status(5, QString("Point: %1").arg(point));
}

void Run::addReading(const ReadingRow &row)
{
    activity.readings.push_back(row);
    // One row is one completed action, by which progress is counted.
    ++activity.ActionsComplete;
    changed();
}

void Run::changed() const
{
    if (listener.changed)
        listener.changed();
}

// Files the record under the type that verifyData chooses, which may differ from `type`, and then
// has the log written.
void Run::store(VerifyType type, const Target &target, VerifyParam record)
{
    const VerifyType storedType = session.verifyData.typeOfNext(type, session.tester, target);
    const VerifyParam *last = session.verifyData.find(storedType, target);
    // All four conditions are needed to keep the old record. If it is too old, belongs to other
    // constants or has no readings itself, the new one replaces it even without readings.
    if (last && isRecent(*last) && isInForce(session.tester, target, *last) && hasReadings(*last)
        && !hasReadings(record))
        return;
    record.constants = constantsText(session.tester, target);
    // The logs only know the day, by which VerifyData::inForce finds out how the target was left last.
    const VerifyParam *left = session.verifyData.find(VerifyType::PostCal, target);
    // A record of the same day and the same constants describes the state as left too, so it takes
    // that place as well. A record with another date or other constants leaves it alone.
    if (left && left->Date == record.Date && isInForce(session.tester, target, *left) && hasReadings(record))
        session.verifyData.replace(VerifyType::PostCal, target, record);
    // The record is moved away here, so the copy above has to come first.
    session.verifyData.replace(storedType, target, std::move(record));
    session.verifyLogs.write(session.verifyData,
                             target.isVoltage() ? VerifyLog::Voltage : VerifyLog::Current);
}

// The state is set before the listener hears of it, so that whoever asks state() from there gets
// the new one.
void Run::enter(State state)
{
    m_state = state;
    if (state == State::Idle) {
        m_asksNobody = false;
        for (int panel = 1; const char *text : {"Control Type:", "Mode: ", "Channel: ", "Range: ", ""})
            status(panel++, text);
    }
    // Stopping leaves the panel to the texts that name the channel being stopped.
    if (state != State::Stopping)
        status(0, state == State::Running ? "Status: Active" : "Status: Idle");
    if (listener.entered)
        listener.entered(state);
}

void Run::status(int panel, const QString &text) const
{
    if (listener.status)
        listener.status(panel, text);
}

} // namespace calibration
