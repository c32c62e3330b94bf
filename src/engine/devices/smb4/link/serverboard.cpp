#include "engine/devices/smb4/link/serverboard.h"

#include "engine/base/timing/clocks.h"

namespace engine::devices::smb4 {
namespace {

using base::PerfCounterUs;

constexpr std::size_t mostWaitingCommands = 199;

} // namespace

ServerBoard::ServerBoard(TBoardAddressSettings settings) : address(std::move(settings))
{
    const qint64 now = PerfCounterUs();
    m_exchanges.fill({now, now});
}

bool ServerBoard::QueueServerCmd(TSMB4CMD command)
{
    const std::scoped_lock lock(m_mutex);
    if (m_commands.size() >= mostWaitingCommands)
        return false;
    m_commands.push_back(std::move(command));
    return true;
}

std::optional<TSMB4CMD> ServerBoard::takeCommand()
{
    const std::scoped_lock lock(m_mutex);
    if (m_commands.empty())
        return std::nullopt;
    TSMB4CMD command = std::move(m_commands.front());
    m_commands.pop_front();
    return command;
}

bool ServerBoard::hasWaitingCommands() const
{
    const std::scoped_lock lock(m_mutex);
    return !m_commands.empty();
}

void ServerBoard::noteSent(Traffic traffic)
{
    const std::scoped_lock lock(m_mutex);
    m_exchanges[traffic].sentUs = PerfCounterUs();
}

void ServerBoard::noteReceived(Traffic traffic)
{
    const std::scoped_lock lock(m_mutex);
    m_exchanges[traffic].receivedUs = PerfCounterUs();
}

qint64 ServerBoard::PingAge() const
{
    const std::scoped_lock lock(m_mutex);
    const auto [sent, received] = m_exchanges[Pings];
    return received > sent ? received - sent : sent - PerfCounterUs();
}

qint64 ServerBoard::CmdAge() const
{
    const std::scoped_lock lock(m_mutex);
    const auto [sent, received] = m_exchanges[Commands];
    return received > sent ? PerfCounterUs() - received : sent - PerfCounterUs();
}

BoardIdentity ServerBoard::identity() const
{
    const std::scoped_lock lock(m_mutex);
    return m_identity;
}

void ServerBoard::changeIdentity(const std::function<void(BoardIdentity &)> &change)
{
    const std::scoped_lock lock(m_mutex);
    change(m_identity);
}

void ServerBoard::markUnreachable()
{
    for (TSMB4PosStatus &position : positions)
        position.markUnreachable();
}

} // namespace engine::devices::smb4
