#pragma once

#include "engine/devices/refresh/settings.h"
#include "records/smartbattery/refresh.h"

namespace engine::devices::refresh {

// One channel's battery, as its refresh reaches it.
class Battery
{
public:
    virtual ~Battery() = default;

    // Whether the request was queued.
    virtual bool SMBWrite(const TSMBDetail &detail) = 0;
    virtual bool SMBReadRequest(const TSMBDetail &detail) = 0;

    enum class WriteStatus { Confirmed, Pending, Failed };
    virtual WriteStatus SMBWriteStatus() = 0;
    virtual std::optional<QByteArray> SMBReadReply() = 0;

    virtual void log(const QString &text, bool onNewLine = true) = 0;
};

// The init write with its read-back, and then the periodic writes without end. It takes one step a second.
class RefreshSequence
{
public:
    enum Step {
        NeverStarted = 0,
        InitWrite = 10,
        InitConfirmation = 20,
        ReadBack = 30,
        ReadBackReply = 40,
        Failed = 90,
        FailureHandled = 99,
        InitDone = 100,
        FirstWait = 110,
        PeriodicWrite = 120,
        PeriodicConfirmation = 130,
    };

    void start(Battery &battery, qint64 nowMs);
    // True for the one step after a failure in which the channel is to be stopped.
    bool step(Battery &battery, qint64 nowMs);

    QString statusText() const;

    TRefreshSettings Settings{};
    Step State = NeverStarted;
    qint64 TNext_ms = 0;

private:
    void enter(Step next);
    void fail(const char *message);
    void writeInit(Battery &battery, qint64 now);
    void awaitInitConfirmation(Battery &battery);
    void requestReadBack(Battery &battery, qint64 now);
    void awaitReadBack(Battery &battery);
    void compareReadBack(Battery &battery, const QByteArray &reply);
    void writePeriodic(Battery &battery, qint64 now);
    void awaitPeriodicConfirmation(Battery &battery);

    int m_tryCount = 0;
    int m_badWrites = 0;
    qint64 m_initWriteTime = 0;
    QString m_error;
};

} // namespace engine::devices::refresh
