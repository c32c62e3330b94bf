/*
 * Builds the main window and keeps its views in step with the levels. m_loaded holds the levels as
 * loaded or edited; refresh derives m_processed from them by specification and merging, and feeds
 * summary, table and plot with the result. Edits from the edit panel and from the column headers
 * go through change, which recalculates the times, tracks m_modified and refreshes. The
 * specification is kept as texts in m_specTexts, which the specification panel works on, and is
 * checked into m_spec before it is used.
 */
#include "editors/waveform/windows/mainform.h"

#include "editors/waveform/core/summary.h"
#include "editors/waveform/windows/columndialogs.h"
#include "editors/waveform/windows/plotpanel.h"
#include "editors/waveform/windows/specpanel.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "records/channelnumbers.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"
#include "widgets/windows/busycursor.h"
#include "widgets/windows/logout.h"

#include <QCloseEvent>
#include <QGridLayout>
#include <QHeaderView>
#include <QScrollBar>
#include <QSplitter>
#include <QTabWidget>

namespace waveform {
namespace {

// The width at which no column is cut off: columns of 700, a scroll bar of 17 and a frame of 1 on
// both sides make 719.
int widthOfColumns(const QTableView &table)
{
    return table.horizontalHeader()->length() + table.verticalScrollBar()->sizeHint().width()
           + 2 * table.frameWidth();
}

} // namespace

// The panels must exist before showPreferences and refresh, which use them at once. A file named
// at the start is loaded last, when all that load touches has been built.
TMainForm::TMainForm(const QString &path)
    : m_system(DetectSystem([](const QString &question) { return platform::confirm(question); }))
{
    setObjectName("MainForm");
    setWindowTitle("TvkWaveForm");
    if (const auto loaded = LoadChanSpecs(m_system); !loaded)
        platform::tell(loaded.error());

    m_plot = new PlotPanel;
    auto *below = new QSplitter;
    below->addWidget(tableArea());
    below->addWidget(m_plot);
    // The table is found by the name it gets in tableArea. The two must stay alike, as the result
    // is dereferenced unchecked.
    below->setSizes({widthOfColumns(*below->findChild<QTableView *>("WFGrid")), 1}); // the rest
    below->setStretchFactor(1, 1);
    auto *areas = new QSplitter(Qt::Vertical);
    areas->addWidget(controls());
    areas->addWidget(below);
    areas->setStretchFactor(1, 1);
    areas->setChildrenCollapsible(false);
    setCentralWidget(areas);

    showPreferences();
    refresh();
    // The same two conditions as in mayDropLevels: unsaved levels, or entries that were never
    // applied.
    widgets::closeBeforeLogout(*this, [this] { return m_modified || !m_editPanel->unapplied().isEmpty(); });
    if (platform::fileExists(path))
        load(path);
}

QWidget *TMainForm::controls()
{
    m_specPanel = new SpecPanel(m_specTexts);
    connect(m_specPanel, &SpecPanel::specEdited, this, &TMainForm::refresh);
    connect(m_specPanel, &SpecPanel::specLeft, this, &TMainForm::checkSpec);
    connect(m_specPanel, &SpecPanel::channelWanted, this, [this] { askChannel(); });
    connect(m_specPanel, &SpecPanel::ruleChosen, this, &TMainForm::refresh);
    connect(m_specPanel, &SpecPanel::mergingChosen, this, [this](int index) {
        // If the choice can't be stored, that is told, but it still takes effect in this window.
        if (const auto stored = storeCompression(index); !stored)
            platform::tell(stored.error());
        refresh();
    });

    auto *tabs = new QTabWidget;
    tabs->setObjectName("PageControl");
    tabs->setTabPosition(QTabWidget::South);
    tabs->addTab(widgets::row({widgets::group("Compression", m_specPanel), summaryBox(), widgets::stretch}),
                 "Compression and Summary");
    m_editPanel = new EditPanel(*this);
    tabs->addTab(m_editPanel, "Edit/Create Waveform");
    // Set before the signal is connected, so building the window doesn't start a new waveform. A
    // later change of tab does, as long as there are no levels.
    tabs->setCurrentIndex(1);
    connect(tabs, &QTabWidget::currentChanged, this, [this] {
        if (m_loaded.empty())
            startAnew();
    });
    using widgets::button;
    return widgets::column({widgets::row({button("NewBtn", "New", [this] { newFile(); }),
                                          button("OpenWFBtn", "Open", [this] { open(); }),
                                          button("ImportWFBtn", "Import", [this] { importSamples(); }),
                                          button("SaveWFBtn", "Save", [this] { save(); }), widgets::stretch}),
                            tabs});
}

QWidget *TMainForm::summaryBox()
{
    constexpr int rows = 6;
    auto *content = new QWidget;
    auto *grid = new QGridLayout(content);
    grid->setContentsMargins({});
    // Called without levels just for the captions. UpdateSummary fills the fields by index, so
    // summaryOf must give the same fields in the same order whatever the levels. With 6 rows,
    // field 7 lands in row 1, its caption in column 2 and its content in column 3.
    for (const SummaryField &field : summaryOf({}, 0)) {
        const int index = int(m_summary.size());
        QLineEdit *shown = widgets::readOnlyField(QString("Summary%1").arg(index));
        grid->addWidget(widgets::label(QString("SummaryLabel%1").arg(index), field.caption), index % rows,
                        index / rows * 2);
        grid->addWidget(shown, index % rows, index / rows * 2 + 1);
        m_summary.push_back(shown);
    }
    // The empty row below takes the spare height and keeps the fields together at the top.
    grid->setRowStretch(rows, 1);
    return widgets::group("Summary", content);
}

QWidget *TMainForm::tableArea()
{
    m_table = new LevelTable;
    QTableView *grid = widgets::tableView("WFGrid", m_table);
    grid->horizontalHeader()->setSectionsClickable(true);
    connect(grid->horizontalHeader(), &QHeaderView::sectionClicked, this,
            [this](int column) { setWhole(m_table->settingOf(column)); });
    auto *view = widgets::choice("ViewCB", {"Duration", "Time"});
    // The index is cast to View, so the entries above must keep the order of that enum.
    connect(view, &QComboBox::currentIndexChanged, this,
            [this](int index) { m_table->setView(LevelTable::View(index)); });
    QWidget *options = widgets::group(
        "Table Options", widgets::row({widgets::label("ViewLabel", "View"), view, widgets::stretch}));
    auto *area = new QWidget;
    auto *layout = new QVBoxLayout(area);
    layout->setContentsMargins({});
    layout->addWidget(grid, 1);
    layout->addWidget(options);
    return area;
}

void TMainForm::showPreferences()
{
    const Result<Preferences> preferences = readPreferences(m_system);
    if (!preferences)
        return platform::tell("Compression ini info not read");
    constexpr int lastChoice = int(Merging::Close);
    // A stored number outside the known choices is brought to the nearest one before the cast: -1
    // becomes 0, and one beyond Close becomes Close.
    m_specPanel->setMerging(Merging(std::clamp(preferences->compression, 0, lastChoice)));
    if (!preferences->savedChannel)
        return;
    // specOf takes the number as users see and enter it, so the saved one is converted with the
    // offset first.
    const int number = int(records::shownNumber(*preferences->savedChannel, m_system.ChannelNumberOffset));
    if (const Result<TChanSpec> saved = m_system.specOf(number)) {
        m_specTexts.ShowChanSpec(*saved);
        m_specPanel->refreshSpec(number);
    } else {
        platform::tell(saved.error());
    }
}

void TMainForm::refresh()
{
    const widgets::BusyCursor busy;
    // The table points to m_processed, which is moved into Compress below. It has to let go until
    // the new result is in place.
    m_table->show(nullptr);
    // Levels that can't be merged by a specification are shown, and saved, as they are.
    const bool isValid = m_specTexts.CheckSpecGrid(m_spec).has_value();
    m_processed = Compress(m_loaded, m_spec, isValid ? m_specPanel->merging() : Merging::None,
                           m_specPanel->valueRule(), std::move(m_processed));
    UpdateSummary();
    m_table->show(&m_processed);
    m_plot->PlotWaveform(m_processed.levels);
}

void TMainForm::UpdateSummary()
{
    const auto summary = summaryOf(m_processed.levels, m_loaded.size());
    for (std::size_t index = 0; index < summary.size(); ++index)
        m_summary[index]->setText(summary[index].content);
}

// Runs when the specification is left, not at each edit: meanwhile refresh quietly does without
// merging if the entries are invalid.
void TMainForm::checkSpec()
{
    if (const auto checked = m_specTexts.CheckSpecGrid(m_spec); !checked) {
        platform::tell(checked.error());
        // The entry to focus is picked by a word in the message, so rewording that message in
        // CheckSpecGrid would change where the cursor goes.
        m_specPanel->focusEntry(checked.error().contains("Deviation"));
    }
}

bool TMainForm::askChannel()
{
    if (m_system.SystemChanSpecs.empty()) {
        platform::tell("No spec found");
        return false;
    }
    const std::optional<QString> text = platform::askText("Get channel specs", "Enter channel number", "1");
    if (!text)
        return false;
    const std::optional<int> number = platform::parseInt(*text);
    // A text that is no number and a channel without a specification both end as a failure in
    // `found`, and are told in one place.
    const Result<TChanSpec> found =
        number ? m_system.specOf(*number) : failure(QString("\"%1\" is not a channel number.").arg(*text));
    if (!found) {
        platform::tell(found.error());
        return false;
    }
    m_specTexts.ShowChanSpec(*found);
    m_specPanel->refreshSpec(isVeruZuv() ? number : std::nullopt);
    refresh();
    // May still complain about the specification found. The answer stays true, since it is shown
    // by then.
    checkSpec();
    return true;
}

bool TMainForm::change(const Change &change)
{
    // The copy serves only to find out whether anything changed. Once the levels are modified they
    // stay so, and a long waveform needn't be copied or compared again.
    const Levels before = m_modified ? Levels() : m_loaded;
    // A failing change isn't undone: what it altered before failing stays, counts as modified and
    // is shown before the error is told.
    const Result<void> outcome = change(m_loaded);
    CalcTimes(m_loaded);
    m_modified = m_modified || m_loaded != before;
    refresh();
    if (!outcome)
        platform::tell(outcome.error());
    return outcome.has_value();
}

bool TMainForm::changeNumber(const QString &number)
{
    return change([&](Levels &levels) {
        // Runs only if the number was applied, and still ahead of the refresh in change, so that
        // all levels appear unmerged.
        return applyNumber(levels, number).map([&] { m_specPanel->setMerging(Merging::None); });
    });
}

void TMainForm::setWhole(LevelTable::Setting setting)
{
    std::unique_ptr<ColumnDialog> dialog;
    switch (setting) {
    case LevelTable::Setting::Limit:
        dialog = std::make_unique<TSetLimitsDialog>(this, m_loaded);
        break;
    case LevelTable::Setting::End:
        dialog = std::make_unique<TSetEndsDialog>(this, m_loaded);
        break;
    case LevelTable::Setting::Report:
        dialog = std::make_unique<TSetReportsDialog>(this, isVeruZuv());
        break;
    case LevelTable::Setting::Range:
        // Two zeros at the end of the currents are taken as no specification. The answer of
        // askChannel isn't needed: the dialog opens either way, with whatever m_spec holds then.
        if (m_spec.ChgI.back() == 0 && m_spec.DisI.back() == 0) {
            platform::tell("No Channel Spec Loaded, Please Select A Range");
            askChannel();
        }
        dialog = std::make_unique<TSetRangesDialog>(this, m_spec);
        break;
    case LevelTable::Setting::None:
        // Columns such as the level number have nothing to set. Leaving here also keeps the null
        // dialog from being run below.
        return;
    }
    if (widgets::runModal(*dialog))
        change([&](Levels &levels) -> Result<void> {
            dialog->applyTo(levels);
            return {};
        });
}

void TMainForm::closeEvent(QCloseEvent *event)
{
    // An event that isn't accepted keeps the window open with its levels.
    event->setAccepted(mayDropLevels("Close", "close the application"));
}

} // namespace waveform
