#pragma once

#include "simulator/board/board.h"
#include "simulator/common/host.h"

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

// A channel board on the network.
class SimulatedBoard : public Hosted<Board>
{
public:
    static Result<std::unique_ptr<SimulatedBoard>> start(const BoardSetup &setup = {});
    using Hosted::Hosted;

    records::chInfoType status(int position);
    QByteArray memory(int position, int address, int count);
};

} // namespace simulator
