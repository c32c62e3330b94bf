#pragma once

#include "platform/result.h"
#include "simulator/board/board.h"

#include <mutex>
#include <thread>

namespace simulator {

struct BoardSetup {
    int number = 0;
    int channels = 8;
    Hardware hardware;
    double speed = 1; // simulated seconds a second

    // Raw Ethernet on this adapter; without one, UDP at 192.168.126.(100 + number), which has to be local.
    QString adapter;
    quint16 port = 57540;
};

class Wire;

// A board on the network, with a thread of its own that answers and keeps its time.
class SimulatedBoard
{
public:
    static Result<std::unique_ptr<SimulatedBoard>> start(const BoardSetup &setup = {});
    ~SimulatedBoard();

    // Lets `use` look at the board or change it between two requests.
    template<typename Use>
    auto with(Use &&use)
    {
        const std::scoped_lock lock(m_mutex);
        return use(m_board);
    }

    void setFaults(const Faults &faults);
    records::chInfoType status(int position);
    QByteArray memory(int position, int address, int count);

private:
    SimulatedBoard(const BoardSetup &setup, std::unique_ptr<Wire> wire);
    void serve(const std::stop_token &stop, double ticksPerCount);

    std::unique_ptr<Wire> m_wire;
    std::mutex m_mutex; // the board is shared with whoever throws its switches
    Board m_board;
    std::jthread m_thread;
};

} // namespace simulator
