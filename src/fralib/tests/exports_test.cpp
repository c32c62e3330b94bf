/*
 * Calls the library's exported functions against a simulated controller and judges them by their
 * return values, the status record and the requests that the controller heard. The fixture writes
 * both program files before it initialises the library. The library keeps its state from call to
 * call, so the order of the calls within a test matters.
 */
#include "fralib/library/exports.h"
#include "fralib/tests/rig.h"

#include <future>

namespace {

using namespace fralib;
using namespace test;

struct FraLibrary : FraRig {
    FraLibrary()
    {
        putFile("C:\\Trevik\\cexp01", "experiment");
        putFile("C:\\Trevik\\trevikcmd", "commands");
        initialise();
    }
    static void initialise()
    {
        const quint16 port = 5001, count = 8;
        InitFRA(&fraAddress, &port, &count, "C:\\Trevik", nullptr);
    }

    const quint16 channel = 5;
};

TEST_F(FraLibrary, MeasuresTheCellAtItsMultiplexerChannel)
{
    EXPECT_TRUE(heard().startsWith("2008/6 100/2"));
    EXPECT_EQ(FRAcmdVersion(), 0x0102);
    EXPECT_EQ(FRAcexpVersion(), 0x0304);
    const simulator::CellImpedance cell{.series = 0.5};
    with([&](FraController &fra) { fra.cells[channel] = cell; });

    EXPECT_EQ(FRASetMux(&channel), 0);
    EXPECT_EQ(dataOfRequest(2), QByteArray(260, '\0').replace(48, 1, "\5"));
    putFile("C:\\sweep.FRA", fraProcedure(600));
    EXPECT_EQ(FRALoadTest(&channel, "C:\\sweep.FRA"), 0);
    // The file has 600 bytes, but only bytes 263 to 522 go out, 260 in number, with the channel of
    // the call written at their offset 48.
    EXPECT_EQ(dataOfRequest(), fraProcedure().mid(263).replace(48, 1, "\5"));
    EXPECT_EQ(FRAStartTest(), 0);

    records::TFRAStat status;
    // One step per decade from 1000 down to 1 Hz makes four points; the fifth ping finds none and
    // the status says Complete.
    for (const float hertz : {1000, 100, 10, 1}) {
        EXPECT_EQ(PingFRA(), 1);
        GetFRAStat(&status);
        EXPECT_TRUE(status.DataPoint);
        EXPECT_FLOAT_EQ(status.FRA01_Recv.Freq, hertz);
        EXPECT_FLOAT_EQ(status.FRA01_Recv.RImped, cell.at(hertz).real());
    }
    EXPECT_EQ(PingFRA(), 0);
    GetFRAStat(&status);
    EXPECT_TRUE(!status.DataPoint && status.FRA01_Recv.Stat1 == records::FraState::Complete);
    EXPECT_FLOAT_EQ(status.CommandedAmp, 0.01f);
}

TEST_F(FraLibrary, SendsNothingOfAnUnusableFile)
{
    heard();
    EXPECT_EQ(FRALoadTest(&channel, "C:\\sweep.FRA"), 1001);
    // The first is a byte shorter than fraProcedure's own size, the second has a 3 for the 2 in
    // the header's third word.
    for (const QByteArray &content : {fraProcedure(522), fraProcedure().replace(4, 1, "\3")}) {
        putFile("C:\\sweep.FRA", content);
        EXPECT_EQ(FRALoadTest(&channel, "C:\\sweep.FRA"), 1000);
    }
    EXPECT_EQ(heard(), "");
}

TEST_F(FraLibrary, BringsAControllerBackThatAsksForIt)
{
    with([](FraController &fra) { fra.powerCycle(); });
    EXPECT_EQ(PingFRA(), 3);
    EXPECT_EQ(PingFRA(), 0);
    with([](FraController &fra) { fra.wantsDownload = true; });
    EXPECT_EQ(PingFRA(), 4);
    EXPECT_EQ(PingFRA(), 0);
}

TEST_F(FraLibrary, FindsAControllerThatCouldNotBeReachedAtTheStart)
{
    must(controller->vanish());
    initialise();
    EXPECT_EQ(PingFRA(), 5);
    must(controller->reappear());
    EXPECT_EQ(PingFRA(), 0);
}

TEST_F(FraLibrary, CanBeClosedWhileAnotherThreadWaits)
{
    heard();
    controller->setFaults({.lostReplies = 1});
    auto started = std::async(std::launch::async, FRAStartTest);
    // CloseFRA has to come while the other thread waits for its lost reply, so the request must
    // have been heard first.
    ASSERT_TRUE(eventually([&] { return heard() == "2008/0"; }));
    CloseFRA();
    EXPECT_EQ(started.get(), 1);
    EXPECT_EQ(PingFRA(), 5);
    EXPECT_EQ(FRAcmdVersion(), 65535);
    EXPECT_EQ(ResetFRA(), 1);
}

TEST(FraComplex, KnowsItsQuadrantsAndAxes)
{
    struct Case {
        float x, y, magnitude, phase;
    };
    const float root = std::sqrt(2.f);
    // Off the axes the phase runs from -180 to 180 degrees, but the axes have values of their own:
    // 0 for (-1, 0), 90 for the origin and 270 for (0, -1).
    for (const Case &c : {Case{-1, 1, root, 135}, Case{-1, -1, root, -135}, Case{1, -1, root, -45},
                          Case{-1, 0, 1, 0}, Case{0, 0, 0, 90}, Case{0, -1, 1, 270}, Case{NAN, 1, 0, 0}}) {
        EXPECT_FLOAT_EQ(ComplexMag(&c.x, &c.y), c.magnitude);
        EXPECT_FLOAT_EQ(ComplexPhase(&c.x, &c.y), c.phase) << c.x << ' ' << c.y;
    }
}

} // namespace
