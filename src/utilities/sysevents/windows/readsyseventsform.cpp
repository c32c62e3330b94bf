#include "utilities/sysevents/windows/readsyseventsform.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "utilities/sysevents/windows/finddialog.h"
#include "utilities/sysevents/windows/statistics.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"
#include "widgets/views/table.h"
#include "widgets/windows/busycursor.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/filedialogs.h"
#include "widgets/windows/firstsize.h"

#include <QAbstractTableModel>
#include <QClipboard>
#include <QGuiApplication>
#include <QHeaderView>
#include <QListWidget>
#include <QMenu>
#include <QVBoxLayout>

namespace sysevents {

// Writes out only the rows that are seen.
class EventTableModel : public QAbstractTableModel
{
public:
    explicit EventTableModel(const EventLog &log) : m_log(log) {}

    void beginChange() { beginResetModel(); }
    void endChange() { endResetModel(); }

    int rowCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : rowCountOf(m_log);
    }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(Key); }
    QVariant data(const QModelIndex &index, int role) const override
    {
        if (role == Qt::DisplayRole)
            return cellOf(m_log, index.row(), index.column()).replace("\r\n", " ");
        if (role == Qt::ToolTipRole && (index.column() == Event || index.column() == AddInfo))
            return cellOf(m_log, index.row(), index.column());
        return {};
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation != Qt::Horizontal)
            return {};
        if (role == widgets::TableModel::WidestRole && section == Time)
            return "00/00/0000  00:00:00.000  AM";
        return role == Qt::DisplayRole ? titleOf(section) : QVariant();
    }

private:
    const EventLog &m_log;
};

namespace {

void showProcesses(const QStringList &names, QWidget *parent)
{
    widgets::Dialog dialog("TProcessListForm", "Processes", parent);
    auto *list = dialog.add(new QListWidget, 1);
    list->setObjectName("ProcessListBox");
    list->addItems(names);
    dialog.addButton("ClipBrdBtn", "Copy to clip&board",
                     [&] { QGuiApplication::clipboard()->setText(names.join("\r\n")); });
    dialog.setEscapeButton(dialog.addButton(
        "CloseBtn", "&Close", [&] { dialog.accept(); }, QDialogButtonBox::RejectRole));
    widgets::runModal(dialog);
}

} // namespace

TReadSysEventsForm::TReadSysEventsForm() : m_model(new EventTableModel(m_log))
{
    setObjectName("TReadSysEventsForm");
    setWindowTitle("System events");
    m_table = widgets::tableView("StringGrid", m_model);
    m_table->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_table->setSelectionMode(QAbstractItemView::SingleSelection);
    constexpr int leastWidths[] = {200, 60, 60, 80, 55, 50, 480, 150};
    for (int column = 0; column < int(std::size(leastWidths)); ++column)
        m_table->setColumnWidth(column, std::max(m_table->columnWidth(column), leastWidths[column]));
    m_table->horizontalHeader()->setSectionResizeMode(Event, QHeaderView::Stretch);
    connect(m_table, &QTableView::clicked, this,
            [this](const QModelIndex &index) { rowClicked(index.row()); });
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(makeCommands());
    layout->addWidget(m_table, 1);
    m_statistics.push_back(std::make_unique<TStatsChanForm>(m_log));
    m_statistics.push_back(std::make_unique<TStatsTypeForm>(m_log));
    m_statistics.push_back(std::make_unique<TStatsTimeForm>(m_log));
    m_statistics.push_back(std::make_unique<TStatsExeSuspForm>(m_log));
}

TReadSysEventsForm::~TReadSysEventsForm() = default;

QWidget *TReadSysEventsForm::makeCommands()
{
    const auto withKeys = [this](const QKeySequence &keys, std::function<void()> act) {
        addAction(widgets::action(this, {.keys = keys}, std::move(act)));
    };
    withKeys(Qt::Key_F5, [this] { refresh(); });
    withKeys(Qt::Key_F3, [this] { findNext(Direction::Forward); });
    withKeys(Qt::SHIFT | Qt::Key_F3, [this] { findNext(Direction::Backward); });
    withKeys(Qt::CTRL | Qt::Key_F, [this] { find(); });

    QPushButton *copy = widgets::button("CopyBtn", "&Copy to clipboard", [this] {
        const widgets::BusyCursor busy;
        QGuiApplication::clipboard()->setText(tableText(m_log, u'\t'));
    });
    copy->setToolTip("Right-click to export to text.");
    copy->setContextMenuPolicy(Qt::ActionsContextMenu);
    copy->addAction(
        widgets::action(copy, {.name = "CopyEventsToCSV", .caption = "Copy to comma-separated value file"},
                        [this] { copyToFile(u','); }));
    copy->addAction(widgets::action(copy,
                                    {.name = "CopyEventsToTXT", .caption = "Copy to tab-delimited text file"},
                                    [this] { copyToFile(u'\t'); }));

    const auto statistics = [this](const QString &name, const QString &caption, size_t window) {
        return widgets::button(name, caption, [this, window] { m_statistics.at(window)->open(); });
    };
    return widgets::row(
        {widgets::button("OpenBtn", "&Open", [this] { openLog(); }),
         widgets::button("RefreshBtn", "&Refresh", [this] { refresh(); }), copy,
         widgets::button("FindBtn", "&Find", [this] { find(); }), widgets::stretch,
         widgets::group("Statistics", widgets::row({statistics("StatChanBtn", "C&hannel", 0),
                                                    statistics("StatTypeBtn", "&Type", 1),
                                                    statistics("StatTimeBtn", "T&ime", 2),
                                                    statistics("StatsExeSuspBtn", "&Exe Suspend", 3)}))});
}

void TReadSysEventsForm::start(const QString &argument)
{
    widgets::giveFirstSize(*this, {1360, 700});
    show();
    const QString path = platform::storedPath(argument);
    if (platform::extensionOf(path).compare(".log", Qt::CaseInsensitive) == 0 && platform::fileExists(path))
        LoadEventLog(path);
}

bool TReadSysEventsForm::LoadEventLog(const QString &path)
{
    const widgets::BusyCursor busy;
    Result<EventLog> log = EventLog::read(path);
    if (!log) {
        platform::notify({.text = log.error(), .severity = platform::Severity::Error});
        return false;
    }
    m_model->beginChange();
    m_log = std::move(*log);
    m_model->endChange();
    select(std::max(int(m_log.records().size()) - 1, 0));
    return true;
}

void TReadSysEventsForm::openLog()
{
    const auto path = widgets::chooseFileToOpen(
        this, {.title = "Open event log",
               .start = m_log.path().isEmpty() ? "SysEvent.log" : m_log.path(),
               .filters = {"SysEvent.log (SysEvent.log)", "All log files (SysEvent*.log)", "All files (*)"}});
    if (path)
        LoadEventLog(*path);
}

void TReadSysEventsForm::refresh()
{
    if (m_log.path().isEmpty() || m_log.isBackup())
        return;
    const int row = selectedRow();
    if (LoadEventLog(m_log.path()) && row >= 0 && row < rowCountOf(m_log))
        select(row);
}

void TReadSysEventsForm::copyToFile(QChar separator)
{
    const bool isCsv = separator == u',';
    const auto path = widgets::chooseFileToSave(
        this, {.title = "Copy events",
               .filters = {isCsv ? "csv file (*.csv)" : "text file (*.txt)", "Any file (*)"},
               .defaultSuffix = isCsv ? "csv" : "txt",
               .confirmOverwrite = false});
    if (!path)
        return;
    using platform::Button;
    const Button answer =
        platform::fileExists(*path)
            ? platform::ask({.text = "File already exists. Click Yes to overwrite or No to append all.",
                             .severity = platform::Severity::Warning,
                             .buttons = {Button::Yes, Button::No, Button::Cancel},
                             .enter = Button::Cancel})
            : Button::Yes;
    if (answer == Button::Cancel)
        return;
    const widgets::BusyCursor busy;
    const QStringList lines(tableText(m_log, separator));
    const Result<void> written = answer == Button::No
                                     ? platform::appendToFile(*path, platform::encodeLines(lines))
                                     : platform::saveLines(*path, lines);
    if (!written)
        platform::notify({.text = written.error(), .severity = platform::Severity::Error});
}

void TReadSysEventsForm::find()
{
    TFindDialog dialog(m_wanted, this);
    connect(&dialog, &TFindDialog::asked, this, [this](const FindData &wanted, Direction direction) {
        const auto checked = checkRanges({wanted.Brds, wanted.Chans, wanted.ETypes, wanted.EIDs});
        if (!checked)
            return platform::notify({.text = checked.error()});
        m_wanted = wanted;
        findNext(direction);
    });
    widgets::runModal(dialog);
}

void TReadSysEventsForm::findNext(Direction direction)
{
    if (const auto row = FindNext(m_log, m_wanted, std::max(selectedRow(), 0), direction))
        select(*row);
    else
        platform::notify({.text = "Not found"});
}

void TReadSysEventsForm::rowClicked(int row)
{
    if (const auto states = portStates(cellOf(m_log, row, Event)))
        platform::notify({.text = *states});
    if (const QStringList names = processesOf(m_log, row); !names.isEmpty())
        showProcesses(names, this);
}

int TReadSysEventsForm::selectedRow() const
{
    return m_table->currentIndex().row();
}

void TReadSysEventsForm::select(int row)
{
    m_table->setCurrentIndex(m_model->index(row, 0));
    m_table->scrollTo(m_model->index(row, 0));
}

} // namespace sysevents
