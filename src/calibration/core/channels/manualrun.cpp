/*
 * Runs a channel by hand and keeps reading it through one single-shot timer. Each poll arms a long
 * wait as a fallback, and the answer replaces it with a short one, so the chain goes on even if an
 * answer never comes. Orders to the board go out through Commands, and their outcomes come back
 * later in callbacks that update the state and tell the listener.
 */
#include "calibration/core/channels/manualrun.h"

#include "records/channel.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using boards::Outcome;

constexpr auto readingInterval = 1000ms, loggingInterval = 10ms, pollInterval = 50ms;
constexpr auto longestAnswer = 5000ms;
constexpr int pollsForAReading = 17;

} // namespace

ManualRun::ManualRun(Tester &tester, Commands &commands, Listener listener)
    : m_tester(tester), m_commands(commands), m_listener(std::move(listener))
{
    m_timer.setSingleShot(true);
    m_timer.callOnTimeout([this] { poll(); });
}

void ManualRun::setReading(bool wanted)
{
    // Only the step from off to on starts a poll. Switching off leaves the timer alone; poll()
    // returns early when it fires, and the chain ends there.
    if (wanted && !m_isReading)
        pollAfter(0ms);
    m_isReading = wanted;
}

// A bad setting or channel is returned at once. A drive order that fails later is reported through
// `ended`.
Result<void> ManualRun::start(const ManualSetting &setting)
{
    const auto output = outputFor(m_tester, setting);
    if (!output)
        return failure(output.error());
    if (const auto checked = m_commands.checkChannel(setting.channel); !checked)
        return checked;
    m_setting = setting;
    m_isRunning = true;
    m_listener.changed("Status: Active");
    // The number tells runs apart: if run 1 fails after run 2 has started, 1 is not equal to
    // m_starts, and run 2 goes on.
    m_commands.drive(setting.channel, *output, [this, start = ++m_starts](const Result<void> &driven) {
        if (driven || !m_isRunning || start != m_starts)
            return;
        // It may have heard the order all the same.
        m_isRunning = false;
        m_commands.stop(m_setting.channel, [this, driven](const Result<void> &stopped) {
            // The drive's failure is reported, unless stopping fails as well, which then counts
            // more.
            m_listener.ended(stopped ? driven : stopped);
        });
    });
    return {};
}

void ManualRun::stop()
{
    // Cleared first, so that a drive failure that arrives later doesn't send a second stop.
    m_isRunning = false;
    m_commands.stop(m_setting.channel, [this](const Result<void> &stopped) { m_listener.ended(stopped); });
}

QString ManualRun::status() const
{
    return m_isRunning                                ? "Status: Active"
           : m_commands.isStopping(m_setting.channel) ? "Status: Stopping"
                                                      : "Status: Idle";
}

void ManualRun::pollAfter(std::chrono::milliseconds pause)
{
    // Restarting the timer drops the wait that was pending, so there is at most one poll to come.
    m_timer.start(pause);
}

void ManualRun::poll()
{
    if (!m_isReading)
        return;
    const int board = m_tester.boardOf(m_setting.channel);
    if (!m_tester.mayPoll(board)) {
        m_listener.changed("Status: In use by a test");
        return pollAfter(readingInterval);
    }
    if (m_pollsLeft == 0)
        m_pollsLeft = pollsForAReading;
    --m_pollsLeft;
    pollAfter(longestAnswer); // a calibration that ends makes the link forget what it was asked
    m_commands.poll(board, [this, board](const Answer &answer) { take(board, answer); });
}

void ManualRun::take(int board, const Answer &answer)
{
    if (answer.outcome == Outcome::WantsFirmware)
        return loadFirmware(board);
    m_hasController = answer.hasCome();
    if (!answer.hasCome())
        m_listener.read(std::nullopt);
    m_listener.changed(answer.hasCome() ? status() : "Status: Controller Not Responding");
    const auto reading = m_commands.readingIn(answer, board);
    const bool isShown = reading && reading->channel == m_setting.channel;
    if (isShown)
        report(*reading);
    // A search ends when the channel shows itself, the board is silent or 17 polls are used up. A
    // search in vain has 16 pauses of 50 ms, and then the normal interval follows.
    if (isShown || m_pollsLeft == 0 || !answer.hasCome()) {
        m_pollsLeft = 0;
        pollAfter(m_isLogging ? loggingInterval : readingInterval);
    } else {
        pollAfter(pollInterval);
    }
}

void ManualRun::report(const ChannelReading &reading)
{
    constexpr double fullWord = 65535;
    const records::ChParm &channel = m_tester.ChParms[m_setting.channel];
    // The full word stands for full scale: at 10 A, a word of 32768 is about 5 A.
    Readings readings{.amperes = reading.current * MaintenanceFullScale(m_tester, m_setting) / fullWord,
                      .volts = voltageOf(m_tester, m_setting.channel, reading.voltage),
                      .currentWord = reading.current};
    // While nothing runs, these three stay 0.
    if (m_isRunning) {
        readings.Iout = reading.Iout;
        readings.Iin = reading.Iin;
        readings.Vin = reading.Vin;
    }
    readings.exceedsPower =
        readings.volts * readings.amperes > (m_setting.charges ? channel.chg.Plim : channel.dis.Plim);
    // The listener gets the reading that breaks the limit before the run is stopped for it.
    m_listener.read(readings);
    if (readings.exceedsPower && m_isRunning)
        stop();
}

void ManualRun::loadFirmware(int board)
{
    m_timer.start(60s); // a cleared link forgets the download, too
    m_listener.read(std::nullopt);
    m_listener.changed(QString("Status: DownLoading Controller %1").arg(board));
    m_commands.loadFirmware(board, [this](const Result<void> &loaded) {
        if (!loaded)
            m_listener.changed("Status: No Controller");
        // A run doesn't go on across a download, even a successful one. If loading fails, the 60 s
        // timer keeps running and brings the next try.
        if (m_isRunning || !loaded) {
            m_isRunning = false;
            m_listener.ended(loaded);
        }
        if (loaded)
            pollAfter(pollInterval);
    });
}

} // namespace calibration
