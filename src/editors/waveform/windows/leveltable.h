#pragma once

#include "editors/waveform/core/compression.h"

#include <QAbstractTableModel>

namespace waveform {

// Writes the cells when they are seen: a sampled waveform has a million rows.
class LevelTable : public QAbstractTableModel
{
    Q_OBJECT

public:
    enum class View { Duration, Time };
    enum class Setting { None, Limit, End, Report, Range };

    using QAbstractTableModel::QAbstractTableModel;

    void show(const ProcessedLevels *processed); // which must stay; to be called after every change
    void setView(View view);
    Setting settingOf(int column) const; // which a click on the column's header sets for all levels

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    const ProcessedLevels *m_processed = nullptr;
    View m_view = View::Duration;
};

} // namespace waveform
