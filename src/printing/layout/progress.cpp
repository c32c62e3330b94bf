/*
 * Moves the borrowed bar and caption and the object's own panel together. A job opens with
 * beginProgress; Increment and IncBar then advance both displays while PrintingStatus holds, and
 * completeProgress fills the bar and closes the panel. The controls sit in QPointers, which become
 * null when the program deletes them, so each use tests them first.
 */
#include "printing/layout/progress.h"

#include "printing/windows/paneldrawing.h"

#include <QCoreApplication>
#include <QLabel>
#include <QLineEdit>

namespace printing {

void ReportProgress::beginProgress(bool withPanel)
{
    m_caption.clear();
    m_barStep = ProgressBarInc;
    if (UseDisplayPanel && withPanel) {
        DisplayPanel.ProgressMin = ProgressBarMin;
        DisplayPanel.ProgressMax = ProgressBarMax;
        DisplayPanel.ProgressInc = ProgressBarInc;
        DisplayPanel.ShowPanel(DisplayParent);
    }
    if (ShowProgress)
        showControls(true);
}

void ReportProgress::completeProgress()
{
    // Filling comes before closing, as MaxProgressBar still advances the panel.
    if (ShowProgress)
        MaxProgressBar();
    DisplayPanel.ClosePanel();
}

void ReportProgress::hideProgress()
{
    if (!ShowProgress)
        return;
    showControls(false);
    QCoreApplication::processEvents();
}

// Only forgets the lent controls; it neither hides nor deletes them.
void ReportProgress::dropProgress()
{
    ProgressBar = nullptr;
    ProgressCaption = nullptr;
    DisplayPanel.ClosePanel();
}

void ReportProgress::showControls(bool shown)
{
    for (QWidget *control : {static_cast<QWidget *>(ProgressBar), ProgressCaption.data()}) {
        if (control)
            control->setVisible(shown);
    }
}

void ReportProgress::SetProgressMax(int max)
{
    ProgressBarMax = max;
    if (UseDisplayPanel) {
        DisplayPanel.ProgressMax = max;
        DisplayPanel.setPosition(0);
    }
    if (ProgressBar) {
        ProgressBar->setMaximum(max);
        ProgressBar->setValue(0);
    }
}

void ReportProgress::SetProgressPosition(int position)
{
    if (UseDisplayPanel)
        DisplayPanel.setPosition(position);
    if (ProgressBar)
        ProgressBar->setValue(position);
}

// ProgressBarInc stays as it is, so the next beginProgress returns to that step.
void ReportProgress::SetProgressIncrement(int increment)
{
    m_barStep = DisplayPanel.ProgressInc = increment;
}

void ReportProgress::SetProgressText(const QString &text)
{
    DisplayPanel.showMessage(text);
    ChangeProgressText(text);
}

void ReportProgress::ChangeProgressText(const QString &text)
{
    m_caption = text;
    DisplayPanel.changeMessage(text);
    refreshCaption();
}

// Unlike IncBar, this also refreshes the caption, and so may process events.
void ReportProgress::Increment()
{
    if (!PrintingStatus())
        return;
    advanceBar(m_barStep);
    if (UseDisplayPanel)
        DisplayPanel.advance(DisplayPanel.ProgressInc);
    refreshCaption();
}

void ReportProgress::IncBar(int steps)
{
    if (!PrintingStatus())
        return;
    advanceBar(steps);
    if (UseDisplayPanel)
        DisplayPanel.advance(steps);
}

// Goes through IncBar so that the panel advances by the same steps. At 40 of 100 that is 60; a new
// bar at -1 with minimum 0 gets 100, not 101.
void ReportProgress::MaxProgressBar()
{
    if (ProgressBar)
        IncBar(ProgressBar->maximum() - std::max(ProgressBar->value(), ProgressBar->minimum()));
}

void ReportProgress::advanceBar(int steps)
{
    // QProgressBar ignores a value beyond its range, so the sum is cut: 95 + 10 with maximum 100
    // gives 100, where otherwise the bar would stay at 95.
    if (ProgressBar) // a new bar stands one below its minimum
        ProgressBar->setValue(
            std::min(std::max(ProgressBar->value(), ProgressBar->minimum()) + steps, ProgressBar->maximum()));
}

void ReportProgress::refreshCaption()
{
    QString text = m_caption;
    // The share is of the maximum alone: 30 of 120 gives 0.25 whatever the minimum. A maximum of 0
    // has no share and would divide by zero.
    if (ShowProgressPercent && ProgressBar && ProgressBar->maximum() != 0)
        text += "  " + percentText(double(std::max(ProgressBar->value(), 0)) / ProgressBar->maximum());
    setCaption(text);
    if (ProgressCaption || DisplayPanel.isShown())
        QCoreApplication::processEvents();
}

void ReportProgress::setCaption(const QString &text)
{
    // The cast of a null pointer is null too, so without a caption nothing happens.
    if (auto *label = qobject_cast<QLabel *>(ProgressCaption))
        label->setText(text);
    else if (auto *edit = qobject_cast<QLineEdit *>(ProgressCaption))
        edit->setText(text);
}

} // namespace printing
