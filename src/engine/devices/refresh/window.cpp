#include "engine/devices/refresh/window.h"
#include "engine/base/state/channelnumbers.h"

#include "engine/base/timing/clocks.h"
#include "engine/devices/refresh/refresh.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"

#include <QAction>
#include <QHeaderView>

namespace engine::devices::refresh {
namespace {

using enum RefreshSequence::Step;

RefreshSequence::Step stepOf(int channel)
{
    return refreshOf(channel).sequence.State;
}

QColor colorOf(int channel)
{
    return stepOf(channel) < Failed ? Qt::yellow : stepOf(channel) < InitDone ? Qt::red : Qt::green;
}

QString secondsText(double seconds)
{
    return platform::formatFixed(seconds, 0) + " s";
}

double secondsUntil(qint64 timeMs)
{
    return double(std::max<qint64>(timeMs - base::PerfCounterMs(), 0)) / 1000;
}

QString intervalText(int channel)
{
    const TRefreshSettings &settings = refreshOf(channel).sequence.Settings;
    if (stepOf(channel) < InitDone)
        return "-";
    return secondsText(stepOf(channel) <= FirstWait ? settings.FirstSend : settings.Period);
}

QString nextWriteText(int channel)
{
    return stepOf(channel) < InitDone ? "-" : secondsText(secondsUntil(refreshOf(channel).sequence.TNext_ms));
}

QString holdText(int channel)
{
    if (stepOf(channel) >= Failed && stepOf(channel) < InitDone)
        return "-";
    const double left = secondsUntil(refreshOf(channel).EndTime_ms);
    return left > 0 ? secondsText(left) : "Running";
}

} // namespace

TSMBRefreshForm::TSMBRefreshForm() : Dialog("SMBRefreshForm", "SMB Refresh")
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    m_model = new widgets::TableModel(
        {column("Channel", {}, [](int channel) { return QString::number(base::shownNumber(channel)); }),
         column("Status", "Write periodic Verify Retry 20",
                [](int channel) { return refreshOf(channel).sequence.statusText(); }),
         column("Time", "86400 s", intervalText), column("Time remaining", {}, nextWriteText),
         column("Step remaining", {}, holdText)});
    m_grid = add(widgets::tableView("Grid", m_model), 1);
    widgets::showAllColumns(*m_grid);
    m_grid->setContextMenuPolicy(Qt::ActionsContextMenu);
    addCommand("RefreshScanlist", "Refresh Scanlist", refreshScanList);
    addCommand("RestartSMBRefresh", "Restart SMB Refresh", restartRefresh);
    connect(m_grid->selectionModel(), &QItemSelectionModel::currentChanged, this,
            &TSMBRefreshForm::enableCommands);
}

void TSMBRefreshForm::UpdateGrid()
{
    m_channels = refreshedChannels();
    m_model->refresh(int(m_channels.size()));
    enableCommands();
}

widgets::Column TSMBRefreshForm::column(const QString &title, const QString &widest, QString (*text)(int))
{
    return {.title = title,
            .cell =
                [this, text](int row) {
                    return widgets::Cell(text(m_channels[row]), Qt::black, colorOf(m_channels[row]));
                },
            .alignment = Qt::AlignHCenter,
            .widest = widest};
}

void TSMBRefreshForm::addCommand(const QString &name, const QString &caption, void (*command)(int))
{
    m_grid->addAction(widgets::action(this, {name, caption}, [this, command] {
        if (const std::optional<int> channel = failedChannel())
            command(*channel);
    }));
}

std::optional<int> TSMBRefreshForm::failedChannel() const
{
    const int row = m_grid->currentIndex().row();
    const bool hasFailed =
        row >= 0 && row < std::ssize(m_channels) && stepOf(m_channels[row]) == FailureHandled;
    return hasFailed ? std::optional(m_channels[row]) : std::nullopt;
}

void TSMBRefreshForm::enableCommands()
{
    for (QAction *command : m_grid->actions())
        command->setEnabled(failedChannel().has_value());
}

} // namespace engine::devices::refresh
