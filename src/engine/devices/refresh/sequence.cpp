#include "engine/devices/refresh/sequence.h"

#include "platform/bytes.h"

namespace engine::devices::refresh {
namespace {

using WriteStatus = Battery::WriteStatus;

constexpr int mostTries = 6, mostReadBackTries = 8, mostPeriodicWaits = 21;
constexpr int mostBadWrites = 4;
constexpr qint64 settlingMs = 2000;
constexpr qint64 msPerSecond = 1000;

// "expected/ actual" for the first byte that differs; empty when none does.
QString firstDifference(QByteArrayView expected, QByteArrayView reply, int from)
{
    for (int index = 0; index < expected.size(); ++index) {
        const int wanted = quint8(expected[index]), found = platform::valueAt<quint8>(reply, from + index);
        if (wanted != found)
            return QString("%1/ %2").arg(wanted).arg(found);
    }
    return {};
}

} // namespace

void RefreshSequence::start(Battery &battery, qint64 nowMs)
{
    m_badWrites = 0;
    if (!isValid(Settings.Init) || !isValid(Settings.InitValidate))
        return fail("Invalid init value");
    if (!isValid(Settings.Periodic))
        return fail("Invalid periodic value");
    if (Settings.Init.ValueSize == 0)
        return enter(InitDone);
    enter(InitWrite);
    writeInit(battery, nowMs);
    m_tryCount = 0;
}

bool RefreshSequence::step(Battery &battery, qint64 nowMs)
{
    switch (State) {
    case NeverStarted:
        break;
    case InitWrite:
        battery.log(QString(": L550 Try Count - %1 State - %2").arg(m_tryCount).arg(State));
        writeInit(battery, nowMs);
        break;
    case InitConfirmation:
        awaitInitConfirmation(battery);
        break;
    case ReadBack:
        requestReadBack(battery, nowMs);
        break;
    case ReadBackReply:
        awaitReadBack(battery);
        break;
    case Failed:
    case FailureHandled:
        battery.log(QString(": State = %1").arg(State));
        return std::exchange(State, FailureHandled) == Failed;
    case InitDone:
        TNext_ms = nowMs + Settings.FirstSend * msPerSecond;
        enter(FirstWait);
        break;
    case FirstWait:
        if (nowMs < TNext_ms || Settings.Periodic.ValueSize == 0)
            break;
        battery.SMBWrite(Settings.Periodic);
        TNext_ms += Settings.FirstSend * msPerSecond + Settings.Period * msPerSecond;
        enter(PeriodicWrite);
        break;
    case PeriodicWrite:
        writePeriodic(battery, nowMs);
        break;
    case PeriodicConfirmation:
        awaitPeriodicConfirmation(battery);
        break;
    }
    return false;
}

QString RefreshSequence::statusText() const
{
    const QString retry =
        m_tryCount > 0 || m_badWrites > 0 ? QString(" Retry %1").arg(m_tryCount) : QString();
    switch (State) {
    case InitWrite:
        return "Init write re-try";
    case InitConfirmation:
        return "Init write verify";
    case ReadBack:
        return "Int read request";
    case ReadBackReply:
        return "Init read reply";
    case Failed:
    case FailureHandled:
        return m_error;
    case InitDone:
        return "Periodic started";
    case FirstWait:
        return "Periodic first wait";
    case PeriodicWrite:
        return "Write periodic" + retry;
    case PeriodicConfirmation:
        return "Write periodic Verify" + retry;
    default:
        return QString("State %1").arg(State);
    }
}

void RefreshSequence::enter(Step next)
{
    State = next;
    m_tryCount = 0;
}

void RefreshSequence::fail(const char *message)
{
    m_error = message;
    State = Failed;
}

void RefreshSequence::writeInit(Battery &battery, qint64 now)
{
    if (m_tryCount++ >= mostTries)
        return fail("Write buffer full");
    if (!battery.SMBWrite(Settings.Init))
        return;
    m_initWriteTime = now;
    enter(Settings.InitValidate.ValueSize != 0 ? InitConfirmation : InitDone);
}

void RefreshSequence::awaitInitConfirmation(Battery &battery)
{
    battery.log(QString(": Try Count = %1 state = %2").arg(m_tryCount).arg(State));
    if (m_tryCount++ >= mostTries)
        return fail("Init write fail");
    if (battery.SMBWriteStatus() != WriteStatus::Confirmed)
        return;
    battery.log(": SMBWriteOK. State set to 30.");
    enter(ReadBack);
}

void RefreshSequence::requestReadBack(Battery &battery, qint64 now)
{
    if (m_tryCount++ >= mostReadBackTries)
        return fail("Init read req. fail");
    if (now - m_initWriteTime <= settlingMs || !battery.SMBReadRequest(Settings.InitValidate))
        return;
    battery.log(": SMBReadRequest. State set to 40.");
    enter(ReadBackReply);
}

void RefreshSequence::awaitReadBack(Battery &battery)
{
    if (m_tryCount++ >= mostTries) {
        battery.log(": TryCount > 5. State set to 90.");
        return fail("Init read reply fail");
    }
    if (const std::optional<QByteArray> reply = battery.SMBReadReply())
        compareReadBack(battery, *reply);
}

// A block read may be led by its byte count.
void RefreshSequence::compareReadBack(Battery &battery, const QByteArray &reply)
{
    const TSMBDetail &wanted = Settings.InitValidate;
    const int count = wanted.ValueSize - (wanted.IgnoreLastByte ? 1 : 0);
    if (count != reply.size() && count != reply.size() - 1) {
        battery.log(QString(": L640 BytesToRead =  %1 InitValidate.ValueSize =  %2 IgnoreLastByte = %3")
                        .arg(count)
                        .arg(reply.size())
                        .arg(records::wordBool(wanted.IgnoreLastByte)));
        return fail("Init verify fail. Byte count");
    }
    battery.log(QString(": BytesToRead = %1 InitValidate.ValueSize = %2 Init.ValueSize = %3\r\n")
                    .arg(count)
                    .arg(reply.size())
                    .arg(Settings.Init.ValueSize),
                false);
    const QByteArrayView expected(wanted.Value.data(), count);
    QString difference = firstDifference(expected, reply, 0);
    if (difference.isEmpty())
        return enter(InitDone);
    battery.log(": L618 Expected/Actual Values = " + difference, false);
    if (platform::valueAt<quint8>(reply) != count)
        return fail("Init verify fail. Bad data");
    difference = firstDifference(expected, reply, 1);
    if (difference.isEmpty())
        return enter(InitDone);
    battery.log(": L632 Expected/Actual Values = " + difference, false);
    fail("Init verify fail. Bad data.");
}

void RefreshSequence::writePeriodic(Battery &battery, qint64 now)
{
    if (m_tryCount >= mostTries)
        return fail("Write buffer full");
    if (m_badWrites >= mostBadWrites)
        return enter(PeriodicConfirmation);
    const bool isRetry = m_tryCount > 0 || m_badWrites > 0;
    if (!isRetry && now < TNext_ms)
        return;
    ++m_tryCount;
    if (!battery.SMBWrite(Settings.Periodic))
        return;
    if (!isRetry)
        TNext_ms += Settings.Period * msPerSecond;
    enter(PeriodicConfirmation);
}

void RefreshSequence::awaitPeriodicConfirmation(Battery &battery)
{
    if (m_tryCount >= mostPeriodicWaits || m_badWrites >= mostBadWrites)
        return fail("Periodic write fail");
    switch (battery.SMBWriteStatus()) {
    case WriteStatus::Confirmed:
        battery.log(": SMBWriteOK. State set to 30.");
        m_badWrites = 0;
        return enter(PeriodicWrite);
    case WriteStatus::Pending:
        ++m_tryCount;
        return;
    case WriteStatus::Failed:
        ++m_badWrites;
        State = PeriodicWrite;
    }
}

} // namespace engine::devices::refresh
