/*
 * Sets up a simulated tester with one analyzer, and lets tests start channels, halt a sweep after
 * some points and check the spectra, the failures and the release of the cell. An Eda analyzer is
 * a board of the tester itself, while the other types are a rig with an address server, so either
 * eda or rig is set and the helpers branch on that. A test constructs the stand, calls start or
 * startAndDwell, and then one of the expect functions. The tester is switched on by the first
 * start, which leaves room to change settings before it.
 */
#pragma once

#include "simulator/addresses/addressserver.h"
#include "simulator/analyzers/rig.h"
#include "testing/bench/fratester.h"
#include "testing/windows/windows.h"

namespace test {

using formats::FraType;
using simulator::AnalyzerRig;

// A tester with one analyzer of any type, whose set-up "Sweep" has these four frequencies.
struct AnalyzerStand {
    // From 1000 down to 1 Hz at one step per decade, as in the sweeps below.
    static inline const std::vector<double> wholeSweep{1000, 100, 10, 1};

    explicit AnalyzerStand(FraType unitType, const QMap<QString, QString> &keys = {})
        : type(unitType), tester({sectionOf(unitType, keys)})
    {
        if (type == FraType::Eda) {
            eda = &tester.addEdaBoard();
        } else {
            rig = must(AnalyzerRig::start(type));
            addresses = must(simulator::serveAddresses(rig->clients()));
        }
        must(AnalyzerRig::installLibraries(FraTester::rootPath));
        putSweep(usualSweep());
    }

    // Static, as it is called while the stand is still being constructed. For Eda the extra keys
    // are ignored.
    static QByteArray sectionOf(FraType type, const QMap<QString, QString> &keys)
    {
        if (type == FraType::Eda)
            return "FRA_Type=1\nMuxSettlingTime=10";
        QMap<QString, QString> all = AnalyzerRig::settingsOf(type);
        // A key that is passed in replaces the rig's own value for it.
        all.insert(keys);
        QString section;
        for (const auto &[key, value] : all.asKeyValueRange())
            section += key + u'=' + value + u'\n';
        return section.toLatin1();
    }

    formats::FraSetupText setupText() const { return {.FRAType = type, .InitFreq = "1000", .StepPerDec = 1}; }
    static formats::ModuLabExperiment experiment()
    {
        return {.AcLevel = "0.01", .StartFrequency = "1000", .EndFrequency = "1", .NumPoints = 1};
    }
    formats::FraFile usualSweep() const
    {
        if (type == FraType::Eda)
            return formats::EdaFile{
                .EDA_Cmd = {.Amplitude = 0.01f, .InitFreq = 1000, .FinalFreq = 1, .StepSize = 1}};
        if (type == FraType::InHouse)
            return formats::InHouseFraFile{
                .load = {.Amplitude = 0.01f, .InitFreq = 1000, .FinalFreq = 1, .StepsPerDecade = 1}};
        // The two branches have different types, so one is converted by hand to let the other
        // follow.
        return type == FraType::ModuLab ? formats::FraFile(experiment()) : setupText();
    }
    void putSweep(const formats::FraFile &file) const
    {
        FraTester::putSweep("Sweep" + formats::fraExtension(type), file);
    }

    // SIZE_MAX lifts the limit again, and 0 halts a sweep before its first point.
    void allowPoints(std::size_t count)
    {
        if (rig)
            return rig->allowPoints(count);
        eda->with([&](simulator::EdaBoard &board) { board.pointsAllowed = count; });
    }
    bool hasLetGo()
    {
        return rig ? rig->relays() == 0 && !rig->isMeasuring()
                   : eda->with([](simulator::EdaBoard &board) { return !board.selected; });
    }

    void start(const std::vector<int> &channels)
    {
        // A later start, for a further channel, finds the tester on and must not switch it on
        // again.
        if (!std::exchange(isOn, true))
            tester.switchOn();
        tester.startAround({fraStep()}, channels);
    }
    // The first channel's sweep has stored two points, and stays before the third.
    void startAndDwell(const std::vector<int> &channels)
    {
        // Set before the start, or the sweep could get past the second point.
        allowPoints(2);
        start(channels);
        // A failed ASSERT leaves just this function. A test that can't go on without the dwell
        // wraps the call in ASSERT_NO_FATAL_FAILURE.
        ASSERT_TRUE(eventually([&] {
            const auto spectra = tester.spectraOf(channels.front());
            return !spectra.empty() && spectra.front().size() == 2;
        }));
    }

    void expectSpectrum(int channel, const std::vector<double> &hertz = wholeSweep)
    {
        ASSERT_TRUE(eventually(
            [&] {
                // A channel that waits with a problem ends the wait as well, so that the check
                // below names the problem instead of the time running out.
                return tester.stateOf(channel) == records::ChannelState::Completed
                       || tester.engine->FRATestChanStat(channel) == FraWaiting;
            },
            std::chrono::seconds(40)))
            << tester.user.seen().join('|').toStdString();
        ASSERT_EQ(tester.engine->FRATestChanProblem(channel), 0);
        expectPoints(channel, hertz);
    }
    void expectPoints(int channel, const std::vector<double> &hertz)
    {
        const auto spectra = tester.spectraOf(channel);
        // A sweep that was interrupted and resumed still counts as one spectrum, with the points
        // of both attempts.
        ASSERT_EQ(spectra.size(), 1u);
        expectSpectrumOf(rig ? AnalyzerRig::cell(channel)
                             : eda->with([&](simulator::EdaBoard &board) { return board.cells[channel]; }),
                         hertz, spectra.front());
        // The rig notes when two cells were connected to each other.
        EXPECT_FALSE(rig && rig->hasJoinedCells());
    }
    // The channel waits with this problem after these events, with its cell free, and is then sent on.
    void expectFailure(int channel, int problem, const std::vector<int> &events)
    {
        ASSERT_TRUE(tester.entryReaches(channel, FraWaiting));
        EXPECT_EQ(tester.engine->FRATestChanProblem(channel), problem);
        std::vector<int> reported;
        for (const Event &event : tester.events()) {
            if (event.type == 1 && event.code > lastEventOfOthers)
                reported.push_back(event.code);
        }
        // Codes that earlier calls have compared are skipped: if the first call saw two, the
        // second compares from the third on.
        EXPECT_EQ(std::vector(reported.begin() + eventsSeen, reported.end()), events);
        eventsSeen = std::ssize(reported);
        // Checked before the channel is sent on, because the next step must not find the analyzer
        // still on the cell.
        EXPECT_TRUE(eventually([&] { return hasLetGo(); }));
        tester.engine->LeaveFRAStep(channel);
    }

    static QString shown(const char *window, const char *name)
    {
        // Read as a property, so that it works for any kind of control that has a text.
        QWidget &control = child(*openWindow(window), name);
        return control.property("text").toString();
    }
    static void expectShown(const char *window,
                            const std::vector<std::pair<const char *, const char *>> &texts)
    {
        for (const auto &[name, text] : texts)
            EXPECT_EQ(shown(window, name).toStdString(), text) << name;
    }

    static constexpr int lastEventOfOthers = 800;

    // The order of these members matters: the tester comes after the rig and the addresses, so it
    // is destroyed while the devices that it talks to still exist.
    const FraType type;
    std::unique_ptr<AnalyzerRig> rig;
    std::optional<platform::RequestServer> addresses;
    FraTester tester;
    simulator::SimulatedEdaBoard *eda = nullptr;
    bool isOn = false;
    std::ptrdiff_t eventsSeen = 0;
};

} // namespace test
