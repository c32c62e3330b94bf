/*
 * Puts the engine under random commands and failures, with the choices drawn from a seed. In each
 * round it acts at random, then ends the outages and checks that the channels settle, and at last
 * brings the tests to their end and audits their data. A journal for each channel holds what was
 * last asked and what was seen, and the checks compare it with the engine and with the simulated
 * devices. While the program is polled, two rules are watched: a cell must not be driven by its
 * board and its analyzer at once, and cells must not be joined. A kill can strike during a call
 * into the engine, so wishes are unknown around such calls.
 */
#include "engine/api/instruments.h"
#include "engine/instruments/tests/drivers/analyzerstand.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "testing/bench/programkiller.h"

#include <QElapsedTimer>

#include <random>

// Random commands on the channels of two analyzers, while analyzers, multiplexers, boards and the program
// fail. It runs only when it is asked for:
//     TREVIK_STORM_SEED=7 tools/private-network build/bin/engine_instruments_storm_test
// Several seeds can run side by side. TREVIK_STORM_FILES is a folder for the data files that are at fault.
using namespace test;
using simulator::MuxController;
using enum records::ChannelState;

namespace {

// Two units of eight channels. A channel divided by perUnit gives both its unit and its board, and
// the remainder gives its place there.
constexpr int channelCount = 16, perUnit = 8;
constexpr FraType everyType[] = {FraType::Eda,           FraType::InHouse,       FraType::ParStat,
                                 FraType::Solartron1260, FraType::Solartron1470, FraType::ModuLab};

// An unset variable gives 0. That matters because the random generator is built from it before
// SetUp can skip the test.
unsigned seed()
{
    return unsigned(qEnvironmentVariableIntValue("TREVIK_STORM_SEED"));
}

// Picks two different types, as the distance is 1 to 5 and so never leads back to the first. Seed
// 7 gives first = 7 % 6 = 1 and distance = 1 + 1 % 5 = 2, hence InHouse and, at 3, Solartron1260.
// Thirty seeds in a row cover each ordered pair once.
std::array<FraType, 2> typesOfSeed()
{
    const unsigned first = seed() % std::size(everyType),
                   distance = 1 + seed() / std::size(everyType) % (std::size(everyType) - 1);
    return {everyType[first], everyType[(first + distance) % std::size(everyType)]};
}

// Of the next thirty seeds, those types that can have them have multiplexers of 32.
MuxController::Kind muxesOf(FraType type)
{
    // Seeds 0 to 29 give narrow multiplexers, 30 to 59 wide ones, and so on in turn. Seed 37 has
    // the types InHouse and Solartron1260, of which only the second becomes wide.
    const bool isWide =
        seed() / 30 % 2 == 1
        && platform::isOneOf(type, FraType::ParStat, FraType::Solartron1260, FraType::ModuLab);
    return isWide ? MuxController::Kind::ThirtyTwo : MuxController::Kind::Eight;
}

// What the channel was last asked to do. Unknown means that running and standing are both
// accepted, as after a command during which the program was killed.
enum class Wish { None, Runs, Stands, Unknown };

// It is replaced as a whole when a test begins, so the counts and the list of acts belong to one
// test.
struct Journal {
    Wish wish = Wish::None;
    QString test;
    // It is -1 after a forced step or a jump, when the number can't be foretold and isn't checked.
    int sweeps = 0;        // that are to be whole in the end
    int interruptions = 0; // each of which may have followed the last point
    // Loosens the audit, since a killed program may have lost points.
    bool hasSeenKill = false;
    bool isReset = false; // a kill may have come before the end of that
    QStringList acts;
    records::ChannelState lastState = Available;
    int lastEntry = 0;
};

// Its cells are those of eight channels, half of them at each of its multiplexers.
struct Unit {
    int muxWidth() const { return muxesOf(type) == MuxController::Kind::ThirtyTwo ? 32 : perUnit; }
    // At an analyzer with a rig the eight cells lie across the border between its multiplexers.
    // With a width of 8 they are at 4 to 11, with 32 at 28 to 35. Without a rig they are simply 0
    // to 7. The result depends on the rig, so it must not be asked for before the rig is started.
    int muxChannelOf(int channel) const
    {
        return (rig ? muxWidth() - perUnit / 2 : 0) + channel % perUnit; // from 0
    }

    FraType type;
    std::unique_ptr<AnalyzerRig> rig; // nothing for the in-house board
};

class Storm : public testing::Test
{
protected:
    void SetUp() override
    {
        // Skipping leaves SetUp at once, and the body of the test isn't run either, so the members
        // that are set below are not touched.
        if (!qEnvironmentVariableIsSet("TREVIK_STORM_SEED"))
            GTEST_SKIP() << "No TREVIK_STORM_SEED is set.";
        qputenv(simulator::lifelikeBoards, "1");
        QByteArrayList sections;
        std::vector<records::TClient> clients;
        for (const FraType type : typesOfSeed()) {
            // The reference holds only for this pass, because adding the next unit may move the
            // units in memory.
            Unit &unit = m_units.emplace_back(type);
            // Counts the channels of both multiplexers, which makes 16 or 64.
            sections << AnalyzerStand::sectionOf(type, {{"MUX_Chans", QString::number(2 * unit.muxWidth())}});
            if (type != FraType::Eda) {
                unit.rig = must(AnalyzerRig::start(type, muxesOf(type)));
                std::ranges::copy(unit.rig->clients(), std::back_inserter(clients));
            }
        }
        // The addresses are served before the tester is built, and the server is kept as a member
        // so that it lasts as long as the test.
        m_addresses = must(simulator::serveAddresses(clients));
        m_tester = std::make_unique<FraTester>(sections, TesterSetup{.channels = channelCount});
        m_tester->addBoard(Bench::Transport::Udp, 20);
        // The types differ, so there is at most one such board. Without one, m_eda stays null.
        if (std::ranges::count(typesOfSeed(), FraType::Eda))
            m_eda = &m_tester->addEdaBoard();
        for (auto &board : m_tester->simulatedBoards)
            board->waitForTester();
        must(AnalyzerRig::installLibraries(FraTester::rootPath));
        putFile(FraTester::rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
        for (const char *program :
             {"\\cexp01", "\\trevikcmd"}) // which an in-house controller wants after a power cut
            putFile(FraTester::rootPath + program, "program");
        // Adds a line below the section's heading, and would change nothing if the heading were
        // absent. The value follows the same thirty-seed turn as the width of the multiplexers, so
        // seeds 30 to 59 get 1.
        putFile(FraTester::sysPath + "\\System.ini",
                contentOf(FraTester::sysPath + "\\System.ini")
                    .replace("[FRA_Settings]",
                             "[FRA_Settings]\nMUX_Type=" + QByteArray::number(seed() / 30 % 2)));
        putWiring();
        putSweeps();
        engine::neighbours::instruments().FRATestChanProblem = [](int channel) {
            return int(FRATestChanProblem(channel));
        };
        // The killer must exist before the first run, because polling asks it whether the program
        // is dead. The two functions let it cut the devices off and start the program again.
        m_killer.emplace(*m_tester, ProgramKiller::Ways{
                                        .plugDevices = [this](bool reachable) { setAllReachable(reachable); },
                                        .run = [this] { runAfterKill(); }});
        // The clock and the pointer have to be set before the program runs: its callbacks write
        // notes with times and reach the fixture through the pointer.
        m_clock.start();
        current = this;
        runProgram();
    }

    // Gives 0 to count - 1, so the count must be above zero.
    int pick(int count) { return int(m_random() % unsigned(count)); }

    void act()
    {
        // One act in five is a mishap. Otherwise a channel is drawn, which gets a new test if
        // nothing is wanted of it and a command if it has one.
        if (pick(5) == 0) {
            bringMishap();
        } else {
            const int channel = pick(channelCount);
            m_journals[channel].wish == Wish::None ? beginTest(channel) : command(channel);
        }
        // The act may have ended in a kill, so the program is brought back before time passes and
        // the next act calls the engine.
        m_killer->runAgainIfKilled();
        m_killer->pause(pick(60));
    }

    // Without any outage left, each channel and each analyzer does what was last asked of it.
    void expectCalm()
    {
        // Comes first, so that a kill that is still due can't strike during the checks.
        m_killer->spare();
        note("calm");
        endMishaps();
        m_killer->pause(1000);
        for (int channel = 0; channel < channelCount; ++channel) {
            // A channel has settled when it is in no passing state and whatever drives its cell is
            // both known to the engine and wanted. A board that drives calls for the state Active,
            // and an analyzer that measures calls for a running entry. A test that was told to
            // stand fails here if its cell is still driven.
            const auto isSettled = [&] {
                const auto state = m_tester->stateOf(channel);
                const bool isPassing =
                    state == Start || state == Starting || state == Reset || state == NoController;
                return !isPassing && (!isDriven(channel) || (state == Active && isWanted(channel)))
                       && (!isMeasured(channel) || (entryOf(channel) == FraRunning && isWanted(channel)));
            };
            if (!eventually(isSettled, std::chrono::seconds(60)))
                fail(channel, isMeasured(channel) ? "the analyzer drives its cell unseen"
                              : isDriven(channel) ? "its cell is driven unseen"
                                                  : "it stays in a passing state");
        }
    }

    void finishTests()
    {
        // Channels without a wish count as over. A reset that a kill cut short may leave the test
        // suspended, which is accepted as an end as well.
        const auto isOver = [&](int channel) {
            const auto state = m_tester->stateOf(channel);
            return m_journals[channel].wish == Wish::None || state == Completed || state == Available
                   || (m_journals[channel].isReset && state == Suspended);
        };
        QElapsedTimer sinceResume;
        const auto areOver = [&] {
            // The condition is polled often, so resumes are kept at least 200 ms apart to let the
            // engine act on the last ones. The first pass finds the timer not yet started and goes
            // ahead at once.
            if (sinceResume.isValid() && sinceResume.elapsed() < 200)
                return false;
            bool areAllOver = true;
            for (int channel = 0; channel < channelCount; ++channel) {
                areAllOver &= isOver(channel);
                const auto state = m_tester->stateOf(channel);
                // A sweep that is running or queued needs no help; only one that is suspended or
                // waits with a problem has to be resumed.
                const bool standsAtAnalyzer =
                    state == EDA && (entryOf(channel) == FraSuspended || entryOf(channel) == FraWaiting);
                if (!isOver(channel)
                    && (state == Suspended || state == Problem || state == PowerFail || standsAtAnalyzer))
                    m_tester->engine->ResumePosDLL(channel, 0);
            }
            sinceResume.restart();
            return areAllOver;
        };
        // The result isn't needed, since the loop below finds each channel that is not over and
        // reports it by itself.
        eventually(areOver, std::chrono::seconds(120));
        for (int channel = 0; channel < channelCount; ++channel) {
            if (!isOver(channel))
                fail(channel, "its test doesn't come to its end");
            else if (m_journals[channel].wish != Wish::None && m_tester->stateOf(channel) == Completed)
                audit(channel);
            // Without a wish and reset, the channel can take a new test in the next round.
            m_journals[channel].wish = Wish::None;
            m_tester->engine->ResetChan(channel);
        }
    }

private:
    void putWiring() const
    {
        // Multiplexer and test channels count from 1 in this table, units from 0. Channel 9 at a
        // rig with a width of 8 has multiplexer channel 5 and so gets the row 1, 6, 10.
        QByteArray wiring = "FRANum\tMuxChan\tTestChan\r\n";
        for (int channel = 0; channel < channelCount; ++channel)
            wiring += QString("%1\t%2\t%3\r\n")
                          .arg(channel / perUnit)
                          .arg(unitOf(channel).muxChannelOf(channel) + 1)
                          .arg(channel + 1)
                          .toLatin1();
        putFile(FraTester::sysPath + "\\FRAAssign.cfg", wiring);
    }

    // Writes one set-up for each unit in the format of its type; those without a branch of their
    // own keep the text form. The audit expects decades from 1000 down to 1 for each type, so a
    // change of range here has to be made there too.
    void putSweeps()
    {
        for (const Unit &unit : m_units) {
            const formats::FraSetupText text{.FRAType = unit.type, .InitFreq = "1000", .StepPerDec = 1};
            formats::FraFile file = text;
            if (unit.type == FraType::Eda)
                file = formats::EdaFile{
                    .EDA_Cmd = {.Amplitude = 0.01f, .InitFreq = 1000, .FinalFreq = 1, .StepSize = 1}};
            else if (unit.type == FraType::InHouse)
                file = formats::InHouseFraFile{
                    .load = {.Amplitude = 0.01f, .InitFreq = 1000, .FinalFreq = 1, .StepsPerDecade = 1}};
            else if (unit.type == FraType::ModuLab)
                file = AnalyzerStand::experiment();
            FraTester::putSweep(sweepOf(unit.type) + formats::fraExtension(unit.type), file);
        }
    }

    // The number of the type keeps the files of the two units apart.
    static QString sweepOf(FraType type) { return QString("Sweep%1").arg(int(type)); }

    // Without a channel the note goes into each journal, because a mishap can affect any of them.
    void note(const QString &what, int channel = -1)
    {
        for (int each = 0; each < channelCount; ++each) {
            if (channel < 0 || each == channel)
                m_journals[each].acts << QString("%1 ms: %2").arg(m_clock.elapsed()).arg(what);
        }
    }

    // Records the failure and lets the run go on. The states of the engine stand next to the
    // board's own status, so that a disagreement between the two can be seen.
    void fail(int channel, const QString &what)
    {
        const auto onBoard = board(channel).status(channel % perUnit);
        ADD_FAILURE() << "channel " << channel << " at an analyzer of type " << int(unitOf(channel).type)
                      << ", state " << int(m_tester->stateOf(channel)) << ", entry " << entryOf(channel)
                      << ", problem " << m_tester->engine->FRATestChanProblem(channel) << ": "
                      << what.toStdString() << "\nmode " << int(m_tester->status[channel].RF1) << ", reason "
                      << int(m_tester->status[channel].RF2) << ", on the board " << int(onBoard.RF1) << '\n'
                      << m_journals[channel].acts.join(u'\n').toStdString() << "\nlast told: "
                      << m_tester->user.seen().mid(m_tester->user.seen().size() - 3).join('|').toStdString();
    }

    const Unit &unitOf(int channel) const { return m_units[std::size_t(channel / perUnit)]; }
    simulator::SimulatedBoard &board(int channel) { return *m_tester->simulatedBoards[channel / perUnit]; }
    int entryOf(int channel) const { return m_tester->engine->FRATestChanStat(channel); }
    bool isWanted(int channel) const
    {
        return m_journals[channel].wish == Wish::Runs || m_journals[channel].wish == Wish::Unknown;
    }

    // Asks the simulated board and not the engine, whose view may be the thing at fault. A channel
    // that runs in a mode other than charge or discharge doesn't count as driven.
    bool isDriven(int channel)
    {
        return board(channel).with([&](simulator::Board &each) {
            const simulator::Channel &onBoard = each.channel(channel % perUnit);
            return onBoard.isRunning()
                   && (onBoard.mode() == simulator::Charge || onBoard.mode() == simulator::Discharge);
        });
    }

    bool isMeasured(int channel)
    {
        const Unit &unit = unitOf(channel);
        // At a rig, the relay of the cell must be closed and the analyzer must be measuring. The
        // relays are bits, so channel 9 at a width of 8 is found at bit 5.
        if (unit.rig)
            return (unit.rig->relays() >> unit.muxChannelOf(channel) & 1) && unit.rig->isMeasuring();
        // A unit without a rig is the one of type Eda, so the board exists whenever this is
        // reached.
        return m_eda->with([&](simulator::EdaBoard &each) {
            return each.selected == channel % perUnit && each.isMeasuring();
        });
    }

    // Used for the first start, after a kill and after an orderly restart, so whatever a run needs
    // in callbacks and pace is set here again. Polling is hooked up before the tester is switched
    // on, so that the watch covers the start as well.
    void runProgram()
    {
        engine::base::setPace(50);
        m_tester->onPolled = [this] { watch(); };
        m_tester->switchOn();
        m_tester->engine->SetUpdateMsGrdCallBack([](qint32) { current->passPlace(); });
        m_tester->engine->InitChanStatDLL();
        m_tester->engine->CheckBinVersions();
    }

    // What must not be at any moment.
    void watch()
    {
        noteChanges();
        for (int channel = 0; channel < channelCount; ++channel) {
            // The flag is exchanged last, so it is set only when the rule is really broken, and
            // each channel is reported once rather than on each poll.
            if (isDriven(channel) && isMeasured(channel) && !std::exchange(m_hasTold[channel], true))
                fail(channel, "its board and the analyzer drive its cell at once");
        }
        for (const Unit &unit : m_units) {
            if (unit.rig && unit.rig->hasJoinedCells() && !std::exchange(m_hasToldOfJoinedCells, true))
                ADD_FAILURE() << "Cells are joined at the analyzer of type " << int(unit.type) << '\n'
                              << m_journals[0].acts.join(u'\n').toStdString();
        }
    }

    void noteChanges()
    {
        for (int channel = 0; channel < channelCount; ++channel) {
            Journal &journal = m_journals[channel];
            const auto state = m_tester->stateOf(channel);
            if (std::exchange(journal.lastState, state) != state)
                note(QString("state %1").arg(int(state)), channel);
            // A killed program can't be asked for its entries, so the last one is kept and no
            // change is seen.
            const int entry = m_killer->isKilled() ? journal.lastEntry : entryOf(channel);
            if (const int last = std::exchange(journal.lastEntry, entry); last != entry) {
                note(QString("entry %1").arg(entry), channel);
                // Adds one when a running sweep turns into anything but FraLeft. The sweep may
                // have been whole by then and may be measured again, so the audit allows one more
                // spectrum for each.
                journal.interruptions += last == FraRunning && entry != FraLeft;
            }
        }
    }

    void passPlace()
    {
        // Changes are noted first, because the killer may strike in the next call, and then the
        // entries can no longer be read.
        noteChanges();
        m_killer->passPlace();
    }

    // Making things reachable also clears the faults of the boards, but not those of the other
    // devices, which are merely brought back.
    void setAllReachable(bool reachable)
    {
        const simulator::Faults faults{.silent = !reachable};
        for (auto &each : m_tester->simulatedBoards)
            each->setFaults(faults);
        if (m_eda)
            m_eda->setFaults(faults);
        for (simulator::PeerHost *each : peers())
            must(reachable ? each->reappear() : each->vanish());
    }

    void runAfterKill()
    {
        note("killed");
        // The kill hits the whole program, so the data of each channel may lack something.
        for (Journal &journal : m_journals)
            journal.hasSeenKill = true;
        runProgram();
    }

    void beginTest(int channel)
    {
        // A channel that is still being reset can't take a test yet, and its journal stays as it
        // was.
        if (m_tester->stateOf(channel) != Available)
            return;
        // The number keeps rising, so each test has a name and a data file of its own.
        const QString name = QString("Test %1").arg(++m_names);
        std::vector<Step> steps;
        // The journal is replaced before the engine is called, with the wish still unknown. If a
        // kill comes during the start, that is already the right entry; otherwise it becomes Runs
        // at the end.
        Journal &journal =
            m_journals[channel] = {.wish = Wish::Unknown, .test = name, .lastState = Available};
        // Two to five steps, each a sweep or two seconds of charge or discharge.
        const int count = 2 + pick(4);
        for (int index = 0; index < count; ++index) {
            // Steps count from 1, so the step at index 0 goes on to 002. After the last one this
            // number is that of the end step.
            const QByteArray next = QString::asprintf("%03d", index + 2).toLatin1();
            if (pick(2)) {
                steps.push_back(fraStep(sweepOf(unitOf(channel).type).toLatin1()));
                ++journal.sweeps;
            } else {
                steps.push_back(
                    (pick(2) ? charge("1") : discharge("1")).end("StepTime", " = ", "0:0:2", next));
            }
        }
        steps.push_back(endStep());
        putProcedure(FraTester::procedureFile(name + ".000"), "", steps);
        records::TStartTestParams params = FraTester::dialog();
        platform::setField(params.PName, QString(name + ".000"));
        platform::setField(params.TName, name);
        note("start", channel);
        m_tester->setState(channel, Selected);
        m_tester->engine->StartTestDLL(&params);
        if (!m_killer->isKilled())
            journal.wish = Wish::Runs;
    }

    // As the front end gives them.
    void command(int channel)
    {
        Journal &journal = m_journals[channel];
        engine::EngineLibrary &engine = *m_tester->engine;
        const auto state = m_tester->stateOf(channel);
        // 0 to 3 stop, 4 to 8 resume, 9 forces the step, 10 resets and 11 jumps. If the state
        // doesn't suit the draw, nothing is done; stop and reset are given in any state.
        const int choice = pick(12);
        if (choice < 4) {
            note("stop", channel);
            state == EDA ? engine.SuspendFRAStep(channel) : engine.ChStopDLL(channel, records::wordTrue, 0);
            journal.wish = m_killer->isKilled() ? Wish::Unknown : Wish::Stands;
        } else if (choice < 9 && (state == Suspended || state == Problem || state == EDA)) {
            note("resume", channel);
            // The wish stays Unknown even without a kill, so after a resume the calm accepts a
            // test that runs as well as one that stands.
            journal.wish = Wish::Unknown;
            engine.ResumePosDLL(channel, 0);
        } else if (choice == 9 && (state == EDA || state == Active)) {
            note("force step", channel);
            journal.sweeps = -1;
            state == EDA ? engine.LeaveFRAStep(channel) : engine.ChForceStepDLL(channel);
        } else if (choice == 10) {
            note("reset", channel);
            // Set before the call, so that it holds even if the program is killed during the
            // reset.
            journal.isReset = true;
            engine.ResetChan(channel);
            journal.wish = m_killer->isKilled() ? Wish::Unknown : Wish::None;
        } else if (choice == 11 && (state == EDA || state == Active || state == Suspended)) {
            jump(channel);
        }
    }

    void jump(int channel)
    {
        Journal &journal = m_journals[channel];
        // Each test has at least two steps before its end step, so steps 1 and 2 are always there.
        const int step = 1 + pick(2);
        note(QString("jump to step %1").arg(step), channel);
        journal.wish = Wish::Unknown;
        // A jump can skip or repeat sweeps, so their number is no longer checked.
        journal.sweeps = -1;
        putFile(FraTester::sysPath + "\\Active\\TestPro\\JumpStart.9999",
                contentOf(FraTester::procedureFile(journal.test + ".000")));
        // The start below takes its step from here, so this has to be filled in first. The name of
        // the test is kept, and the audit goes on to look at the same file.
        m_tester->advancedStart = {.AdvStart = records::wordTrue,
                                   .AdvChannel = records::i16(channel),
                                   .Step = records::i16(step),
                                   .JumpStart = records::wordTrue};
        records::TStartTestParams params = FraTester::dialog();
        platform::setField(params.PName, QString(journal.test + ".000"));
        platform::setField(params.TName, journal.test);
        m_tester->engine->StartTestDLL(&params);
    }

    // The rigs keep the ownership. The order is that of the units, and the place in it is the
    // device number found in the notes.
    std::vector<simulator::PeerHost *> peers() const
    {
        std::vector<simulator::PeerHost *> all;
        for (const Unit &unit : m_units) {
            if (unit.rig)
                std::ranges::copy(unit.rig->devices(), std::back_inserter(all));
        }
        return all;
    }

    void bringMishap()
    {
        // Six draws in ten go to a device; the other four are the names below, in their order.
        const int choice = pick(10);
        if (choice < 6)
            return failDevice();
        const int number = pick(int(m_tester->simulatedBoards.size()));
        simulator::SimulatedBoard &each = *m_tester->simulatedBoards[number];
        const char *names[] = {"silence", "reset", "kill to come", "restart"};
        note(QString("%1, board %2").arg(names[choice - 6]).arg(number));
        if (choice == 6) {
            each.setFaults({.silent = true});
            // Half of the silences last 20 to 319, the other half up to 4019, so both short gaps
            // and long outages occur.
            m_killer->pause(20 + pick(pick(2) ? 300 : 4000));
            each.setFaults({});
        } else if (choice == 7) {
            each.with([](simulator::Board &device) { device.reset(); });
            // It may have missed that a sweep is over.
            for (int position = 0; position < perUnit; ++position)
                ++m_journals[std::size_t(number * perUnit + position)].interruptions;
        } else if (choice == 8) {
            // The program isn't killed here but at some later place, so the strike can fall into
            // the middle of a command.
            m_killer->strikeAfter(1 + pick(20));
        } else {
            // In an orderly restart no kill may be pending. The journals count an interruption but
            // no kill, so the audit still demands spectra without gaps.
            m_killer->spare();
            for (Journal &journal : m_journals)
                ++journal.interruptions;
            m_tester->engine->MainTimerEnabled(0);
            m_tester->engine->CloseLAN();
            m_tester->startProgramAnew();
            runProgram();
        }
    }

    // Most of them last for a while.
    void failDevice()
    {
        // Places in the two lists below, which must keep the same order. The entries without
        // faults heal what an earlier mishap left behind, also in a power cycle.
        constexpr int garbled = 4, cycled = 6, vanished = 7;
        const auto all = peers();
        const int which = pick(int(all.size()) + (m_eda ? 1 : 0)), how = pick(8), count = 1 + pick(12);
        const simulator::Faults faults[] = {{.silent = true},
                                            {.lostRequests = count},
                                            {.lostReplies = count},
                                            {.lateReplies = count},
                                            {.garbledReplies = count},
                                            {},
                                            {},
                                            {}};
        const char *names[] = {"silence",  "lost requests", "lost replies", "late replies",
                               "nonsense", "none",          "power cycle",  "vanished"};
        note(QString("%1, device %2").arg(names[how]).arg(which));
        // The number after the last peer stands for the analyzer board, which knows faults only:
        // for it the last three draws just clear them.
        if (which == int(all.size()))
            return m_eda->setFaults(faults[how]);
        simulator::PeerHost &device = *all[std::size_t(which)];
        // Any mishap but vanishing first brings the device back, so it doesn't stay away until the
        // calm.
        must(how == vanished ? device.vanish() : device.reappear());
        // Between the potentiostats and their libraries no byte gets lost.
        const bool isOnUsb = std::ranges::count(m_units, &device, [](const Unit &unit) {
            return unit.rig ? static_cast<simulator::PeerHost *>(unit.rig->potentiostat.get()) : nullptr;
        });
        if (how != vanished && !(how == garbled && isOnUsb))
            device.setFaults(faults[how]);
        if (how == cycled)
            device.powerCycle();
    }

    void endMishaps()
    {
        setAllReachable(true);
        // The peers were only brought back above, so their faults have to be cleared separately.
        for (simulator::PeerHost *each : peers())
            each->setFaults({});
    }

    static QString textOf(const std::vector<formats::TTimeData> &points)
    {
        QStringList all;
        for (const formats::TTimeData &point : points)
            all << QString("%1 (step %2, %3 s, mode %4, end %5)")
                       .arg(point.RecNum)
                       .arg(point.StepNum)
                       .arg(point.TestTime)
                       .arg(point.Mode)
                       .arg(point.EndCode);
        return all.join(u'\n');
    }

    void audit(int channel)
    {
        const Journal &journal = m_journals[channel];
        // The ending is the channel counted from 1 with three digits, so channel 8 has .009.
        const QString path =
            FraTester::sysPath + "\\Active\\" + journal.test + QString::asprintf(".%03d", channel + 1);
        const auto points = FraTester::pointsIn(path);
        // The flag of the test framework covers the whole test so far. Remembering it here tells
        // whether the first failure arose in this audit.
        const bool hadFailed = HasNonfatalFailure();
        for (std::size_t index = 1; index < points.size(); ++index) {
            // Record numbers must rise from point to point, while two points may share the same
            // time.
            if (points[index].RecNum <= points[index - 1].RecNum
                || points[index].TestTime < points[index - 1].TestTime)
                fail(channel, "its data points are not in order: " + textOf(points));
        }
        const simulator::CellImpedance cell =
            unitOf(channel).rig
                ? AnalyzerRig::cell(unitOf(channel).muxChannelOf(channel))
                : m_eda->with([&](simulator::EdaBoard &each) { return each.cells[channel % perUnit]; });
        int whole = 0;
        QStringList all;
        formats::TReadDataFile file(path);
        for (formats::TImpedData spectrum; file.LoadNextImpData(spectrum) == formats::Delivered;) {
            double expected = 1000;
            for (const formats::TFRARecord &point : spectrum.FRARec) {
                const double hertz = std::round(point.FRAFreq);
                all << QString::number(hertz);
                // The first point may stand for the step's own record, which a killed program took with it.
                const bool isNext = hertz == expected || hertz == 1000;
                // After 1000 the next must be 100; a 10 there is a gap, forgiven only if a kill
                // was seen. The same frequency twice, such as 100 when 10 is due, fails even then.
                // A 1000 is always accepted, as a sweep may begin anew.
                if (!isNext && (!journal.hasSeenKill || hertz == expected * 10))
                    fail(channel, "a spectrum has a gap: " + all.join(u' '));
                // The real part at this frequency must be that of the channel's own cell, so a
                // wrongly wired or switched relay shows up here.
                if (std::abs(point.fZreal - cell.at(hertz).real()) > 1e-4)
                    fail(channel, "it has a point of another cell");
                // Sweeps end at 1, so a point there marks a whole spectrum.
                whole += hertz == 1;
                expected = hertz / 10;
            }
            all << "|";
        }
        // With two sweeps and one interruption, two or three whole spectra are right. Nothing is
        // counted after a forced step, a jump or a kill.
        if (journal.sweeps >= 0 && !journal.hasSeenKill
            && (whole < journal.sweeps || whole > journal.sweeps + journal.interruptions))
            fail(channel, QString("%1 spectra are whole, not %2: ").arg(whole).arg(journal.sweeps)
                              + all.join(u' ') + textOf(points));
        const QString folder = qEnvironmentVariable("TREVIK_STORM_FILES");
        // The file is kept only for the audit in which the test first failed, under a name with
        // the seed that chose the acts.
        if (!folder.isEmpty() && !hadFailed && HasNonfatalFailure())
            must(platform::copyFile(path, QString("%1/%2 %3").arg(folder).arg(seed()).arg(journal.test)));
    }

    // The engine's callback captures nothing and finds the fixture through this pointer.
    static inline Storm *current = nullptr;
    std::mt19937 m_random{seed()};
    // Members are destroyed in reverse order, and this order relies on it: the killer, which
    // refers to the tester, goes first, then the tester, then the addresses and the rigs it talks
    // to.
    std::vector<Unit> m_units;
    std::optional<platform::RequestServer> m_addresses;
    std::unique_ptr<FraTester> m_tester;
    simulator::SimulatedEdaBoard *m_eda = nullptr;
    std::vector<Journal> m_journals{std::size_t(channelCount)};
    std::array<bool, channelCount> m_hasTold{};
    bool m_hasToldOfJoinedCells = false;
    QElapsedTimer m_clock;
    int m_names = 0;
    std::optional<ProgramKiller> m_killer;
};

TEST_F(Storm, LeavesNoCellToAnAnalyzerUnseen)
{
    for (int round = 0; round < 3; ++round) {
        for (int acts = 0; acts < 60; ++acts)
            act();
        // The calm must come before the tests are finished: it ends the outages and spares the
        // program, and finishing them doesn't start a killed program again.
        expectCalm();
        finishTests();
    }
}

} // namespace
