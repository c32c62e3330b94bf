#pragma once

#include "simulator/chamber/chamberunit.h"

namespace simulator {

// A chamber of type 35, which answers fixed records.
class RecordChamber : public ChamberUnit
{
public:
    quint16 status = 0; // of every reply

private:
    QByteArray answer(QByteArrayView bytes) override;
};

// A chamber of type 50 with its boot loader, on a port each.
class BootingChamber final : public Peer
{
public:
    static constexpr quint16 loaderPort = 69;

    BootingChamber(quint32 address, quint16 port) : Peer(address, {.udp = {port, loaderPort}}) {}

    Climate climate;
    float rampRate = 0; // °C a second
    QByteArray error = "No Error!", version = "3.7";
    bool isInLoader = false;
    QByteArray image; // as the loader got it

private:
    QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) override;
    QByteArray answerCommand(QByteArrayView bytes);
    QByteArray answerLoading(QByteArrayView bytes);

    quint16 m_block = 0;
};

} // namespace simulator
