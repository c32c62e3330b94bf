#include "net/basethread.h"

#include "platform/time/clock.h"
#include "platform/uithread.h"

namespace net {
namespace {

Q_LOGGING_CATEGORY(lcNet, "trevik.net")

constexpr std::chrono::seconds longestWait(1);

} // namespace

TBaseThread::TBaseThread() = default;

TBaseThread::~TBaseThread()
{
    stop();
}

void TBaseThread::wake()
{
    std::call_once(m_started, [this] {
        m_thread = std::thread([this, life = m_life] {
            life->receiver = std::this_thread::get_id();
            while (!life->terminated)
                ExecProc();
            life->finished = true;
        });
    });
    m_watch.wake();
}

void TBaseThread::stop()
{
    m_life->terminated = true;
    if (!m_thread.joinable())
        return;
    if (const auto self = std::this_thread::get_id(); self == m_life->receiver || self == m_life->awaitedBy) {
        m_thread.detach();
        return;
    }
    m_watch.wake();
    platform::waitServingCalls([this] { return m_life->finished.load(); });
    m_thread.join();
}

std::vector<size_t> TBaseThread::waitForData(std::vector<SharedSocket::Loan> loans)
{
    const auto held = std::move(loans); // a parameter would live to the end of the caller's expression
    std::vector<const platform::Socket *> sockets;
    for (const auto &loan : held)
        sockets.push_back(loan.get());
    return m_watch.wait(sockets, longestWait);
}

void TBaseThread::runGuarded(const Life &life, const std::function<void()> &event)
{
    try {
        event();
    } catch (const std::exception &error) {
        if (!life.terminated)
            Notify(QString("Exception: ") + error.what());
    }
}

bool TBaseThread::synchronize(const std::function<void()> &event)
{
    const auto life = m_life;
    const bool fromReceiver = std::this_thread::get_id() == life->receiver;
    platform::callOnUi([&] {
        if (life->terminated)
            return;
        if (fromReceiver)
            life->awaitedBy = std::this_thread::get_id();
        runGuarded(*life, event);
        if (fromReceiver)
            life->awaitedBy = std::thread::id();
    });
    return !life->terminated;
}

void TBaseThread::stampArrival()
{
    m_lastReceive = platform::counter();
}

void TBaseThread::deliverData(const std::function<void()> &event)
{
    stampArrival();
    if (Synchronized)
        synchronize(event);
    else if (const auto life = m_life; !life->terminated)
        runGuarded(*life, event);
}

void TBaseThread::Notify(const QString &text)
{
    synchronize([&] {
        try {
            if (OnNotify)
                fire(OnNotify, text);
            else
                qCInfo(lcNet).noquote() << text;
        } catch (const std::exception &error) {
            qCWarning(lcNet).noquote() << "The notice" << text << "failed:" << error.what();
        }
    });
}

} // namespace net
