#include "engine/devices/smb4/link/boardsender.h"

#include "platform/bytes.h"

namespace engine::devices::smb4 {
namespace {

constexpr qint64 pingOverdueUs = 200'000;
constexpr qint64 quietBeforePingUs = 5000, quietBeforeCommandUs = 10'000;
constexpr qint64 pingIntervalMs = 500;
constexpr qint64 restartMs = 3000, silentPauseMs = 2000;
constexpr int timeOutsUntilPause = 8, timeOutsUntilLost = 20;

qint64 holdMsAfter(MessageType type)
{
    switch (type) {
    case MessageType::Ping:
        return 5;
    case MessageType::ControlData:
        return 20;
    case MessageType::ResendRead:
        return 150;
    default:
        return 1000;
    }
}

} // namespace

void BoardSender::serve(qint64 nowMs)
{
    if (m_board.SMB4BoardState == BoardState::InBootLoader)
        m_leftAloneUntil = nowMs + restartMs;
    if (nowMs < m_leftAloneUntil)
        return;
    if (!noteWhetherResponding())
        return callSilentBoard(nowMs);
    if (nowMs - m_lastPing <= pingIntervalMs || isBusy(nowMs))
        return UnloadServerCmd(nowMs);

    m_means.send({});
    m_lastPing = nowMs;
    m_commandsHeldUntil = nowMs + holdMsAfter(MessageType::Ping);
    m_means.log(
        QString(": Pinging Server Board %1, CMD ResumeTime = %2").arg(m_index).arg(m_commandsHeldUntil));
}

// The receiver may find the board in its boot loader at any moment, and that must not be overwritten.
bool BoardSender::noteWhetherResponding()
{
    const qint64 pingAge = m_board.PingAge();
    BoardState state = m_board.SMB4BoardState;
    if (state == BoardState::Normal && pingAge <= -pingOverdueUs) {
        if (m_timeOutCount == timeOutsUntilLost)
            m_board.SMB4BoardState.compare_exchange_strong(state, BoardState::NotResponding);
        m_timeOutCount = std::min(m_timeOutCount, timeOutsUntilLost) + 1;
    } else if (state == BoardState::NotResponding && pingAge > 0) {
        if (std::exchange(m_timeOutCount, 0) >= timeOutsUntilLost)
            m_board.QueueServerCmd({.CMD = MessageType::ControlData});
        return m_board.SMB4BoardState.compare_exchange_strong(state, BoardState::Normal);
    }
    return state == BoardState::Normal && pingAge > 0;
}

void BoardSender::callSilentBoard(qint64 now)
{
    m_means.log(QString(": Server Not responding. Board =  %1").arg(m_index));
    if (now - m_lastPing <= pingIntervalMs)
        return;
    m_means.send({});
    if (!m_means.answersEcho())
        m_board.markUnreachable();
    m_lastPing = now;
    if (m_timeOutCount >= timeOutsUntilPause)
        m_leftAloneUntil = now + silentPauseMs;
}

bool BoardSender::isBusy(qint64 now) const
{
    return now < m_commandsHeldUntil && m_board.CmdAge() < quietBeforePingUs;
}

void BoardSender::UnloadServerCmd(qint64 now)
{
    if (now < m_commandsHeldUntil && m_board.CmdAge() <= quietBeforeCommandUs)
        return m_means.log(QString(": UnloadServerCmd for Board returned 2. Board = %1").arg(m_index));
    m_commandsHeldUntil = 0;
    const std::optional<TSMB4CMD> command = m_board.takeCommand();
    if (!command)
        return;
    m_means.log(QString(": UnloadServerCmd for Board %1, CMD.position = %2 CMD = %3")
                    .arg(m_index)
                    .arg(command->Position)
                    .arg(int(command->CMD)));
    noteSending(*command, now);
    m_means.send(*command);
}

void BoardSender::noteSending(const TSMB4CMD &command, qint64 now)
{
    const auto size = platform::valueAt<quint8>(command.Data, offsetof(TSMB4ReadWriteParams, NumOfBytes));
    if (command.CMD == MessageType::Read)
        m_board.positions[command.Position].ResetReadStatus(RequestStatus::Sent, size);
    else if (command.CMD == MessageType::Write)
        m_board.positions[command.Position].ResetWriteStatus(RequestStatus::Sent, size);

    if (command.CMD == MessageType::HardReset || command.CMD == MessageType::SoftReset)
        m_leftAloneUntil = now + restartMs;
    else
        m_commandsHeldUntil = now + holdMsAfter(command.CMD);
}

} // namespace engine::devices::smb4
