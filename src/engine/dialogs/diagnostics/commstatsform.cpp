#include "engine/dialogs/diagnostics/commstatsform.h"

#include "engine/api/dialogs.h"
#include "engine/dialogs/diagnostics/commstats.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/windowunit.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QTabWidget>
#include <QTimer>

namespace engine::dialogs {
namespace {

using namespace widgets;

constexpr std::chrono::milliseconds repaintPeriod{500};
constexpr int rowsInView = 20;

constinit WindowUnit slot;

// Keeps nothing: what is painted comes from the counters.
class CounterModel final : public QAbstractTableModel
{
public:
    int rowCount(const QModelIndex &parent) const override
    {
        return parent.isValid() ? 0 : int(ControllerCommStats().size()) * commandKinds;
    }

    int columnCount(const QModelIndex &parent) const override
    {
        return parent.isValid() ? 0 : int(m_titles.size());
    }

    QVariant data(const QModelIndex &index, int role) const override
    {
        if (role == Qt::DisplayRole)
            return commStatsRow(index.row())[index.column()];
        if (index.column() != failColumn || (role != Qt::ForegroundRole && role != Qt::FontRole)
            || commStatsRow(index.row())[failColumn] == u"0")
            return {};
        QFont bold;
        bold.setBold(true);
        return role == Qt::FontRole ? QVariant(bold) : QVariant(QColor(Qt::red));
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
            return m_titles.value(section);
        return role == TableModel::WidestRole && section >= totalColumn ? QVariant("0000000000") : QVariant();
    }

private:
    static constexpr int totalColumn = 3, failColumn = 5;

    QStringList m_titles = commStatsTitles();
};

class TCommStatsForm : public Dialog
{
public:
    TCommStatsForm() : Dialog("TCommStatsForm", "Communication Statistics")
    {
        QPushButton *reset = button("ResetBtn", "Reset", [this] {
            ResetCommStats();
            TimerTimer();
        });
        QPushButton *copy =
            button("CopyBtn", "Copy", [] { QGuiApplication::clipboard()->setText(commStatsText()); });
        copy->setToolTip("Copy to clipboard");
        add(row({reset, copy, stretch, label("CaptureTimeLabel", "Capture time"), CaptureTimeEdit}));

        showAllColumns(*TotalGrid, rowsInView);
        QTabWidget *pages = add(new QTabWidget, 1);
        pages->setObjectName("PageControl");
        pages->addTab(TotalGrid, "Everything");

        Timer.callOnTimeout(this, &TCommStatsForm::TimerTimer);
        Timer.start(repaintPeriod);
        TimerTimer();
    }

private:
    void TimerTimer()
    {
        TotalGrid->viewport()->update();
        CaptureTimeEdit->setText(captureTimeText());
    }

    QLineEdit *CaptureTimeEdit = readOnlyField("CaptureTimeEdit");
    QTableView *TotalGrid = tableView("TotalGrid", new CounterModel);
    QTimer Timer;
};

} // namespace

Unit &commStatsWindowUnit()
{
    return slot;
}

extern "C" void ShowCommStats()
{
    toggleWindow<TCommStatsForm>(slot, Place::ShowCommStats);
}

} // namespace engine::dialogs
