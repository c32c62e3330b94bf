/*
 * Declares the driver that keeps a 1470 on its own TCP line in step with the analyzer on the base
 * class's GPIB link. The base class calls in through the overrides, and the progress between those
 * calls lies in FRAProgress, FreqNum and the reports gathered in m_state.
 */
#pragma once

#include "engine/instruments/drivers/solartron/frames1470.h"
#include "engine/instruments/drivers/solartron/solartron.h"

namespace engine::instruments {

// Unit type 5: a 1470 runs a programme of rest, hold and rest on the cell, and a 1260 sweeps during the hold.
class TSolartron1470Socket final : public Solartron
{
public:
    using Solartron::Solartron;

    static WindowLook look();

private:
    // Listed in the order in which a sweep passes through them. hasEveryPoint() compares them by
    // that order, so a new stage must go in at its proper place.
    enum class Stage { AwaitingStep, InStep, BetweenPoints, Measuring, Swept, AwaitingEnd };

    bool OpenSolartron() override;
    void CloseSolartron() override;
    bool start(const SweepFile &file) override;
    Progress step() override;
    bool bringToRest() override;

    using IsAnswer = std::function<bool(const QByteArray &frame)>;

    // Unless told otherwise, it takes any frame as the answer.
    QByteArrayList Query1470(
        const QString &command, std::chrono::milliseconds TimeOut,
        const IsAnswer &isAnswer = [](const QByteArray &) { return true; });
    QByteArrayList tell1470(const QStringList &commands, std::chrono::milliseconds TimeOut);
    bool readCalibration();
    void setUpAnalyzer();
    QString programme() const;

    bool followReports(); // false once the programme has ended
    bool hasEveryPoint() const;
    bool countUntilStuck();
    void setUpSweep();
    void startNextPoint();
    void startMeasurement();
    void pollPoint();
    std::optional<std::complex<float>> readChannel(const QString &source);
    bool measurePoint(std::complex<float> ratio);
    void endProgramme();

    TcpLine m_line{thread};
    SweepValues m_values;
    bool m_isGalvanostatic = false;
    // From 1 to 6; less one, it is the index of the current constant in the calibration.
    int FixedRange = 1;
    TComplexCalData ComplexCalData;
    StateOf1470 m_state;
    Stage FRAProgress = Stage::AwaitingStep;
    std::pair<Stage, int> m_lastStep; // with the frequency's index
    int m_stepsWithoutProgress = 0;
    base::Stopwatch FRAStepTime;
    // Stays at -1 until the first point starts.
    int FreqNum = -1;
    float Freq = 0;
};

} // namespace engine::instruments
