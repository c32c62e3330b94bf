/*
 * Shows a StepTable in a Qt view and lets its set points and limits be edited. The table holds the
 * texts and decides what can be edited; the model adds headings, colours and signals. An edit goes
 * from setData to StepTable::edit with the limits of the channel given to setTable, and ends in
 * dataChanged or, if refused, in editRefused.
 */
#include "frontend/start/advanced/stepmodel.h"

#include "frontend/startup/state/state.h"
#include "records/channel.h"
#include "widgets/views/table.h"

#include <QApplication>
#include <QPalette>

namespace frontend::start {
namespace {

struct Heading {
    const char *title;
    const char *widest;
};

// In the order of StepTable::Column, as the column number is the index both here and in the table.
// The second text is a sample entry handed out under WidestRole, and may be empty.
constexpr std::array<Heading, StepTable::Opt + 1> headings{{{"Step", ""},
                                                            {"Type", "EnvChmbr"},
                                                            {"Mode", "Current"},
                                                            {"Val", "0.00000"},
                                                            {"Limit Mode", ""},
                                                            {"Limit Val", ""},
                                                            {"End Type", "StepTime"},
                                                            {"Op", ">="},
                                                            {"End Val", "00:00:00"},
                                                            {"Goto", ""},
                                                            {"Rpt Type", "StepTime"},
                                                            {"Rpt Val", "00:00:00"},
                                                            {"Opt", "4NNN"}}};

// Odd and even steps alternate between the palette's two base colours. The start step gets the
// highlight colour at 80 of 255, about a third of its full strength.
QColor bandOf(int step, bool isStart)
{
    constexpr int tint = 80; // of 255
    const QPalette palette = QApplication::palette();
    QColor color = palette.color(isStart    ? QPalette::Highlight
                                 : step % 2 ? QPalette::Base
                                            : QPalette::AlternateBase);
    if (isStart)
        color.setAlpha(tint);
    return color;
}

} // namespace

// The reset makes views drop their old indexes and ask for the row count again. The start step
// isn't touched, so it has to be set anew if it differs in the new table.
void StepModel::setTable(StepTable table, int channel)
{
    beginResetModel();
    m_table = std::move(table);
    m_channel = channel;
    endResetModel();
}

void StepModel::setStartStep(int step)
{
    m_startStep = step;
    // Without rows there is no last index to name. The band leaves one step and enters another, so
    // the whole table is announced, but for its background only.
    if (rowCount() > 0)
        Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1), {Qt::BackgroundRole});
}

int StepModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : m_table.rowCount();
}

int StepModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(headings.size());
}

QVariant StepModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const int step = m_table.stepAt(index.row());
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        // The editor starts with the shown text, so that leaving it unchanged is recognised as no
        // edit.
        return m_table.text(index.row(), StepTable::Column(index.column()));
    case Qt::BackgroundRole:
        return bandOf(step, step == m_startStep);
    case Qt::TextAlignmentRole:
        return int(Qt::AlignCenter);
    default:
        return {};
    }
}

QVariant StepModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Vertical || section < 0 || section >= columnCount())
        return {};
    if (role == Qt::DisplayRole)
        return QString(headings[section].title);
    return role == widgets::TableModel::WidestRole ? QString(headings[section].widest) : QVariant();
}

Qt::ItemFlags StepModel::flags(const QModelIndex &index) const
{
    const bool editable =
        index.isValid() && m_table.isEditable(index.row(), StepTable::Column(index.column()));
    return QAbstractTableModel::flags(index).setFlag(Qt::ItemIsEditable, editable);
}

bool StepModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    // Asked again here because setData can be called without an editor.
    if (role != Qt::EditRole || !flags(index).testFlag(Qt::ItemIsEditable))
        return false;
    const Result<void> edited = m_table.edit(index.row(), StepTable::Column(index.column()), value.toString(),
                                             state().chParms[m_channel]);
    if (edited)
        Q_EMIT dataChanged(index, index);
    else
        Q_EMIT editRefused(edited.error());
    return edited.has_value();
}

} // namespace frontend::start
