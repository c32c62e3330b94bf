#pragma once

#include "datamgmt/core/content/chartkind.h"

#include <QWidget>

namespace widgets {
class FieldChecks;
}

namespace datamgmt {

// What the chart options offer under the X axis besides its limits: which cycles are drawn, and how. Each
// kind of chart that has such options brings a part of its own.
class XAxisPart : public QWidget
{
public:
    virtual void follow(const QString &) {} // the chosen quantity
    virtual void store(TChartSettings &) const {}
};

// `limits` are those of the axis, which some charts show only when asked.
XAxisPart *makeXAxisPart(const ChartKind &kind, const TChartSettings &settings, QWidget &limits,
                         widgets::FieldChecks &checks);

} // namespace datamgmt
