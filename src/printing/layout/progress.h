#pragma once

#include "printing/windows/displaypanel.h"

#include <QPointer>
#include <QProgressBar>

namespace printing {

// Shows how far a report is, on controls that the program lends for one job and on a panel of its own.
// Whatever changes a text processes events, so that a cancel button gets its turn.
class ReportProgress
{
public:
    virtual ~ReportProgress() = default;

    QPointer<QProgressBar> ProgressBar;
    QPointer<QWidget> ProgressCaption; // a QLabel or a QLineEdit
    bool ShowProgress = false;         // Start shows these two and Quit hides them
    bool ShowProgressPercent = false;
    int ProgressBarMin = 0;
    int ProgressBarMax = 100;
    int ProgressBarInc = 1;

    TMWDisplayPanel DisplayPanel;
    QPointer<QWidget> DisplayParent;
    bool UseDisplayPanel = false;

    virtual bool PrintingStatus() const = 0; // a job runs and is not cancelled

    void SetProgressMax(int max);
    void SetProgressPosition(int position);
    void SetProgressIncrement(int increment);
    void SetProgressText(const QString &text);
    void ChangeProgressText(const QString &text); // the panel keeps its size
    void Increment();
    void IncBar(int steps);
    void MaxProgressBar();

protected:
    void beginProgress(bool withPanel);
    void completeProgress();
    void hideProgress();
    void clearProgressCaption() { setCaption({}); }
    void dropProgress();

private:
    void advanceBar(int steps);
    void refreshCaption();
    void setCaption(const QString &text);
    void showControls(bool shown);

    QString m_caption;
    int m_barStep = 1;
};

} // namespace printing
