#pragma once

#include "formula_builder/language/specialforms.h"
#include "formula_builder/language/vocabulary.h"

#include <QWidget>

class QComboBox;

namespace widgets {
class RadioGroup;
}

namespace formulas {

// Which variable or flag a report sets, and when.
class SetVariablePanel : public QWidget
{
    Q_OBJECT

public:
    SetVariablePanel(const Tester &tester, const SetVariable &shown);

    bool setsFlag() const;
    // A flag gets the chosen value in place of `formula`. The variable is empty while none is chosen.
    SetVariable assignment(const QString &formula) const;
    QString hint() const;

Q_SIGNALS:
    void variableChanged();
    void entered();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void showChoicesOfVariable();

    TDataList m_variables;
    QComboBox *m_variable;
    widgets::RadioGroup *m_time;
    widgets::RadioGroup *m_flagValue;
};

} // namespace formulas
