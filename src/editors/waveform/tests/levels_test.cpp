#include "editors/waveform/core/compression.h"
#include "editors/waveform/core/editing.h"
#include "editors/waveform/core/levelfile.h"
#include "editors/waveform/core/sampleimport.h"
#include "editors/waveform/core/summary.h"
#include "editors/waveform/core/waveformcheck.h"
#include "engine/library/linkedengine.h"
#include "engine/start/waveform/levelcheck.h"
#include "testing/bench/waveform.h"

namespace waveform {
namespace {

using testing::ElementsAre;

Levels parsed(const QByteArray &columns, bool isVeruZuv = false)
{
    return parseLevelLines(test::levels(columns), isVeruZuv).value_or(Levels());
}

Levels charges(std::initializer_list<float> amperes, double seconds = 1)
{
    Levels levels;
    for (const float current : amperes)
        levels.push_back(
            {.LevelType = 'C', .Mode = 'I', .Range = 4, .ModeValue = current, .Duration = seconds});
    return levels;
}

std::vector<float> valuesOf(const Levels &levels)
{
    std::vector<float> values;
    for (const TQWFStep &level : levels)
        values.push_back(level.ModeValue);
    return values;
}

// The levels that come of it, or why there are none.
QString import(const QByteArray &file, const ImportSettings &settings = {})
{
    QStringList shown;
    const auto levels = ImportWaveformText(file, settings);
    if (!levels)
        return levels.error().text;
    for (const TQWFStep &level : *levels)
        shown << level.LevelType + valueText(level.ModeValue) + " for " + valueText(float(level.Duration));
    return shown.join(", ");
}

engine::start::WaveformTarget plainChannel()
{
    const test::FrontEndArrays arrays({});
    engine::start::WaveformTarget target{
        {arrays.settings, arrays.chParms[0], arrays.extParams[0], arrays.boards[0]}, 0.01F, true};
    target.board.brdType = 1;
    target.channel.minV = target.channel.dis.Vsafe = -5;
    return target;
}

} // namespace

TEST(LevelValue, FitsTheTestersEightCharacters)
{
    struct Case {
        float value;
        const char *text;
    };
    for (const Case &c : {Case{0, "0"},
                          {12345.6F, "12346"},
                          {10000, "10000"},
                          {1234.5F, "1234.5"},
                          {100, "100"},
                          {1.5F, "1.5"},
                          {0.0005F, "5.0E-4"},
                          {0.00012347F, "1.235E-4"},
                          {1e-10F, "0"},
                          {-1.234567F, "-1.23457"},
                          {-0.00012345F, "-1.23E-4"}})
        EXPECT_EQ(valueText(c.value), c.text);
    EXPECT_EQ(FormatValue(10), "10.0");
}

TEST(LevelFile, HoldsWhatTheTesterTakes)
{
    const auto target = plainChannel();
    const float fullScales[] = {0.00015F, 0.005F, 0.15F, 5};
    Levels levels;
    for (int range = 1; range <= 4; ++range) {
        for (const float part : {0.01234567F, 0.3333333F, 0.9999999F, 1.0F})
            levels.push_back({.LevelType = 'C',
                              .Mode = 'I',
                              .Range = quint8(range),
                              .ModeValue = part * fullScales[range - 1],
                              .Duration = 1.0 / 3});
    }
    for (const float volts : {-4.999999F, -0.3333333F, 1.234567F})
        levels.push_back(
            {.LevelType = 'D', .Mode = 'V', .Range = 4, .ModeValue = volts, .Duration = 100000.0 / 7});
    const QByteArray file = levelLines(levels);
    const auto checked = engine::start::checkLevels(file, target);
    EXPECT_TRUE(checked) << checked.error().text.toStdString() << file.toStdString();

    const QByteArray withHeader =
        formats::waveformHeader(checked.value_or(formats::TWaveformSummary()), file);
    for (const QByteArray &stored :
         {file, withHeader + file, QByteArray(withHeader + file).replace("\r\n", "\n")}) {
        const auto loaded = parseLevelLines(stored, false);
        ASSERT_TRUE(loaded) << loaded.error().number;
        EXPECT_EQ(levelLines(*loaded), file);
    }
}

TEST(LevelFile, WritesAndReadsEachColumn)
{
    const QByteArray line = "C|I|1.5|V|4.2|10|V|>=|4.1|T|1|4";
    EXPECT_EQ(levelLines(parsed(line)), test::levels(line));
    EXPECT_EQ(levelLines(parsed("d|p|25,0|||0,5|||||| a")), test::levels("D|P|25|||0.5||||||A"));
    EXPECT_EQ(parsed("C |I|2|||1||||||4").size(), 1);
    EXPECT_EQ(parsed("C|R|2|||1||||||4").size(), 1);
    EXPECT_TRUE(parsed("C|V|2|||1||||||4", true).empty());
}

TEST(LevelFile, NamesTheFirstBadLevel)
{
    const QByteArray good = "C|I|1.5|||10||||||4";
    for (const char *bad : {"X|I|1|||1||||||4", "C|I|x|||1||||||4", "C|I|1|I|1|1||||||4",
                            "C|I|1|||1|V|=>|1|||4", "C|I|1|||1|V||1|||4", "C|I|1|||1||||Q||4",
                            "C|I|1|||1||||||5", "C|I|1e99|||1||||||4", " ", "D|R|1,000|||1||||||4"}) {
        const auto loaded =
            parseLevelLines(test::levels(good) + test::levels(bad) + test::levels(good), false);
        ASSERT_FALSE(loaded) << bad;
        EXPECT_EQ(loaded.error().number, 2) << bad;
    }
    const QByteArray whole = test::levels(good, 2);
    for (const QByteArray &cut :
         {QByteArray(), QByteArray("\0\x01\xff\n\n", 5), whole.chopped(3), whole.chopped(9)})
        EXPECT_FALSE(parseLevelLines(cut, false)) << cut.toStdString();
    EXPECT_TRUE(parseLevelLines(whole.chopped(2), false));
}

TEST(Merging, JoinsWhatIsCloseToTheFirstLevel)
{
    TChanSpec spec = defaultSpec;
    spec.MaxDev = 1;
    const auto merge = [&](const Levels &levels, ValueRule rule = ValueRule::First) {
        return valuesOf(Compress(levels, spec, Merging::Close, rule).levels);
    };
    EXPECT_THAT(merge(charges({1, 1.01F, 1.02F})), ElementsAre(1));
    EXPECT_THAT(merge(charges({1, 1.04F, 1.08F})), ElementsAre(1, 1.08F));
    EXPECT_THAT(merge(charges({1, 1.01F, 1.05F}), ValueRule::Median), ElementsAre(1.01F));
    EXPECT_THAT(merge(charges({1, 1.02F}), ValueRule::Average), ElementsAre(1.01F));

    const ProcessedLevels identical =
        Compress(charges({2, 2, 2, 1, 2}), spec, Merging::Identical, ValueRule::First);
    EXPECT_THAT(identical.numbers, ElementsAre(1, 4, 5));
    EXPECT_EQ(identical.levels[0].Duration, 3);
    EXPECT_EQ(identical.levels[2].Time, 4);
}

TEST(Merging, GoesByTheFullScaleOfTheRangeInUse)
{
    TChanSpec spec = defaultSpec;
    Levels levels = charges({0.004F, 0.0041F});
    for (TQWFStep &level : levels)
        level.Range = Range::Auto;
    for (const auto &[percent, merges] : {std::pair(1.0F, false), {3.0F, true}}) {
        spec.MaxDev = percent;
        EXPECT_EQ(CanMerge(levels[0], levels[1], Merging::Close, spec), merges) << percent;
    }
    levels[0].Range = levels[1].Range = Range::NotChosen;
    EXPECT_FALSE(CanMerge(levels[0], levels[1], Merging::Close, spec));
}

TEST(WaveformCheck, ForgivesWhatDecimalTimesFallShort)
{
    Levels tenths = charges({1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1}, 0.1);
    tenths.back().LevelType = 'D';
    CalcTimes(tenths);
    EXPECT_TRUE(CheckWaveform({tenths, {}}, false).passed);
    EXPECT_TRUE(CheckWaveform({charges({1}, 7200.1 - 7200.05), {}}, false).passed);

    tenths.erase(tenths.begin());
    EXPECT_THAT(CheckWaveform({tenths, {}}, false).messages,
                ElementsAre("Level number:  9\r\nInitial Type direction must last at least 1 second."));
    const CheckOutcome tooShort = CheckWaveform({charges({1, 1, 1}, 0.049), {3, 7, 9}}, false);
    EXPECT_THAT(tooShort.messages,
                ElementsAre("Level number:  3\r\nStep duration must be at least 0.050 seconds.",
                            "Level number:  7\r\nStep duration must be at least 0.050 seconds."));
    EXPECT_TRUE(CheckWaveform({charges({1, 1, 1}, 0.049), {}}, true).passed);
}

TEST(Specification, RangesThatABoardLacksAreNeverChosen)
{
    TChanSpec spec = defaultSpec;
    spec.ChgI[1] = spec.ChgI[2] = 5e-9F;
    for (const char type : {'C', 'D'}) {
        EXPECT_EQ(spec.rangeFor(type, 0.0001F), 1);
        EXPECT_EQ(spec.rangeFor(type, 0.1F), 4);
        EXPECT_TRUE(spec.isExceededBy({.LevelType = type, .Mode = 'I', .Range = 3, .ModeValue = 0.1F}));
    }
    EXPECT_EQ(defaultSpec.rangeFor('C', 0.1F), 3);
    spec.DisI[3] = 10;
    EXPECT_FALSE(spec.isExceededBy({.LevelType = 'D', .Mode = 'I', .Range = 4, .ModeValue = 7}));
    EXPECT_TRUE(spec.isExceededBy({.LevelType = 'C', .Mode = 'I', .Range = 0, .ModeValue = 7}));
}

TEST(Import, TurnsSamplesIntoLevels)
{
    const QByteArray samples = "Time,Current\r\n0,0\r\n1,5\r\n2,5\r\n3,-2\r\n\r\n9,9";
    EXPECT_EQ(import(samples), "C5 for 1, C5 for 1, D2 for 1");
    EXPECT_EQ(import(samples, {.negativeIsCharge = true, .scale = 0.001}),
              "D0.005 for 1, D0.005 for 1, C0.002 for 1");
    EXPECT_EQ(import("\xEF\xBB\xBF"
                     "0E0\t1\n1E0\t2\n2E0\t3\n"),
              "C2 for 1, C3 for 1")
        << "no heading";
    struct Case {
        const char *file, *problem;
    };
    for (const Case &c : {Case{"0,1\n1,2\n1,3\n", "Time does not increment in line 3"},
                          {"0,1\n1,abc\n", "Illegal numbers in line 2"},
                          {"0;1\n1;2\n", "Cannot identify file type."},
                          {"0,1\t2\n", "Cannot identify file type."},
                          {"", "Cannot identify file type."}})
        EXPECT_EQ(import(c.file), c.problem);

    QLocale::setDefault(QLocale::German);
    const auto restored = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    EXPECT_EQ(import("Zeit\tStrom\r\n0\t0,5\r\n0,5\t1,5\r\n1,5\t-2"), "C1.5 for 1, D2 for 1");
}

// "1.500" is a German sheet's 1500, but 1.5 in the files of many programs.
TEST(Import, TakesNoThousandsForDecimals)
{
    QLocale::setDefault(QLocale::German);
    const auto restored = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    for (const char *sheet : {"Zeit,Leistung\n0,0\n10,900\n20,1.500\n30,-2.200\n",
                              "Zeit\tLeistung\n0\t0\n10\t900\n20\t1.500\n30\t-2.200\n",
                              "Zeit\tLeistung\n0\t0,5\n10\t900\n20\t1.500\n30\t12,5\n",
                              "Zeit\tLeistung\n0,5\t0\n1\t0\n1,5\t1.500\n2\t2.200\n"})
        EXPECT_EQ(import(sheet), "Illegal numbers in line 4");
    EXPECT_EQ(import("0,0\n1,1.125\n2,2.375\n"), "C1.125 for 1, C2.375 for 1");
    EXPECT_EQ(import("0.000\t1.500\n1.000\t1.125\n2.000\t250.000\n"), "C1.125 for 1, C250 for 1");
}

// As many programs write before the time, with or without a name.
TEST(Import, TakesNoNumbersOfRowsForTimes)
{
    const QByteArray rows = "0,0.0,3\n1,0.5,4\n2,1.0,5\n", rowsOfTwoSteps = rows + "3,1.0,-3\n4,1.5,-3\n";
    for (const QByteArray &file :
         {",Time (s),Current (A)\n" + rows, "Unnamed: 0,Time (s),Current (A)\n" + rows,
          "Time,Current\n" + rows, "'Record','Time/h','I'\n" + rowsOfTwoSteps})
        EXPECT_EQ(
            import(file),
            "The first column seems to number the rows. Leave only the time and the value in the file.");
    EXPECT_EQ(import("0,0\n1,1\n2,2\n"), "C1 for 1, C2 for 1");
    EXPECT_EQ(import(",Current,Temperature\n0,3,25\n1,4,25\n2,1,26\n"), "C4 for 1, C1 for 1");
    EXPECT_EQ(import("0,1,25\n1,2,25\n2,2,26\n"), "C2 for 1, C2 for 1");
}

TEST(Import, KnowsSemicolonsBetweenTheColumns)
{
    for (const char *file : {"Zeit;Strom\n0;0,5\n1;1,5\n", "0,5;1\n1,5;2\n", "0,5;1,5\n1,5;2,5\n"})
        EXPECT_EQ(import(file), "Cannot identify file type.") << file;
    EXPECT_EQ(import("Time,Current,Note\n0,0,rest; then go\n1,5,\n2,5,\n"), "C5 for 1, C5 for 1");
}

TEST(Editing, ChangesTheChosenLevelsOnly)
{
    Levels levels;
    test::must(applyNumber(levels, "10"));
    const LevelBlock firstFour = test::must(selectLevels({.from = "1", .to = "4"}, levels.size()));
    test::must(applyMode(levels, firstFour, {.mode = 'I', .value = "1", .increment = "0,5"}));
    EXPECT_THAT(valuesOf(levels), ElementsAre(1, 1.5F, 2, 2.5F, 0, 0, 0, 0, 0, 0));
    EXPECT_FALSE(applyLimit(levels, firstFour, 'I', "1"));

    const LevelBlock all{0, levels.size()};
    const auto reported = [&](const ReportEdit &edit) {
        test::must(clearReport(levels, all));
        const Result<void> done = applyReport(levels, all, edit);
        std::vector<int> numbers;
        for (std::size_t index = 0; done && index < levels.size(); ++index) {
            if (levels[index].Report)
                numbers.push_back(int(index) + 1);
        }
        return numbers;
    };
    test::must(applyDuration(levels, all, "0.3", {}));
    EXPECT_THAT(reported({.report = 'T', .value = "1", .interval = "4"}), ElementsAre(1, 5, 9));
    EXPECT_THAT(reported({.report = 'T', .value = "1", .everySeconds = true, .interval = "1.0"}),
                ElementsAre(1, 5, 9));
    EXPECT_THAT(reported({.report = 'N', .interval = "0"}), ElementsAre());
    test::must(applyDuration(levels, all, "0.1", {}));
    EXPECT_THAT(reported({.report = 'N', .everySeconds = true, .interval = "1"}), ElementsAre(1));
}

TEST(Editing, ChangesNoRowOfMergedLevelsInPart)
{
    const Levels levels = charges({2, 2, 2, 1, 3, 3});
    const ProcessedLevels merged = Compress(levels, defaultSpec, Merging::Identical, ValueRule::First);
    const auto problem = [&](const LevelBlock &block) {
        const Result<void> checked = checkWholeRows(block, merged, levels.size());
        return checked ? QString() : checked.error().section(" are", 0, 0);
    };
    for (const LevelBlock &whole : {LevelBlock{0, 0}, {0, 3}, {3, 4}, {3, 6}, {0, 6}})
        EXPECT_EQ(problem(whole), "") << whole.begin << " to " << whole.end;
    for (const LevelBlock &part : {LevelBlock{0, 1}, {1, 3}, {2, 6}, {1, 2}})
        EXPECT_EQ(problem(part), "The levels 1 to 3") << part.begin << " to " << part.end;
    EXPECT_EQ(problem({0, 5}), "The levels 5 to 6");
    EXPECT_TRUE(checkWholeRows({1, 2}, {levels, {}}, levels.size())) << "nothing is merged";
}

TEST(Editing, GivesBackTheMemoryOfALongWaveform)
{
    Levels levels(1000);
    ProcessedLevels shown = Compress(levels, defaultSpec, Merging::None, ValueRule::First);
    ASSERT_TRUE(applyNumber(levels, "2"));
    shown = Compress(levels, defaultSpec, Merging::None, ValueRule::First, std::move(shown));
    EXPECT_LT(levels.capacity() + shown.levels.capacity(), 100u);
}

TEST(Editing, RefusesLevelsThatAreNotThere)
{
    for (const SelectionTexts &texts : {SelectionTexts{false, "1", "5"},
                                        {true, "5", ""},
                                        {true, "0", ""},
                                        {false, "3", "2"},
                                        {false, "x", "2"}})
        EXPECT_FALSE(selectLevels(texts, 4)) << texts.from.toStdString();
    EXPECT_FALSE(selectLevelsForMode({true, "5", ""}, 4));
}

TEST(Summary, WritesDurations)
{
    for (const auto &[seconds, text] :
         {std::pair(3725.5, "0d 1:2:5.5"), {90000, "1d 1:0:0"}, {0.1 + 0.2, "0d 0:0:0.3"}})
        EXPECT_EQ(FormatDuration(seconds), text);
}

} // namespace waveform
