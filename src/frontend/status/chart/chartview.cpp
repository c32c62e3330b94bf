/*
 * Builds the chart tab and keeps its two lists of ticks in step with the curves. What is drawn is
 * known to m_curves alone; the ticks are only its picture. A tick by the user goes to ItemCheck,
 * which adds or removes a curve, and showTicks then sets both lists anew from m_curves. A change
 * of channel, or showing the tab, rebuilds m_items and the lists, whose rows must match m_items
 * one to one.
 */
#include "frontend/status/chart/chartview.h"

#include "controls/groupbox.h"
#include "controls/spinedit.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "frontend/status/values/peek.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/chart.h"

#include <QHBoxLayout>
#include <QListWidget>

namespace frontend {
namespace {

constexpr int minutesMode = 1; // in xAxisModes

// Keeps the order of xAxisModes, because UpdateStripChart passes on the index of the chosen entry.
QStringList xAxisCaptions()
{
    QStringList captions;
    for (const XAxisMode &mode : xAxisModes)
        captions << mode.caption;
    return captions;
}

QWidget *titled(const QString &title, QListWidget *list)
{
    QLabel *label = widgets::label(list->objectName() + "Label", title);
    label->setBuddy(list);
    return widgets::column({label, list});
}

} // namespace

// Members are initialised in the order of their declaration, so m_chart has to stay before
// m_curves, which is built on it. makeSettings places the other controls, so it can run only in
// the body.
ChartView::ChartView(QWidget *parent)
    : QWidget(parent),
      m_chart(new controls::AdvancedStripChartX("StripChart")),
      m_curves(*m_chart),
      m_channel(new controls::SpinEditX("ChannelSpinEdit")),
      m_left(makeList("LeftDataList", Axis::LeftAxis)),
      m_right(makeList("RightDataList", Axis::RightAxis)),
      m_xAxis(widgets::choice("XaxisCombo", xAxisCaptions(), minutesMode)),
      m_signed(widgets::checkBox("SignedCheck", "Signed"))
{
    setObjectName("ChartView");
    auto *layout = new QHBoxLayout(this);
    layout->addWidget(new controls::GroupBoxX("StripSetGroupBox", {}, makeSettings()));
    layout->addWidget(m_chart, 1);
    m_chart->Chart->setHint("Choose a channel and tick what to draw.");
    m_signed->setToolTip("Current, power and capacity are negative while the channel is not charging.");

    setFocusProxy(m_channel);
    m_channel->isName = true;
    // The box works with the numbers that operators see; channel() turns them back into indexes.
    m_channel->MinValue = shownNumber(0);
    m_channel->MaxValue = shownNumber(channelCount() - 1);
    m_channel->SetValue(shownNumber(0));
    // Connected after SetValue, so the constructor doesn't fill the lists; the first showEvent
    // does. Slots run in the order of connection, so the lists are up to date before
    // channelChanged is sent.
    connect(m_channel, &controls::SpinEditX::OnChange, this, &ChartView::LoadStripChartDataLists);
    connect(m_channel, &controls::SpinEditX::OnChange, this, &ChartView::channelChanged);
}

QListWidget *ChartView::makeList(const QString &name, Axis axis)
{
    auto *list = new QListWidget;
    list->setObjectName(name);
    list->setFixedWidth(fontMetrics().horizontalAdvance("[_] Aux [KPA] 48/ 1024 [_]"));
    // This signal comes for each change of an entry, also for one made by code, which is why
    // showTicks has to silence the list.
    connect(list, &QListWidget::itemChanged, this, [this, list, axis](const QListWidgetItem *item) {
        ItemCheck(axis, list->row(item), item->checkState() == Qt::Checked);
    });
    return list;
}

QWidget *ChartView::makeSettings()
{
    auto *channelRow = new widgets::Form;
    channelRow->add("Channel", m_channel);
    auto *axisRow = new widgets::Form;
    axisRow->add("X axis", m_xAxis);
    QWidget *lists = widgets::row({titled("Left axis", m_left), titled("Right axis", m_right)});
    lists->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    return widgets::column(
        {channelRow, lists, axisRow, new controls::GroupBoxX("GroupBoxX2", "Settings", m_signed),
         widgets::row({widgets::button("StripClearBtn", "Clear all", [this] { m_curves.clearPoints(); }),
                       widgets::button("StripRemAllBtn", "Remove all", [this] { removeAll(); })})});
}

void ChartView::UpdateStripChart()
{
    m_curves.update(m_xAxis->currentIndex(), m_signed->isChecked());
}

std::optional<int> ChartView::channel() const
{
    const std::optional<int> number = m_channel->validValue();
    return number ? channelOfShownNumber(*number) : std::nullopt;
}

void ChartView::showEvent(QShowEvent *)
{
    LoadStripChartDataLists(); // the inputs may have been assigned anew
}

void ChartView::LoadStripChartDataLists()
{
    const std::optional<int> shown = channel();
    // Without a channel, the lists keep their old entries but can't be used.
    m_left->setEnabled(shown.has_value());
    m_right->setEnabled(shown.has_value());
    if (!shown)
        return;
    m_items = chartItemsOf(*shown);
    for (QListWidget *list : {m_left, m_right}) {
        list->clear();
        for (const ChartItem &item : m_items) {
            auto *entry = new QListWidgetItem(item.text);
            // The hint is set before the entry joins the list; afterwards it would raise
            // itemChanged and so call ItemCheck.
            if (isByMass(item.kind))
                entry->setToolTip(byMassHint);
            list->addItem(entry);
        }
    }
    showTicks();
}

void ChartView::ItemCheck(Axis axis, int item, bool ticked)
{
    bool isFull = false;
    // If the channel can't be charted, nothing is added or removed, and showTicks below takes the
    // user's tick back.
    if (const std::optional<int> shown = channel(); shown && isChartable(*shown)) {
        const StripCurves::Place place{*shown, item};
        if (!ticked)
            m_curves.remove(place);
        else if (!m_curves.axisOf(place))
            isFull = !m_curves.AddStripCurve(place, m_items[item], axis);
    }
    // Done before the message, so that the tick of a refused curve is already gone when the
    // message appears.
    showTicks();
    if (isFull)
        alert("Maximum number of curves exeeded.");
}

void ChartView::showTicks()
{
    const std::optional<int> shown = channel();
    for (const auto &[list, axis] :
         {std::pair(m_left, Axis::LeftAxis), std::pair(m_right, Axis::RightAxis)}) {
        // Otherwise each setCheckState that changes an entry would call ItemCheck, which would
        // treat it as a user's tick and call showTicks again.
        const QSignalBlocker silent(list);
        for (int item = 0; item < list->count(); ++item) {
            // An item that isn't drawn has no axis and so equals neither. A voltage drawn on the
            // left is ticked in the left list only.
            const bool ticked = shown && isChartable(*shown) && m_curves.axisOf({*shown, item}) == axis;
            list->item(item)->setCheckState(ticked ? Qt::Checked : Qt::Unchecked);
        }
    }
}

void ChartView::removeAll()
{
    m_curves.RemoveAxisCurves(Axis::LeftAxis);
    m_curves.RemoveAxisCurves(Axis::RightAxis);
    // RemoveAxisCurves is called on m_curves, not on the lists, so the ticks have to be set again.
    showTicks();
}

} // namespace frontend
