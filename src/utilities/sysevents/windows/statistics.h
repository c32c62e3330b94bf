#pragma once

#include "utilities/sysevents/core/statistics.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QDateEdit;
class QLineEdit;

namespace widgets {
class Chart;
class Form;
class RadioGroup;
} // namespace widgets

namespace sysevents {

// Counts the events of the log that the main window shows, as it is on disk now, and draws them as bars.
class StatisticsWindow : public QWidget
{
    Q_OBJECT

public:
    void open(); // shows it anew, maximised

protected:
    // `shown` is the main window's log.
    StatisticsWindow(const QString &name, const QString &title, const EventLog &shown);

    widgets::Form &filters() { return *m_filters; }
    widgets::Chart &chart() { return *m_chart; }
    QLineEdit *addRange(const QString &name, const QString &label);
    Period period() const;

    virtual Bars count(const EventLog &log) = 0;
    virtual QString textOf(qint64 place, qint64 count) const = 0; // of a clicked bar
    virtual void reset() {}

    void keyPressEvent(QKeyEvent *event) override;

private:
    void analyze();

    const EventLog &m_shown;
    widgets::Form *m_filters;
    std::vector<QLineEdit *> m_ranges;
    QDateEdit *m_start, *m_end;
    widgets::Chart *m_chart;
    std::optional<int> m_bars;
};

class TStatsChanForm : public StatisticsWindow
{
    Q_OBJECT

public:
    explicit TStatsChanForm(const EventLog &shown);

private:
    Bars count(const EventLog &log) override;
    QString textOf(qint64 place, qint64 count) const override;

    QLineEdit *m_channels, *m_types, *m_codes;
};

class TStatsTypeForm : public StatisticsWindow
{
    Q_OBJECT

public:
    explicit TStatsTypeForm(const EventLog &shown);

private:
    Bars count(const EventLog &log) override;
    QString textOf(qint64 place, qint64 count) const override;

    QLineEdit *m_channels, *m_codes;
    QComboBox *m_type;
};

class TStatsTimeForm : public StatisticsWindow
{
    Q_OBJECT

public:
    explicit TStatsTimeForm(const EventLog &shown);

private:
    Bars count(const EventLog &log) override;
    QString textOf(qint64 place, qint64 count) const override;
    void reset() override;

    QLineEdit *m_channels, *m_codes;
    QComboBox *m_type, *m_sorting;
    widgets::RadioGroup *m_special;
    Sorting m_counted = Sorting::Day; // what the bars show, like the next
    platform::DateTime m_start = 0;
};

class TStatsExeSuspForm : public StatisticsWindow
{
    Q_OBJECT

public:
    explicit TStatsExeSuspForm(const EventLog &shown);

private:
    Bars count(const EventLog &log) override;
    QString textOf(qint64 place, qint64 count) const override;

    std::array<QLineEdit *, 4> m_results;
};

} // namespace sysevents
