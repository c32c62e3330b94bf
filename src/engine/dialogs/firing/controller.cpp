/*
 * Builds the firing controller's request frames, sends them through the sequence and turns its
 * replies into volts, amps and error texts. Each Send or Poll method fills a Request, which
 * frameOf() places in a board frame, and exchange() queues the posting and the wait for the
 * answer. Calls return before anything is sent, so a result may be read only in a step queued
 * behind the request.
 */
#include "engine/dialogs/firing/controller.h"

#include "engine/link/wire/requests.h"
#include "platform/texts/numbers.h"

namespace engine::dialogs::firing {
namespace {

constexpr std::chrono::milliseconds replyTimeOut{100};
constexpr double fullReading = 1023;
constexpr int mostTries = 3;
constexpr quint8 outputPort = 2;

enum MessageType : quint8 { SetupMessage = 1, StatusMessage = 2, CommandMessage = 3 };
enum Command : quint8 { Plain = 1, Arm = 2, Threshold = 4 };

#pragma pack(push, 1)
// Goes onto the wire byte for byte, and the one-byte enums count as much as the packing: unpacked,
// TB_fire_PW would move from offset 6 to 8 and the size grow to 12.
struct Request {
    MessageType msg_type;
    Command TB_command;
    quint8 Digital_Output_Brd_port = 0;
    quint8 TB_fire_bit = 0;
    quint16 TB_fire_volt_detect = 0;
    quint32 TB_fire_PW = 0;
};
#pragma pack(pop)
static_assert(sizeof(Request) == 10);

link::MsgType frameOf(const Request &request)
{
    constexpr int tagOffset = 2, requestOffset = 19;
    link::MsgType message = link::boardRequest(0, 0);
    // Six bytes: the literal's written zero belongs to the tag, its implicit one does not.
    link::putBytes(message, tagOffset, QByteArrayLiteral("M00FC\0"));
    link::put<Request>(message, requestOffset, request);
    return message;
}

quint16 thresholdWord(const Pulse &pulse, double scale)
{
    // Scaled to the controller's 1023 counts: 2.5 A on a scale of 10 A is 255.75, sent as 256.
    return quint16(platform::roundTo(pulse.threshold / scale * fullReading).value_or(0));
}

link::MsgType pulseFrame(MessageType type, Command command, const Pulse &pulse, quint16 detect)
{
    // The controller counts in 0.1 ms, so 1000 ms goes out as 10000.
    return frameOf(
        {type, command, outputPort, pulse.supply->fireBit, detect, quint32(pulse.durationMs * 10)});
}

} // namespace

SupplyOutput ControllerReply::measured(const SupplyKind &supply) const
{
    const Readings readings = PS[supply.index()];
    return {readings.volts / fullReading * supply.fullScale.volts,
            readings.amps / fullReading * supply.fullScale.amps};
}

QString ControllerReply::errorText() const
{
    enum { ArmAborted = 130, StartError = 131, CompletionError = 134 };
    // The named codes carry ErrorBit too (130 is 0x82), so they must be sorted out before the
    // general test.
    switch (fire_stat) {
    case ArmAborted:
        return "Arm aborted";
    case StartError:
        return "Pulse start error";
    case CompletionError:
        return "Pulse complete error";
    default:
        return fire_stat & ErrorBit ? QString::asprintf("Problem 0x%02X", fire_stat) : QString();
    }
}

void FiringController::SendPICStop()
{
    exchange(frameOf({CommandMessage, Plain}), mostTries);
}

void FiringController::PollPIC()
{
    exchange(frameOf({StatusMessage, Plain}));
}

void FiringController::SendPICSetup(const Pulse &pulse)
{
    // A negative threshold, as the voltage calibration passes, has no scaled value and is sent as
    // 1 count.
    exchange(pulseFrame(SetupMessage, Plain, pulse,
                        pulse.threshold < 0 ? 1 : thresholdWord(pulse, pulse.supply->armScale)),
             mostTries);
}

void FiringController::SendPICArm(const Pulse &pulse)
{
    exchange(pulseFrame(CommandMessage, Arm, pulse, thresholdWord(pulse, pulse.supply->armScale)));
}

void FiringController::SendPICThreshold(const Pulse &pulse)
{
    exchange(
        pulseFrame(CommandMessage, Threshold, pulse, thresholdWord(pulse, pulse.supply->thresholdScale)));
}

void FiringController::exchange(const link::MsgType &request, int tries)
{
    const auto posted = std::make_shared<std::optional<link::PostedRequest>>();
    // Posted only when the sequence gets here, so the time-out does not run during earlier pauses.
    m_sequence.then([posted, request] { posted->emplace(request, replyTimeOut); });
    m_sequence.until([this, posted, request, tries] {
        const std::optional<link::PostedReply> answer = posted->value().takeReply();
        if (!answer)
            return false;
        // After a failure m_reply still holds an older reply, which is why callers look at
        // wasAnswered() first. A repeat is queued from inside this step and relies on the sequence
        // running it before the steps that were already waiting.
        m_wasAnswered = answer->outcome == link::Outcome::Acknowledged11;
        if (m_wasAnswered)
            m_reply = platform::valueAt<ControllerReply>(answer->data);
        else if (tries > 1)
            exchange(request, tries - 1);
        return true;
    });
}

} // namespace engine::dialogs::firing
