#pragma once

#include "engine/base/neighbours/instruments.h"
#include "engine/base/timing/sequence.h"
#include "engine/library/linkedengine.h"
#include "formats/fra/frafile.h"
#include "testing/bench/tester.h"

namespace test {

enum FraStatus { FraIdle, FraQueued, FraRunning, FraSuspended, FraLeft, FraWaiting };

inline Step fraStep(const char *name = "Sweep")
{
    return {"  FRA   ", "", name};
}

// A tester with one channel board, whose analyzers pause and settle fifty times faster than real ones.
class FraTester : public Tester
{
public:
    // `units` are the sections of System.ini, without their headings.
    explicit FraTester(const QByteArrayList &units, const TesterSetup &setup = {})
        : Tester(engine::linkedApi(), setup)
    {
        engine::base::setPace(50);
        QByteArray ini = "[FRA_Settings]\nMaxFRA=" + QByteArray::number(units.size());
        for (int unit = 0; unit < units.size(); ++unit)
            ini += QString::asprintf("\n[FRA_%03d]\n", unit).toLatin1() + units[unit];
        putFile(sysPath + "\\System.ini", ini);
        addBoard(Transport::Udp, 20);
        // Or the audit, which runs by the real clock, would now and then resume a failure before it is seen.
        engine::neighbours::instruments().FRATestChanProblem = [](int) { return 0; };
    }

    static void putSweep(const QString &fileName, const formats::FraFile &file)
    {
        putFile(rootPath + "\\FRA\\" + fileName, formats::fraFileContent(file));
    }

    // A second of charge, the steps, and a second of discharge.
    void startAround(std::vector<Step> steps, const std::vector<int> &channels)
    {
        steps.insert(steps.begin(), charge("1").end("StepTime", " = ", "00:00:01"));
        const QByteArray last = QString::asprintf("%03d", int(steps.size()) + 2).toLatin1();
        steps.push_back(discharge("1").end("StepTime", " = ", "00:00:01", last));
        steps.push_back(endStep());
        start(steps, channels);
    }

    bool entryReaches(int channel, FraStatus wanted)
    {
        return eventually([&] { return engine->FRATestChanStat(channel) == wanted; });
    }

    static std::vector<std::vector<formats::TFRARecord>> spectraOf(int channel)
    {
        formats::TReadDataFile file(dataFile(channel));
        std::vector<std::vector<formats::TFRARecord>> spectra;
        for (formats::TImpedData spectrum; file.LoadNextImpData(spectrum) == formats::Delivered;)
            spectra.push_back(spectrum.FRARec);
        return spectra;
    }
};

inline void expectSpectrumOf(const simulator::CellImpedance &cell, const std::vector<double> &frequencies,
                             const std::vector<formats::TFRARecord> &spectrum)
{
    ASSERT_EQ(spectrum.size(), frequencies.size());
    for (std::size_t index = 0; index < spectrum.size(); ++index) {
        EXPECT_NEAR(spectrum[index].FRAFreq / frequencies[index], 1, 1e-4);
        EXPECT_NEAR(spectrum[index].fZreal, cell.at(frequencies[index]).real(), 1e-5);
        EXPECT_NEAR(spectrum[index].fZImag, cell.at(frequencies[index]).imag(), 1e-5);
    }
}

} // namespace test
