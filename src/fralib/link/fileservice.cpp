#include "fralib/link/udpform.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "platform/time/datetime.h"

#include <QDateTime>
#include <QtEndian>

namespace fralib {
namespace {

using platform::bytesOf;
using platform::valueAt;

constexpr qsizetype blockSize = 512;
constexpr int settlingMs = 100;

// As in TFTP, but the controller names the block that it wants next, from 0.
enum Opcode : quint16 { WriteRequest = 2, DataBlock = 3, Acknowledgement = 4 };

QByteArray highFirst(quint16 word)
{
    return bytesOf(qToBigEndian(word)).toByteArray();
}

QByteArray nameField(const QString &name)
{
    return platform::toAnsi(QStringView(name).sliced(name.startsWith('/') ? 1 : 0)) + '\0';
}

} // namespace

Reply TUDPForm::FileInfo(int FRANum, const QString &Name, platform::DateTime &Date, quint32 &Size)
{
    constexpr int sizeAt = 44, secondsAt = 64;
    constexpr double secondsPerDay = 86400;
    Size = 0;
    const Reply reply = ask(FRANum, request::fileInfo, nameField(Name));
    if (reply == Reply::Done) {
        Size = valueAt<quint32>(ReceiveMessage.data(), sizeAt);
        Date = platform::encodeDateTime(QDate(1970, 1, 1))
               + valueAt<quint32>(ReceiveMessage.data(), secondsAt) / secondsPerDay;
    }
    return reply;
}

Reply TUDPForm::FileSetTime(int FRANum, const QString &Name, platform::DateTime Date)
{
    const QDate day = platform::dateOf(Date);
    const QTime time = platform::timeOf(Date);
    QByteArray data;
    for (const int field :
         {day.year(), day.month(), day.day(), time.hour(), time.minute(), time.second(), time.msec()})
        data.append(bytesOf(quint16(field)));
    return ask(FRANum, request::fileSetTime, data.append(nameField(Name)));
}

Reply TUDPForm::FileSetMode(int FRANum, const QString &Name, bool SetExe)
{
    return ask(FRANum, request::fileSetMode, nameField(Name).prepend(char(SetExe)));
}

Reply TUDPForm::FileDelete(int FRANum, const QString &FName)
{
    return ask(FRANum, request::fileDelete, nameField(FName));
}

Reply TUDPForm::FileRename(int FRANum, const QString &OldName, const QString &NewName)
{
    constexpr int newNameAt = 200;
    return ask(FRANum, request::fileRename,
               nameField(OldName).leftJustified(newNameAt, '\0', true).append(nameField(NewName)));
}

Reply TUDPForm::SetCalFile(int FRANum, const QString &FName)
{
    return ask(FRANum, request::setCalFile, nameField(FName), std::chrono::seconds(3));
}

Reply TUDPForm::DownloadFile(int FRANum, const QString &FNameHost, const QString &FNameClient, bool SetExe)
{
    const auto content = platform::readFile(FNameHost);
    const auto written = platform::fileTime(FNameHost);
    if (!content || !written)
        return Reply::NoHostFile;

    send(FRANum, request::fileTransfer.sent,
         highFirst(WriteRequest).append(nameField(FNameClient)).append(nameField("octet")));
    if (const Reply reply = sendBlocks(FRANum, *content); reply != Reply::Done)
        return reply;

    platform::sleepMs(settlingMs);
    FileSetTime(FRANum, FNameClient, *written);
    platform::sleepMs(settlingMs);
    return FileSetMode(FRANum, FNameClient, SetExe);
}

// The network may deliver an acknowledgement twice. The controller wants its block again only when no other
// one follows.
Reply TUDPForm::sendBlocks(int FRANum, const QByteArray &content)
{
    const qsizetype blockCount = content.size() / blockSize + 1;
    quint16 sentCount = 0;
    TBasicMessage acknowledgement;
    bool isRepeated = false;
    const auto isNext = [&](MessageCode code) {
        const bool isSame = bytesOf(ReceiveMessage) == bytesOf(acknowledgement);
        isRepeated |= isSame;
        return code == request::fileTransfer.answer && !isSame;
    };
    while (true) {
        if (WaitReply(FRANum, isNext) == Reply::Done)
            acknowledgement = ReceiveMessage;
        else if (!isRepeated)
            return Reply::NoAnswer;
        isRepeated = false;
        if (acknowledgement.TotSize == 0)
            return Reply::WrongAmount;
        const auto [opcode, wanted] = valueAt<std::array<quint16, 2>>(acknowledgement.data());
        if (qFromBigEndian(opcode) != Acknowledgement || qFromBigEndian(wanted) > blockCount)
            return Reply::BadAcknowledgement;

        const QByteArray block = content.mid(qFromBigEndian(wanted) * blockSize, blockSize);
        send(FRANum, request::fileTransfer.sent,
             highFirst(DataBlock).append(highFirst(sentCount++)).append(block));
        if (block.size() < blockSize)
            return Reply::Done;
    }
}

} // namespace fralib
