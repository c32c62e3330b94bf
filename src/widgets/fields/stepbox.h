#pragma once

#include <QSpinBox>

namespace widgets {

// For a number that somebody types or reaches by steps: with an arrow, a key or the wheel. Steps may pass
// over some numbers, but who types one means no other.
class StepBox : public QSpinBox
{
public:
    StepBox(const QString &name, int min, int max, int value);

    bool isStepping() const { return m_isStepping; } // during valueChanged
    void stepBy(int steps) override;

private:
    bool m_isStepping = false;
};

} // namespace widgets
