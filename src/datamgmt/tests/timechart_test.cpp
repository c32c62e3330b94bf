#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/tests/clientfixture.h"
#include "datamgmt/timechart/catalogue/timecurves.h"

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;

namespace {

class TimeChart : public Client
{
protected:
    TimeChart()
    {
        putCell("Cell7.012");
        start({"Cell7.012", "Default.QCT"});
    }
    ChartWindow &chart() const { return dynamic_cast<ChartWindow &>(*activeChild()); }
    TChartSettings &settings() const { return chart().content().settings; }
    std::vector<Series> series() const { return chart().view().plot()->series; }
    void refresh()
    {
        chart().view().contentChanged();
        chart().refresh();
        settle();
    }
    void plot(TimeCurve curve, quint8 axis, const QString &quantity)
    {
        TCurveSettings &shown = chart().content().files.back().curves[size_t(curve)];
        shown.Plotted = true;
        shown.Yaxis = axis;
        shown.CurveColor = chart().colors().next();
        settings().Y[axis].Data = quint8(chart().chartKind().YDataNames.indexOf(quantity));
    }
    void plotAgainst(const QString &quantity, int layout)
    {
        settings().X.Data = quint8(chart().chartKind().XDataNames.indexOf(quantity));
        settings().XScale = chart().chartKind().XScales[settings().X.Data];
        settings().XCapMode = quint16(layout);
        refresh();
    }
};

// Each charge and discharge takes 24 minutes and 0.6 Ah, with a record a minute and 25 minutes of rest.
TEST_F(TimeChart, LaysTheCyclesOutAsTheOptionsSay)
{
    struct Case {
        const char *quantity;
        int layout;
        double atCharge, atDischarge; // where the second ones end
        int pieces;                   // of the line
    };
    for (const Case &c : {Case{"Time/min", 1, 125, 175, 1},
                          {"Time/min", 2, 25, 25, 1},
                          {"Time/min", 3, 25, 25, 6},
                          {"Time/min", 4, 25, 75, 6},
                          {"Time/min", 5, 0, 25, 3},
                          {"Time/min", 6, 25, 0, 3},
                          {"Capacity/mAh", 1, 1800, 2400, 1},
                          {"Capacity/mAh", 2, 600, 0, 1},
                          {"Capacity/mAh", 3, 600, 600, 6},
                          {"Capacity/mAh", 4, 0, 600, 6},
                          {"Capacity/mAh", 5, 0, 600, 3},
                          {"Capacity/mAh", 6, 600, 0, 3}}) {
        SCOPED_TRACE(QString("%1 %2").arg(c.quantity).arg(c.layout).toStdString());
        plotAgainst(c.quantity, c.layout);
        const Series voltage = series().at(0);
        const std::vector<double> x = *voltage.x, y = *voltage.y;
        int pieces = 0;
        double charge = 0, discharge = 0;
        for (size_t i = 0; i < x.size(); ++i) {
            pieces += !std::isnan(y[i]) && (i == 0 || std::isnan(y[i - 1]));
            if (!std::isnan(y[i]) && voltage.records->at(i) == 125)
                charge = x[i];
            if (!std::isnan(y[i]) && voltage.records->at(i) == 175)
                discharge = x[i];
        }
        EXPECT_EQ(pieces, c.pieces);
        EXPECT_NEAR(charge, c.atCharge, 1.01);
        EXPECT_NEAR(discharge, c.atDischarge, 1.01);
    }
}

} // namespace
