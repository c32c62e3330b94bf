/*
 * Runs the life of a window around one channel: readings tick and refresh it, begin starts a run
 * and drops it when it is over, and reject starts a close that ends later. Closing first cancels
 * or halts, then waits, and only then asks mayClose and shuts the readings and meter down.
 */
#include "engine/calibration/windows/runwindow.h"

#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/check/livevalues.h"
#include "engine/link/readings/conversions.h"
#include "platform/texts/numbers.h"

#include <QPointer>

namespace engine::calibration {

RunWindow::RunWindow(const QString &name, const QString &title, int channel, const QString &stopCaption,
                     QWidget *parent)
    : Dialog(name, title, parent), m_prompts(this, stopCaption), m_station{channel, m_prompts}
{}

void RunWindow::startReadings(std::function<void()> beforeEachRefresh)
{
    // The caller's function runs before refresh on each tick, so refresh can use what it prepared.
    // The immediate refresh below goes without it.
    m_station.readings.ticked = [this, before = std::move(beforeEachRefresh)] {
        before();
        refresh();
    };
    m_station.readings.start();
    refresh();
}

void RunWindow::begin(std::unique_ptr<Run> run)
{
    m_run = std::move(run);
    m_steps.until([this] { return m_run->isOver(); }).then([this] {
        // Dropped before the refresh, so that isBusy() no longer counts the run.
        m_run.reset();
        refresh();
    });
    refresh();
}

void RunWindow::reject()
{
    // Further requests to close are ignored while one is under way.
    if (std::exchange(m_isClosing, true))
        return;
    const int channel = m_station.channel;
    if (m_run)
        m_run->cancel();
    if (takeChannel(channel, Driver::Run)) // unless a run had it, and halts it
        haltChannel(channel);
    m_steps.until([this, channel] { return !isBeingHalted(channel) && !hasOpenChild(); }).then([this] {
        // Queued, so that finishClosing starts from the event loop and not inside a step of
        // m_steps, a member of the window being closed.
        QMetaObject::invokeMethod(this, &RunWindow::finishClosing, Qt::QueuedConnection);
    });
    refresh();
}

void RunWindow::finishClosing()
{
    // mayClose may put a question to the operator, and the window can be destroyed while that is
    // open. After that no member may be touched.
    const QPointer stillThere(this);
    const bool closes = mayClose();
    if (!stillThere)
        return;
    if (closes) {
        m_station.readings.stop();
        m_station.meter.close();
        return Dialog::reject();
    }
    // On refusal the window stays usable, readings still run, and a later reject starts afresh.
    m_isClosing = false;
    refresh();
}

QString RunWindow::channelText() const
{
    return QString("Channel %1").arg(base::shownNumber(m_station.channel));
}

QString RunWindow::readingName(int row)
{
    // Must keep the order of ReadingRow; at() throws for a row beyond the last name.
    return std::array{"Control", "Iout", "Iin", "Vin", "Ical", "Vcal", "Avg 10"}.at(row);
}

QString RunWindow::readingText(int row, quint16 RawWords::*averaged) const
{
    const int channel = m_station.channel;
    if (row == IcalRow)
        return platform::formatMask(u"0.000000",
                                    link::ChannelCurrent(channel, base::shared().status[channel]));
    if (row == VcalRow)
        return platform::formatMask(u"0.000", link::ChannelVoltage(channel, base::shared().status[channel]));
    const std::optional<Average> &average = m_station.readings.average();
    // Ical and Vcal are answered above from the channel's status, so they appear even before the
    // first average.
    if (!average || (row == AverageRow && !m_run))
        return "-";
    // Indexed by row, ControlRow to VinRow: row 2 picks Iin. `averaged` is dereferenced for
    // AverageRow alone.
    const std::array words{m_station.readings.WVal, average->latest.Iout, average->latest.Iin,
                           average->latest.Vin};
    return "0x" + hexWord(row == AverageRow ? average->raw.*averaged : words.at(row));
}

} // namespace engine::calibration
