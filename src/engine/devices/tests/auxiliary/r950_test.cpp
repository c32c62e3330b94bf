#include "engine/devices/r950/auxprocessors.h"
#include "engine/devices/r950/programming.h"
#include "engine/library/linkedengine.h"
#include "formats/rootconfig.h"
#include "platform/bytes.h"
#include "platform/processes/instancelock.h"
#include "records/devices/thermistor.h"
#include "simulator/r950/processor.h"
#include "testing/bench/bench.h"

using namespace engine::devices;
using namespace records;
using namespace test;
using namespace std::chrono_literals;
using simulator::R950Processor;
using simulator::SimulatedR950Processor;
using testing::ElementsAre;
using enum R950LoaderCommand;

namespace {

constexpr quint32 address = 0xC0A87F32; // 192.168.127.50
const QByteArray image = QByteArray(48, 'b') + 'x';

struct R950Programming : testing::Test {
    R950Programming()
    {
        putFile("C:\\Images\\R950_BRICK.bin", image);
        putFile("C:\\Images\\R950_PIC.bin", "pic");
    }

    void run(int product)
    {
        board->with([&](R950Processor &processor) {
            processor.powerCycle();
            processor.product = quint8(product);
        });
        ProgramThem(link, pass, {});
    }

    int heard(R950LoaderCommand command) { return board->with(&R950Processor::heard)[command]; }

    std::unique_ptr<SimulatedR950Processor> board = must(SimulatedR950Processor::start(address));
    AuxLink link{must(platform::UdpSocket::open())};
    QStringList told;
    ProgrammingPass pass{.addresses = {address, address + 1},
                         .port = 16388,
                         .imageFolder = "C:\\Images",
                         .showStatus = [this](const QString &text) { told << text; },
                         .programmed = [this](quint32) { told << "event"; },
                         .failed = [this](const QString &sentence) { told << sentence.section(". ", 1); },
                         .blockWait = 200ms,
                         .bootTime = 200ms};
};

TEST_F(R950Programming, RepeatsALostBlockAndRestoresOnlyAStoredCalibration)
{
    pass.showStatus = [&](const QString &text) {
        told << text;
        board->setFaults({.lostReplies = text.startsWith("Programming") ? 2 : 0});
    };
    EXPECT_TRUE(eventually([&] { // a busy machine may miss the board's first answer
        run(2);
        return !told.isEmpty();
    }));
    EXPECT_EQ(board->with(&R950Processor::image), image + QByteArray(23, 0));
    EXPECT_THAT(told, ElementsAre("Programming 192.168.127.50", "event", "192.168.127.50 programmed"));
    EXPECT_EQ(board->with(&R950Processor::calibrationsWritten), 0);

    pass.calibrations = {{address, {.Vsense_Offset = -7}}, {address + 1, {.Vsense_Offset = -8}}};
    EXPECT_TRUE(eventually([&] {
        run(0);
        return told.last() == "ETHERCONFIG sent";
    }));
    EXPECT_EQ(+board->with(&R950Processor::calibration).Vsense_Offset, -7);
}

TEST_F(R950Programming, ABlockThatNeverArrivesIsAFailure)
{
    board->with([](R950Processor &processor) { processor.deafAfterBlocks = 1; });
    pass.showStatus = [&](const QString &text) {
        told << text;
        board->setFaults(
            {.lateReplies = text.startsWith("Programming"), .delay = 500ms}); // to the first block
    };
    run(2);
    EXPECT_EQ(told.last(), "No Resp. packet [2 of 3]");
    EXPECT_FALSE(told.contains("event"));
    EXPECT_GE(heard(Block), 4);
    EXPECT_EQ(heard(End), 1);
}

TEST_F(R950Programming, ErasesNoBoardForWhichItHasNoImage)
{
    for (const int product : {1, 4, 5, 32, 35})
        run(product);
    EXPECT_EQ(told.size(), 2); // the controller's is missing
    pass.handOver = [&] { told << "loader"; };
    run(4);
    EXPECT_EQ(told.last(), "loader");
    EXPECT_EQ(heard(Begin), 0);
}

TEST(R950Processors, AreCalibratedAndProgrammedAtTheirConfiguredAddresses)
{
    Bench bench(engine::linkedApi(), {.systemType = 6});
    bench.settings.LogNormalEvents = wordTrue;
    putFile(bench.sysPath + "\\System.ini",
            "[Hardware_Configuration]\nR950_Processor_Board_Address=10.0.0.50\nR950_Processor_Boards=2");
    bench.initialize();
    const auto board = must(SimulatedR950Processor::start(address + 1));
    ETHERCONFIG_STRUCT_T config{.Other_Scalar2 = 9};
    EXPECT_FALSE(SetAuxPICAdjust(1, config));
    ProgramAuxBoards();
    EXPECT_EQ(bench.countEvents(1, 39), 1);

    board->with([](R950Processor &processor) { processor.readings.Status_Flags = 0x1234; });
    ETHERDATA_STRUCT_T readings{};
    EXPECT_FALSE(GetAuxPICReadings(0, readings));
    EXPECT_TRUE(eventually([&] { return GetAuxPICReadings(1, readings); }));
    EXPECT_EQ(+readings.Status_Flags, 0x1234);
    EXPECT_TRUE(eventually([&] { return SetAuxPICAdjust(1, config); }) && SaveAuxEtherConfig(1, config));
    EXPECT_TRUE(SaveAuxEtherConfig(0, {.Other_Scalar2 = 8})); // each board has its own
    board->setFaults({.lateReplies = 2, .delay = 100ms});
    GetAuxPICReadings(1, readings);
    for (const auto get : {GetAuxPICAdjust, LoadAuxEtherConfig}) {
        config = {};
        EXPECT_TRUE(eventually([&] { return get(1, config); }));
        EXPECT_EQ(+config.Other_Scalar2, 9);
    }

    putFile(bench.rootPath + "\\R950_PIC.bin", image);
    putFile(bench.rootPath + "\\R950_Aux.bin", image);
    board->with(&R950Processor::powerCycle);
    {
        const auto loader = must(platform::InstanceLock::tryAcquire(boardLoaderLock));
        ProgramAuxBoards();
        processEventsFor(300ms);
        EXPECT_TRUE(board->with(&R950Processor::heard).empty());
    }
    EXPECT_TRUE(eventually(
        [&] { return ProgramAuxBoards(), bench.statusTexts.contains("192.168.127.51 programmed"); }));
    EXPECT_EQ(bench.countEvents(1, 38), 1);
}

TEST(R950Thermistors, AreAssignedByPanelAndInput)
{
    TThermoConfig table;
    std::ranges::fill(platform::writableBytesOf(table), 'o');
    table.Sensors[1] = {.Model = 0, .Beta = 3500};
    table.AuxInputs[2 * 16 + 3] = 1;
    putFile(formats::rootConfigPath, "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    putFile(Bench::sysPath + "\\R950AuxTherm.cfg", platform::bytesOf(table));
    const Bench bench(engine::linkedApi());
    EXPECT_NEAR(AuxThermistorTemp(2, 3, 32767).value_or(0), 25, 0.01);
    EXPECT_EQ(AuxThermistorTemp(2, 4, 32767), std::nullopt);
}

} // namespace
