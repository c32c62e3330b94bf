#pragma once

#include <QStringList>

#include <optional>

class QWidget;

namespace datamgmt {

// The index of the type that the user chose for a new chart.
std::optional<int> askChartType(QWidget *parent, const QStringList &types);

} // namespace datamgmt
