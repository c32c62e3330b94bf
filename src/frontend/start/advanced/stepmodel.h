#pragma once

#include "frontend/start/advanced/steptable.h"

#include <QAbstractTableModel>

namespace frontend::start {

// A step table with a light band for each step, and a stronger one for the step to start at.
class StepModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    const StepTable &table() const { return m_table; }
    // Edits are held against that channel's limits.
    void setTable(StepTable table, int channel);
    void setStartStep(int step);

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;

Q_SIGNALS:
    void editRefused(const QString &sentence);

private:
    StepTable m_table;
    int m_channel = 0;
    int m_startStep = 1;
};

} // namespace frontend::start
