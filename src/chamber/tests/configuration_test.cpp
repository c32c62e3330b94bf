/*
 * Checks how settings files become a configuration: which chambers a controller owns, where its
 * main link leads and what becomes of numbers in an unusual form. The first two tests write ini
 * files and read them back through readConfiguration, the last works on an ini file in memory.
 */
#include "chamber/core/configuration.h"
#include "chamber/core/typesettings.h"
#include "testing/support.h"

using namespace chamber;
using namespace test;
using testing::HasSubstr;

namespace {

const formats::Installation installation{.systemFolder = "C:\\Trevik\\System\\Lab1"};

void put(const QString &name, const QByteArray &content)
{
    putFile(installation.systemFolder + u'\\' + name, content);
}

} // namespace

TEST(Configuration, GivesEachRunOfNeighboursOfOneTypeItsController)
{
    put("System.ini", "[System_Settings]\nEnvironmental_Chamber=1000\n");
    put("ChamberMaster.ini",
        "[General_Settings]\nChamberCount=5\n[Chamber_001]\nType=31\nIP_Address=10.0.0.9\n"
        "[Chamber_003]\nType=57\nCOM_Port=4\nCOM_Baud=19200\n[Chamber_004]\nType=31\n");
    // Chamber 3 interrupts the type of its neighbours, so there are three runs and the second is
    // chamber 3 alone. Chamber 5 has no section and goes with chamber 4 into the third.
    const auto second = must(readConfiguration(formats::Tester::TG, installation, 2));
    EXPECT_EQ(second.type, 57);
    EXPECT_EQ(second.ownChambers, (ChamberRange{3, 3}));
    EXPECT_EQ(second.mainLinkOf(3).comPort, 4);
    EXPECT_EQ(second.mainLinkOf(3).serial.baud, 19200);
    EXPECT_EQ(must(readConfiguration(formats::Tester::TG, installation, 1)).defaultAddressOf(1), "10.0.0.9");
    EXPECT_EQ(must(readConfiguration(formats::Tester::TG, installation, 3)).ownChambers,
              (ChamberRange{4, 5}));
    // With three runs the numbers 1 to 3 name a controller, so no number, 0 and 4 are refused.
    for (const auto instance : {std::optional<int>(), std::optional(0), std::optional(4)}) {
        const auto refused = readConfiguration(formats::Tester::TG, installation, instance);
        EXPECT_THAT(refused.error().toStdString(), HasSubstr("EVHub starts a controller for each"));
    }
}

TEST(Configuration, TakesTheMainLinkFromTheTestersSettings)
{
    put("System.ini", "[System_Settings]\nEnvironmental_Chamber=27\nCOM_Port_No=2\n"
                      "Environmental_Chamber_Use_COM_port=1\nEnvironmental_Chamber_IP=10.0.0.250\n");
    // The order is baud, parity, data bits, stop bits.
    put("RUdode5.ini", "[EVType27]\nPort_Settings=19200,E,7,2\n");
    const auto configuration = must(readConfiguration(formats::Tester::TG, installation));
    const MainLinkSettings &link = configuration.mainLinkOf(9);
    EXPECT_TRUE(link.comPort == 2 && link.isComPortAddress && !link.usesIp);
    EXPECT_TRUE(link.serial.baud == 19200 && link.serial.parity == platform::Parity::Even
                && link.serial.sevenDataBits && link.serial.twoStopBits);
    // Addresses count up from that of chamber 1: 250 + 5 gives 255 for chamber 6. Chamber 7 would
    // need 256, which no address can hold, so it has none.
    EXPECT_EQ(configuration.defaultAddressOf(6), "10.0.0.255");
    EXPECT_EQ(configuration.defaultAddressOf(7), "");
    EXPECT_EQ(NormaliseIP(" 192.168. 1.7"), "192.168.1.7");
}

TEST(Configuration, KeepsALimitThatIsStoredWithAComma)
{
    auto ini = platform::IniFile::fromBytes("[Chamber_001]\nMaxSetPoint=37,5\nTmax=40 C\n");
    Journal journal;
    TypeSettings settings(ini, "EVType53.ini", journal);
    // The comma counts as a decimal point. "40 C" is no number, so the default of 125 holds.
    EXPECT_EQ(settings.decimal("Chamber_001", "MaxSetPoint", 125), 37.5);
    EXPECT_EQ(settings.decimal("Chamber_001", "Tmax", 125), 125);
    EXPECT_EQ(ini.readString(u"Chamber_001", u"Tmax"), "40 C") << "what nobody could read is not replaced";
}
