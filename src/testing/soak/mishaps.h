#pragma once

#include "testing/soak/disk.h"
#include "testing/soak/laboratory/client.h"
#include "testing/soak/laboratory/hardware.h"
#include "testing/soak/programs/desktop.h"

#include <QRandomGenerator>

namespace soak {

// Lets things go wrong, one after the other: each kind once in random order, then all over again.
class Mishaps
{
public:
    enum Kind {
        SilentBoard,
        BoardRestart,
        LostRequests,
        LateReplies,
        DoubledReplies,
        ShortReplies,
        ForeignReplies,
        FullDisk,
        ClockJump,
        PowerFailure,
        Kill,
        KillOthers, // all the programs beside the tester
        LostChamber,
        LowDisk, // until the tester stops all tests; takes most of a minute
        kindCount
    };
    struct Record {
        Kind kind;
        Period period; // with the time that the tester needs to get over it
    };

    Mishaps(const Plan &plan, Hardware &hardware, Desktop &desktop, Disk &disk, const Client &client);

    // `wait` keeps the rest of the laboratory going for so many seconds.
    void strike(const std::function<bool(Kind)> &isAllowed, const std::function<void(double)> &wait);

    // Any thread may ask.
    bool explains(Period period) const;
    std::vector<double> momentsOf(Kind kind) const;
    // When the program that was killed and started last had been through every kind; infinite if it never
    // was.
    double allSurvivedSince() const;
    const QStringList &runsOnLowDisk() const { return m_runsOnLowDisk; }
    static const char *nameOf(Kind kind);

private:
    double cause(Kind kind, const std::function<void(double)> &wait);
    double disturbBoard(Kind kind, const std::function<void(double)> &wait);

    QStringList stillRunning(double since) const;

    Plan m_plan;
    Hardware &m_hardware;
    Desktop &m_desktop;
    Disk &m_disk;
    const Client &m_client;
    QRandomGenerator m_random;
    std::vector<Kind> m_deck;
    mutable std::mutex m_mutex;
    std::vector<Record> m_records;
    QStringList m_runsOnLowDisk;
};

} // namespace soak
