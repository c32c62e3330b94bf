#include "formats/datafile/indexed/indexedrecords.h"
#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/legacy/legacyfile.h"
#include "viewer/core/search/navigation.h"
#include "viewer/tests/gridtexts.h"

using namespace viewer;
using namespace test;
using legacy::FileBuilder;
using testing::ElementsAre;

namespace {

// Records 1 to 6, the last three in a subroutine.
LoadRequest sixRecords()
{
    FileBuilder file;
    file.add({.number = 1, .mode = 1, .cycle = 0, .seconds = 30, .amps = 10});
    file.add({.number = 2, .mode = 4, .step = 2, .cycle = 0, .endCode = 129, .seconds = 90});
    file.add({.number = 3, .mode = 2, .step = 3, .cycle = 2, .seconds = 91, .amps = 20});
    file.section({.subLevel = 1});
    for (int step = 1; step <= 3; ++step)
        file.add({.number = 3 + step, .mode = step == 1 ? 8 : 4, .step = step, .cycle = 3, .seconds = 100});
    return showing(file.save(), {entry::RecordNum, entry::Current});
}

QString numbersOf(const LoadRequest &request)
{
    QString numbers;
    for (const QString &row : rowsOf(freshGrid(request)))
        numbers += row.section(u'|', 0, 0);
    return numbers;
}

TEST(Filter, EachKindOfCondition)
{
    const std::pair<TFilterSettings, const char *> cases[] = {
        {{field::RecordNumber, op::AtMost, "1,000"}, "123456"},
        {{field::RecordNumber, op::AtMost, "1.000"}, "123456"},
        {{field::RecordNumber, op::AtMost, "1\u202f000"}, "123456"}, // as French grids show it
        {{field::RecordNumber, op::AtMost, "3,7"}, "123"},
        {{field::Voltage, op::AtMost, "1.000,5"}, "123456"},
        {{field::Voltage, op::AtMost, "1’000.5"}, "123456"},
        {{field::RecordNumber, op::EveryNth, "3"}, "36"},
        {{field::CycleP, op::EveryNth, "2"}, "3"},
        {{field::CycleC, op::Equal, "1"}, "123"},
        {{field::TestTime, op::Equal, "00:01:30.00"}, "2"},
        {{field::Current, op::AtLeast, "10,5"}, "3"},
        {{field::Mode, op::Equal, "c"}, "14"},
        {{field::ESCode, op::AtLeast, "128"}, "2"},
        {{field::SubR, op::AtMost, "3.2"}, "45"},
        {{field::SubR, op::Equal, "3"}, "3"},
        {{field::Voltage, op::None, "0"}, ""},
        {{field::Step, op::EveryNth, "2"}, "123456"},
        {{field::CycleC, op::EveryNth, "0"}, ""},
        {{field::Energy, op::AtLeast, "x"}, ""},
    };
    LoadRequest request = sixRecords();
    for (const auto &[condition, passing] : cases) {
        request.Filters = {.FilterOn = true, .FilterSettings = {TFilterSettings(), condition}};
        EXPECT_EQ(numbersOf(request), passing)
            << condition.FilterField << ": " << condition.FilterValue.toStdString();
    }
}

TEST(Filter, JoinsAndGrouping)
{
    const std::tuple<bool, bool, bool, const char *> cases[] = {
        {true, true, true, "123456"}, {true, false, true, "56"}, {true, false, false, "1256"},
        {false, true, true, "23456"}, {false, true, false, "2"}, {false, false, true, ""}};
    LoadRequest request = sixRecords();
    for (const auto &[or12, or23, firstPair, passing] : cases) {
        request.Filters = {true,
                           !or12,
                           or12,
                           !or23,
                           or23,
                           firstPair,
                           !firstPair,
                           {{{field::RecordNumber, op::AtMost, "2"},
                             {field::Mode, op::Equal, "R"},
                             {field::RecordNumber, op::AtLeast, "3"}}}};
        EXPECT_EQ(numbersOf(request), passing) << or12 << or23 << firstPair;
    }
}

TEST(Filter, RefusesWhatCannotBeEvaluated)
{
    const std::pair<TFilterSettings, const char *> cases[] = {
        {{field::Step, op::None, "0"}, "Please input a valid integer other than 0."},
        {{field::CycleP, op::EveryNth, "0"}, "Please input a valid integer other than 0."},
        {{field::SubR, op::Equal, "1..2"}, "Please input a valid SubRoutine level."},
        {{field::SubR, op::AtMost, "1."}, "Please input a valid SubRoutine level."},
        {{field::Voltage, op::Equal, "high"}, "Please input a valid number."},
        {{field::Voltage, op::Equal, "3,5"}, ""},
    };
    for (const auto &[condition, text] : cases)
        EXPECT_EQ(checkFilter({.FilterSettings = {condition}}).value_or(FilterComplaint()).text, text);
}

TEST(Filter, AndFindKnowAnIndexedSpectrumByItsOwnStep)
{
    IndexedBytes file;
    file.section(offsetof(formats::indexed::TIndexHdr, TestProcPtr),
                 binaryRow("") + binaryRow("  Rest  ") + binaryRow("  FRA   "), 2);
    file.point({.number = 1, .mode = 4})
        .point({.number = 2, .mode = 26, .endCode = 17, .step = 2})
        .point({.number = 3, .mode = 4});
    LoadRequest request = showing(putFile("C:\\T.001", file));
    EXPECT_EQ(findRecord(freshGrid(request), searchFor(field::Mode, op::Equal, "FRA"), 0), 1);
    request.Filters = {.FilterOn = true, .FilterSettings = {{{field::Mode, op::Equal, "FRA"}}}};
    EXPECT_EQ(numbersOf(request), "2");
}

TEST(Navigation, FindsValuesAndChanges)
{
    LoadRequest request = sixRecords();
    request.columns.CurrSigned = true;
    const GridPtr grid = freshGrid(request);
    EXPECT_EQ(findRecord(grid, searchFor(field::Step, op::AtLeast, "3"), 3), 5);
    EXPECT_EQ(findRecord(grid, searchFor(field::Current, op::Equal, "-20"), 0), 2);
    EXPECT_EQ(findRecord(grid, searchFor(field::Current, op::Equal, "none"), 0), 1);
    EXPECT_EQ(findRecord(grid, searchFor(field::Mode, op::Equal, "C"), 1), std::nullopt);
    EXPECT_EQ(findChange(grid, 1, 5, Prior), 2);
    EXPECT_EQ(findChange(grid, 1, 3, Next), std::nullopt);
}

TEST(Navigation, FindsTheRowsThatShowTheValue)
{
    const QString path = FileBuilder()
                             .add({.number = 1, .seconds = 30.004, .volts = 3.8134, .amps = 0.0004})
                             .add({.number = 2, .seconds = 90.004, .volts = 4.5491, .amps = 0.1})
                             .save();
    LoadRequest request = showing(path, {entry::TestTime, entry::Current, entry::Voltage});
    request.columns.catalogue[entry::Current].Units = 1;
    const GridPtr grid = freshGrid(request);
    const struct {
        int field;
        const char *typed;
        std::optional<qsizetype> row;
    } cases[] = {
        // The file holds a voltage of 3.8134.
        {field::Voltage, "3.813", 0},        {field::Voltage, "4.549", 1},    {field::Voltage, "3.81", {}},
        {field::Voltage, "3.8133", {}},      {field::Current, "0.000458", 0}, {field::Current, "0.099947", 1},
        {field::TestTime, "00:01:30.00", 1}, {field::Energy, "1", {}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(findRecord(grid, searchFor(c.field, op::Equal, c.typed), 0), c.row) << c.typed;

    EXPECT_EQ(findRecord(grid, searchFor(field::Voltage, op::AtMost, "3.813"), 0), 0);
    EXPECT_EQ(findRecord(grid, searchFor(field::Voltage, op::AtMost, "3.8133"), 0), std::nullopt);

    GridLoader loader;
    request.Filters = {.FilterOn = true, .FilterSettings = {{{field::Voltage, op::AtMost, "3.813"}}}};
    EXPECT_EQ(must(loader.LoadRecordsIntoGrid(request))->rows.size(), 1);
    request.columns.catalogue[entry::Voltage].Format = "0.0000";
    EXPECT_EQ(must(loader.LoadRecordsIntoGrid(request))->rows.size(), 0) << "3.8134 is more";
}

TEST(RecordRange, ReadsWhatUsersType)
{
    const std::pair<const char *, const char *> cases[] = {
        {"1-3, 8", "1238"},      {"8-5", ""},       {"5, x7", "57"},
        {"3--5", "345"},         {"1 0", ""},       {"7-", "7"},
        {"5, ALL", "123456789"}, {"", "123456789"}, {"8-99999999999999999999", "89"}};
    for (const auto &[text, expected] : cases) {
        QString held;
        for (int number = 1; number <= 9; ++number)
            held += RecordRange(text).InPrintRange(number) ? QString::number(number) : QString();
        EXPECT_EQ(held, expected) << text;
    }
}

QStringList findingsOf(const GridPtr &grid)
{
    QStringList lines;
    for (qsizetype line = 0; line < grid->findingCount(); ++line)
        lines << grid->findingText(line) + QString(" >%1").arg(grid->flaggedRow(line).value_or(-1));
    return lines;
}

TEST(Checks, NameTheTrueRowsUnderAFilter)
{
    FileBuilder file({.steps = {{" Charge "}, {" Pause  "}}});
    for (const int number : {1, 2, 5, 5, 56})
        file.add({.number = number, .endCode = 1});
    file.add({.number = 57, .step = 2, .endCode = 1})
        .add({.number = 58, .step = 3})
        .add({.number = 59, .step = 3});
    LoadRequest request = showing(file.save(), {entry::RecordNum});
    request.ShowLostRec = true;
    request.Filters = {.FilterOn = true, .FilterSettings = {{{field::RecordNumber, op::AtLeast, "56"}}}};
    const GridPtr grid = freshGrid(request);

    EXPECT_EQ(rowsOf(grid).join(""), QString("*").repeated(22) + "*......56575859");
    EXPECT_EQ(grid->missingTotal, 52);
    EXPECT_THAT(findingsOf(grid),
                ElementsAre("Rec num 5 : Missing rec(s) above. >-1", "Rec num 5 : Bad rec number. >-1",
                            "Rec num 56 at Row 24 : Missing rec(s) above. >23",
                            "Rec num 56 at Row 24 : Bad Pause step, shoule be Mode P and ES code 17. >23",
                            "Rec num 58 at Row 26 : Bad step number. >25",
                            "Rec num 59 at Row 27 : Repeated ES code 0 for step. >26",
                            "Rec num 59 at Row 27 : Bad step number. >26",
                            "Rec num 59 at Row 27 : Abnormal End, not ES Code 192 or 193. >26"));
    EXPECT_EQ(std::tuple(grid->isFlagged(22), grid->isFlagged(23), grid->isFlagged(24)),
              std::tuple(false, true, false));
    EXPECT_EQ(findMissingBlock(*grid, 26, Prior), 21);
}

TEST(Checks, HoldPowerAgainstTheRangesOfALegacyFile)
{
    FileBuilder file(
        {.steps = {
             {"  Rest  "}, {" Charge ", "Power   ", "8"}, {" Charge ", "Power   ", "=x"}, {"  End   "}}});
    file.add({.number = 1, .step = 2, .endCode = 129, .volts = 4, .amps = 2});
    file.add({.number = 2, .step = 2, .endCode = 129, .volts = 4, .amps = 2.01});
    file.add({.number = 3, .step = 3, .endCode = 129}).add({.number = 4, .step = 4, .endCode = 193});
    LoadRequest request = showing(file.save());
    request.tolerances = {.power = Review::Mode, .CheckTolerance = true};
    EXPECT_THAT(findingsOf(freshGrid(request)),
                ElementsAre("Rec num 1: Power within 8 +/- 8.246E-3 tolerance. >-1",
                            "OUT OF 0.02% TOLERANCE:  Rec num 2: Power outside 8 +/- 8.249E-3 tolerance. >1",
                            "Power Mode tolerance check complete >-1",
                            "Power Mode tolerance check complete >-1"));
}

} // namespace
