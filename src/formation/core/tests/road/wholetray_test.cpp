#include "formation/core/files/trayfiles.h"
#include "formats/formation/gradeprofile.h"
#include "formats/formation/traylayout.h"
#include "platform/files/files.h"
#include "testing/frontend/laboratory.h"
#include "testing/frontend/testerprocess.h"

#include <QXmlStreamReader>

namespace formation {
namespace {

using std::chrono::seconds;

std::vector<QHash<QString, QString>> cellsOf(const QByteArray &trayFile)
{
    std::vector<QHash<QString, QString>> cells;
    QXmlStreamReader reader(trayFile);
    while (!reader.atEnd()) {
        if (reader.readNext() != QXmlStreamReader::StartElement || reader.name() != u"Cell")
            continue;
        QHash<QString, QString> &cell = cells.emplace_back();
        while (reader.readNextStartElement()) {
            const QString name = reader.name().toString();
            cell[name] = reader.readElementText();
        }
    }
    return cells;
}

// On the real tester, with a board for formation.
TEST(WholeTray, OfDifferentCellsIsGradedCellByCell)
{
    constexpr int side = 16, channels = side * side;
    test::Laboratory lab{sample::formationLaboratory};
    formats::TrayLayout layout{.columns = side, .rows = side, .combined = 1};
    for (int place = 0; place < channels; ++place) { // by columns, and printed from the other end
        layout.cells.push_back(quint16(place % side * side + place / side + 1));
        layout.scramble.push_back(quint16(channels - place));
    }
    test::putFile(formats::trayLayoutPath(sample::sysPath, "Whole"), formats::encodeTrayLayout(layout));
    test::putFile(sample::rootPath + "\\GradeProfiles\\CELLS.QGF",
                  formats::encodeGradeProfile({.limits = {0.45, 0.35, 0.25}}));
    test::Step rest = test::rest();
    rest.Listing = "Grade profile:Cells.qgf";
    test::Laboratory::putProcedure(
        "Form", {test::discharge("2").end("StepTime", " = ", "1:00:00").end("Voltage ", "<= ", "3.2"),
                 rest.end("StepTime", " = ", "0:01:00", "003"), test::endStep()});
    lab.startBoards(20);
    const auto gradeOfChannel = [](int channel) { return channel % 4 + 1; };
    lab.boards.front()->with([&](simulator::Board &board) {
        for (int channel = 1; channel <= channels; ++channel)
            board.channel(channel - 1).cell.charge = 1.1 - 0.1 * gradeOfChannel(channel);
    });

    TShellSettings settings = test::must(GetIni({sample::rootPath, "Lab1"}));
    formats::TSystemLayout system{.TrayColumns = 1, .TrayRows = 1};
    system.at(1, 1) = {.TrayPosNo = 1, .StartChannel = 1, .Channels = channels, .TrayLayoutName = "Whole"};
    const test::TesterProcess tester;
    QStringList logged;
    const auto shell = test::must(
        FormationSystem::open(settings, system, {.logged = [&](const QString &event) { logged << event; }}));
    const auto tray = [&]() -> const Tray & { return shell->state().trays.front(); };
    QStringList barcodes;
    for (int channel = 1; channel <= channels; ++channel)
        barcodes << QString("SN%1").arg(channel);

    ASSERT_TRUE(test::eventually(
        [&] { return tray().isReady() && shell->channelInfo(channels).voltage != 0; }, seconds(60)));
    std::optional<StartOutcome> outcome;
    shell->prepareStart({1, 1}, [&](bool) {
        shell->StartFormation(
            {1, 1}, {.run = {.TestName = "CELLS1", .ProcName = "Form.000"}, .cellBarcodes = barcodes},
            [&](const StartOutcome &answer) { outcome = answer; });
    });
    ASSERT_TRUE(test::eventually([&] { return outcome.has_value(); }));
    ASSERT_EQ(outcome->result, StartResult::Started) << outcome->problem.toStdString();
    const auto hasStarted = [](const Cell &cell) {
        return cell.state == ChannelState::Active || cell.state == ChannelState::Completed;
    };
    const auto cellsOfTray = [&] { return std::span(shell->state().cells).subspan(1, size_t(channels)); };
    ASSERT_TRUE(
        test::eventually([&] { return std::ranges::all_of(cellsOfTray(), hasStarted); }, seconds(150)));
    ASSERT_TRUE(test::eventually([&] { return tray().GenStatus == TrayStatus::Complete; }, seconds(150)))
        << int(tray().GenStatus) << ' ' << logged.join(u'\n').toStdString();
    shell->StopFormation(Target::of(TrayPlace{1, 1}));
    const QString result = archivedFormationFolder(sample::sysPath) + "\\CELLS1.Tray.001";
    ASSERT_TRUE(test::eventually([&] { return platform::fileExists(result); }, seconds(120)));

    const auto cells = cellsOf(test::contentOf(result + ".XML"));
    ASSERT_EQ(cells.size(), size_t(channels));
    for (int channel = 1; channel <= channels; ++channel) {
        const QHash<QString, QString> &cell = cells[size_t(channel - 1)];
        const int column = (channel - 1) / side + 1, row = (channel - 1) % side + 1;
        const auto fields = [&](std::initializer_list<const char *> names) {
            QStringList texts;
            for (const char *name : names)
                texts << cell[name];
            return texts.join(u' ');
        };
        EXPECT_EQ(fields({"ChannelNo", "TrayCol", "TrayRow", "CellNo", "Grade", "Barcode"}),
                  QString("%1 %2 %3 %4 %5 SN%1")
                      .arg(channel)
                      .arg(column)
                      .arg(row)
                      .arg(channels - (row - 1) * side - column + 1)
                      .arg(gradeOfChannel(channel)))
            << cell["GradeCapacity"].toStdString();
    }
    EXPECT_THAT(logged, testing::IsEmpty());
}

} // namespace
} // namespace formation
