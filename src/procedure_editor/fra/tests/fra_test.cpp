#include "platform/bytes.h"
#include "platform/files/paths.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/fra/frafolder.h"
#include "procedure_editor/fra/frasetup.h"
#include "testing/support.h"

#include <QProcess>

using namespace editor;
using namespace test;
using platform::valueAt;

namespace {

FraSetup setupOf(FraType type)
{
    FraSetup setup{.comment = "At 50% <a\\ b> & ${HV}", .amplitude = "2,5", .finalFreq = "0.1"};
    setup.setType(type);
    setup.setWiring(Boosters::PstatOnly);
    return setup;
}

// What is loaded from the file must give the same file again.
QByteArray saved(const FraSetup &setup)
{
    const QByteArray content = formats::fraFileContent(must(fileFrom(setup)));
    const FraSetup loaded = setupFrom(must(formats::parseFraFile(content)), {});
    EXPECT_EQ(formats::fraFileContent(must(fileFrom(loaded))), content);
    EXPECT_EQ(loaded.comment, setup.comment);
    return content;
}

QString valueIn(const QByteArray &document, const QString &path)
{
    QProcess xmllint;
    xmllint.start("xmllint", {"--xpath", "string(/ExperimentClass/" + path + ")",
                              platform::nativePath(putFile("C:\\experiment.xml", document))});
    EXPECT_TRUE(xmllint.waitForFinished() && xmllint.exitCode() == 0);
    return QString::fromUtf8(xmllint.readAllStandardOutput()).trimmed();
}

TEST(FraFiles, TheBinaryFormsHaveTheirFieldsWhereTheAnalyzersReadThem)
{
    FraSetup setup = setupOf(FraType::Eda);
    setup.currentRange = 2;
    const QByteArray eda = saved(setup);
    EXPECT_EQ(eda.size(), 439);
    EXPECT_EQ(eda.left(10), QByteArray::fromHex("0000000002000000") + "At");
    EXPECT_EQ(eda[262], ' ');
    for (const auto &[offset, value] :
         {std::pair(289, -3.f), {331, 0.0025f}, {339, 1e4f}, {343, 0.1f}, {347, 3.f}, {391, 3.f}})
        EXPECT_EQ(valueAt<float>(eda, offset), value) << offset;
    for (const auto &[offset, value] :
         {std::pair(323, 8), {327, 1}, {355, 100}, {367, 4}, {411, 191}, {431, 1}})
        EXPECT_EQ(valueAt<qint32>(eda, offset), value) << offset;

    setup.setType(FraType::InHouse);
    setup.currentRange = 1;
    const QByteArray fra = saved(setup);
    EXPECT_EQ(fra.left(6), QByteArray::fromHex("010000000200"));
    EXPECT_EQ(valueAt<float>(fra, 287), 0.0025f);
    EXPECT_EQ(valueAt<qint32>(fra, 299), 3);
    EXPECT_EQ(valueAt<qint32>(fra, 307), 3);
    EXPECT_EQ(fra.mid(311), QByteArray(212, 0));
    EXPECT_FALSE(formats::parseFraFile(fra.chopped(1)));

    setup.initFreq = "10k";
    EXPECT_EQ(fileFrom(setup).error(), "The initial frequency \"10k\" is not a number.");
    setup.initFreq = "10,000";
    EXPECT_FALSE(fileFrom(setup)) << "10 Hz or 10000";
}

TEST(FraFiles, TheTextFormHasTheKeysOfItsAnalyzer)
{
    const std::pair<FraType, const char *> cases[] = {
        {FraType::ParStat, "FRAType=3 [Setup] Mode=0 DataQuality=1 MeasDelay=0 Range=20 A BandWidth=AUTO "
                           "Potential=-1.5 PotentialVs=-1 [Limits] Current=4"},
        {FraType::Solartron1260,
         "FRAType=4 [Setup] Mode=0 Range=2 A BandWidth=C IntegrationTime=1 Potential=-1.5"},
        {FraType::Solartron1470, "FRAType=5 [Setup] Mode=0 Range=500 mA"}};
    for (const auto &[type, keys] : cases) {
        FraSetup setup = setupOf(type);
        setup.currentRange = 1;
        setup.dcLevel = "-1,5";
        EXPECT_EQ(QString(saved(setup)).simplified(),
                  "[General] Comment=" + setup.comment + u' ' + keys
                      + " [Sweep] Amplitude=2.5 InitFreq=10000 EndFreq=0.1 StepPerDec=3");
    }
}

TEST(FraFiles, ASweepThatItsAnalyzerCannotMeasureIsRefused)
{
    using enum FraType;
    struct Case {
        std::vector<FraType> types;
        const char *first, *last;
        bool isMeasured;
    };
    for (const Case &c :
         {Case{{Eda, InHouse}, "100000", "0,01", true},
          {{Eda, InHouse}, "100001", "1", false},
          {{Eda, InHouse, Solartron1260, Solartron1470}, "1", "1000", false},
          {{Eda, InHouse}, "1000", "1000", false},
          {{Solartron1260, Solartron1470}, "1000", "1000", true},
          {{ParStat, ModuLab}, "1", "1000", true},
          {{Eda, InHouse, ParStat, Solartron1260, Solartron1470, ModuLab}, "1000", "0", false}}) {
        for (const FraType type : c.types) {
            FraSetup setup = setupOf(type);
            setup.initFreq = c.first;
            setup.finalFreq = c.last;
            EXPECT_EQ(fileFrom(setup).has_value(), c.isMeasured) << int(type) << ": " << c.first;
            EXPECT_TRUE(draftFrom(setup));
        }
    }
}

TEST(FraFiles, AnExperimentIsScaledForItsBoosterAndKeepsTheSignOfItsLevel)
{
    FraSetup setup = setupOf(FraType::ModuLab);
    setup.setWiring(Boosters::External);
    EXPECT_EQ(fileFrom(setup).error(), "Please select a valid External Booster!");
    setup.moduLab.boosters.external = 1;
    setup.amplitude = "10 mV";
    setup.dcLevel = "-1.25";
    setup.currentRange = 2;
    setup.moduLab.wrapOpenCircuit = setup.moduLab.isAdvanced = true;
    const QByteArray plain = saved(setup);
    EXPECT_EQ(valueIn(plain, "AdvSettings"), "false"); // nothing is set in them
    EXPECT_EQ(valueIn(plain, "Steps/Step[2]/ScanSetup/BaseLevel/@Value"), "-1.25");

    setup.moduLab.safeties[formats::ChargeLimit] = {true, "-100", "1"};
    const QByteArray document = saved(setup);
    const std::pair<const char *, const char *> values[] = {
        {"sComment", "At\\ 50%\\ <a\\\\\\ b>\\ &\\ ${HV}"},
        {"HardwareRequirements/@ExternalBooster", "SI6V100A"},
        {"PotentiostatSetup/Ranges/CurrentRangeMax", "1"},
        {"SafetyLimits/CurrentMin/@Value", "-101"},
        {"SafetyLimits/ChargeMax/@Value", "3600"},
        {"Steps/Step[3]/StepType", "OpenCircuit"},
        {"Steps/Step[2]/ImpedanceSetup/AcLevel/@Value", "0.000001"},
        {"Steps/Step[2]/ScanSetup/BaseLevel/@Value", "-1.25"}};
    for (const auto &[path, value] : values)
        EXPECT_EQ(valueIn(document, path), value);
    EXPECT_FALSE(formats::parseFraFile(document.chopped(30)));

    for (const char *amplitude : {"", "20 mA", "20 mv", "1 pV"}) {
        setup.amplitude = amplitude;
        EXPECT_FALSE(fileFrom(setup)) << amplitude;
    }
    setup.moduLab.safeties[formats::VoltageLimit] = {true, "-7.5", ""};
    EXPECT_EQ(fileFrom(setup).error(),
              "Please correct invalid minimum voltage safety!\nExpects value <gte> -7.00");
}

TEST(FraFiles, SafetyLimitsFollowTheBoosters)
{
    struct Case {
        Boosters boosters;
        std::array<float, 4> limits;
    };
    const Case cases[] = {{{Boosters::InternalHv, 1, 1}, {-20, 20, -2, 2}},
                          {{Boosters::Hv, 0, 4, 0, true}, {-10, 10, -0.1f, 0.1f}},
                          {{Boosters::HvExternal, 0, 1, 4}, {-26, 5, -11, 11}},
                          {{Boosters::HvExternal, 0, 2, 6}, {-52, 5, -5, 25}},
                          {{Boosters::HvExternal, 0, 0, 5, true}, {-10, 8, -0.3f, 0.3f}},
                          {{Boosters::HvExternal, 0, 4, 7}, {-8, 8, -0.3f, 0.3f}},
                          {{Boosters::External, 0, 0, 7, true}, {-8, 4, -3.5f, 3.5f}}};
    for (const Case &c : cases) {
        const auto [voltage, current, charge] = c.boosters.DefaultSafetyLimits();
        EXPECT_EQ((std::array{voltage.Min, voltage.Max, current.Min, current.Max}), c.limits);
    }
}

TEST(FraFiles, AReferenceIsListedWithTheCommentOfItsExperiment)
{
    systemSettings() = {.FRAProcPath = "C:\\FRA", .FRAType = int(FraType::ModuLab)};
    putFile("D:\\Project\\cell.info", saved(setupOf(FraType::ModuLab)));
    const QByteArray reference = formats::fraFileContent(must(importFrom("D:\\Project")));
    EXPECT_EQ(reference, "ModuLab Import\r\nD:\\Project\\cell.info\r\ncell.data\r\n");
    putFile("C:\\FRA\\a.modulab", reference);
    putFile("C:\\FRA\\gone.modulab", "ModuLab Import\r\nD:\\gone.info\r\nTBD\r\n");
    putFile("C:\\FRA\\B.EDA", saved(setupOf(FraType::Eda)));

    const std::vector<FraListEntry> files = listFraFiles();
    ASSERT_EQ(files.size(), 2u);
    EXPECT_EQ(files[0].fileName, "B.EDA");
    EXPECT_EQ(files[1].comment, setupOf(FraType::None).comment);
}

} // namespace
