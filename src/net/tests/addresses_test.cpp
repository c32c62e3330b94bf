#include "net/addresses.h"

#include "testing/support.h"

using namespace net;

namespace {

TEST(NamedEndpoint, TakesNumbersAndNames)
{
    NamedEndpoint named;
    struct Case {
        const char *given;
        quint32 value;
        const char *shown;
    };
    for (const Case &c : {Case{" 502 ", 502, "502"}, {"70000", 4464, "70000"}, {" ", 4464, "70000"}}) {
        test::must(named.setPort(c.given));
        EXPECT_EQ(named.endpoint.port, c.value) << c.given;
        EXPECT_EQ(named.port, c.shown);
    }
    for (const Case &c : {Case{"000.000.000.000", 0, "000.000.000.000"},
                          {"192.168.010.008", 0xC0A80A08, "192.168.010.008"},
                          {" localhost", 0x7F000001, "127.0.0.1"},
                          {"", 0x7F000001, "127.0.0.1"}}) {
        test::must(named.setAddress(c.given));
        EXPECT_EQ(named.endpoint.address, c.value) << c.given;
        EXPECT_EQ(named.address, c.shown);
    }

    EXPECT_EQ(named.setPort("12a"), failure("Invalid port: 12a"));
    EXPECT_EQ(named.setAddress(" nobody.invalid "), failure("Invalid address: nobody.invalid"));
    EXPECT_EQ(named.endpoint, (platform::Endpoint{0x7F000001, 4464}));

    test::must(named.setPort("http"));
    EXPECT_EQ(named.port, "80");
}

TEST(PingHost, IsTrueOnlyForADeviceThatAnswers)
{
    EXPECT_TRUE(PingHost("192.168.126.100"));
    // Unreachable, and three that must not end up at this machine.
    for (const char *name : {"10.1.2.3", "nobody.invalid", "", "0.0.0.0"})
        EXPECT_FALSE(PingHost(name)) << name;
}

} // namespace
