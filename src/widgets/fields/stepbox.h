#pragma once

#include <QSpinBox>

namespace widgets {

// For a channel's number that somebody types or reaches by steps: with an arrow, a key or the wheel. Steps
// may pass over some channels, but who types a number means no other. It may lie beyond either end, where the
// window leads round to the other.
class StepBox : public QSpinBox
{
public:
    StepBox(const QString &name, int first, int value);

    bool isStepping() const { return m_isStepping; } // during valueChanged
    void stepBy(int steps) override;

private:
    bool m_isStepping = false;
};

} // namespace widgets
