#include "widgets/fields/stepbox.h"

#include <QScopedValueRollback>

namespace widgets {

StepBox::StepBox(const QString &name, int min, int max, int value)
{
    setObjectName(name);
    setRange(min, max);
    setValue(value);
}

void StepBox::stepBy(int steps)
{
    const QScopedValueRollback stepping(m_isStepping, true);
    QSpinBox::stepBy(steps);
}

} // namespace widgets
