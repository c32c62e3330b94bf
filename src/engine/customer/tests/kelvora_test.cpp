#include "engine/customer/kelvora/reportrequests.h"
#include "engine/customer/tests/customerbench.h"
#include "platform/processes/instancelock.h"
#include "records/position.h"

using namespace engine;
using namespace test;
using enum records::ChannelState;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

TEST(Kelvora, AGroupIsPrintedOnceWhenItsLastChannelHasCompleted)
{
    Bench bench(linkedApi());
    bench.initialize();
    const QString active = Bench::sysPath + "\\Active\\", runs = "C:\\Trevik\\KLReportPrinter.exe.runs";
    putScript("C:\\Trevik\\KLReportPrinter.exe", "printf x >> \"$0.runs\"");
    const auto put = [&](int channel, const QString &name, records::ChannelState state) {
        platform::setField(bench.positions[channel].DataFileName, name);
        bench.positions[channel].Stat = state;
        putFile(active + name, "");
    };
    const auto requests = [&] {
        customer::CheckKelvoraReports();
        return platform::findFiles(active, "*.KLR");
    };
    put(0, "Lot.7.001", Completed);
    put(1, "Lot.7.002", Suspended);
    put(2, "Lot.7.003", Completed);
    put(3, "B.004", Active);
    EXPECT_THAT(requests(), IsEmpty());

    bench.positions[1].Stat = Available;
    EXPECT_THAT(requests(), ElementsAre("KLReport_Lot.7.KLR"));
    EXPECT_EQ(contentOf(active + "KLReport_Lot.7.KLR"), "Print it\r\n");
    ASSERT_TRUE(eventually([&] { return platform::fileSize(runs) == 1; }));
    requests();

    const auto printerRuns = must(platform::InstanceLock::tryAcquire("KLReportPrinter"));
    for (const int channel : {0, 1, 2}) {
        bench.positions[channel].Stat = Available;
        must(platform::removeFile(active + QString("Lot.7.00%1").arg(channel + 1)));
    }
    bench.positions[3].Stat = Completed;
    EXPECT_THAT(requests(), ElementsAre("KLReport_B.KLR"));
    EXPECT_FALSE(eventually([&] { return platform::fileSize(runs) != 1; }, std::chrono::milliseconds(200)));
}

} // namespace
