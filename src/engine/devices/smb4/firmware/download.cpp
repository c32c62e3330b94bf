#include "engine/devices/smb4/firmware/download.h"

#include "engine/base/state/shared.h"
#include "engine/devices/smb4/events.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/oneof.h"

namespace engine::devices::smb4 {
namespace {

using platform::valueAt;

constexpr qint64 recordRepeatMs = 100, requestRepeatMs = 2000, eraseRepeatMs = 10'000;
constexpr qint64 longestSilenceMs = 30'000;
constexpr qint64 clientResetMs = 3000, longestStandstillMs = 120'000;
constexpr int mostProgrammings = 3;
constexpr int recordsPerProgress = 100;
constexpr int longestName = 32;

QString versionText(int major, int minor)
{
    return QString("(%1, %2)").arg(major).arg(minor);
}

QString versionText(const TBinFileTag &tag)
{
    return versionText(tag.Major, tag.Minor);
}

Result<FirmwareImage> imageOf(TControllerType type)
{
    if (ImageFileName(type).isEmpty())
        return failure("The board is no SMB4 server, and there is no image for its kind.");
    const QString path = base::shared().paths.TrevikPath + u'\\' + ImageFileName(type);
    return platform::readFile(path).and_then([&](const QByteArray &text) {
        return ReadImage(text).map_error(
            [&](const QString &fault) { return path + " is no whole image. " + fault; });
    });
}

qsizetype payloadSizeOf(BootCommand reply)
{
    if (platform::isOneOf(reply, BootCommand::Information, BootCommand::Crc))
        return 2;
    if (reply == BootCommand::LoadedTag)
        return sizeof(TBinFileTag);
    return reply == BootCommand::ClientStatus ? sizeof(ClientUpdateStatus) : 0;
}

} // namespace

void FirmwareDownload::tick(qint64 nowMs)
{
    m_now = nowMs;
    switch (m_state) {
    case AskInformation:
        m_startTime = m_replyTime = m_now;
        step(BootCommand::Information, "Bootloader version requested", AwaitInformation);
        return report({.SysEventID = Event::CheckingFirmware});
    case AskTag:
        return askTag();
    case Compare:
        return compare();
    case BeginProgramming:
        m_line = 0;
        return step(BootCommand::Program, "Programming initiated", Programming, m_image.records.front());
    case AwaitClientReset:
        return awaitClientReset();
    case StartApplication:
        return step(BootCommand::StartApplication, "Firmware start", m_state + 1);
    case Started:
        end(m_outcome, "Complete");
        return report({.SysEventID = Event::ProgrammingStarted});
    default:
        if (m_state < StartApplication)
            repeatIfOverdue();
        else if (m_state < Started)
            m_means.SetResponse(QString("Waiting %1").arg(m_state++ - StartApplication));
    }
}

void FirmwareDownload::HandleReply(QByteArrayView reply, qint64 nowMs)
{
    if (valueAt<BootCommand>(reply) != m_awaited || reply.size() <= payloadSizeOf(m_awaited))
        return;
    m_replyTime = m_now = nowMs;
    const QByteArrayView payload = reply.sliced(1);
    switch (m_state) {
    case AwaitInformation:
        return takeInformation(payload);
    case AwaitTag:
        return takeTag(payload);
    case AwaitCrc:
        m_loadedCrc = valueAt<quint16>(payload);
        m_state = Compare;
        return m_means.SetResponse("CRC acquired");
    case AwaitErase:
        m_state = BeginProgramming;
        return m_means.SetResponse("Flash erased");
    case Programming:
        return takeAcknowledgement();
    case AskClients:
        return takeClientStatus(valueAt<ClientUpdateStatus>(payload));
    }
}

void FirmwareDownload::request(BootCommand command, QByteArrayView payload)
{
    m_awaited = command;
    m_lastFrame = BuildFrame(command, payload);
    m_sendTime = m_now;
    m_means.send(m_lastFrame);
}

void FirmwareDownload::step(BootCommand command, const QString &action, int next, QByteArrayView payload)
{
    request(command, payload);
    m_means.AddActionRow(action);
    m_state = next;
}

void FirmwareDownload::report(base::SysEvent event) const
{
    event.SysEventType = base::EventType::Normal;
    event.Brd = m_index;
    event.Chan = std::max(event.Chan, 0);
    base::ReportSysEvent(event);
}

void FirmwareDownload::end(Outcome outcome, const QString &response)
{
    m_means.SetResponse(response);
    m_outcome = outcome;
    m_state = Complete;
}

// A board that has gone must not keep the others waiting for ever. Without an image nothing was erased, and
// it may lack only this answer.
void FirmwareDownload::repeatIfOverdue()
{
    if (m_now - m_replyTime > longestSilenceMs) {
        if (m_outcome != Outcome::StartedWithoutImage)
            return end(Outcome::Silent, "No reply");
        m_state = StartApplication;
        return m_means.SetResponse("No reply");
    }
    const bool awaitsRecord = m_state == Programming && m_line > 0;
    const qint64 patience = awaitsRecord            ? recordRepeatMs
                            : m_state == AwaitErase ? eraseRepeatMs
                                                    : requestRepeatMs;
    if (m_state != AskClients && m_now - m_sendTime <= patience)
        return;
    if (awaitsRecord)
        m_means.AddActionRow("Last line resent");
    m_sendTime = m_now;
    m_means.send(m_lastFrame);
}

void FirmwareDownload::askTag()
{
    Result<FirmwareImage> image = imageOf(m_type);
    if (!image) {
        m_means.AddActionRow("No firmware image. Nothing is erased");
        m_means.SetResponse(image.error());
        m_means.tellOnce("An SMB4 board is started with the firmware that it has, unchecked. "
                         + image.error());
        m_outcome = Outcome::StartedWithoutImage;
    }
    m_image = std::move(image).value_or(FirmwareImage());
    step(BootCommand::LoadedTag, "Request loaded version", AwaitTag);
}

void FirmwareDownload::compare()
{
    const TBinFileTag &loaded = m_loadedTag, &wanted = m_image.tag;
    base::SysEvent event{.Time2 = TagTimeToDateTime(loaded), .P1 = loaded.Major, .P2 = loaded.Minor};
    m_means.AddActionRow("Version and CRC check");
    if (loaded.TimeStamp == wanted.TimeStamp && loaded.Major == wanted.Major && loaded.Minor == wanted.Minor
        && m_loadedCrc == m_image.BinCRC) {
        m_means.SetResponse("Versions and CRC match " + versionText(loaded));
        event.SysEventID = Event::FirmwareUpToDate;
        report(event);
        return prepareClients();
    }
    const QString mismatch =
        "Version or CRC mismatch. File " + versionText(wanted) + ", Loaded " + versionText(loaded);
    event.SysEventID = Event::FirmwareOutdated;
    event.P3 = wanted.Major;
    report(event);
    if (m_programmings++ == mostProgrammings)
        return end(Outcome::StillDiffers, mismatch);
    m_means.SetResponse(mismatch);
    step(BootCommand::Erase, "Flash erase requested", AwaitErase);
}

// From these versions on the server loads and starts its clients first. An erased flash has none for them.
void FirmwareDownload::prepareClients()
{
    constexpr int firstBootLoader = 4;
    constexpr std::pair<int, int> firstVersion(1, 2);
    constexpr quint16 erased = 0xFFFF;
    const bool updatesClients = !ImageFileName(m_type).isEmpty() && m_bootLoaderMajor >= firstBootLoader
                                && m_loadedTag.Major != erased
                                && std::pair<int, int>(m_loadedTag.Major, m_loadedTag.Minor) >= firstVersion;
    m_means.AddActionRow("SMB4 Server ready. Doing clients");
    m_means.SetResponse(updatesClients ? "Waiting for clients to reset" : "Starting");
    m_state = updatesClients ? AwaitClientReset : StartApplication;
}

void FirmwareDownload::awaitClientReset()
{
    if (const qint64 elapsed = m_now - m_startTime; elapsed <= clientResetMs)
        return m_means.SetResponse(
            QString("Waiting for clients to reset in %1 sec").arg(clientResetMs / 1000 - elapsed / 1000));
    m_means.SetResponse("Starting....");
    m_state = AskClients;
    m_startTime = m_now;
    request(BootCommand::ClientStatus);
}

void FirmwareDownload::takeInformation(QByteArrayView payload)
{
    const quint8 major = payload[0], minor = payload[1];
    const QByteArray text = payload.sliced(2).toByteArray().left(longestName);
    const auto end = std::ranges::find_if(text, [](char each) { return each < ' ' || each > '~'; });
    m_type = controllerTypeOf(QString::fromLatin1(text.first(end - text.begin())).trimmed());
    m_bootLoaderMajor = major;
    m_board.changeIdentity([&](BoardIdentity &identity) {
        identity.bootLoaderMajor = major;
        identity.bootLoaderMinor = minor;
        identity.bootInfoTime = platform::now();
        identity.controlDataTime = 0;
    });
    report({.SysEventID = Event::BootLoaderFound, .P1 = major, .P2 = minor, .P3 = int(m_type)});
    m_means.SetResponse("Bootloader version " + versionText(major, minor));
    m_state = AskTag;
}

void FirmwareDownload::takeTag(QByteArrayView payload)
{
    m_loadedTag = valueAt<TBinFileTag>(payload);
    m_board.changeIdentity([&](BoardIdentity &identity) {
        identity.major = quint8(m_loadedTag.Major);
        identity.minor = quint8(m_loadedTag.Minor);
        identity.controlDataTime = 0;
    });
    m_means.SetResponse("Loaded version " + versionText(m_loadedTag));
    if (m_image.records.empty())
        return prepareClients();
    step(BootCommand::Crc, "CRC check", AwaitCrc, platform::bytesOf(std::array{flashStart, m_image.BinSize}));
}

void FirmwareDownload::takeAcknowledgement()
{
    if (m_line % recordsPerProgress == 0)
        m_means.SetResponse(QString("Progress %1").arg(m_line));
    if (++m_line < m_image.records.size())
        return request(BootCommand::Program, m_image.records[m_line]);
    m_means.SetResponse("Programming complete");
    report({.SysEventID = Event::Programmed});
    m_state = AskTag;
}

void FirmwareDownload::takeClientStatus(const ClientUpdateStatus &status)
{
    constexpr int working = 20, failed = 255;
    constexpr std::pair<int, const char *> preparations[] = {
        {0, "Init value"},
        {1, "Start state sent from SW"},
        {2, "Client bin located in downloaded Server bin"},
        {10, "Client communication initialized"}};
    if (std::exchange(m_clients, status) != status)
        m_startTime = m_now;
    const int state = status.common_state;
    const bool goesOn = m_now - m_startTime < longestStandstillMs; // the other boards wait behind it
    for (const auto &[preparation, text] : preparations) {
        if (state == preparation && goesOn)
            return m_means.SetResponse(text);
    }
    if (state == working && goesOn)
        return listClients(status);
    m_means.SetResponse(state == failed ? QString("Fail") : QString("Unknown common state %1").arg(state));
    report({.SysEventID = state == failed ? Event::ClientsFailed : Event::UnknownState,
            .Time2 = TagTimeToDateTime(m_loadedTag),
            .P1 = state});
    m_state = StartApplication;
}

void FirmwareDownload::listClients(const ClientUpdateStatus &status)
{
    constexpr quint8 stillProcessed = 6;
    if (const QString progress = clientProgressText(status); !progress.isEmpty())
        return m_means.SetResponse(progress);
    if (std::ranges::count(status.ClientInfo, stillProcessed, &ClientUpdateStatus::Client::state) > 0)
        return m_means.SetResponse("Status acquired and clients being processed");
    m_means.SetResponse("Checked and ready");
    for (int position = 0; position < positionsPerBoard; ++position) {
        m_means.AddActionRow(QString("Client Position %1").arg(position + 1));
        m_means.SetResponse(clientResultText(status, position));
        report({.SysEventID = Event::ClientState,
                .Time2 = TagTimeToDateTime(m_loadedTag),
                .P1 = status.ClientInfo[position].major,
                .P2 = status.ClientInfo[position].minor,
                .P3 = status.pos_state[position],
                .Chan = position});
    }
    m_state = StartApplication;
}

} // namespace engine::devices::smb4
