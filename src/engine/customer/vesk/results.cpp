#include "engine/customer/vesk/results.h"

#include "engine/link/polling/longwork.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

#include <QTime>

namespace engine::customer::vesk {
namespace {

using enum records::ChannelState;

struct DisplayUnit {
    double scale;
    const char *grid, *xml, *csv;
};

constexpr DisplayUnit volts{1, "(V)", "V", "(Volts)"}, farads{1, "(F)", "F", "(Farads)"},
    milliohms{1e3, "(mOhm)", "mohm", "(mOHMs)"}, microamperes{1e6, "(uA)", "uA", "(uAmps)"};

struct Quantity {
    Average average;
    QString grid, xml; // the CSV has the element's name in capitals
    DisplayUnit unit;

    // Empty when it was not measured.
    QString text(QStringView mask = u"0.0000") const
    {
        return average.count > 0 ? platform::formatMask(mask, average.sum * unit.scale / average.count)
                                 : QString();
    }
};

std::vector<Quantity> quantitiesOf(const Measurements &measured)
{
    return {{measured.Voltage, "VOLTAGE", "VOLTAGE", volts},
            {measured.AuxV[0], "AUX_V1", "AUX_V1", volts},
            {measured.AuxV[1], "AUX_V2", "AUX_V2", volts},
            {measured.AuxV[2], "AUX_V3", "AUX_V3", volts},
            {measured.AuxV[3], "AUX_V4", "AUX_V4", volts},
            {measured.Chg_Cap, "Chg_Cap", "Chg_Cap", farads},
            {measured.Dis_Cap, "Dis_Cap", "Dis_Cap", farads},
            {measured.AC_IMP, "AC_IMP", "AC_IMP", milliohms},
            {measured.ESR, "ESR", "ESR", milliohms},
            {measured.INJ_LKG, "Inj_Lkg", "INJ_LKG", microamperes},
            {measured.SD_LKG, "SD_Lkg", "SD_LKG", microamperes}};
}

QString verdictOf(const TVESKTestData &cell, int channel)
{
    const records::ChannelState state = stateOf(channel);
    if (!cell.Fail.isEmpty() && (state == Completed || state == Suspended))
        return "FAIL";
    return hasPassed(cell, channel) ? "PASS" : "INCOMPLETE";
}

QString failingTestOf(const TVESKTestData &cell)
{
    return cell.Fail.isEmpty() ? "none" : cell.Fail;
}

QString element(const QString &name, QString value)
{
    value.replace(u'&', "&amp;").replace(u'<', "&lt;").replace(u'>', "&gt;");
    return "\t\t<" + name + ">" + value + "</" + name + ">";
}

QStringList cellBlock(const TVESKTestData &cell, int channel)
{
    QStringList lines{"\t<Cell>",
                      element("Tracking_Num", cell.TrackingNo),
                      element("Pass_Fail", verdictOf(cell, channel)),
                      element("Failing_Test", failingTestOf(cell)),
                      element("Time_Stamp", stampText(cell.Time_Stamp)),
                      element("Test_Site", platform::formatMask(u"00", channel + 1))};
    for (const Quantity &quantity : quantitiesOf(cell.measured))
        lines << element(quantity.xml, quantity.average.count > 0 ? quantity.text() + u' ' + quantity.unit.xml
                                                                  : "Not Tested");
    return lines << "\t</Cell>";
}

QStringList summaryLines(const Station &station)
{
    const Kanban &kanban = station.ActiveLOT;
    QStringList lines{"<Test_Results>",
                      "\t<Common>",
                      element("Test_Script", kanban.PartNo),
                      element("Test_Procedure", kanban.TestProc),
                      element("Part_Num", kanban.LOTID),
                      element("KANBAN", kanban.KanbanName),
                      element("Tester_Num", testerNumberText(station)),
                      "\t</Common>"};
    for (int channel = 0; channel < channelCount; ++channel) {
        if (station.VESKTestData[channel].holdsCell())
            lines << cellBlock(station.VESKTestData[channel], channel);
    }
    return lines << "</Test_Results>";
}

QString summaryPath(const Station &station)
{
    return start::inArchive((station.isInProduction() ? "XML\\" : "engr_XML\\") + station.summaryName);
}

QString csvLine(const TVESKTestData &cell, int channel)
{
    constexpr int commasOfPlaceholder = 15;
    if (!cell.holdsCell())
        return (cell.Bad ? "Disabled" : cell.Empty ? "Empty" : "") + QString(commasOfPlaceholder, u',');
    QStringList fields{cell.TrackingNo};
    for (const Quantity &quantity : quantitiesOf(cell.measured))
        fields << quantity.text(u"0.00000");
    return (fields << verdictOf(cell, channel) << failingTestOf(cell)).join(u',');
}

} // namespace

QStringList resultHeaders()
{
    QStringList headers{"Chan"};
    for (const Quantity &quantity : quantitiesOf({}))
        headers << quantity.grid + u'\n' + quantity.unit.grid;
    return headers << "Result"
                   << "Fail";
}

QStringList resultRow(const Station &station, int channel)
{
    const TVESKTestData &cell = station.VESKTestData[channel];
    QStringList texts{QString::number(channel + 1)};
    for (const Quantity &quantity : quantitiesOf(cell.measured))
        texts << quantity.text();
    return texts << (!cell.Fail.isEmpty() ? "FAIL" : hasPassed(cell, channel) ? "PASS" : "") << cell.Fail;
}

Result<void> WriteSummaryXML(const Station &station)
{
    if (station.summaryName.isEmpty())
        return {};
    return link::whilePolling([path = summaryPath(station), lines = summaryLines(station)] {
        return platform::makeFolders(platform::folderOf(path)).and_then([&] {
            return platform::replaceLines(path, lines);
        });
    });
}

Result<void> copySummaryForExchange(const Station &station, QTime time)
{
    if (station.summaryName.isEmpty() || !station.isInProduction())
        return {};
    const std::array<QString, 2> folders{station.SetupData.XMLPath + "\\A",
                                         station.SetupData.XMLPath + "\\B"};
    const QString target =
        folders[time.minute() / station.SetupData.AB_switch_time % 2] + "\\" + station.summaryName;
    return link::whilePolling([&, source = summaryPath(station)] {
        for (const QString &folder : folders)
            (void)platform::makeFolders(folder); // the copy tells of the one that matters
        return platform::copyFile(source, target);
    });
}

Result<void> writeResultsAsCsv(const Station &station, const QString &path)
{
    QStringList names{"Tracking #"}, units{""};
    for (const Quantity &quantity : quantitiesOf({})) {
        names << quantity.xml.toUpper();
        units << quantity.unit.csv;
    }
    QStringList lines{names.join(u',') + ",Pass/Fail,FAIL TEST", units.join(u',') + ",,"};
    for (int channel = 0; channel < channelCount; ++channel)
        lines << csvLine(station.VESKTestData[channel], channel);
    return platform::replaceLines(path, lines);
}

} // namespace engine::customer::vesk
