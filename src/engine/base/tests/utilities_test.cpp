#include "engine/base/neighbours/link.h"
#include "engine/base/values/counters.h"
#include "engine/base/values/numbertexts.h"
#include "engine/library/linkedengine.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/instancelock.h"
#include "testing/bench/bench.h"

#include <QFile>
#include <QScopeGuard>

using namespace engine::base;
using namespace test;

TEST(Utilities, RangesOfChannels)
{
    const std::pair<const char *, const char *> cases[] = {
        {"", "0123456789"}, {"xAlL", "0123456789"}, {"2, 5-7", "2567"}, {"7-5", "7"}, {"-3", "0123"},
        {"5-", "5"},        {"1 2,4--5,,", "45"},   {"none", ""}};
    for (const auto &[range, members] : cases) {
        QString found;
        for (qint32 value = 0; value < 10; ++value)
            found += IsInRange(range, &value) == 0xFFFF ? QString::number(value) : "";
        EXPECT_EQ(found, members) << range;
    }
}

TEST(Utilities, Texts)
{
    EXPECT_EQ(HexStrToIntDef(u"0Xff", 7), 255);
    EXPECT_EQ(HexStrToIntDef(u"12G", 7), 7);
    EXPECT_EQ(HexStrToIntDef(u"1FFFFFFFF", 7), -1);
    const std::pair<QString, const char *> cases[] = {
        {FormatSignificant(3, 1234), "1234"},
        {FormatSignificant(3, -12.34), "-12.3"},
        {FormatSignificant(3, 0.01234), "0.0123"},
        {FormatSignificant(3, 0), "0.00"},
        {FormatSignificant(0, 1.25), "1.25"},
        {IntToBinStr(0x15, 4), "0101"},
        {UnixTimeToText(1'700'000'000), "2023-11-14T22:13:20"},
        {UnixTimeToText(1LL << 60), ""},
        {ExtractField("a,,c", 2, u','), "c"},
        {ExtractField("a,b", 2, u','), ""},
    };
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(text, expected);
}

TEST(Utilities, ALogIsTrimmedToWholeLines)
{
    const QByteArray log = "first line\r\nsecond\r\nlast\r\n";
    for (const auto &[bytes, rest] :
         {std::pair<int, QByteArray>{26, log}, {20, "second\r\nlast\r\n"}, {8, "last\r\n"}, {4, log}}) {
        const QString path = putFile("C:\\Log.txt", log);
        must(TrimTextFileTail(path, bytes));
        EXPECT_EQ(contentOf(path), rest) << bytes;
    }
}

TEST(Utilities, WordsKeepTheirOrder)
{
    quint64 low = 0;
    quint16 high = 0;
    Sub80bitVal(0, 0, 1, 1, 2, 0, &low, &high);
    EXPECT_EQ(std::pair(low, +high), std::pair(0xFFFFFFFDFFFFFFFFULL, 0));
    Add80bitValAlt(1, 2, &low, &high, 4, 0xFFFFFFFF, 5, 1);
    EXPECT_EQ(std::pair(low, +high), std::pair(9ULL, 4));

    const quint8 bytes[] = {0x92, 0x34, 0x56, 0x78};
    qint32 whole = 0;
    qint16 halves[2] = {};
    RetFourBytesToLong(&bytes[0], &bytes[1], &bytes[2], &bytes[3], &whole);
    RetLongToTwoIntegers(&whole, &halves[0], &halves[1]);
    EXPECT_THAT(halves, testing::ElementsAre(qint16(0x9234), 0x5678));
}

TEST(Utilities, TemperaturesConvertBothWays)
{
    EXPECT_FLOAT_EQ(TemptoV(100, 2), 4.096f);
    EXPECT_FLOAT_EQ(VtoTemp(138.51f, 4), 100);
}

TEST(Utilities, WrongArgumentsGiveAnEventAndANeutralResult)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    const quint64 ticks = 1000;
    const quint16 high = 0;
    const float one = 1, zero = 0;
    EXPECT_EQ(RetWattHr2(&ticks, &high, &zero, &one, &one, &one, &one), 0);
    EXPECT_EQ(IsInRange("all", nullptr), 0u);
    CopyBuf(4, &ticks, nullptr);
    VBFRAGetCalInfo(-1);

    std::vector<int> places;
    for (const Bench::Event &event : bench.events()) {
        if (event.code == 102)
            places.push_back(event.p1);
    }
    EXPECT_EQ(places, (std::vector{140, 300, 110, 280}));
}

TEST(Utilities, AskTheComputer)
{
    Bench bench(engine::linkedApi());
    putFile(Bench::sysPath + "\\Archive\\a.001", "x");
    putFile(Bench::sysPath + "\\Archive\\b", "x");
    putFile(Bench::sysPath + "\\Archive\\Folder\\c.001", "x");
    EXPECT_EQ(NumOfArchiveFiles(), 0); // not bound yet
    bench.initialize();
    EXPECT_EQ(NumOfArchiveFiles(), 2);

    EXPECT_GT(DiskRoom(0x100 + 'c'), 0);
    EXPECT_GE(DiskTotal('C'), DiskTotalFree('C'));
    EXPECT_EQ(DiskTotal('/'), 0);

    EXPECT_THAT(WinName(), testing::HasSubstr("linux"));

    engine::neighbours::link().specialFirmwareNames = [] { return QString(300, u'電'); };
    char names[256];
    GetSpecialBINString(names);
    EXPECT_EQ(names, QByteArray("\xE9\x9B\xBB").repeated(85));

    EXPECT_EQ(IsShellRunning(), 0);
    const auto lock = must(platform::InstanceLock::tryAcquire("FORMATION_DESK_MUTEX"));
    EXPECT_EQ(IsShellRunning(), 1);
}

TEST(Utilities, AScreenSaverThatWasNotSwitchedGivesAnEvent)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    const auto restore = qScopeGuard([path = qgetenv("PATH"), display = qgetenv("DISPLAY")] {
        qputenv("PATH", path);
        qputenv("DISPLAY", display);
    });
    qputenv("DISPLAY", ":77");
    qputenv("PATH", platform::nativePath(Bench::sysPath).toUtf8());
    ScreenSaverOff();
    EXPECT_EQ(bench.countEvents(0, 102), 1); // no xset

    const QString xset = putFile(Bench::sysPath + "\\xset", "#!/bin/sh\ntest \"$*\" = 's off'\n");
    ASSERT_TRUE(QFile::setPermissions(platform::nativePath(xset), QFile::ReadOwner | QFile::ExeOwner));
    ScreenSaverOff();
    EXPECT_EQ(bench.countEvents(0, 102), 1);
    ScreenSaverOn();
    EXPECT_EQ(bench.countEvents(0, 102), 2);
}
