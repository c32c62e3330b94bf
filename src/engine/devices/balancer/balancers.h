#pragma once

#include "engine/devices/balancer/protocol.h"
#include "engine/devices/balancer/testfiles.h"

namespace engine::devices {

// The states of the balancer boards, and what is asked of them when. It has no socket, timer or clock.
class Balancers
{
public:
    struct Surroundings {
        // The board's next request has to wait for `pause`.
        std::function<void(int board, const QByteArray &request, std::chrono::milliseconds pause)> send;
        std::function<qint64()> now; // in ms
    };

    Balancers(BalancerSetup setup, BalancerTestFiles &files, Surroundings surroundings)
        : setup(std::move(setup)),
          m_files(files),
          m_around(std::move(surroundings)),
          m_startedAt(m_around.now())
    {}

    // In turn, each once in 1.2 s.
    void PollBalancers();
    void UpdateBalancerStates();
    void LogBalancerSamples();
    // Once a second: repeats the group starts that have not been acknowledged.
    void superviseGroups();
    void HandleBalancerReply(const QString &sender, QByteArrayView datagram);

    int GetBalancingStatus(int channel);
    void StopAndClearBalancing(int channel);
    void ForceStopBalancing(int channel);

    BalancerSetup setup;

private:
    struct TGroupMember {
        int Position = 0; // its board
        int cells = 0;
        bool Starting = true; // it has not acknowledged
        int Tries = 1;
    };
    struct TGroupConfig {
        exec::TCellBalanceData TestData;
        std::vector<TGroupMember> Members;
        std::vector<quint8> gbip;
    };

    TBalancerBoard &at(int index) { return setup.BalanceData.at(std::size_t(index)); }
    int indexOf(const TBalancerBoard &board) const { return int(&board - setup.BalanceData.data()); }
    void send(TBalancerBoard &board, const QByteArray &request, std::chrono::milliseconds pause = {});
    void sendClear(TBalancerBoard &board);
    void sendStopAndClear(TBalancerBoard &board);
    void report(int code, const TBalancerBoard &board, int P1, int P2,
                const std::optional<QString> &garbled = {}) const;

    void takeReply(TBalancerBoard &board, const BalancerReply &reply);
    void noteGroupStart(TGroupConfig &group, int board);
    void takeStatus(TBalancerBoard &board, const BalancerReply &reply);

    bool anySlaveOf(const TBalancerBoard &board, bool (*matches)(const TBalancerBoard &));
    void noteErrors(TBalancerBoard &board);
    void noteSlaveErrors(TBalancerBoard &board);
    void noteProgress(TBalancerBoard &board);
    void stopIfIdle(TBalancerBoard &board);
    void reportChange(TBalancerBoard &board);

    void start(TBalancerBoard &leader, const exec::TCellBalanceData &step);
    TGroupConfig shareCells(const TBalancerBoard &leader, const exec::TCellBalanceData &step);
    void beginRecord(TBalancerBoard &board, const exec::TCellBalanceData &step,
                     const std::vector<quint8> &gbip);
    bool repeatStart(TGroupConfig &group);

    BalancerTestFiles &m_files;
    Surroundings m_around;
    qint64 m_startedAt;
    std::map<int, TGroupConfig> m_startingGroups; // by channel
};

} // namespace engine::devices
