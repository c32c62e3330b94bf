#include "nettools/netlib/tvknetlib.h"
#include "nettools/tests/scriptedtester.h"
#include "testing/mutation.h"

#include <future>

namespace {

using namespace test;
using testing::ElementsAre;

class NetLib : public testing::Test
{
protected:
    NetLib() { EXPECT_EQ(OpenTvkNet("127.000.000.001", 57560), TVKNET_OK); }
    ~NetLib() override { CloseTvkNet(); }

    ScriptedTester tester;
    const uint16_t channel = 5;
};

TEST_F(NetLib, SendsWhatTheTesterExpects)
{
    tester.follow([](const QByteArray &request) { return request.left(8); });
    const float one = 1, two = 2;
    const uint8_t four = 4, charge = 'C';
    const uint16_t eight = 8;
    const uint32_t flags = 0x80000001;
    float value[8];
    double date;
    uint8_t byte = 9;
    uint16_t word;

    const auto expect = [&](int32_t result, const QByteArray &bytes) {
        EXPECT_EQ(result, TVKNET_OK);
        EXPECT_THAT(tester.take(), ElementsAre(bytes));
    };
    expect(PingTvkNet_7_4(&channel, &byte, &word), header(7, 4, 5, 1) + '\x09');
    expect(PingTvkNet_1_3("C:\\Procs\\Cycle test.000", &byte), header(1, 3, 65535, 10) + "Cycle test");
    expect(PingTvkNet_1_3(QByteArray(30, 'p'), &byte), header(1, 3, 65535, 25) + QByteArray(25, 'p'));
    expect(PingTvkNet_1_3("Циклирование 2", &byte), header(1, 3, 65535, 1) + '?'); // or it would be another's
    expect(PingTvkNet_3_2(&channel, &date, &date, &date, &date, &date, &date, &date, &date, &date, &date),
           header(3, 2, 5, 1) + '\0');
    expect(PingTvkNet_4_2(&channel, &eight, value), padded(header(4, 2, 5, 8), 16));
    expect(PingTvkNet_5_1(&flags), header(5, 1, 0, 4) + packed(flags));
    expect(PingTvkNet_6_2(&four, &four, "abc", "/x/Road.000", nullptr, &two, &four),
           header(6, 2, 65535, 137) + "\1\1" + padded("abc", 25) + padded("Road", 105) + packed(two, four));
    expect(PingTvkNet_6_7(&channel, "", &one, &two, &one, &two, &four, &charge, &two, &one, &one),
           header(6, 7, 5, 55) + padded("", 25, ' ')
               + packed(one, two, one, two, four, charge, two, one, one));
    expect(PingTvkNet_6_8(&channel, &two, &one, &one, &two, &four, &charge),
           header(6, 8, 5, 18) + packed(two, one, one, two, four, charge));
    expect(PingTvkNet_6_9(&channel, &four, &two), header(6, 9, 5, 5) + packed(four, two));
}

TEST_F(NetLib, HandsOutTheFieldsOfAReply)
{
    uint8_t major = 0, minor = 0, other = 0, address = 9;
    uint16_t api = 0, build = 0, word = 0;
    double exe = 0, dll = 0;
    tester.alwaysAnswer(header(1, 1, 0, 26)
                        + packed(uint16_t(1), 0x0601002Au, 0u, int64_t(0), int64_t(86400)));
    ASSERT_EQ(PingTvkNet_1_1(&api, &major, &minor, &build, &other, &other, &word, &exe, &dll), TVKNET_OK);
    EXPECT_EQ(std::tie(api, major, minor, build, exe, dll),
              std::tuple(1, 6, 1, 42, 2082841200.0, 2082927600.0));

    char units[193];
    tester.alwaysAnswer(header(4, 5, 5, 2) + "V   degCjunk");
    ASSERT_EQ(PingTvkNet_4_5(&channel, &word, units), TVKNET_OK);
    EXPECT_STREQ(units, "V   degC");

    tester.alwaysAnswer(header(7, 4, 5, 3) + "\x09\x34\x12");
    ASSERT_EQ(PingTvkNet_7_4(&channel, &address, &word), TVKNET_OK);
    EXPECT_EQ(std::tie(address, word), std::tuple(9, 0x1234));
}

TEST_F(NetLib, TakesOnlyTheReplyToItsRequest)
{
    const uint16_t one = 1;
    float volts = -1;
    tester.alwaysAnswer(header(4, 2, 4, 1) + packed(3.5f));
    EXPECT_EQ(PingTvkNet_4_2(&channel, &one, &volts), TVKNET_NO_REPLY);
    EXPECT_EQ(volts, -1);

    std::promise<void> gaveUp;
    tester.follow([&](const QByteArray &) {
        gaveUp.get_future().wait();
        return header(4, 2, 5, 1) + packed(3.5f);
    });
    EXPECT_EQ(PingTvkNet_4_2(&channel, &one, &volts), TVKNET_NO_REPLY);
    gaveUp.set_value();

    tester.alwaysAnswer(header(4, 2, 0, 0)); // waits for the late reply; there is no such channel
    EXPECT_EQ(PingTvkNet_4_2(&channel, &one, &volts), TVKNET_OK);
    EXPECT_EQ(volts, 0);
}

TEST_F(NetLib, TellsALostConnectionFromNone)
{
    tester.alwaysAnswer(header(0, 0));
    ASSERT_EQ(PingTvkNet_0_0(), TVKNET_OK);
    tester.hangUp();
    EXPECT_TRUE(eventually([] { return PingTvkNet_0_0() == TVKNET_SEND_FAILED; }));
    EXPECT_EQ(PingTvkNet_0_0(), TVKNET_SEND_FAILED);

    for (const char *address : {"localhost", "a.b.c.d", ""})
        EXPECT_EQ(OpenTvkNet(address, 57560), TVKNET_NOT_CONNECTED) << address;
    uint8_t exists = 1;
    EXPECT_EQ(PingTvkNet_1_3("Road", &exists), TVKNET_NOT_CONNECTED);
    EXPECT_EQ(exists, 0);
    EXPECT_EQ(OpenTvkNet("127.0.0.1", 57560), TVKNET_OK);
    EXPECT_EQ(PingTvkNet_0_0(), TVKNET_OK);
}

TEST_F(NetLib, StaysInsideTheCallersBuffersWhateverTheReplySays)
{
    forEachMutation(packed(uint16_t(2)) + QByteArray(900, 'x'), [&](const QByteArray &rest) {
        tester.follow(
            [rest](const QByteArray &request) { return request.left(6) + padded(rest.left(3000), 902); });
        std::vector<float> values(48), currents(128);
        std::vector<char> units(193);
        uint16_t count = 0;
        const uint16_t many = 300;
        // A reply may take longer than the library waits.
        EXPECT_TRUE(eventually([&] { return PingTvkNet_4_4(&channel, &count, values.data()) == TVKNET_OK; }));
        EXPECT_TRUE(eventually([&] { return PingTvkNet_4_5(&channel, &count, units.data()) == TVKNET_OK; }));
        EXPECT_LE(count, 48);
        EXPECT_TRUE(
            eventually([&] { return PingTvkNet_4_3(&channel, &many, currents.data()) == TVKNET_OK; }));
    });
}

} // namespace
