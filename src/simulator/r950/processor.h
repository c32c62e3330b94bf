#pragma once

#include "records/devices/r950.h"
#include "simulator/common/peer.h"

namespace simulator {

// A processor board of the high-power model. It measures, or waits in its boot loader for an image.
class R950Processor final : public Peer
{
public:
    explicit R950Processor(quint32 address, quint16 loaderPort = 16388)
        : Peer(address, {{records::r950MeasurementPort, loaderPort}})
    {}

    records::ETHERDATA_STRUCT_T readings{};
    records::ETHERCONFIG_STRUCT_T calibration{.Vsense_Scalar = 32767};
    int calibrationsWritten = 0;

    bool isInLoader = false;
    quint8 product = 0;
    std::optional<qsizetype> deafAfterBlocks; // from then on it takes no block
    bool tellsProductWhenMeasuring = false;   // as some auxiliary boards do
    QByteArray image;
    Clock::time_point begun, ended; // of the last upload
    std::map<records::R950LoaderCommand, int> heard;

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    void restart() override { isInLoader = true; }

    QByteArray measure(QByteArrayView request);
    QByteArray load(QByteArrayView frame);

    quint16 m_lastBlock = 0; // that it took, by its sequence number
    bool m_hasGap = false;   // and so it stays in its boot loader
};

using SimulatedR950Processor = NetworkedPeer<R950Processor>;

} // namespace simulator
