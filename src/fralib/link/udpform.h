#pragma once

#include "formats/fra/binaryfiles.h"
#include "fralib/link/message.h"
#include "fralib/settings.h"
#include "platform/network/udpsocket.h"
#include "platform/time/moment.h"
#include "records/devices/fraunit.h"

#include <atomic>
#include <deque>
#include <functional>

namespace fralib {

using records::FraInquiry;

enum class Reply : qint32 {
    Done = 0,
    NoAnswer = 1,
    OtherAnswer = 2,
    WrongAmount = 3, // of data: this is how the controller refuses
    NoHostFile = 4,
    BadAcknowledgement = 5,
};

enum class ResetLevel : quint8 { Stop, SetSystem, CheckPrograms, CheckAndRestart, ReplacePrograms };

// The link to the FRA controllers. Every operation waits for its answer on the caller's thread, one at a
// time.
class TUDPForm
{
public:
    static constexpr quint16 noVersion = 0xFFFF;

    explicit TUDPForm(const TSystemSettings &settings) : m_settings(settings) {}

    // Listens on the port of unit 0. After a failure each request tries it again.
    Result<void> InitUDP();
    void close();
    // From any thread: the exchange under way and all later ones fail at once, until the next InitUDP.
    void interrupt() { m_isInterrupted = true; }

    quint16 TrevikCMDVersion(int FRANum) { return version(FRANum, request::commandVersion); }
    quint16 CEXPVersion(int FRANum) { return version(FRANum, request::experimentVersion); }
    Reply CheckActivity(int FRANum);
    Reply SetToFRAsystem(int FRANum);
    Reply RestartCEXP(int FRANum) { return ask(FRANum, request::restartExperiment); }
    Reply RestartCMD(int FRANum) { return ask(FRANum, request::restartCommands); }
    bool ResetFRACMD(int FRANum, ResetLevel level);

    FraInquiry FRAInquire(int FRANum);
    FraInquiry FRAGetWaveDP(int FRANum, quint32 rd_wave, quint32 Index);
    // Of the last accepted answer to one of these two.
    QByteArrayView GetRawData() const { return m_accepted.data(); }

    Reply SetMUX(int FRANum, qint32 MUXChan);
    Reply LoadTest(int FRANum, const formats::FraLoadBlock &block);
    Reply StartTest(int FRANum);
    Reply Suspend(int FRANum) { return ask(FRANum, request::suspend); }
    Reply Resume(int FRANum) { return ask(FRANum, request::resume); }
    Reply StopTest(int FRANum);
    Reply SampleChannelVoltage(int FRANum) { return ask(FRANum, request::sampleVoltage); }
    void TestMode(int FRANum, quint16 TestNo);

    // The controller knows no time zone: it gives back the wall-clock time that it was given.
    Reply FileInfo(int FRANum, const QString &Name, platform::DateTime &Date, quint32 &Size);
    Reply FileSetTime(int FRANum, const QString &Name, platform::DateTime Date);
    Reply FileSetMode(int FRANum, const QString &Name, bool SetExe);
    Reply FileDelete(int FRANum, const QString &FName);
    Reply FileRename(int FRANum, const QString &OldName, const QString &NewName);
    Reply SwitchToRW(int FRANum) { return ask(FRANum, request::switchToReadWrite); }
    Reply SwitchToRO(int FRANum) { return ask(FRANum, request::switchToReadOnly); }
    Reply SetCalFile(int FRANum, const QString &FName);
    Reply DownloadFile(int FRANum, const QString &FNameHost, const QString &FNameClient, bool SetExe);

private:
    static constexpr std::chrono::milliseconds usualWait{1000};

    struct Point {
        quint32 sender;
        TBasicMessage message;
        bool isHandedOut = false;
    };

    Result<void> openSocket();
    platform::Endpoint endpointOf(int FRANum) const;
    std::optional<quint32> receive(std::chrono::milliseconds wait);
    void send(int FRANum, MessageCode code, QByteArrayView data);
    // Passes over what answers an earlier request, late or for the second time.
    Reply WaitReply(int FRANum, const std::function<bool(MessageCode)> &isAnswer,
                    std::chrono::milliseconds wait = usualWait);
    Reply ask(int FRANum, const Request &request, QByteArrayView data = {},
              std::chrono::milliseconds wait = usualWait);
    quint16 version(int FRANum, const Request &request);
    Reply sendBlocks(int FRANum, const QByteArray &content);

    void setPointsAside();
    bool isKnownPoint(quint32 sender) const;
    bool keepIfPoint(quint32 sender);
    bool takePoint(int FRANum);
    void forgetPoints(int FRANum);

    const TSystemSettings &m_settings;
    std::optional<platform::UdpSocket> m_socket;
    bool m_isClosed = true;
    std::atomic<bool> m_isInterrupted = false;
    TBasicMessage ReceiveMessage;
    TBasicMessage m_accepted;
    std::deque<Point> m_points; // since the last start: they may come late and twice
};

} // namespace fralib
