#include "fralib/link/udpform.h"

#include <QDeadlineTimer>

namespace fralib {
namespace {

using namespace std::chrono_literals;
using platform::bytesOf;

Q_LOGGING_CATEGORY(lcFraLink, "trevik.fra.link", QtInfoMsg)

constexpr auto interruptionCheck = 20ms;
constexpr int mostUnasked = 256; // datagrams that one request clears away
constexpr int mostPoints = 256;  // that are remembered

FraInquiry inquiryOf(MessageCode code)
{
    using enum FraInquiry;
    constexpr std::pair<quint16, FraInquiry> subTypes[] = {
        {1, Status}, {3, DataPoint}, {5, WantsSystem}, {7, WantsDownload}, {9, Busy}, {11, WaveformReady}};
    for (const auto &[subType, inquiry] : subTypes) {
        if (code == MessageCode{request::inquire.answer.MsgType, subType})
            return inquiry;
    }
    return Unexpected;
}

FraInquiry failedInquiry(Reply reply)
{
    return reply == Reply::NoAnswer ? FraInquiry::NoAnswer : FraInquiry::Unexpected;
}

} // namespace

Result<void> TUDPForm::InitUDP()
{
    close();
    m_isInterrupted = false;
    m_isClosed = false;
    const Result<void> opened = openSocket();
    if (!opened)
        qCWarning(lcFraLink).noquote() << opened.error();
    return opened;
}

void TUDPForm::close()
{
    m_socket.reset();
    m_points.clear();
    m_isClosed = true;
}

Result<void> TUDPForm::openSocket()
{
    return platform::UdpSocket::openTowards(endpointOf(0)).map([this](platform::UdpSocket socket) {
        m_socket = std::move(socket);
    });
}

platform::Endpoint TUDPForm::endpointOf(int FRANum) const
{
    if (FRANum < 0 || FRANum >= m_settings.NumOfFRA())
        return {};
    const UnitSettings &unit = m_settings.FRA[FRANum];
    return {platform::parseAddress(unit.IPaddress).value_or(0), quint16(unit.Port)};
}

// The sender of the message that is now in ReceiveMessage.
std::optional<quint32> TUDPForm::receive(std::chrono::milliseconds wait)
{
    std::array<char, sizeof(TBasicMessage)> buffer;
    const auto datagram = m_socket->receive(buffer, wait).value_or(std::nullopt);
    if (!datagram)
        return std::nullopt;
    const QByteArrayView bytes(buffer.data(), datagram->size);
    qCDebug(lcFraLink) << "received" << bytes.toByteArray().toHex(' ');
    const auto message = messageOf(bytes);
    if (!message)
        return std::nullopt;
    ReceiveMessage = *message;
    return datagram->from.address;
}

void TUDPForm::send(int FRANum, MessageCode code, QByteArrayView data)
{
    const platform::Endpoint unit = endpointOf(FRANum);
    if (!m_socket && !m_isClosed)
        std::ignore = openSocket(); // the port or the network may be there by now
    if (!m_socket || m_isInterrupted || unit.address == 0)
        return;
    setPointsAside();
    const QByteArray bytes = MessageToBytes(code, data);
    qCDebug(lcFraLink) << "unit" << FRANum << "sent" << bytes.toHex(' ');
    if (const auto sent = m_socket->sendTo(unit, bytes); !sent)
        qCDebug(lcFraLink).noquote() << sent.error(); // the caller learns of it as of a lost request
}

Reply TUDPForm::WaitReply(int FRANum, const std::function<bool(MessageCode)> &isAnswer,
                          std::chrono::milliseconds wait)
{
    const quint32 unit = endpointOf(FRANum).address;
    const QDeadlineTimer deadline(wait, Qt::PreciseTimer);
    Reply reply = Reply::NoAnswer;
    while (m_socket && unit != 0 && !m_isInterrupted && !deadline.hasExpired()) {
        const auto sender = receive(interruptionCheck);
        if (sender == unit) {
            if (isAnswer(ReceiveMessage.code) && !isKnownPoint(unit))
                return Reply::Done;
            reply = Reply::OtherAnswer;
        }
        if (sender)
            keepIfPoint(*sender);
    }
    return reply;
}

Reply TUDPForm::ask(int FRANum, const Request &request, QByteArrayView data, std::chrono::milliseconds wait)
{
    send(FRANum, request.sent, data);
    const auto isAnswer = [&](MessageCode code) { return code == request.answer; };
    if (const Reply reply = WaitReply(FRANum, isAnswer, wait); reply != Reply::Done)
        return reply;
    const auto answered =
        ReceiveMessage.TotSize ? Request::Answered::WithData : Request::Answered::WithoutData;
    return request.answered == Request::Answered::Anyhow || request.answered == answered ? Reply::Done
                                                                                         : Reply::WrongAmount;
}

// Clears away what came after its time.
void TUDPForm::setPointsAside()
{
    for (int count = 0; m_socket && count < mostUnasked; ++count) {
        const auto sender = receive(0ms);
        if (!sender)
            return;
        keepIfPoint(*sender);
    }
}

bool TUDPForm::isKnownPoint(quint32 sender) const
{
    return std::ranges::any_of(m_points, [&](const Point &point) {
        return point.sender == sender && bytesOf(point.message) == bytesOf(ReceiveMessage);
    });
}

bool TUDPForm::keepIfPoint(quint32 sender)
{
    const bool isUnit = std::ranges::any_of(m_settings.FRA, [&](const UnitSettings &unit) {
        return platform::parseAddress(unit.IPaddress) == sender;
    });
    if (!isUnit || inquiryOf(ReceiveMessage.code) != FraInquiry::DataPoint || isKnownPoint(sender))
        return false;
    if (m_points.size() == mostPoints)
        m_points.pop_front();
    m_points.push_back({sender, ReceiveMessage});
    return true;
}

bool TUDPForm::takePoint(int FRANum)
{
    const quint32 unit = endpointOf(FRANum).address;
    const auto point = std::ranges::find_if(
        m_points, [&](const Point &each) { return each.sender == unit && !each.isHandedOut; });
    if (point == m_points.end())
        return false;
    point->isHandedOut = true;
    ReceiveMessage = point->message;
    return true;
}

void TUDPForm::forgetPoints(int FRANum)
{
    const quint32 unit = endpointOf(FRANum).address;
    std::erase_if(m_points, [&](const Point &point) { return point.sender == unit; });
}

quint16 TUDPForm::version(int FRANum, const Request &request)
{
    return ask(FRANum, request) == Reply::Done ? platform::valueAt<quint16>(ReceiveMessage.data())
                                               : noVersion;
}

Reply TUDPForm::CheckActivity(int FRANum)
{
    constexpr int size = 100;
    constexpr char greeting[] = "Reply from TrevikCMD";
    if (const Reply reply = ask(FRANum, request::activity); reply != Reply::Done)
        return reply;
    const bool greets = ReceiveMessage.data().startsWith(QByteArrayView(greeting, sizeof greeting));
    return ReceiveMessage.TotSize == size && greets ? Reply::Done : Reply::WrongAmount;
}

Reply TUDPForm::SetToFRAsystem(int FRANum)
{
    constexpr std::array<quint8, 2> fraSystem = {0x07, 0xD0};
    return ask(FRANum, request::setSystem, bytesOf(fraSystem));
}

FraInquiry TUDPForm::FRAInquire(int FRANum)
{
    setPointsAside();
    if (!takePoint(FRANum)) {
        send(FRANum, request::inquire.sent, {});
        const auto isAnswer = [](MessageCode code) { return inquiryOf(code) != FraInquiry::Unexpected; };
        if (const Reply reply = WaitReply(FRANum, isAnswer); reply != Reply::Done)
            return failedInquiry(reply);
        if (keepIfPoint(endpointOf(FRANum).address))
            takePoint(FRANum); // an earlier one that came meanwhile goes first
    }
    m_accepted = ReceiveMessage;
    return inquiryOf(ReceiveMessage.code);
}

FraInquiry TUDPForm::FRAGetWaveDP(int FRANum, quint32 rd_wave, quint32 Index)
{
    const Reply reply = ask(FRANum, request::wavePoint, bytesOf(std::array{rd_wave, Index}));
    if (reply != Reply::Done)
        return failedInquiry(reply);
    m_accepted = ReceiveMessage;
    return FraInquiry::Status;
}

Reply TUDPForm::SetMUX(int FRANum, qint32 MUXChan)
{
    return ask(FRANum, request::setMux, bytesOf(MUXChan));
}

Reply TUDPForm::LoadTest(int FRANum, const formats::FraLoadBlock &block)
{
    return ask(FRANum, request::load, bytesOf(block));
}

// A late point of one cell must not reach the next one's spectrum.
Reply TUDPForm::StartTest(int FRANum)
{
    const Reply reply = ask(FRANum, request::start);
    forgetPoints(FRANum);
    return reply;
}

Reply TUDPForm::StopTest(int FRANum)
{
    const Reply reply = ask(FRANum, request::stop);
    forgetPoints(FRANum);
    return reply;
}

// A board test that is repeated may give the same result.
void TUDPForm::TestMode(int FRANum, quint16 TestNo)
{
    ask(FRANum, request::testMode(TestNo));
    forgetPoints(FRANum);
}

} // namespace fralib
