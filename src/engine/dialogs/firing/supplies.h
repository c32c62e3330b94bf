#pragma once

#include "engine/base/timing/sequence.h"
#include "engine/dialogs/firing/settings.h"
#include "engine/dialogs/firing/supplykinds.h"
#include "platform/network/udpsocket.h"

namespace engine::dialogs::firing {

// The text commands to the supplies, as steps of a sequence.
class Supplies
{
public:
    Supplies(base::Sequence &sequence, const TSET_TWO_EXT_PS &settings)
        : m_sequence(sequence), m_settings(settings)
    {}

    // Chooses the supply that the later commands go to.
    void InitPowerSupply(const SupplyKind &supply, const std::function<void(bool answered)> &done);
    void SetPowerSupply(SupplyOutput output);
    // Back to 0 V and 0 A, if it may have been set since the last call of keepOutput().
    void withdrawOutput();
    void keepOutput() { m_mayBeLive = false; }

private:
    bool StartUDP(const QString &address);
    void takeReplies();
    void initAgilent(int tries, const std::function<void(bool)> &done);
    void initTdk(const std::function<void(bool)> &done);
    void send(const QString &command, std::chrono::milliseconds pause = {});
    void query(const QString &command, std::chrono::milliseconds pause);

    base::Sequence &m_sequence;
    const TSET_TWO_EXT_PS &m_settings;
    const SupplyKind *m_supply = &agilentSupply;
    platform::Endpoint m_address;
    bool m_mayBeLive = false;
    QByteArray UDPReceiveStr;
    std::optional<platform::UdpSocket> UDP;
};

} // namespace engine::dialogs::firing
