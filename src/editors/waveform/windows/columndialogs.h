#pragma once

#include "editors/waveform/core/columns.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QLineEdit;

namespace widgets {
class RadioGroup;
}

// What a click on a column's header asks, to set it for all levels.
namespace waveform {

class ColumnDialog : public widgets::Dialog
{
    Q_OBJECT

public:
    // Only after the dialog was accepted.
    virtual void applyTo(Levels &levels) const = 0;

protected:
    ColumnDialog(const QString &name, const QString &title, QWidget *parent);
    void addButtons();
    // Whether the dialog may close; a refusal has been told.
    virtual bool check() { return true; }
    // Tells the sentence and leads to the field.
    static bool refuse(QWidget &field, const QString &sentence);
    static bool checkNumber(QLineEdit &field);
    // Where nothing is chosen: who typed a value all the same wants it.
    static bool checkEmpty(const QLineEdit &field, QWidget &kind, const QString &name);
    // Asks when the choice would take the setting from some of the levels.
    bool mayTake(char TQWFStep::*setting, const QString &name, const Levels &levels) const;
};

class TSetLimitsDialog : public ColumnDialog
{
    Q_OBJECT

public:
    TSetLimitsDialog(QWidget *parent, const Levels &levels);
    void applyTo(Levels &levels) const override;

private:
    struct Side {
        widgets::RadioGroup *limit;
        QLineEdit *value;
        LimitSide limitSide() const;
    };
    bool check() override;

    const Levels &m_levels;
    std::array<Side, 2> m_sides; // charge, discharge
};

class TSetEndsDialog : public ColumnDialog
{
    Q_OBJECT

public:
    TSetEndsDialog(QWidget *parent, const Levels &levels);
    void applyTo(Levels &levels) const override;

private:
    struct Side {
        QComboBox *mode, *oper;
        QLineEdit *value;
        EndSide endSide() const;
    };
    bool check() override;

    const Levels &m_levels;
    std::array<Side, 2> m_sides;
};

class TSetReportsDialog : public ColumnDialog
{
    Q_OBJECT

public:
    TSetReportsDialog(QWidget *parent, bool isVeruZuv);
    void applyTo(Levels &levels) const override;

private:
    bool check() override;
    char report() const;

    const bool m_isVeruZuv;
    QComboBox *m_mode;
    QLineEdit *m_value;
};

class TSetRangesDialog : public ColumnDialog
{
    Q_OBJECT

public:
    TSetRangesDialog(QWidget *parent, const TChanSpec &spec);
    void applyTo(Levels &levels) const override;

private:
    const TChanSpec m_spec;
    widgets::RadioGroup *m_range;
};

} // namespace waveform
