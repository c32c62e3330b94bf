/*
 * Ties one event log to a table that shows it, a search through it and the statistics windows
 * opened from it.
 */
#pragma once

#include "utilities/sysevents/core/eventtable.h"

#include <QWidget>

class QTableView;

namespace sysevents {

class EventTableModel;
class StatisticsWindow;

// The tester's event log. It only reads.
class TReadSysEventsForm : public QWidget
{
    Q_OBJECT

public:
    TReadSysEventsForm();
    ~TReadSysEventsForm() override;

    void start(const QString &argument); // a log to begin with, or nothing
    bool LoadEventLog(const QString &path);

private:
    QWidget *makeCommands();
    void openLog();
    void refresh();
    void copyToFile(QChar separator);
    void find();
    void findNext(Direction direction);
    void rowClicked(int row);
    int selectedRow() const;
    void select(int row);

    EventLog m_log;
    FindData m_wanted;
    EventTableModel *m_model;
    QTableView *m_table;
    // These windows keep a reference to the log they count, so m_log is declared above them and is
    // destroyed after them.
    std::vector<std::unique_ptr<StatisticsWindow>> m_statistics;
};

} // namespace sysevents
