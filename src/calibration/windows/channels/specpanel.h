#pragma once

#include "calibration/core/channels/specifications.h"

#include <QGroupBox>

class QCheckBox;
class QGridLayout;
class QLineEdit;
class QSpinBox;

namespace calibration {

// What a channel's hardware is and may. All that is typed here stays here until it is set.
class SpecPanel : public QGroupBox
{
    Q_OBJECT

public:
    explicit SpecPanel(const Tester &tester);

    // The part for ECC and ELC, which whoever makes the panel finds a place for.
    QWidget *externals() const { return m_externalGroup; }

    void showChannel(int channel);
    void showSpecs(const Specifications &specs);
    // Fails with a box that holds no number.
    Result<Specifications> typed() const;
    // Whether something was typed since the channel was shown.
    bool isChanged() const;

Q_SIGNALS:
    void EPCmaintenanceWanted();

private:
    using Side = Specifications::Side;
    struct Row {
        QLineEdit *dis, *chg;
        double Side::*value;
    };

    void makeVoltageRow(QGridLayout &grid);
    void makeRow(QGridLayout &grid, const QString &label, const QString &name, double Side::*value,
                 const std::function<void()> &asked);
    void makeRangeRow(QGridLayout &grid, int range);
    void makeSafetyRows(QGridLayout &grid);
    void makeTemperatureRow(QGridLayout &grid);
    void makeOptions(QGridLayout &grid);
    void makeExternals();
    void setUpTyping();
    void showExternals(const Specifications::Externals &externals);

    void askOnClick(QLineEdit *field, const std::function<void()> &ask);
    bool eventFilter(QObject *watched, QEvent *event) override;

    // Two questions, first of the discharge side. A wrong or missing answer ends them.
    void askPair(const std::array<QString, 4> &texts, const std::function<void(bool charges, double)> &take);
    void askCurrents();
    void askVoltages();
    void askTemperature();
    void checkTyped(QLineEdit *field, const std::function<Result<void>(double)> &entered,
                    const char *refusal = "Invalid value; try again");

    const Tester &m_tester;
    Ranges m_ranges{};
    Specifications m_specs;     // as last shown
    Specifications m_ofChannel; // as the fields give them while they are untouched
    std::vector<Row> m_rows;
    std::array<QLineEdit *, fullRange> m_disRanges{}, m_chgRanges{};
    QLineEdit *m_minV = nullptr, *m_maxV = nullptr;
    QLineEdit *m_tempInput = nullptr, *m_tempLimit = nullptr;
    std::array<QSpinBox *, 2> m_R1UsefulPct{};
    QSpinBox *m_lowCurrentDelay = nullptr;
    QCheckBox *m_includesSwitchTime = nullptr, *m_isSlow = nullptr;
    struct External {
        QCheckBox *isUsed;
        std::array<QLineEdit *, 3> fields; // current, highest and lowest voltage
    };
    std::array<External, 2> m_externals{};
    QCheckBox *m_usesEPC = nullptr;
    QWidget *m_EPCmaintButton = nullptr, *m_externalGroup = nullptr;
    std::map<QObject *, std::function<void()>> m_questions;
    std::map<QWidget *, QWidgetList> m_rowOf;
};

} // namespace calibration
