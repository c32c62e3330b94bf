#include "testing/soak/soak.h"

#include "platform/paths.h"
#include "testing/soak/audit.h"
#include "testing/soak/client.h"
#include "testing/soak/mishaps.h"

namespace soak {
namespace {

constexpr double secondsBetweenStops = 1;
constexpr double stopPatience = 12; // longer than a board is silent or needs for a restart
constexpr double longestStartUp = 120;

class Run
{
public:
    explicit Run(const Plan &plan)
        : m_plan(plan),
          m_ledgers(plan.channels / BoardLedger::positions),
          m_hardware(std::in_place, plan, m_ledgers),
          m_mishaps(*m_hardware, m_desktop, plan.seed),
          m_client(plan)
    {}

    Outcome carryOut();

private:
    struct Sample {
        double at;
        Desktop::Usage usage;
    };

    void switchOn();
    void endure();
    void wait(double seconds);
    void keepChannelsBusy(const std::stop_token &stop);
    void judge(const Client::Stop &stop);
    void judgeGaps();
    void judgeUsage();

    Plan m_plan;
    std::vector<BoardLedger> m_ledgers;
    std::optional<Hardware> m_hardware;
    Desktop m_desktop;
    Mishaps m_mishaps;
    Client m_client;
    Period m_period;
    std::vector<Sample> m_samples;
    Outcome m_outcome;
};

Outcome Run::carryOut()
{
    switchOn();
    {
        const std::jthread client([this](const std::stop_token &stop) { keepChannelsBusy(stop); });
        endure();
    }
    const QString remains = qEnvironmentVariable("TREVIK_SOAK_REMAINS");
    if (!remains.isEmpty())
        m_desktop.savePicture(platform::nativePath("C:\\Screen.png"));

    std::vector<double> kills = m_mishaps.momentsOf(Mishaps::Kill);
    m_hardware.reset();
    wait(2);
    m_desktop.killTester();
    if (!remains.isEmpty())
        QProcess::execute("cp", {"-rT", platform::nativePath("C:\\"), remains});

    m_outcome.testsStarted = m_client.testsStarted();
    auditFiles(m_plan, m_ledgers, kills, m_outcome);
    judgeGaps();
    judgeUsage();
    return m_outcome;
}

void Run::switchOn()
{
    m_desktop.startTester();
    for (const double end = now() + longestStartUp; !m_client.isAnswered(); wait(0.2)) {
        if (now() > end || !m_outcome.crashes.isEmpty())
            throw std::runtime_error("The tester did not come up.");
    }
    wait(2);
    m_period = {now(), now() + double(m_plan.length.count())};
}

// A short run has just the time for each mishap once; a long one rests in between, so that the polling shows.
void Run::endure()
{
    const double length = m_period.to - m_period.from;
    const bool isLong = length >= 300;
    const double rest = isLong ? 20 : length / int(Mishaps::kindCount) / 2;
    for (wait(rest); now() < m_period.to - rest; wait(rest))
        m_mishaps.strike(!isLong || now() < m_period.from + length * 0.45,
                         [this](double seconds) { wait(seconds); });
    wait(m_period.to - now());
}

void Run::wait(double seconds)
{
    constexpr double beat = 0.7;
    for (const double end = now() + seconds; now() < end; pause(0.05)) {
        if (!m_samples.empty() && now() - m_samples.back().at < beat)
            continue;
        m_samples.push_back({now(), m_desktop.usage()});
        m_desktop.operate();
        for (const QString &crash : m_desktop.takeCrashes()) {
            tell(crash);
            m_outcome.crashes << crash;
        }
    }
}

void Run::keepChannelsBusy(const std::stop_token &stop)
{
    std::deque<Client::Stop> stops;
    for (double nextStop = now(); !stop.stop_requested(); pause(0.1)) {
        if (!m_client.serve())
            continue;
        if (now() > nextStop && std::ssize(stops) < m_plan.channels / 8) {
            nextStop = now() + secondsBetweenStops;
            if (const auto asked = m_client.suspendSomeChannel())
                stops.push_back(*asked);
        }
        for (; !stops.empty() && now() > stops.front().askedAt + stopPatience; stops.pop_front())
            judge(stops.front());
    }
}

void Run::judge(const Client::Stop &stop)
{
    const auto tookItAlong = [&](double kill) { return kill > stop.askedAt && kill < stop.askedAt + 1; };
    ++m_outcome.stopsAsked;
    if (m_hardware->isRunning(stop.channel)
        && std::ranges::none_of(m_mishaps.momentsOf(Mishaps::Kill), tookItAlong)) {
        m_outcome.lostStops << QString("channel %1, asked at %2").arg(stop.channel + 1).arg(stop.askedAt);
        tell("not stopped: " + m_outcome.lostStops.back());
    }
    m_client.release(stop.channel);
}

void Run::judgeGaps()
{
    std::vector<std::tuple<double, double, int>> gaps;
    for (int board = 0; board < std::ssize(m_ledgers); ++board) {
        for (const Period &gap : m_ledgers[board].gaps) {
            if (gap.from > m_period.from && gap.to < m_period.to && !m_mishaps.explains(gap))
                gaps.emplace_back(gap.to - gap.from, gap.from, board);
        }
    }
    std::ranges::sort(gaps, std::greater());
    m_outcome.longestPollGapMs =
        1000 * (gaps.empty() ? BoardLedger::shortestNotedGap : std::get<0>(gaps.front()));
    for (int told = 0; told < 12 && !gaps.empty() && std::get<0>(gaps.front()) > 0.1; ++told) {
        const auto [length, from, board] = gaps.front();
        const auto count =
            std::erase_if(gaps, [&](const auto &gap) { return std::abs(std::get<1>(gap) - from) < 0.06; });
        tell(QString::asprintf("board %d and %zu more heard nothing for %.0f ms from %.2f", board + 1,
                               count - 1, length * 1000, from));
    }
}

void Run::judgeUsage()
{
    const auto at = [this](double share) {
        const double moment = std::lerp(m_period.from, m_period.to, share);
        return std::ranges::lower_bound(m_samples.begin(), m_samples.end() - 1, moment, {}, &Sample::at);
    };
    const auto peakOf = [&](double from, double to, auto Desktop::Usage::*member) {
        const auto value = [&](const Sample &sample) { return sample.usage.*member; };
        return value(*std::ranges::max_element(at(from), at(to) + 1, {}, value));
    };
    m_outcome.processorPercent =
        100 * (at(1)->usage.processorSeconds - at(0.5)->usage.processorSeconds) / (at(1)->at - at(0.5)->at);
    m_outcome.memoryMB = peakOf(0.75, 1, &Desktop::Usage::memoryMB);
    m_outcome.memoryGrowthPercent =
        100 * (m_outcome.memoryMB / peakOf(0.5, 0.75, &Desktop::Usage::memoryMB) - 1);
    m_outcome.openFiles = peakOf(0.75, 1, &Desktop::Usage::openFiles);
    m_outcome.openFilesGrowth = m_outcome.openFiles - peakOf(0.5, 0.75, &Desktop::Usage::openFiles);
}

} // namespace

Outcome run(const Plan &plan)
{
    tell(QString("%1 channels for %2 s with seed %3")
             .arg(plan.channels)
             .arg(plan.length.count())
             .arg(plan.seed));
    install(plan);
    return Run(plan).carryOut();
}

} // namespace soak
