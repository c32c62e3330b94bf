/*
 * Supplies the impedance analyzers of the sample installation: their sections in the system
 * settings, a sweep file for each, and the procedures that use them. The table in analyzerUses()
 * ties these together. Its length gives the number of analyzers and its order gives the type of
 * each sweep, so a row can't be moved or inserted without a look at FraType and the rig's types.
 */
#include "sample/analyzers.h"

#include "simulator/analyzers/rig.h"

namespace sample {
namespace {

using formats::FraType;

constexpr int channelsOfEach = 4;

formats::FraFile sweepFor(FraType type)
{
    if (type == FraType::Eda)
        return formats::EdaFile{
            .EDA_Cmd = {.Amplitude = 0.01f, .InitFreq = 10'000, .FinalFreq = 0.1f, .StepSize = 6}};
    if (type == FraType::InHouse)
        return formats::InHouseFraFile{
            .load = {.Amplitude = 0.01f, .InitFreq = 10'000, .FinalFreq = 1, .StepsPerDecade = 3}};
    if (type == FraType::ModuLab)
        return formats::ModuLabExperiment{.AcLevel = "0.01", .StartFrequency = "10000", .EndFrequency = "1"};
    return formats::FraSetupText{.FRAType = type};
}

} // namespace

void addAnalyzers(platform::IniFile &systemIni)
{
    // The count comes from the table, but the sections are FRA_000 and one for each type of the
    // rig. Six rows therefore need five types there.
    systemIni.writeInt(u"FRA_Settings", u"MaxFRA", int(analyzerUses().size()));
    systemIni.writeInt(u"FRA_000", u"FRA_Type", int(FraType::Eda));
    systemIni.writeInt(u"FRA_000", u"MuxSettlingTime", 10);
    for (int unit = 1; const FraType type : simulator::AnalyzerRig::types) {
        const QString section = QString::asprintf("FRA_%03d", unit++);
        const QMap<QString, QString> keys = simulator::AnalyzerRig::settingsOf(type);
        for (const auto &[key, value] : keys.asKeyValueRange())
            systemIni.writeString(section, key, value);
        systemIni.writeInt(section, u"MUX_Chans", channelsOfEach);
    }
}

std::vector<std::pair<QString, QByteArray>> analyzerSweeps()
{
    std::vector<std::pair<QString, QByteArray>> files;
    // The type isn't stored in the rows but counted up from Eda, so the values of FraType must
    // follow one another in the order of the table: the third row gets Eda + 2.
    for (int number = int(FraType::Eda); const AnalyzerUse &use : analyzerUses()) {
        const auto type = FraType(number++);
        files.emplace_back(use.sweep + formats::fraExtension(type), formats::fraFileContent(sweepFor(type)));
    }
    return files;
}

// In the order of their types.
std::vector<AnalyzerUse> analyzerUses()
{
    return {{"Sweep", "Impedance.000", "Channels 1 to 8: charge, spectrum, discharge"},
            {"InHouse", "ImpedanceFRA.000", "Channels 9 to 12: spectrum, in-house FRA"},
            {"ParSTAT", "ImpedanceParSTAT.000", "Channels 13 to 16: spectrum, ParSTAT"},
            {"S1260", "Impedance1260.000", "Channels 17 to 20: spectrum, Solartron 1260"},
            {"S1470", "Impedance1470.000", "Channels 21 to 24: spectrum, Solartron 1470"},
            {"ModuLab", "ImpedanceModuLab.000", "Channels 25 to 28: spectrum, ModuLab"}};
}

} // namespace sample
