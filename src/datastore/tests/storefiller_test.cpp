#include "datastore/storefiller.h"
#include "formats/tests/legacy/legacyfile.h"
#include "formats/tests/ng/ngfile.h"
#include "testing/support.h"

using namespace datastore;
using namespace test;
using legacy::FileBuilder;

namespace {

TEST(StoreFiller, KeepsOnlyTheSeriesOfItsPlan)
{
    QByteArray input(77, 0);
    legacy::put(input, 29, 1.0f); // its factor
    FileBuilder file({.auxInputs = input.repeated(2)});
    file.add({.number = 1, .aux = {10, 20}}).add({.number = 2, .aux = {10, 30}});
    StoreFiller filler({.FileName = file.save(),
                        .series = {{Quantity::AuxInput, 1},
                                   {Quantity::AuxInput, 7}, // the file has no such input
                                   {Quantity::Loop, ReadPlan::everyPart}}});
    while (must(filler.readOn(1))) {
    }
    const RecordStore &store = filler.store();
    EXPECT_EQ(store.records.size(), 2);
    EXPECT_EQ(store.series.size(), 5);
    const Series &second = store.series.at({Quantity::AuxInput, 1});
    EXPECT_EQ(second.at(0), 20);
    EXPECT_EQ(second.at(1), 30);
}

TEST(StoreFiller, TurnsTheDischargesOfAnNgDriveCycle)
{
    const NgFile file = NgFile({.chanData = Image(512).put<quint8>(351, 1)})
                            .point({.number = 1, .mode = 25, .current = 10000, .state = charging | 3})
                            .point({.number = 2, .mode = 26, .current = 10000, .state = discharging | 3});
    StoreFiller filler({.FileName = putFile("C:\\T.001", file)});
    while (must(filler.readOn(10))) {
    }
    const auto &records = filler.store().records;
    ASSERT_EQ(records.size(), 2);
    EXPECT_GT(records[0].current(true), 0);
    EXPECT_LT(records[1].current(true), 0);
    EXPECT_GT(records[1].current(false), 0);
}

} // namespace
