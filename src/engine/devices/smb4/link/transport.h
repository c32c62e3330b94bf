#pragma once

#include "engine/devices/smb4/link/receiver.h"
#include "engine/devices/smb4/link/speciallog.h"

namespace engine::devices::smb4 {

// The one socket of all boards, and the threads that receive and send on it for as long as this lives.
class Transport
{
public:
    static Result<std::unique_ptr<Transport>> open(quint16 port, ServerBoards &boards);
    Transport(platform::Socket socket, ServerBoards &boards);

    // At once, from any thread. A failure shows as a board that doesn't answer.
    void SendToController(ServerBoard &board, const TSMB4CMD &command);
    const Receiver &receiver() const { return m_receiver; }

    bool FirmwareCheckActive = true; // at the link's start
    std::atomic<bool> logsSender = false;

private:
    void send(const std::stop_token &stop);

    platform::Socket m_socket;
    ServerBoards &m_boards;
    const SpecialLog m_log{"SMB4Threadlog.txt"};
    Receiver m_receiver;
    std::jthread m_sender;
};

} // namespace engine::devices::smb4
