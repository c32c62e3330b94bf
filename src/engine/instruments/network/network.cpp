/*
 * Runs jobs for the network devices one after another on a thread of their own, and starts the
 * DHCP server program. postNetworkJob() queues a job, and NetworkThread passes it the one IpLink
 * that lives on that thread, which is why the link needs no lock. enterNetworkCalls() fills in the
 * functions through which other parts reach this, so it has to run before they are called.
 */
#include "engine/instruments/network/network.h"

#include "boards/logging.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/state/shared.h"
#include "engine/link/wire/adapters.h"
#include "platform/files/inifile.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "records/system.h"

#include <condition_variable>
#include <deque>

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;

class NetworkThread
{
public:
    void post(std::function<void(IpLink &)> job)
    {
        const std::scoped_lock lock(m_mutex);
        m_jobs.push_back(std::move(job));
        // The thread starts with the first job. It can't look at the queue before this method
        // releases the mutex.
        if (!m_thread.joinable())
            m_thread = std::jthread([this](const std::stop_token &stop) { serve(stop); });
        m_hasJobs.notify_one();
    }

private:
    void serve(const std::stop_token &stop)
    {
        IpLink link;
        std::unique_lock lock(m_mutex);
        // With jobs left, the wait returns true even after a stop request, so the stop is checked
        // separately; those jobs are dropped.
        while (m_hasJobs.wait(lock, stop, [this] { return !m_jobs.empty(); }) && !stop.stop_requested()) {
            const auto job = std::move(m_jobs.front());
            m_jobs.pop_front();
            // Unlocked while the job runs, so that post() never waits for a slow device.
            lock.unlock();
            job(link);
            lock.lock();
        }
    }

    std::mutex m_mutex;
    std::condition_variable_any m_hasJobs;
    std::deque<std::function<void(IpLink &)>> m_jobs;
    // Declared last and so destroyed first: it stops and joins while the mutex and the queue still
    // exist.
    std::jthread m_thread;
};

constinit UnitOf<NetworkThread> state;

bool HasIP()
{
    constexpr int addressField = 2;
    const auto ini = platform::IniFile::load(base::systemFile(u"System.ini"));
    const QString adapter = ini ? ini->readString(u"System_Settings", u"Net_Adapter_Name") : QString();
    if (adapter.isEmpty())
        return false;
    const QString address =
        link::GetAdapterDescription(adapter, true).section(u'\t', addressField, addressField);
    // An adapter without a connection may report an address of all zeros, which counts as none.
    return platform::parseAddress(address).value_or(0) != 0;
}

void StartDHCP(bool StartUp)
{
    // After a power failure it may come later than this program: not before the adapter has a connection.
    if (!base::settings().HasIP && !StartUp)
        base::settings().HasIP = records::wordBool(HasIP());
    if (!base::settings().HasIP)
        return;
    const QString server = base::shared().paths.TrevikPath + "\\TvkIP.exe";
    // A held lock means that the server is already running.
    if (platform::programExists(server) && !platform::InstanceLock::isHeld(records::ipServerLockName)) {
        if (const auto started = platform::startProgram(server); !started)
            qCWarning(boards::lcBoardLink).noquote() << started.error();
    }
    if (StartUp)
        postNetworkJob(&IpLink::reloadFixedAddresses);
}

// The multiplexers are switched off in the jobs before it.
void CloseIPLAN()
{
    constexpr auto patience = 10s;
    // The limit keeps silent controllers from holding up the program's end for longer than ten
    // seconds.
    askNetwork([](IpLink &link) { link.close(); }).wait_for(patience);
}

} // namespace

Unit &networkUnit()
{
    return state;
}

void postNetworkJob(std::function<void(IpLink &)> job)
{
    state->post(std::move(job));
}

void enterNetworkCalls()
{
    neighbours::Instruments &calls = neighbours::instruments();
    calls.InitIPLAN = [] { postNetworkJob(&IpLink::open); };
    calls.CloseIPLAN = CloseIPLAN;
    calls.HasIP = HasIP;
    calls.StartDHCP = StartDHCP;
}

} // namespace engine::instruments
