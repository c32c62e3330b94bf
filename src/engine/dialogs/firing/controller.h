#pragma once

#include "engine/base/timing/sequence.h"
#include "engine/dialogs/firing/supplykinds.h"
#include "engine/link/wire/frame.h"

namespace engine::dialogs::firing {

using base::Sequence;

#pragma pack(push, 1)
struct ControllerReply {
    enum : quint8 { PulseStarted = 3, PulseMeasured = 8, ErrorBit = 0x80 };
    struct Readings {
        quint16 volts, amps; // 0 to 1023
    };

    quint8 fire_stat;
    quint8 fire_push_button;
    Readings PS[2];
    quint32 fire_PW; // 0.1 ms
    quint8 data[41];

    bool hasPulseBegun() const { return (fire_stat & ~ErrorBit) >= PulseStarted; }
    SupplyOutput measured(const SupplyKind &supply) const; // before calibration
    QString errorText() const;                             // empty without an error
};
#pragma pack(pop)
static_assert(sizeof(ControllerReply) == 55 && offsetof(ControllerReply, fire_PW) == 10);

struct Pulse {
    const SupplyKind *supply = &agilentSupply;
    float threshold = 0; // A
    qint64 durationMs = 0;
};

// The controller on the board link that switches the pulse and measures it. Each request is added to the
// sequence; the steps behind it find its outcome here.
class FiringController
{
public:
    explicit FiringController(Sequence &sequence) : m_sequence(sequence) {}

    // These two are repeated when they are not answered.
    void SendPICStop();
    void SendPICSetup(const Pulse &pulse);
    void PollPIC();
    void SendPICArm(const Pulse &pulse);
    void SendPICThreshold(const Pulse &pulse);

    bool wasAnswered() const { return m_wasAnswered; }
    const ControllerReply &reply() const { return m_reply; } // the last one that came

private:
    void exchange(const link::MsgType &request, int tries = 1);

    Sequence &m_sequence;
    bool m_wasAnswered = false;
    ControllerReply m_reply{};
};

} // namespace engine::dialogs::firing
