#include "engine/base/stores/procstore.h"

#include "engine/base/tests/storefixture.h"
#include "formats/procedure/writer.h"
#include "records/position.h"
#include "records/procedures/stepparam.h"

using namespace engine::base;
using namespace records;
using test::Image;
using test::must;

namespace {

struct ProcStore : test::StoreFixture {
    ProcStore() { bench.initialize(); }

    // A header at byte 100 with `rows` binary rows behind it.
    static Image dataFile(int rows)
    {
        Image file(1000 + rows * 816);
        file.set(100 + 32, 200'000)
            .set(100 + 70, 600)
            .set(100 + 100, 1001)
            .set<quint16>(100 + 104, quint16(rows));
        return file.text(1000 + 816, "  Rest  ");
    }

    Result<void> load(const QByteArray &file)
    {
        bench.positions[0].HdrPtr = 101;
        put("Active\\Cell.001", file);
        return LoadProcFromActiveFile(0);
    }
};

TEST_F(ProcStore, GrowsAndServesBothWaysOfCounting)
{
    EXPECT_EQ(PutCompiledStep(5, 2, {.SType = 1, .PLim = 70000, .EndPtr = 9}), 0);
    EXPECT_EQ(PutCompiledEndCond(5, 2, 1, {.Value = -5, .SGoto = 4}), 1);

    dlAlgParamVB step;
    ASSERT_EQ(GetStep(6, 3, &step), 0);
    EXPECT_EQ(step.PLim, 70000u);
    dlERParam condition;
    ASSERT_EQ(GetCompiledEndCond(5, 2, 1, condition), 0);
    EXPECT_EQ(+condition.Value, -5);
    EXPECT_EQ(GetCompiledEndCond(5, 2, 2, condition), 1);
    EXPECT_EQ(GetEndCondCount(5, 2), 2);
    EXPECT_EQ(GetEndCondCount(5, 0), 0);
    EXPECT_EQ(GetEndCondCount(4, 0), -1);
    for (const auto &[channel, number] : {std::pair<qint16, qint16>{0, 1}, {6, 0}, {6, 4}, {7, 1}, {-1, -1}})
        EXPECT_EQ(GetStep(channel, number, &step), 1) << channel << ' ' << number;

    dlAlgParam packed;
    ASSERT_EQ(GetCompiledStep(5, 2, packed), 0);
    EXPECT_EQ(+packed.EndPtr, 9);
    ClearChanProc(5);
    EXPECT_EQ(GetCompiledStep(5, 2, packed), 1);
    EXPECT_EQ(+packed.EndPtr, 0);
}

TEST_F(ProcStore, TakesTextRowsFromTheXmlOrElseFromTheBinaryRows)
{
    must(load(dataFile(2)));
    ASSERT_EQ(procRows(0).legacy.count(), 2);
    ASSERT_EQ(procRows(0).text.count(), 3);
    EXPECT_EQ(procRows(0).text[1].SType.trimmed(), "Rest");

    formats::TWriteXMLProcFile procedure;
    procedure.ProcArrayStr[1].SType = " Charge ";
    const QByteArray xml = must(procedure.content());
    Image file = dataFile(2);
    file.set(100 + 171, int(file.size() + 1)).set(100 + 175, int(xml.size()));
    must(load(file + xml));
    EXPECT_EQ(procRows(0).text[1].SType.trimmed(), "Charge");
}

TEST_F(ProcStore, DistrustsTheHeader)
{
    const struct {
        QByteArray file;
        bool loads;
        int legacyRows;
    } cases[] = {
        {dataFile(129), true, 129},
        {dataFile(130), true, 0},
        {dataFile(2).set(100 + 100, 0), true, 0},
        {dataFile(2).set(100 + 100, -5).set(100 + 70, -9), true, 0},
        {dataFile(2).set<quint16>(100 + 104, 65535), true, 0},
        {dataFile(2), true, 2},
        {dataFile(2).chopped(1), false, 0},
        {dataFile(2).set(100 + 171, 1500).set(100 + 175, INT_MAX), false, 0},
        {dataFile(2).left(400), false, 0},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(load(c.file).has_value(), c.loads) << &c - cases;
        EXPECT_EQ(procRows(0).legacy.count(), c.legacyRows) << &c - cases;
    }
}

} // namespace
