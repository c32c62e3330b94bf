#pragma once

#include "calibration/core/link/boardlink.h"
#include "calibration/core/link/switchedon.h"

// Orders to the channels and their boards. A channel that holds a test gets nothing at all, and a board on
// which one may still run isn't even polled.
namespace calibration {

enum class ControlType { ConstantOutput, ConstantCurrent, Voltage, Power, Resistance, ECC, ELC };

struct Output {
    bool charges = true;
    ControlType control = ControlType::ConstantOutput;
    int range = 4;
    // The set value in the low word, or a power or resistance: whole part and fraction.
    quint32 value = 0;
    bool isForRun = false; // the board goes on measuring the channel that was selected
};

struct ChannelReading {
    int channel = 0;
    quint16 current = 0, voltage = 0;   // calibrated
    quint16 Iout = 0, Iin = 0, Vin = 0; // raw; only of a channel that is driven by hand
};

// Both count from 0, and the board among those for auxiliary inputs.
struct AuxPanel {
    int board = 0, panel = 0;
    bool operator==(const AuxPanel &) const = default;
};

class Commands
{
public:
    // Told once, unless the link is cleared before.
    using Done = std::function<void(const Result<void> &)>;

    Commands(const Tester &tester, BoardLink &link, SwitchedOn &switchedOn);

    // Why the channel gets no orders.
    Result<void> checkChannel(int channel) const;
    // Why the board as a whole gets none.
    Result<void> checkBoard(int board) const;

    // Off, whatever it does. Goes on after a missed answer, and names the board in the end. A channel that
    // was driven gets its stop again each second, until the board answers or it is driven anew.
    void stop(int channel, Done done = {});
    // Its board hasn't confirmed that yet.
    bool isStopping(int channel) const { return m_unstopped.contains(placeNameOf(channel)); }
    // That this program, or one that was killed, has driven and not switched off since.
    std::vector<int> drivenChannels() const;
    // A test drives it now.
    void leaveToTester(int channel);
    // With its safe voltages first. Ends at the first order that isn't answered, and when it is stopped or
    // driven anew.
    void drive(int channel, const Output &output, Done done);
    // Which channel the board measures for a calibration. Only system types 1 and 2 need to be told.
    void selectCalChannel(int channel, Done done);
    void releaseCalChannel(int channel, Done done);
    // To those of the channels that hold no test.
    void sendCalibrations(const std::vector<int> &channels, Done done = {});
    // A board that can't be told now is reset by the tester program at its next start, and told then.
    void configure(int board, Done done = {});

    // A channel board that sits in its loader. It has forgotten its suspended tests, so the tester will reset
    // it and load them again. Whoever asks for the same meanwhile is told with the first.
    void loadFirmware(int board, Done done);
    // The same for one that runs, with a reset first. What fails here is left to the tester program too.
    void reloadFirmware(int board, Done done);

    // One that doesn't answer shows that by its readings too.
    void switchPanel(AuxPanel panel, bool on);

    // Of a channel or auxiliary board. Nothing is sent to one that mustn't be polled, and the answer is none.
    void poll(int board, std::function<void(const Answer &)> answered);
    std::optional<ChannelReading> readingIn(const Answer &answer, int board) const;

private:
    struct Chain;
    struct Download {
        int generation = 0; // of the link, which may have forgotten it
        std::vector<Done> waiting;
    };
    enum class AfterFailure { End, GoOn };

    void run(int board, std::vector<Request> requests, Done done, AfterFailure after = AfterFailure::End);
    void sendNext(const std::shared_ptr<Chain> &chain);
    boards::Place placeOf(int channel) const;
    QString placeNameOf(int channel) const;
    std::function<bool()> countOrder(const QString &place); // returns whether another one has come since
    std::vector<Request> stopRequests(int channel) const;
    Result<void> noteStop(int channel, const Result<void> &stopped);
    Result<void> mayBeOn(int channel, const QString &reason) const;
    bool needsNewStop(int channel) const; // nobody waits for the answer to the last one any more
    void repeatStops();
    void choose(int channel, quint8 position, bool isSelected, const Done &done);
    Request rangeCalibration(int channel, int range) const;
    void addCalibration(std::vector<Request> &requests, int channel) const;
    Request configurationOf(int board) const;
    Result<std::vector<boards::MsgType>> firmwareOf(int board) const;
    bool isLoading(int board) const;
    void awaitLoader(int board, int attempts, const Done &done);

    const Tester &m_tester;
    BoardLink &m_link;
    SwitchedOn &m_switchedOn;
    // By their places, since the channels may be assigned anew.
    std::map<QString, int> m_orders; // how often each was driven or stopped
    // Whose stop isn't answered yet, and in which generation of the link it is under way.
    std::map<QString, std::optional<int>> m_unstopped;
    QTimer m_repeats;                    // of their stops
    std::map<int, int> m_knocks;         // by board, in which generation of the link it was asked
    std::map<int, Download> m_downloads; // by board, until it has all blocks
};

} // namespace calibration
