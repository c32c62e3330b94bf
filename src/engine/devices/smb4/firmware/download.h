#pragma once

#include "engine/base/events/sysevents.h"
#include "engine/devices/smb4/firmware/image.h"
#include "engine/devices/smb4/link/serverboard.h"

namespace engine::devices::smb4 {

// Brings one board from its boot loader back to its application: compares the flash with the image, programs
// it where they differ, waits for the clients and starts it. Driven by a tick of 100 ms and by the replies.
class FirmwareDownload
{
public:
    enum State {
        AskInformation = 0,
        AwaitInformation = 10,
        AskTag = 20,
        AwaitTag = 30,
        AwaitCrc = 40,
        Compare = 50,
        AwaitErase = 60,
        BeginProgramming = 70,
        Programming = 80,
        AskClients = 90,
        AwaitClientReset = 91,
        StartApplication = 100, // the next four wait a tick each
        Started = 105,
        Complete = 106,
    };
    enum class Outcome { Running, Started, StartedWithoutImage, StillDiffers, Silent };

    struct Means {
        std::function<void(const QByteArray &frame)> send;
        std::function<void(const QString &)> AddActionRow, SetResponse;
        std::function<void(const QString &)> tellOnce;
    };

    FirmwareDownload(ServerBoard &board, int index, Means means)
        : m_board(board), m_index(index), m_means(std::move(means))
    {}

    void tick(qint64 nowMs);
    void HandleReply(QByteArrayView reply, qint64 nowMs);

    int state() const { return m_state; }
    Outcome outcome() const { return m_state == Complete ? m_outcome : Outcome::Running; }

private:
    void request(BootCommand command, QByteArrayView payload = {});
    void step(BootCommand command, const QString &action, int next, QByteArrayView payload = {});
    void report(base::SysEvent event) const;
    void end(Outcome outcome, const QString &response);

    void repeatIfOverdue();
    void askTag();
    void compare();
    void prepareClients();
    void awaitClientReset();
    void takeInformation(QByteArrayView payload);
    void takeTag(QByteArrayView payload);
    void takeAcknowledgement();
    void takeClientStatus(const ClientUpdateStatus &status);
    void listClients(const ClientUpdateStatus &status);

    ServerBoard &m_board;
    int m_index;
    Means m_means;

    int m_state = AskInformation;
    Outcome m_outcome = Outcome::Started;
    qint64 m_now = 0, m_startTime = 0, m_sendTime = 0, m_replyTime = 0;
    BootCommand m_awaited = BootCommand::Information;
    QByteArray m_lastFrame;

    TControllerType m_type = TControllerType::Unknown;
    int m_bootLoaderMajor = 0;
    FirmwareImage m_image;
    TBinFileTag m_loadedTag{};
    quint16 m_loadedCrc = 0;
    ClientUpdateStatus m_clients{};
    std::size_t m_line = 0; // records acknowledged
    int m_programmings = 0;
};

} // namespace engine::devices::smb4
