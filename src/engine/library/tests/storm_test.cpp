#include "chamber/share/chambershare.h"
#include "engine/library/tests/devices.h"
#include "engine/library/tests/journey.h"
#include "platform/files/files.h"
#include "platform/processes/instancelock.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/vocabulary.h"
#include "testing/bench/programkiller.h"
#include "testing/bench/waveform.h"

#include <QElapsedTimer>
#include <QRegularExpression>

#include <random>
#include <set>

// Random commands on 16 channels among outages, resets and kills of the program, with smart batteries on
// system type 0 and processor boards on type 6. It runs only when it is asked for:
//     TREVIK_STORM_SEED=7 tools/private-network build/bin/engine_library_test --gtest_filter='Storm.*'
// TREVIK_STORM_TYPE is the system type: 0, 1, or 3 to 7. Several seeds can run side by side.
using namespace test;
using enum records::ChannelState;
using formats::TTimeData;

namespace {

int setting(const char *name)
{
    return qEnvironmentVariableIntValue(name);
}

enum class Wish { None, Runs, Stands, Unknown };

struct Journal {
    Wish wish = Wish::None;
    QString test;
    QStringList expected; // empty when a step was forced
    bool hasSeenKill = false;
    bool isReset = false; // a kill may have come before the end of that
    bool isRegime = false;
    QStringList acts;
    records::ChannelState lastState = Available;
};

class Storm : public testing::Test, protected Tester
{
protected:
    Storm() : Tester({.systemType = setting("TREVIK_STORM_TYPE"), .channels = channelCount()}) {}

    void SetUp() override
    {
        if (!qEnvironmentVariableIsSet("TREVIK_STORM_SEED"))
            GTEST_SKIP() << "No TREVIK_STORM_SEED is set.";
        if (!qEnvironmentVariableIsSet(simulator::lifelikeBoards))
            qputenv(simulator::lifelikeBoards, "1");
        m_clock.start();
        settings.AutoRestartAfterBrdReset = pick(2) ? records::wordTrue : 0;
        constexpr const char *images[] = {
            "v5_cntl8_nice32.bin", "v5_cn256.bin", "", "v5_ctl32.bin", "v5_R950.bin",
            "v5_R950m.bin",        "v5_cntl8.bin", ""};
        if (getsFirmware())
            putFile(rootPath + "\\" + images[settings.SystemType], simulator::firmwareImage(46000));
        const bool haveRanges = settings.SystemType == 0 || (settings.SystemType == 7 && pick(2));
        for (auto &board : boards) {
            board.brdType = haveRanges;
            if (settings.SystemType == 1)
                board.minorTic = 1953; // half a second a tick
            auto &simulated = addBoard(Transport::Udp, 200);
            simulated.with([](simulator::Board &each) {
                for (int position = 0; position < each.channelCount(); ++position)
                    each.channel(position).cell = {.capacity = 1000, .charge = 500}; // never full or empty
            });
            simulated.waitForTester();
        }
        if (settings.SystemType == 0) {
            m_batteries.emplace(static_cast<Tester &>(*this));
            settings.LostSMBOption = pick(2) ? records::LostSmbStopsTest : records::LostSmbNeverStops;
        } else if (settings.SystemType == 6) {
            m_processors.emplace();
        }
        settings.Power_Fail_Shutdown_Delay = pick(2) ? 0 : 3;
        settings.Power_Fail_Restart_Time = 600;
        settings.Environmental_Chamber = 3;
        settings.Environmental_Chamber_Ping_Rate_ms = 1000;
        onPolled = [this] {
            serveChambers();
            keepTime();
            if (m_mainsDue > 0 && m_clock.elapsed() > m_mainsDue)
                setMains(true);
        };
        current = this;
        runProgram();
        ASSERT_TRUE(eventually([&] { return !getsFirmware() || countEvents(1, 1) == int(boards.size()); }));
    }

    int pick(int count) { return int(m_random() % unsigned(count)); }

    void note(const QString &what, int channel = -1)
    {
        for (int each = 0; each < channelCount(); ++each) {
            if (channel < 0 || each == channel)
                m_journals[each].acts << QString("%1 ms: %2").arg(m_clock.elapsed()).arg(what);
        }
    }

    void fail(int channel, const QString &what)
    {
        const records::VBPositionData &position = positions[channel];
        const auto onBoard = simulatedBoards[channel / perBoard()]->status(channel % perBoard());
        ADD_FAILURE() << "channel " << channel << ", state " << int(position.Stat) << ": "
                      << what.toStdString() << "\nmode " << int(status[channel].RF1) << ", reason "
                      << int(status[channel].RF2) << ", on the board " << int(onBoard.RF1) << ", "
                      << int(onBoard.RF2) << "; pending flags " << int(position.PendingFlags) << ", level "
                      << position.SubLvl << ", line " << position.RegimePos << "\nstep "
                      << int(status[channel].Step) << ", chamber " << position.EVchamber << " in state "
                      << int(chambers[position.EVchamber].ChamberState) << '\n'
                      << m_journals[channel].acts.join(u'\n').toStdString() << "\ntold: "
                      << user.seen()
                             .filter(QRegularExpression(QString("[Cc]hannel %1\\b").arg(channel + 1)))
                             .join(u'\n')
                             .toStdString();
    }

    void act()
    {
        if (pick(6) == 0)
            return bringMishap();
        if (pick(15) == 0)
            return commandAll();
        const int channel = pick(channelCount());
        if (m_journals[channel].wish == Wish::None)
            beginTest(channel);
        else
            command(channel);
        m_killer.pause(pick(60));
    }

    // Without any outage left, each channel does what was last asked of it.
    void expectCalm()
    {
        m_killer.spare();
        m_failingChambers.clear();
        cancelSelection();
        note("calm");
        setFaults({});
        setMains(true);
        m_killer.pause(1500);
        for (int channel = 0; channel < channelCount(); ++channel) {
            const Wish wish = m_journals[channel].wish;
            const auto isSettled = [&] {
                const auto state = positions[channel].Stat;
                const bool isPassing =
                    state == Start || state == Starting || state == Reset || state == NoController;
                const bool isUnseen =
                    isDriven(channel) && (state != Active || wish == Wish::None || wish == Wish::Stands);
                return !isPassing && !isUnseen;
            };
            if (!eventually(isSettled, std::chrono::seconds(60)))
                fail(channel,
                     isDriven(channel) ? "its cell is driven unseen" : "it stays in a passing state");
            if (m_batteries
                && !eventually([&] { return m_batteries->isScanned(channel); }, std::chrono::seconds(90)))
                fail(channel, "its battery isn't read any more: " + m_batteries->boardSideOf(channel));
        }
        if (m_processors
            && !eventually([&] { return m_processors->areProgrammed(); }, std::chrono::seconds(90)))
            fail(0, "a processor board has not got its image");
    }

    void finishTests()
    {
        for (int channel = 0; channel < channelCount(); ++channel) {
            if (std::exchange(m_journals[channel].wish, Wish::None) == Wish::None)
                continue;
            const auto isOver = [&] {
                const auto state = positions[channel].Stat;
                if (canBeResumed(channel))
                    engine->ResumePosDLL(channel, 0);
                const auto &position = positions[channel];
                return (state == Completed && position.SubLvl == 0 && position.RegimePos == 0)
                       || state == Available;
            };
            // Loops that call procedures with loops take minutes, the more the slower the boards are.
            if (!eventually(isOver,
                            std::chrono::minutes(4 * std::max(setting(simulator::lifelikeBoards), 1))))
                fail(channel, "its test doesn't come to its end");
            else if (positions[channel].Stat == Available)
                auditLostStart(channel);
            else
                audit(channel);
            engine->ResetChan(channel);
        }
    }

private:
    static int channelCount() { return setting("TREVIK_STORM_TYPE") == 3 ? 40 : 16; }
    bool getsFirmware() const { return settings.SystemType != 7; } // there from the processor boards
    static int sensesMains() { return setting("TREVIK_STORM_SEED") % 4 != 0; }
    bool isHighPower() const { return settings.SystemType == 4 || settings.SystemType == 5; }
    bool restsFirst() const { return isHighPower() || settings.SystemType == 6; }
    bool countsMinutes() const { return settings.SystemType != 0; }

    void setFaults(const simulator::Faults &faults)
    {
        for (auto &board : simulatedBoards)
            board->setFaults(faults);
        if (m_batteries)
            std::ranges::for_each(m_batteries->boards, [&](auto *board) { board->setFaults(faults); });
        if (m_processors)
            std::ranges::for_each(m_processors->boards, [&](auto &board) { board->setFaults(faults); });
    }

    void setMains(bool areThere)
    {
        m_mainsDue = 0;
        for (auto &board : simulatedBoards)
            board->with([=](simulator::Board &each) { each.supplyFails = !areThere; });
    }

    void runProgram()
    {
        switchOn();
        boards.front().PowerFailFlag |= sensesMains(); // it senses a failure of the mains
        if (m_batteries)
            m_batteries->assign();
        engine->SetUpdateMsGrdCallBack([](qint32) { current->passPlace(); });
        engine->InitChanStatDLL();
        engine->CheckBinVersions();
    }

    // Channel n has chamber n + 1, which is at its set point at once unless it fails.
    void serveChambers()
    {
        using namespace records;
        constexpr qint64 betweenMs = 200;
        if (m_killer.isKilled() || m_clock.elapsed() < m_chambersDue)
            return;
        m_chambersDue = m_clock.elapsed() + betweenMs;
        for (int number = 1; number <= channelCount(); ++number) {
            if (m_failingChambers.contains(number))
                continue;
            TEVShareRec &chamber = m_chambers.record(number);
            chamber.ActTempK = chamber.SetTempK;
            chamber.ActHum = -1;
            m_chambers.flags(number) &= ~(EVFlag::NewSetPoint | EVFlag::ReadRequest);
            m_chambers.flags(number) |= EVFlag::ReadingValid;
        }
        engine->ProcessEVChamber();
    }

    void keepTime()
    {
        constexpr qint64 betweenMs = 100;
        if (m_killer.isKilled() || m_clock.elapsed() < m_timerDue)
            return;
        m_timerDue = m_clock.elapsed() + betweenMs;
        engine->UpdateTimer();
    }

    void passPlace()
    {
        for (int channel = 0; channel < channelCount(); ++channel) {
            const auto state = positions[channel].Stat;
            if (std::exchange(m_journals[channel].lastState, state) != state)
                note(QString("state %1").arg(int(state)), channel);
        }
        m_killer.passPlace();
    }

    void runAfterKill()
    {
        note("killed");
        for (Journal &journal : m_journals)
            journal.hasSeenKill = true;
        runProgram();
    }

    // Returns the steps that are to run to their end.
    QStringList writeProcedure(const QString &name, int level = 0)
    {
        std::vector<Step> steps;
        const auto next = [&] { return QString::asprintf("%03d", int(steps.size()) + 2).toLatin1(); };
        const auto addSteps = [&](int count) {
            QStringList expected;
            for (int added = 0; added < count; ++added) {
                const bool mustRest = steps.empty() && restsFirst();
                if (!mustRest && !isHighPower() && level < 2 && pick(3) == 0) {
                    const QString called = QString("Called %1").arg(++m_names);
                    expected << writeProcedure(called, level + 1);
                    steps.push_back(call(called.toLatin1(), next(), countsMinutes() ? "0:1:0" : "0:0:1"));
                    continue;
                }
                if (!mustRest && !countsMinutes() && pick(4) == 0) {
                    const QString wave = QString("Wave %1").arg(++m_names);
                    putWaveform(wave, levels("C|I|1|||0.5||||T|1|4", 1 + pick(30)));
                    steps.emplace_back("ZodeZaro", "", wave.toLatin1());
                    continue;
                }
                if (m_mayUseChamber && !isHighPower() && !steps.empty() && pick(5) == 0) {
                    steps.push_back(Step("EnvChmbr")
                                        .end("DegreesC", " = ", pick(2) ? "25" : "45", next())
                                        .report("StepTime", "0:1:0"));
                    continue;
                }
                const int kind = mustRest ? 0 : pick(3);
                const char *amperes = !countsMinutes() && pick(3) == 0 ? "0.1" : "2";
                const char range = *amperes == '0' ? 'A' : '4';
                Step step = kind == 0   ? rest()
                            : kind == 1 ? charge(amperes, range)
                                        : discharge(amperes, range);
                const char *seconds = countsMinutes() ? "0:1:0" : !mustRest && pick(2) ? "0:0:5" : "0:0:20";
                steps.push_back(step.end("StepTime", " = ", seconds, next())
                                    .report("StepTime", countsMinutes() ? "0:1:0" : "0:0:10"));
                expected << (kind == 0 ? QString("R0") : (kind == 1 ? "C" : "D") + QString(amperes));
            }
            return expected;
        };
        QStringList expected = addSteps(1 + pick(2));
        if (pick(2)) {
            steps.push_back(Step("  Do 1  "));
            const QStringList cycle = addSteps(1 + pick(2));
            steps.push_back(Step(" Loop 1 ").end("Loop Cnt", " = ", "3", next()));
            expected << cycle << cycle << cycle;
        }
        expected << addSteps(1);
        steps.push_back(endStep());
        putProcedure(procedureFile(name + ".000"), "", steps);
        return expected;
    }

    static records::TStartTestParams dialogOf(const QString &name)
    {
        records::TStartTestParams params = dialog();
        platform::setField(params.PName, QString(name + ".000"));
        platform::setField(params.TName, name);
        return params;
    }

    void beginTest(int channel)
    {
        const auto isBeingStarted = [](const auto &each) {
            return each.Stat == Start || each.Stat == Starting;
        };
        if (positions[channel].Stat != Available
            || (settings.SystemType >= 4 && std::ranges::any_of(positions, isBeingStarted)))
            return;
        const std::vector<int> channels = selectWithOthers(channel);
        m_mayUseChamber = channels.size() == 1;
        const QString name = QString("Test %1").arg(++m_names);
        Journal journal{.wish = Wish::Unknown, .test = name, .expected = writeProcedure(name)};
        records::TStartTestParams params = dialogOf(name);
        params.ChamberNum = records::i16(m_mayUseChamber ? channel + 1 : 0);
        if (pick(4) == 0) {
            const QString second = name + " B";
            journal.expected << writeProcedure(second);
            journal.isRegime = true;
            putFile(procedureFile("RegimeFiles\\" + name + ".QRF"),
                    (name + ".000\r\n" + second + ".000\r\n").toLatin1());
            platform::setField(params.RegimeName, QString(name + ".QRF"));
        }
        for (const int each : channels) {
            m_journals[each] = journal;
            note(QString("start%1 on %2 channels")
                     .arg(journal.isRegime ? " of a regime" : "")
                     .arg(channels.size()),
                 each);
        }
        engine->StartTestDLL(&params);
        for (const int each : channels) {
            if (!m_killer.isKilled())
                m_journals[each].wish = Wish::Runs;
        }
        m_killer.runAgainIfKilled();
    }

    // Which outlasts the program.
    void cancelSelection()
    {
        for (auto &position : positions)
            position.Stat = position.Stat == Selected ? Available : position.Stat;
    }

    // Sometimes with free channels that are to run the same test.
    std::vector<int> selectWithOthers(int channel)
    {
        cancelSelection();
        std::vector<int> channels{channel};
        const bool areSeveral = settings.SystemType < 4 && pick(3) == 0;
        for (int other = 0; areSeveral && other < channelCount(); ++other) {
            if (other != channel && positions[other].Stat == Available && m_journals[other].wish == Wish::None
                && pick(2))
                channels.push_back(other);
        }
        for (const int each : channels)
            positions[each].Stat = Selected;
        return channels;
    }

    void stop(int channel)
    {
        note("stop", channel);
        engine->ChStopDLL(channel, records::wordTrue, 0);
        m_journals[channel].wish = m_killer.isKilled() ? Wish::Unknown : Wish::Stands;
    }

    bool canBeResumed(int channel) const
    {
        const auto state = positions[channel].Stat;
        return state == Suspended || state == Problem || state == PowerFail;
    }

    void resume(int channel, bool withOthers)
    {
        note("resume", channel);
        m_journals[channel].wish = Wish::Unknown;
        engine->ResumePosDLL(channel, records::wordBool(withOthers));
    }

    void commandAll()
    {
        const bool stops = pick(2);
        for (int channel = 0; channel < channelCount() && !m_killer.isKilled(); ++channel) {
            if (m_journals[channel].wish == Wish::None)
                continue;
            if (stops)
                stop(channel);
            else if (canBeResumed(channel))
                resume(channel, true);
        }
        m_killer.runAgainIfKilled();
    }

    void command(int channel)
    {
        Journal &journal = m_journals[channel];
        const auto state = positions[channel].Stat;
        const int choice = pick(12);
        if (choice < 5) {
            stop(channel);
        } else if (choice < 9 && canBeResumed(channel)) {
            resume(channel, pick(2));
        } else if (choice == 9 && state == Active && pick(3) == 0) {
            note("force step", channel);
            journal.expected.clear();
            engine->ChForceStepDLL(channel);
        } else if (choice == 9 && pick(3) == 0) {
            note("reset", channel);
            journal.isReset = true;
            engine->ResetChan(channel);
            journal.wish = m_killer.isKilled() ? Wish::Unknown : Wish::None;
        } else if (choice == 10 && state == Active && !journal.isRegime) {
            jump(channel);
        } else if (choice == 11 && state == Suspended) {
            changeProcedure(channel);
        }
        m_killer.runAgainIfKilled();
    }

    void jump(int channel)
    {
        Journal &journal = m_journals[channel];
        const int step = 1 + pick(2);
        const bool playsWaveform = positions[channel].Flags & records::waveformRunsFlag;
        const QString procedure = // one that the test has called, or its main one
            pick(2) && !playsWaveform ? platform::trimmedText(positions[channel].ProcName) : journal.test;
        note(QString("jump to step %1 of %2").arg(step).arg(procedure), channel);
        journal.wish = Wish::Unknown;
        journal.expected.clear();
        putFile(sysPath + "\\Active\\TestPro\\JumpStart.9999", contentOf(procedureFile(procedure + ".000")));
        advancedStart = {.AdvStart = records::wordTrue,
                         .AdvChannel = records::i16(channel),
                         .Step = records::i16(step),
                         .JumpStart = records::wordTrue};
        records::TStartTestParams params = dialogOf(journal.test);
        platform::setField(params.PName, QString(procedure + ".000"));
        engine->StartTestDLL(&params);
    }

    void changeProcedure(int channel)
    {
        Journal &journal = m_journals[channel];
        const QString name = QString("Changed %1").arg(++m_names);
        note("change of procedure", channel);
        journal.wish = Wish::Unknown;
        journal.expected.clear();
        m_mayUseChamber = positions[channel].EVchamber != 0;
        writeProcedure(name);
        records::TStartTestParams params = dialogOf(journal.test);
        params.StartOption = records::StartKind::SuspendModifyResume;
        params.subChNr = channel;
        platform::setField(params.subName, QString(name + ".000"));
        engine->StartTestDLL(&params);
    }

    // Most of them last for a while.
    void failDeviceBeside()
    {
        const int count = 1 + pick(12), how = pick(4), number = pick(m_batteries ? 3 : 2);
        const simulator::Faults faults[] = {
            {.silent = true}, {.lostRequests = count}, {.lateReplies = count}, {}};
        const char *names[] = {"silence", "lost requests", "late replies", "reset"};
        note(QString("%1, %2 %3")
                 .arg(names[how], m_batteries ? "smart-battery board" : "processor")
                 .arg(number));
        const auto fail = [&](auto &device, auto reset) {
            device.setFaults(faults[how]);
            if (how == 3)
                device.with(reset);
        };
        if (m_batteries)
            fail(*m_batteries->boards[number], [](simulator::SmartBatteryBoard &board) { board.reset(); });
        else
            fail(*m_processors->boards[number], [](simulator::R950Processor &board) { board.powerCycle(); });
    }

    void bringMishap()
    {
        if ((m_batteries || m_processors) && pick(4) == 0)
            return failDeviceBeside();
        const int number = pick(int(simulatedBoards.size()));
        simulator::SimulatedBoard &board = *simulatedBoards[number];
        const int mishap = pick(8);
        const char *names[] = {"silence",      "lost requests", "late replies",  "reset",
                               "kill to come", "restart",       "chambers fail", "mains fail"};
        note(QString("%1, board %2").arg(names[mishap]).arg(number));
        if (mishap == 0) {
            board.setFaults({.silent = true});
            m_killer.pause(20 + pick(pick(2) ? 300 : 4000));
            board.setFaults({});
        } else if (mishap == 1) {
            board.setFaults({.lostRequests = 1 + pick(12)});
        } else if (mishap == 2) {
            board.setFaults({.lateReplies = 1 + pick(12)});
        } else if (mishap == 3) {
            board.with([](simulator::Board &each) { each.reset(); });
        } else if (mishap == 4) {
            m_killer.strikeAfter(1 + pick(20));
        } else if (mishap == 5) {
            m_killer.spare();
            restart();
            boards.front().PowerFailFlag |= sensesMains();
            if (m_batteries)
                m_batteries->assign();
            engine->SetUpdateMsGrdCallBack([](qint32) { current->passPlace(); });
            engine->CheckBinVersions();
        } else if (mishap == 6) {
            m_failingChambers.clear();
            for (int count = pick(8); count > 0; --count)
                m_failingChambers.insert(1 + pick(channelCount()));
        } else if (mishap == 7) {
            setMains(false);
            m_mainsDue = m_clock.elapsed() + pick(pick(2) ? 1000 : 10'000);
            for (auto &each : simulatedBoards) {
                if (pick(4) == 0) // its own supply fails too
                    each->with([](simulator::Board &lost) { lost.reset(); });
            }
        }
    }

    int perBoard() const { return simulator::positionsPerBoard(settings.SystemType); }

    bool isDriven(int channel)
    {
        return simulatedBoards[channel / perBoard()]->with([&](simulator::Board &board) {
            const simulator::Channel &each = board.channel(channel % perBoard());
            return each.isRunning() && each.mode() != simulator::Rest;
        });
    }

    // It can be started again by the same name.
    void auditLostStart(int channel)
    {
        const Journal &journal = m_journals[channel];
        for (const char *folder : {"\\Archive", "\\Archive\\TestPro"}) {
            const QStringList files = platform::findFiles(sysPath + folder, journal.test + ".*");
            if (!journal.isReset && std::ranges::any_of(files, [&](const QString &file) {
                    return file.endsWith(extensionOf(channel));
                }))
                fail(channel, "its test was lost, and its name is used up");
        }
    }

    // It counts its reports also when none is written, since the chamber is at its set point.
    static bool isInChamberStep(const TTimeData &point) { return point.Mode == 0 || point.Mode > 4; }

    static QString textOf(const TTimeData &point)
    {
        return QString("%1 (mode %5, %2 s, step %3, end code %4)")
            .arg(point.RecNum)
            .arg(point.TestTime)
            .arg(point.StepNum)
            .arg(point.EndCode)
            .arg(QChar(point.MainMode));
    }

    // A killed program takes the data points with it that it had just been sent.
    void audit(int channel)
    {
        const Journal &journal = m_journals[channel];
        bool isWhole = true;
        QStringList ran, all;
        for (const QString &path : dataFilesOf(channel)) {
            if (const QStringList strangers = SmartBatteries::strangersIn(path, channel);
                m_batteries && !strangers.isEmpty())
                fail(channel, "it has readings of another battery: " + strangers.join(u' '));
            auto points = pointsIn(path);
            // A board's reset takes the place of the end that it came behind. That step is begun once more,
            // and ends at its next tick.
            const TTimeData *lastEnd = nullptr;
            for (TTimeData &point : points) {
                if (point.EndCode == records::StopReason::BoardResetRecorded && point.StepTime >= 60
                    && !isInChamberStep(point))
                    point.EndCode = ByStepTime;
                if (point.EndCode != ByStepTime)
                    continue;
                if (lastEnd && point.StepNum == lastEnd->StepNum && point.TestTime - lastEnd->TestTime < 1)
                    point.EndCode = Report;
                lastEnd = &point;
            }
            isWhole &= !points.empty() && (points.front().RecNum == 1 || !journal.hasSeenKill);
            std::ranges::transform(points, std::back_inserter(all), textOf);
            for (std::size_t index = 1; index < points.size(); ++index) {
                const TTimeData &before = points[index - 1], &point = points[index];
                isWhole &=
                    point.RecNum == before.RecNum + 1 || (isInChamberStep(before) && !journal.hasSeenKill);
                if (point.RecNum <= before.RecNum || point.TestTime < before.TestTime)
                    fail(channel, "its data point " + textOf(point) + " comes behind " + textOf(before)
                                      + " among\n" + all.join(u'\n'));
            }
            // A stop may cut levels of a waveform short, and is followed by one of 0 A behind the last.
            ran << history(points).split(u' ').filter(QRegularExpression("^(?!C[01]$)."));
            if (std::ranges::any_of(points, [](const TTimeData &point) {
                    return point.EndCode == ByStepTime && point.StepTime >= 3600 && point.Mode == 1;
                }))
                fail(channel, "it waited for a waveform that never began");
        }
        if (!isWhole && !journal.hasSeenKill)
            fail(channel, "data points are missing among\n" + all.join(u'\n'));
        if (isWhole && !journal.expected.isEmpty() && ran.join(u' ') != journal.expected.join(u' '))
            fail(channel, "it ran " + ran.join(u' ') + "\nand not " + journal.expected.join(u' ')
                              + "\nas its data points say: " + all.join(u'\n'));
    }

    bool isWide() const { return settings.SystemType == 1 || settings.SystemType == 3; }
    QString extensionOf(int channel) const
    {
        return QString::asprintf(isWide() ? ".%04d" : ".%03d", channel + 1);
    }

    // A regime has one for each of its lines.
    QStringList dataFilesOf(int channel) const
    {
        const Journal &journal = m_journals[channel];
        const QString extension = extensionOf(channel);
        const QString active = sysPath + (isWide() ? "\\Active\\B000\\" : "\\Active\\") + journal.test;
        if (journal.isRegime)
            return {sysPath + "\\Archive\\" + journal.test + "_000" + extension, active + "_001" + extension};
        return {active + extension};
    }

    static inline Storm *current = nullptr;
    std::mt19937 m_random{unsigned(setting("TREVIK_STORM_SEED"))};
    std::vector<Journal> m_journals{std::size_t(channelCount())};
    QElapsedTimer m_clock;
    int m_names = 0;
    bool m_mayUseChamber = true;               // one for itself
    std::optional<SmartBatteries> m_batteries; // on system type 0
    std::optional<Processors> m_processors;    // on type 6; BoardLoader programs those of type 7
    qint64 m_chambersDue = 0, m_timerDue = 0, m_mainsDue = 0;
    std::set<int> m_failingChambers;
    platform::InstanceLock m_controller =
        must(platform::InstanceLock::tryAcquire(records::evControllerLock)).value();
    chamber::ChamberShare m_chambers = must(chamber::ChamberShare::open());
    ProgramKiller m_killer{*this,
                           {.plugDevices = [this](bool reachable) { setFaults({.silent = !reachable}); },
                            .run = [this] { runAfterKill(); }}};
};

TEST_F(Storm, LeavesEachTestWholeAndNoCellUnseen)
{
    for (int round = 0; round < 3; ++round) {
        for (int acts = 0; acts < 60; ++acts)
            act();
        expectCalm();
        finishTests();
    }
}

} // namespace
