/*
 * Builds the dialog for removing data files and for choosing flags, columns and the options of one
 * kind of window. The constructor fills the widgets from the settings, and edit() writes flags,
 * columns and the part's fields back once the dialog was accepted. Removed files aren't written
 * anywhere; the caller asks keptFiles() for the remaining ones. The dialog keeps pointers into the
 * settings, which must outlive it.
 */
#include "datamgmt/statistics/frame/options/statsoptionsform.h"

#include "formats/rootconfig.h"
#include "platform/files/paths.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"

#include <QShortcut>

namespace datamgmt {

using namespace widgets;

TStatsOptionsForm::TStatsOptionsForm(const QStringList &dataFiles, StatisticsSettings &settings,
                                     OptionsPart *part, QWidget *parent)
    : Dialog("StatsOptionsForm", "Statistical Options", parent),
      m_settings(settings),
      m_part(part),
      m_files(new QListWidget),
      m_columns(new QListWidget)
{
    add(row({column({makeFileList(dataFiles), makeFlags(), stretch}),
             column({makeColumnList(), part, stretch})}),
        1);
    addOkCancel([this] { return m_part->check(); });
    connect(new QShortcut(Qt::Key_F1, this), &QShortcut::activated, this,
            [] { showHelp(formats::helpFile()); });
}

QWidget *TStatsOptionsForm::makeFileList(const QStringList &dataFiles)
{
    m_files->setObjectName("DataFilesListBox");
    m_files->setSelectionMode(QAbstractItemView::ExtendedSelection);
    // An item made with the list as its parent is already counted, so count() - 1 is its own
    // index. It stays with the item: if the second of three files is removed, keptFiles() gives 0
    // and 2.
    for (const QString &path : dataFiles)
        (new QListWidgetItem(platform::fileNameOf(path), m_files))
            ->setData(Qt::UserRole, m_files->count() - 1);
    // Deleting a QListWidgetItem also takes it out of its list.
    QPushButton *remove = button("RemoveButton", "Remove", [this] { qDeleteAll(m_files->selectedItems()); });
    return column({label("Label1", "Data files"), m_files,
                   row({remove, button("ClearButton", "Clear", [this] { m_files->clear(); }), stretch})});
}

QWidget *TStatsOptionsForm::makeFlags()
{
    std::vector<FlagOption> flags{{"AvgCheckBox", "Average", &m_settings.ShowAverage},
                                  {"PDevCheckBox", "Population standard deviation", &m_settings.ShowPStdDev},
                                  {"SDevCheckBox", "Sample standard deviation", &m_settings.ShowSStdDev},
                                  {"MaxCheckBox", "Maximum values", &m_settings.ShowMax},
                                  {"MinCheckBox", "Minimum values", &m_settings.ShowMin},
                                  {"RangeCheckBox", "Range", &m_settings.ShowRange}};
    const auto append = [&](const std::vector<FlagOption> &more) {
        flags.insert(flags.end(), more.begin(), more.end());
    };
    // The flags are appended in the order in which their check boxes stand on the screen.
    append(m_part->flagsBeforeMilli());
    append({{"MilliCheckBox", "Milli", &m_settings.ShowMilli},
            {"MicroCheckBox", "Micro", &m_settings.ShowMicro}});
    append(m_part->lastFlags());

    auto *box = new QWidget;
    auto *layout = new QVBoxLayout(box);
    layout->setContentsMargins({});
    for (const FlagOption &flag : flags) {
        QCheckBox *check = checkBox(flag.name, flag.caption, *flag.value);
        check->setToolTip(flag.hint);
        layout->addWidget(check);
        m_flags.emplace_back(check, flag.value);
    }
    // Ticking one box clears the other, but clearing does nothing, so both may be off and the two
    // connections don't set each other off in a circle. The boxes are found by name among the
    // children of `box`, so this has to come after they were added to the layout.
    const auto exclude = [box](const char *one, const char *other) {
        connect(box->findChild<QCheckBox *>(one), &QCheckBox::toggled, box,
                [other = box->findChild<QCheckBox *>(other)](bool isChecked) {
                    if (isChecked)
                        other->setChecked(false);
                });
    };
    exclude("MilliCheckBox", "MicroCheckBox");
    exclude("MicroCheckBox", "MilliCheckBox");
    return box;
}

QWidget *TStatsOptionsForm::makeColumnList()
{
    m_columns->setObjectName("CurvesCheckListBox");
    // Item i stands for column i, and edit() relies on that order. `kinds` needs an entry for each
    // column; where its name is null, the trimmed legend is shown instead.
    for (size_t i = 0; i < m_settings.ColumnSettings.size(); ++i) {
        const TColumnSettings &shown = m_settings.ColumnSettings[i];
        const char *name = m_settings.kinds[i].name;
        auto *item = new QListWidgetItem(name ? QString(name) : shown.Legend.trimmed(), m_columns);
        item->setCheckState(shown.Plotted ? Qt::Checked : Qt::Unchecked);
    }
    return column({label("Label13", "Select data"), m_columns});
}

bool TStatsOptionsForm::edit()
{
    // Leaving here keeps the settings as they were, as nothing has been written yet.
    if (!runModal(*this))
        return false;
    for (const auto &[check, value] : m_flags)
        *value = check->isChecked();
    for (int i = 0; i < m_columns->count(); ++i)
        m_settings.ColumnSettings[size_t(i)].Plotted = m_columns->item(i)->checkState() == Qt::Checked;
    m_part->store();
    return true;
}

std::vector<int> TStatsOptionsForm::keptFiles() const
{
    std::vector<int> kept;
    for (int i = 0; i < m_files->count(); ++i)
        kept.push_back(m_files->item(i)->data(Qt::UserRole).toInt());
    return kept;
}

} // namespace datamgmt
