#include "platform/texts/namedbynumber.h"
#include "platform/texts/numbermask.h"
#include "platform/texts/numbers.h"
#include "platform/texts/regions.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "platform/time/elapsed.h"
#include "platform/time/localdates.h"
#include "testing/mutation.h"
#include "testing/support.h"
#include "testing/timezone.h"

#include <QLocale>

#include <numeric>

using namespace platform;

namespace {

TEST(Text, EveryByteSurvivesTheCodePage)
{
    QByteArray all(256, 0);
    std::iota(all.begin(), all.end(), 0);
    EXPECT_EQ(toAnsi(fromAnsi(all)), all);
    EXPECT_EQ(fromAnsi("\x80\x9F\xB5"), "€Ÿµ");
}

TEST(Text, TextsBeyondTheCodePageAreUtf8)
{
    for (const QString text : {"循环测试", "3 Ω, Größe 5 µm", "Ã¤", "a\r\n电"})
        EXPECT_EQ(fromAnsi(toAnsi(text)), text);
    EXPECT_EQ(toAnsi(u"电\r\nä"), "\xE7\x94\xB5\r\n\xE4")
        << "each line by itself, since files grow line by line";
    for (const char *old : {"Ma\xDF\xB2", "Sto\xDF\x96Versuch", "CAF\xC9\xBB"})
        EXPECT_TRUE(fitsAnsi(fromAnsi(old)) && toAnsi(fromAnsi(old)) == old) << old;

    char field[8];
    setField(field, u"abc电池");
    EXPECT_EQ(trimmedText(field), "abc电");
    setField(field, u"abcdef😀");
    EXPECT_EQ(trimmedText(field), "abcdef");
    std::array<std::byte, 8> narrow;
    setNarrowField(narrow, u"电池");
    EXPECT_EQ(narrowFieldText(narrow), "电 ");
}

TEST(Text, FieldsAreCutOrPadded)
{
    char narrow[4];
    setField(narrow, u"abcdef");
    EXPECT_EQ(fieldText(narrow), "abcd");
    setField(narrow, u" \u00A0", '\0');
    EXPECT_EQ(trimmedText(narrow), "\u00A0");

    std::array<std::byte, 7> record{};
    const auto wide = std::span(record).subspan(1);
    setField(wide, u"Ω");
    EXPECT_EQ(fieldText(wide), "Ω  ");
    EXPECT_EQ(record[1], std::byte(0xA9));
}

TEST(Text, LinesEndInAnyWayAndFollowTheirMark)
{
    EXPECT_EQ(decodeLines("a\r\nb\n\nc\rd"), (QStringList{"a", "b", "", "c", "d"}));
    EXPECT_EQ(decodeLines(""), QStringList());
    for (const QByteArray &file :
         {QByteArray("\xB5\r\n"), QByteArray("\xEF\xBB\xBF\xC2\xB5\r\n"),
          QByteArray("\xFF\xFE\xB5\0\r\0\n\0", 8), QByteArray("\xFE\xFF\0\xB5\0\r\0\n", 8)}) {
        EXPECT_EQ(decodeLines(file), QStringList{"µ"});
        EXPECT_EQ(encodeLines({"µ"}, encodingOf(file)), file);
    }
}

TEST(Numbers, GeneralAndFixedFormat)
{
    const std::pair<double, const char *> general[] = {{-0.0, "0"},
                                                       {0.1 + 0.2, "0.3"},
                                                       {-1200, "-1200"},
                                                       {0.0001, "0.0001"},
                                                       {0.00001, "1E-5"},
                                                       {1.5e20, "1.5E20"},
                                                       {999999999999999, "999999999999999"},
                                                       {999999999999999.9, "1E15"},
                                                       {0.1f, "0.100000001490116"},
                                                       {-INFINITY, "-INF"}};
    for (const auto &[value, text] : general)
        EXPECT_EQ(formatGeneral(value), text);
    EXPECT_EQ(formatGeneral(12345, 3), "1.23E4");

    const std::tuple<double, int, const char *> fixed[] = {
        {2.5, 0, "3"},       {-0.125, 2, "-0.13"}, {2.675, 2, "2.68"},
        {9.996, 2, "10.00"}, {-0.004, 2, "0.00"},  {0.005, 2, "0.01"},
        {0.0005, 2, "0.00"}, {100, 1, "100.0"},    {NAN, 1, "NAN"}};
    for (const auto &[value, decimals, text] : fixed)
        EXPECT_EQ(formatFixed(value, decimals), text);
}

TEST(Numbers, Masks)
{
    const std::tuple<const char *, double, const char *> cases[] = {{"0.000", -1.2345, "-1.235"},
                                                                    {"0.000", -0.0001, "0.000"},
                                                                    {"000", 7, "007"},
                                                                    {"00", 1234.5, "1235"},
                                                                    {"#,##0.0#", 1234567.5, "1,234,567.5"},
                                                                    {"0.##", 3, "3"},
                                                                    {"#.##", 0.5, ".5"},
                                                                    {"#", 0, ""},
                                                                    {".00", 12.3, "12.30"},
                                                                    {"0.00E+00", 0.00012345, "1.23E-04"},
                                                                    {"0.00E+00", 999.9, "1.00E+03"},
                                                                    {"0.00E+00", 0, "0.00E+00"},
                                                                    {"0.0e-0", 1500, "1.5e3"},
                                                                    {"0.0 'V;0'", 4, "4.0 V;0"},
                                                                    {"00:00", 930, "09:30"},
                                                                    {"+0;(0);none", -3, "(3)"},
                                                                    {"+0;(0);none", 0, "none"},
                                                                    {"0.0;;", -3, "-3.0"},
                                                                    {"", 1.5, "1.5"}};
    for (const auto &[mask, value, text] : cases)
        EXPECT_EQ(formatMask(QString(mask), value), text) << mask;
}

TEST(Numbers, NameWhatTheyCount)
{
    EXPECT_EQ(namedByNumber("Board", {4}), "Board 4");
    EXPECT_EQ(namedByNumber("channel", {5, 6}), "channels 5 and 6");
    EXPECT_EQ(namedByNumber("channel", {6, 7, 8}), "channels 6 to 8");
    EXPECT_EQ(namedByNumber("channel", {1, 2, 4, 6, 7, 8}), "channels 1, 2, 4 and 6 to 8");
    EXPECT_EQ(listOfNumbers({1, 2, 4, 6, 7, 8}), "1, 2, 4, 6 to 8");
}

TEST(Numbers, OnlyAWholeNumberIsRead)
{
    EXPECT_EQ(parseFloat(u" +1.5E3\t"), 1500);
    EXPECT_EQ(parseFloat(u"-.5"), -0.5);
    for (const QString text : {"", "1,5", "1.5V", "--1", "+-1", "nan", "inf", "1e999", "0x10"})
        EXPECT_FALSE(parseFloat(text)) << qPrintable(text);

    EXPECT_EQ(parseInt(u"-2147483648"), INT32_MIN);
    EXPECT_EQ(parseInt(u"010"), 10);
    EXPECT_EQ(parseInt(u"$FFFFFFFF"), -1);
    EXPECT_EQ(parseInt64(u"0X1f"), 31);
    for (const QString text : {"", "$", "2147483648", "1.0", "1 2", "--1", "$100000000"})
        EXPECT_FALSE(parseInt(text)) << qPrintable(text);
}

TEST(Numbers, ThatMayBeAThousandTimesAsMuchAreNotClear)
{
    const auto restored = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    const auto isClear = [](const char *locale, const char *typed) {
        QLocale::setDefault(QLocale(locale));
        return checkIsClear(typed, "ohms").has_value();
    };
    EXPECT_TRUE(isClear("en_US", "2.500") && isClear("de_DE", "2,500") && isClear("de_CH", "2,500"));
    EXPECT_FALSE(isClear("en_US", "2,500") || isClear("fa_IR", "2,500") || isClear("ar_EG", "2,500"));
    EXPECT_FALSE(isClear("de_AT", "2.500")) << "where large numbers are shown with a blank";
    EXPECT_FALSE(isClear("de_DE", "2.500"));
    EXPECT_EQ(checkIsClear("2.500", "ohms").error(), "\"2.500\" may be 2,5 or 2500 ohms. Type one of these.");
}

TEST(Numbers, OfAFileTellWhatItsCommasDo)
{
    const auto restored = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    struct Case {
        std::vector<std::string_view> numbers;
        bool inAmerica, inGermany; // whether "1,000" may be a thousand
    };
    for (const Case &c : {Case{{"1,000", "12"}, true, false},
                          {{"1,000", "0.5"}, true, true},
                          {{"1,000", "1,000,000"}, true, false},
                          {{"1,000", "0,500"}, false, false},
                          {{"10,000 s", "1,5", "4.2"}, false, false}}) {
        platform::CommasOfFile commas;
        std::ranges::for_each(c.numbers, [&](std::string_view number) { commas.note(number); });
        QLocale::setDefault(QLocale("en_US"));
        EXPECT_EQ(commas.mayPartThousands(), c.inAmerica) << c.numbers.back();
        QLocale::setDefault(QLocale("de_DE"));
        EXPECT_EQ(commas.mayPartThousands(), c.inGermany) << c.numbers.back();
    }
}

TEST(Numbers, AreShownAsTheirLocaleWritesThem)
{
    const auto restored = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    for (const auto &[locale, text] : {std::pair("en_US", "1,000.5"),
                                       {"de_DE", "1.000,5"},
                                       {"de_CH", "1’000.5"}, // where "1,000" is read as 1
                                       {"ar_EG", "1,000.5"}}) {
        QLocale::setDefault(QLocale(locale));
        EXPECT_EQ(shownNumber(u"#,##0.0", 1000.5), text) << locale;
    }
}

TEST(Numbers, RoundingGoesToEvenAndIsRangeChecked)
{
    EXPECT_EQ(roundTo(2.5), 2);
    EXPECT_EQ(roundTo(-3.5), -4);
    EXPECT_FALSE(roundTo<qint16>(32767.5) || roundTo(0x1p63) || roundTo(NAN) || roundTo<quint8>(-1));
}

TEST(Numbers, SurviveDamagedInput)
{
    test::forEachMutation("-1234.56e7#,##0.0#E+00 'V';(0);\"x\"", [](const QByteArray &bytes) {
        const QString text = fromAnsi(bytes);
        parseInt64(text.left(5));
        formatMask(text, parseFloat(text.left(10)).value_or(0.05));
    });
}

TEST(Dates, CountDaysFromTheEndOf1899)
{
    const std::pair<DateTime, const char *> cases[] = {{0, "1899-12-30 00:00:00.000"},
                                                       {45381.5, "2024-03-30 12:00:00.000"},
                                                       {-1.25, "1899-12-29 06:00:00.000"},
                                                       {45381.9999999999, "2024-03-31 00:00:00.000"},
                                                       {3e6, ""},
                                                       {NAN, ""}};
    for (const auto &[value, text] : cases)
        EXPECT_EQ(formatDateTime(u"yyyy-MM-dd HH:mm:ss.zzz", value), text);
    EXPECT_EQ(encodeDateTime({1899, 12, 29}, {6, 0}), -1.25);
}

TEST(Dates, LookAsTheirFormatSays)
{
    const QDate date(2024, 3, 5);
    for (const QTime time : {QTime(0, 7, 9, 80), QTime(9, 30), QTime(12, 0, 59, 999), QTime(23, 59)}) {
        const QDateTime moment(date, time, Qt::UTC);
        for (const char16_t *format :
             {u"MM/dd/yyyy  hh:mm:ss.zzz  AP", u"M/d/yyyy H:mm", u"M/d/yyyy h:m:s AP", u"yyMMdd_HHmmss",
              u"d MMMM yyyy", u"yyyy-MM-dd'T'HH:mm:ss", u"dd.MM.yyyy / hh:mm", u"hh:mm ap", u"h.z"})
            EXPECT_EQ(formatDateTime(format, encodeDateTime(date, time)),
                      QLocale::c().toString(moment, format));
    }
}

TEST(Dates, HaveATimeThatASpreadsheetReads)
{
    for (const auto &[locale, format] : {std::pair("en_US", "h:mm:ss AP"),
                                         {"en_AU", "h:mm:ss AP"},
                                         {"be_BY", "HH:mm:ss"},
                                         {"cs_CZ", "H:mm:ss"},
                                         {"fr_CA", "HH:mm:ss"},
                                         {"ja_JP", "HH:mm:ss"},
                                         {"ko_KR", "HH:mm:ss"},
                                         {"th_TH", "HH:mm:ss"},
                                         {"zh_TW", "HH:mm:ss"}})
        EXPECT_EQ(timeFormat(QLocale(locale)), format) << locale;
}

TEST(Dates, FollowTheLocalWallClock)
{
    const test::TimeZone zone("AAA-5:30BBB,M3.5.0,M10.5.0");
    EXPECT_NEAR(now(), fromQDateTime(QDateTime::currentDateTimeUtc()), 1.0 / 24 / 60);
    EXPECT_EQ(formatDateTime(u"HH:mm", encodeDateTime({2024, 3, 31}, {2, 30})), "02:30")
        << "the hour that is skipped";
}

TEST(Dates, AreAsLongAgoAsTheyAreAlsoWhenTheClockHasBeenPutForwardOrBack)
{
    const QDateTime halfAnHourAgo = QDateTime::currentDateTimeUtc().addSecs(-1800);
    for (const QByteArray &rule :
         {test::TimeZone::summerFrom(halfAnHourAgo), test::TimeZone::summerUntil(halfAnHourAgo)}) {
        const test::TimeZone zone(rule);
        for (const int minutes : {10, 50, 150}) {
            const QDateTime moment = QDateTime::currentDateTimeUtc().addSecs(-60 * minutes);
            EXPECT_NEAR(double(msSince(fromQDateTime(moment))) / 60'000, minutes, 1) << rule.toStdString();
        }
    }
}

} // namespace

TEST(NumberMask, WritesWhatFormatMaskWrites)
{
    for (const char *mask : {"#,##0", "#,##0.###", "#0.00", "000", "#.#0#", "0,000.0", "0.0E+0", "0 V", ""}) {
        const platform::NumberMask compiled(mask);
        for (const double size : {1e-5, 1e-3, 0.125, 1.0, 1111.1, 1e13, HUGE_VAL}) {
            for (int factor = -30; factor <= 2700; factor += 5) {
                QString text;
                compiled.appendTo(text, factor * size);
                ASSERT_EQ(text, platform::formatMask(QString(mask), factor * size)) << mask;
            }
        }
    }
}

TEST(NumberMask, WritesWhatTheLocalesReadersRead)
{
    const auto restored = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    for (const QLocale &locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyTerritory)) {
        QLocale::setDefault(locale);
        const auto mask = platform::NumberMask::localized("#,##0.0##");
        for (const double value : {-1234.5, 0.5, 1e15}) {
            QString text;
            mask.appendTo(text, value);
            ASSERT_EQ(text, platform::localized(platform::formatMask(u"#,##0.0##", value)))
                << locale.name().toStdString();
        }
    }
}
