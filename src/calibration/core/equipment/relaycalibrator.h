#pragma once

#include "calibration/core/equipment/shunts.h"
#include "calibration/core/link/boardlink.h"
#include "calibration/core/steps.h"

namespace calibration {

// The relay auto-calibrator. It takes bytes for two ports over raw Ethernet and never answers, so only a byte
// that couldn't be sent is a failure.
class RelayCalibrator
{
public:
    enum Port : quint16 { Data = 888, Control = 890 };
    struct Output {
        Port port;
        int value;
        std::chrono::milliseconds rest{25}; // before the next one
    };

    explicit RelayCalibrator(BoardLink &link) : m_link(link) {}

    // One after the other.
    void PortOutput(Sequence &steps, const std::vector<Output> &outputs, Done done);

    void prepare(Sequence &steps, Done done);
    void connectShunt(Sequence &steps, int shunt, int position, bool hasSupply, Done done);
    void connectSource(Sequence &steps, int position, double volts, Done done, bool hasSupply = true);
    void rest(Sequence &steps, Done done);

    std::function<void(const QString &output)> sent; // for a window that lists them
    std::function<void(bool isOn)> switched;         // before it connects anything, and once it is at rest

private:
    void connect(Sequence &steps, const std::vector<Output> &outputs, Done done);

    BoardLink &m_link;
};

} // namespace calibration
