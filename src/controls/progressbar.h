#pragma once

#include "controls/common/members.h"

#include <QProgressBar>

namespace controls {

class ProgressBarX : public QProgressBar, public CommonMembers
{
    Q_OBJECT
    CONTROLS_COMMON_MEMBERS
    Q_PROPERTY(int Min READ Min WRITE SetMin)
    Q_PROPERTY(int Max READ Max WRITE SetMax)
    Q_PROPERTY(int Position READ Position WRITE SetPosition)
    Q_PROPERTY(controls::TxProgressBarOrientation Orientation READ Orientation WRITE SetOrientation)
    Q_PROPERTY(int Step MEMBER Step)
    Q_PROPERTY(bool Smooth MEMBER Smooth)

public:
    explicit ProgressBarX(const QString &name, QWidget *parent = nullptr);

    // An end that would pass the other one is refused.
    int Min() const { return minimum(); }
    Result<void> SetMin(int min) { return setEnds(min, Max()); }
    int Max() const { return maximum(); }
    Result<void> SetMax(int max) { return setEnds(Min(), max); }
    int Position() const { return value(); }
    void SetPosition(qint64 position); // kept within the range
    TxProgressBarOrientation Orientation() const;
    void SetOrientation(TxProgressBarOrientation direction);

    Q_INVOKABLE void StepIt();          // starts over when it would pass Max
    Q_INVOKABLE void StepBy(int Delta); // stops at the ends

    int Step = 10;
    bool Smooth = false; // kept for the host; the desktop's style draws the bar

private:
    Result<void> setEnds(int min, int max);
};

} // namespace controls
