#pragma once

#include "engine/devices/balancer/boards.h"
#include "platform/result.h"
#include "records/numbers.h"

#include <QStringList>
#include <QThreadPool>
#include <mutex>

namespace engine::devices {

#pragma pack(push, 1)
struct BalancerShortString {
    quint8 length;
    std::array<char, 255> text;
};

struct TBalancerFileHeader {
    qint32 Version = 1;
    BalancerShortString Addr, Filename;
    float Voltage, Current, Tolerance;
    qint32 SampleTime, FinishTime;
    quint8 Reserved[8];
    bool IsGrp;
    quint8 Padding1[3];
    qint32 noB, numCells;
    std::array<quint8, 50> gbip;
    quint8 Padding2[2];
    records::DateTime Created;
};

struct TBalancerData {
    CellValues Voltages, Currents;
    float Tol, Vol;
    quint16 Chan;
    quint8 Padding[6];
    records::DateTime TimeStamp;
};
#pragma pack(pop)
static_assert(sizeof(TBalancerFileHeader) == 616 && offsetof(TBalancerFileHeader, IsGrp) == 544);
static_assert(sizeof(TBalancerData) == 88);

// A file for each board and test, in Balancer\Active and listed in ActiveTests.dat until its test has ended.
// The disk is left to one thread, which works in the order of the calls; the destructor waits for it.
class BalancerTestFiles
{
public:
    // Takes over the listed files that still exist.
    explicit BalancerTestFiles(const QString &systemFolder);

    // Fills in the two names and the time. A file that exists keeps its header.
    void CreateBalancerTestFile(const QString &address, const QString &dataFileName,
                                TBalancerFileHeader header);
    // Dropped when the board has no file.
    void WriteBalanceDataEx(const QString &address, const TBalancerData &sample);
    // `hasEnded` gets the path of a file, and is called at once.
    void ArchiveFinishedBalancerTests(const std::function<bool(const QString &path)> &hasEnded);
    QString FindActiveBalancerTest(const QString &address) const;

    // What went wrong since the last call.
    QStringList takeFailures();

private:
    QStringList activeTests() const;
    void setActiveTests(const QStringList &paths);
    bool archive(const QString &path);
    bool check(const Result<void> &outcome);

    const QString m_folder;
    mutable std::mutex m_mutex; // for the two lists
    QStringList m_active;
    QStringList m_failures;
    std::atomic<bool> m_isArchiving = false;
    QThreadPool m_disk;
};

} // namespace engine::devices
