#include "widgets/fields/stepbox.h"

#include <QScopedValueRollback>

namespace widgets {

StepBox::StepBox(const QString &name, int first, int value)
{
    constexpr int highestTyped = 9999; // or of a 40 beyond the last channel only the 4 would be taken
    setObjectName(name);
    setRange(first - 1, first + highestTyped);
    setValue(value);
}

void StepBox::stepBy(int steps)
{
    const QScopedValueRollback stepping(m_isStepping, true);
    QSpinBox::stepBy(steps);
}

} // namespace widgets
