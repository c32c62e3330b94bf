#include "nettools/nettest/windows/mainform.h"

#include "nettools/nettest/protocol/requests.h"
#include "nettools/nettest/windows/advancedstartform.h"
#include "nettools/nettest/windows/batterypanel.h"
#include "nettools/nettest/windows/directmodepanel.h"
#include "nettools/nettest/windows/fileforms.h"
#include "nettools/nettest/windows/stresstestform.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

namespace nettest {
namespace {

using namespace widgets;
using enum Request;

constexpr int buttonsAbreast = 3, gridRows = 10;
constexpr auto always = RequestButton::Nothing;

QByteArray bare(Request kind)
{
    return request(kind);
}

QByteArray wholeRange(Request kind)
{
    return rangeRequest(kind);
}

// For a button whose window does the sending.
auto opening(Dialog *window)
{
    return [window](Request) {
        runModal(*window);
        return Asked();
    };
}

} // namespace

TForm1::TForm1() : Dialog("MainForm", "TvkNet Test Application")
{
    setWindowFlags(Qt::Window);
    add(row({linkGroup(), smallGroups()}));
    QWidget *grid = channelGrid();
    auto *direct = new DirectModePanel(m_requests, [this] { return selectedChannel(); });
    auto *batteries = new BatteryPanel(m_requests);
    auto *left = new QVBoxLayout;
    left->addWidget(grid, 1);
    left->addWidget(direct);
    left->addWidget(batteries);
    auto *both = new QHBoxLayout;
    content()->addLayout(both, 1);
    both->addLayout(left, 1);
    both->addWidget(column({systemGroup(), infoGroup(), statusGroup(), commandGroup(), stretch}));

    m_client.onSheetChanged = [this] { showSheet(); };
    m_client.onBatteryReply = std::bind_front(&BatteryPanel::showReply, batteries);
    m_client.onVersionKnown = [this] {
        findChild<QPushButton *>("Btn4_8")->setText(m_client.isNextGen() ? "VARs 108" : "VARs 8");
    };
    showLink();
    showSheet();
}

QWidget *TForm1::linkGroup()
{
    IPEdit = textField("IPEdit");
    IPEdit->setInputMask("000.000.000.000;_");
    IPEdit->setText("127.000.000.001");
    IPEdit->setFixedWidth(fontMetrics().horizontalAdvance(IPEdit->text() + "000"));
    PortSE = spinBox("PortSE", 1, std::numeric_limits<u16>::max(), defaultUdpPort);
    PortSE->setSingleStep(10);
    PortSE->setToolTip("A tester's ports are 57550 for UDP and 57560 for TCP, unless they were changed.");
    OpenBtn = button("OpenBtn", {}, [this] { toggleLink(&Client::openUdp); });
    OpenTCPBtn = button("OpenTCPBtn", {}, [this] { toggleLink(&Client::openTcp); });
    QPushButton *echo = m_requests.button({"Echo 0,0", Echo, bare});
    echo->setObjectName("EchoBtn");
    return group("Trevik tester", row({IPEdit, PortSE, OpenBtn, OpenTCPBtn, echo}));
}

QWidget *TForm1::smallGroups()
{
    auto *stress = new TRegStressTestForm(m_client, this);
    QWidget *session = m_requests.grid(2, {{"Log in 1", LogIn, [](Request) { return askLogIn(); }, always},
                                           {"Log out 2", LogOut, bare, always}});
    QWidget *flags = m_requests.button(
        {"Set GlobFlags", SetGlobalFlags, [this](Request) { return askGlobalFlags(m_client.isNextGen()); }});
    return row({group("8: Authentication", session), group("5: System commands", flags), stretch,
                button("StressBtn", "Stress Test Regimes", [stress] { runModal(*stress); })});
}

QWidget *TForm1::channelGrid()
{
    std::vector<Column> columns;
    for (int index = 0; index < ChannelSheet::mostColumns; ++index) {
        columns.push_back({.cell = [this, index](int row) { return m_client.sheet.cell(row, index); },
                           .alignment = Qt::AlignRight});
    }
    m_channels = new TableModel(std::move(columns));
    Grid = tableView("Grid", m_channels);
    Grid->setSelectionBehavior(QAbstractItemView::SelectRows);
    Grid->horizontalHeader()->setMinimumSectionSize(Grid->fontMetrics().horizontalAdvance("88888888"));
    Grid->setMinimumHeight(gridRows * Grid->verticalHeader()->defaultSectionSize());
    return Grid;
}

QWidget *TForm1::systemGroup()
{
    RemoteFiles &files = m_client.files;
    const std::vector<RequestButton> buttons = {
        {"Version info 1", VersionInfo, bare},
        {"System info 2", SystemInfo, bare},
        {"Proc Exists 3", ProcedureExists, [](Request) { return askProcedureExists(); }},
        {"File Exists 4", TestNameExists, [](Request) { return askFileExists(); }},
        {"File listing 5", FileListing, opening(new TFileListingForm(files, this))},
        {"Send file 6", FileSend, opening(new TFileTransferForm(TFileTransferForm::Send, files, this))},
        {"Get file 7", FileGet, opening(new TFileTransferForm(TFileTransferForm::Get, files, this))}};
    return group("1: System info", m_requests.grid(buttonsAbreast, buttons));
}

QWidget *TForm1::infoGroup()
{
    // The tester takes the length of this payload for the number of channels.
    const auto oneChannel = [this](Request kind) {
        return request(kind, selectedChannel(), QByteArray(1, 0));
    };
    return group("3: Channel info",
                 m_requests.grid(buttonsAbreast, {{"Chan Settings 1", ChannelSpecs, oneChannel},
                                                  {"Get cal dates 2", CalibrationDates, oneChannel}}));
}

QWidget *TForm1::statusGroup()
{
    const auto selected = [this](Request kind) { return request(kind, selectedChannel()); };
    const std::vector<RequestButton> buttons = {
        {"Get status 1", StatusFlags, wholeRange},
        {"Get voltage 2", Voltages, wholeRange},
        {"Get current 3", Currents,
         [](Request kind) { return sizedRequest(kind, 0, maxChannelsInRange, echoSize); }},
        {"Get aux Val 4", AuxValues, selected},
        {"Get aux EU 5", AuxUnits, selected},
        {"Names 6", FixedNames, selected},
        {"Chan status 7", ChannelStatus, selected},
        {"VARs 8", Variables,
         [=, this](Request kind) { return selected(m_client.isNextGen() ? VariablesNextGen : kind); }},
        {"Get TestTime 9", TestTimes, wholeRange},
        {"End status 10", EndStatus, selected, always},
        {"Names Ext 11", Names, selected},
        {"Get Step 12", StepInfo, wholeRange},
        {"Get Bulk 13", BulkStatus, [](Request kind) { return rangeRequest(kind, maxBulkInRange); }},
        {"Get Loops 14", RemainingLoops, selected}};
    return group("4: Channel status", m_requests.grid(buttonsAbreast, buttons));
}

QWidget *TForm1::commandGroup()
{
    const auto selected = [this](Request kind) { return request(kind, selectedChannel()); };
    const auto restart = [this](Request) {
        TAdvancedStartForm dialog(selectedChannel(), this);
        return runModal(dialog) ? dialog.restartRequest() : Asked();
    };
    const std::vector<RequestButton> buttons = {
        {"Select chans 1", Select, [](Request) { return askSelection(); }},
        {"Start test 2", StartTest, [this](Request) { return askStartTest(this); }},
        {"Suspend 3", Suspend, selected},
        {"Resume 4", Resume, selected},
        {"Reset 5", Reset, selected},
        {"Archive 6", Archive, selected},
        {"Set VAR 9", SetVariable, [this](Request) { return askVariable(selectedChannel()); }},
        {"Set safety 10", SetSafetyLimits, [this](Request) { return askSafetyLimits(selectedChannel()); }},
        {"Check start 11", CheckStart, [this](Request) { return askCheckStart(this, selectedChannel()); }},
        {"Start error 12", NextEventText, bare},
        {"Adv. start 13", Restart, restart},
        {"Set Start Data 14", SetStartData, [this](Request) { return askStartData(selectedChannel()); },
         RequestButton::Udp},
        {"Start regime 2", StartTest, [this](Request) { return askStartRegime(this, selectedChannel()); }}};
    QWidget *grid = m_requests.grid(buttonsAbreast, buttons);
    grid->findChildren<QPushButton *>().last()->setObjectName("RegimeBtn");
    return group("6: Channel commands", grid);
}

void TForm1::toggleLink(Result<void> (Client::*open)(const QString &, int))
{
    if (m_client.link.isUdp() || m_client.link.isTcp())
        m_client.link.close();
    else if (const Result<void> opened = (m_client.*open)(IPEdit->text(), PortSE->value()); !opened)
        platform::notify({.text = opened.error(), .severity = platform::Severity::Error});
    showLink();
}

void TForm1::showLink()
{
    const Link &link = m_client.link;
    OpenBtn->setText(link.isUdp() ? "Close UDP" : "Open UDP");
    OpenBtn->setEnabled(!link.isTcp());
    OpenTCPBtn->setText(link.isTcp() ? "Close TCP" : "Open TCP");
    OpenTCPBtn->setEnabled(!link.isUdp());
    m_requests.followLink();
}

void TForm1::showSheet()
{
    const ChannelSheet &sheet = m_client.sheet;
    for (int index = 0; index < ChannelSheet::mostColumns; ++index) {
        m_channels->setTitle(index, sheet.title(index));
        Grid->setColumnHidden(index, index >= sheet.columns());
    }
    m_channels->refresh(sheet.rows());
    Grid->resizeColumnsToContents();
    Grid->selectRow(selectedChannel());
}

int TForm1::selectedChannel() const
{
    return std::max(0, Grid->currentIndex().row());
}

} // namespace nettest
