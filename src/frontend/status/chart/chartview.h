#pragma once

#include "frontend/status/chart/stripcurves.h"

class QCheckBox;
class QComboBox;
class QListWidget;

namespace controls {
class SpinEditX;
}

namespace frontend {

// The tab "Chart": live curves of any channels. Its lists show the items of the channel in its own box.
class ChartView : public QWidget
{
    Q_OBJECT

public:
    explicit ChartView(QWidget *parent = nullptr);

    // Once a second, whichever tab is shown. The chart is drawn later, and only while it is visible.
    void UpdateStripChart();
    // Nothing while the box holds no channel's number.
    std::optional<int> channel() const;

Q_SIGNALS:
    void channelChanged();

protected:
    void showEvent(QShowEvent *event) override;

private:
    using Axis = StripCurves::Axis;

    QListWidget *makeList(const QString &name, Axis axis);
    QWidget *makeSettings();
    void LoadStripChartDataLists();
    void ItemCheck(Axis axis, int item, bool ticked);
    void showTicks();
    void removeAll();

    controls::AdvancedStripChartX *m_chart;
    StripCurves m_curves;
    controls::SpinEditX *m_channel;
    QListWidget *m_left;
    QListWidget *m_right;
    QComboBox *m_xAxis;
    QCheckBox *m_signed;
    std::vector<ChartItem> m_items;
};

} // namespace frontend
