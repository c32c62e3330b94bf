/*
 * Stops channels and equipment that an earlier or the ending run left switched on. At the start,
 * the stops report to a shared Report, which speaks to the operator once the last answer is in. At
 * exit, the same devices are switched off in a blocking way and nobody is told.
 */
#include "calibration/core/start/leftovers.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;

// `waiting` counts the outstanding answers plus one for the asking itself. With two channels it
// rises to 3, the answers bring it to 1, and the last finish() in switchOffLeftovers to 0.
struct Report {
    QStringList off, faults;
    int waiting = 1; // until all have been asked
    std::function<void(const QString &)> tell;

    void note(const QString &name, const Result<void> &isOff)
    {
        (isOff ? off : faults) << (isOff ? name : isOff.error());
        finish();
    }
    void finish()
    {
        if (--waiting > 0 || (off.isEmpty() && faults.isEmpty()))
            return;
        if (!off.isEmpty())
            faults.prepend(
                "This program had ended while something was on. Switched off now: " + off.join(", ") + u'.');
        tell(faults.join("\r\n"));
    }
};

// Whether each board has answered. A silent one is asked for one channel only: it holds up the others' stops.
bool stopDrivenChannels(Session &session)
{
    std::set<int> silentBoards;
    for (const int channel : session.commands.drivenChannels()) {
        const int board = session.tester.boardOf(channel);
        if (silentBoards.contains(board) || !session.commands.checkChannel(channel))
            continue;
        // The callback refers to a local set that the next turn reads, so the answer must come
        // before `stop` returns. switchOffAtExit calls waitForAnswers beforehand.
        session.commands.stop(channel, [&](const Result<void> &stopped) {
            if (!stopped)
                silentBoards.insert(board);
        });
    }
    return silentBoards.empty();
}

} // namespace

void switchOffLeftovers(Session &session, std::function<void(const QString &)> tell)
{
    const auto report = std::make_shared<Report>();
    report->tell = std::move(tell);
    if (const auto loaded = session.switchedOn.load(); !loaded)
        report->faults << "Channels may still be on since this program was killed. " + loaded.error();
    const Tester &tester = session.tester;
    for (const int channel : session.commands.drivenChannels()) {
        // A channel handed to the tester isn't counted in `waiting`, so the report doesn't mention
        // it.
        if (tester.PosData.canBeWritten() && tester.mayHoldTest(channel)) {
            session.commands.leaveToTester(channel);
            continue;
        }
        const QString name = QString("channel %1").arg(tester.shownNumber(channel));
        ++report->waiting;
        session.commands.stop(channel, [=](const Result<void> &stopped) { report->note(name, stopped); });
    }
    report->waiting += session.equipment.switchOffLeft(
        session.equipmentSteps,
        [=](const QString &name, const Result<void> &isOff) { report->note(name, isOff); });
    report->finish();
}

void switchOffAtExit(Session &session)
{
    session.link.waitForAnswers();
    const QDeadlineTimer end(5s);
    // The time is looked at between passes only: the first always runs, and one that has begun is
    // completed.
    while (!stopDrivenChannels(session) && !end.hasExpired()) {
    }
    Sequence steps;
    session.equipment.switchOffLeft(steps, [](const QString &, const Result<void> &) {});
    steps.finish();
}

} // namespace calibration
