#pragma once

#include "datamgmt/core/content/chartkind.h"

#include <QGroupBox>

class QCheckBox;
class QComboBox;

namespace widgets {
class NumberField;
}

namespace datamgmt {

// One axis in the chart options. Its buttons edit the settings at once; store() takes over the fields.
class AxisGroup : public QGroupBox
{
    Q_OBJECT

public:
    // The names of its controls begin with `prefix`: "Y1" or "X".
    AxisGroup(const QString &prefix, const QString &title, const ChartKind &kind, TAxisSettings &axis);

    QString quantity() const;
    QWidget *limits() const { return m_limits; }
    void followX(const QString &XQuantity);
    void store();

    bool isReversed() const; // both limits are fixed, and the maximum is the lower one
    void exchangeLimits();

Q_SIGNALS:
    void quantityChanged();

protected:
    bool eventFilter(QObject *receiver, QEvent *event) override;

private:
    struct Limit {
        widgets::NumberField *edit;
        QCheckBox *isAuto;
    };

    QComboBox *makeQuantities(const QStringList &names);
    Limit makeLimit(const QString &name, double value, bool isAuto);
    void askVoltage(bool isOn);
    void showVoltage();
    void askAlternativeCaption();

    const QString m_prefix;
    const bool m_isX, m_isTimeChart;
    TAxisSettings &m_axis;
    QComboBox *m_quantity;
    QWidget *m_limits;
    Limit m_min, m_max;
    QCheckBox *m_log, *m_voltage;
};

} // namespace datamgmt
