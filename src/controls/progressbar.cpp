/*
 * Adapts Qt's progress bar so that positions are clamped to the range and reversed ends are
 * refused.
 */
#include "controls/progressbar.h"

namespace controls {

ProgressBarX::ProgressBarX(const QString &name, QWidget *parent)
    : QProgressBar(parent), CommonMembers(*this, name, clBtnFace, "TProgressBar")
{
    setTextVisible(false);
    setValue(0);
}

Result<void> ProgressBarX::setEnds(int min, int max)
{
    if (max < min)
        return refuse("TProgressBar property out of range");
    // Taken before setRange, which resets a value left outside. A lowered minimum pulls the
    // position along: 0 to 100 at 40 goes to -10 with a minimum of -10.
    const int position = min < Min() ? min : Position();
    setRange(min, max);
    SetPosition(position);
    return {};
}

void ProgressBarX::SetPosition(qint64 position)
{
    setValue(int(std::clamp<qint64>(position, Min(), Max())));
}

TxProgressBarOrientation ProgressBarX::Orientation() const
{
    return orientation() == Qt::Vertical ? pbVertical : pbHorizontal;
}

void ProgressBarX::SetOrientation(TxProgressBarOrientation direction)
{
    setOrientation(direction == pbVertical ? Qt::Vertical : Qt::Horizontal);
}

void ProgressBarX::StepIt()
{
    // With a maximum of 100, 95 plus 10 starts again at the minimum. 64 bits keep the sum from
    // overflowing.
    const qint64 next = qint64(Position()) + Step;
    SetPosition(next > Max() ? Min() : next);
}

void ProgressBarX::StepBy(int Delta)
{
    SetPosition(qint64(Position()) + Delta);
}

} // namespace controls
