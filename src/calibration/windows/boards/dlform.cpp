/*
 * Polls the boards one after another and loads firmware into those that ask for it. Each step
 * starts the next from its callback, so the dialog has one command under way at a time. After the
 * last board it closes and lists the failures together.
 */
#include "calibration/windows/boards/dlform.h"

#include "calibration/windows/messages.h"
#include "widgets/fields/controls.h"

#include <QPointer>
#include <QTimer>

namespace calibration {

TDLForm::TDLForm(Session &session, QWidget *parent)
    : Dialog("TDLForm", "Downloading", parent), m_session(session), m_status(widgets::label("DLLabel"))
{
    add(m_status);
    m_status->setMinimumWidth(m_status->fontMetrics().averageCharWidth() * 50);
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

void TDLForm::showEvent(QShowEvent *event)
{
    Dialog::showEvent(event);
    // A spontaneous event comes from the window system, such as when a minimized window is
    // restored, and would start a second round.
    if (!event->spontaneous())
        serve(0);
}

// The rest of an image would come between the constants that follow. The board asks for its firmware again.
void TDLForm::reject()
{
    m_session.link.clear();
    Dialog::reject();
}

void TDLForm::serve(int board)
{
    // Channel boards come first, then the AI boards. With 8 and 2 of them, 8 is AI Board 0 and 10
    // ends the round.
    if (board == m_session.tester.settings.ChanContBrd + m_session.tester.settings.AddInputBrd) {
        accept();
        if (!m_faults.isEmpty())
            warn(m_faults.join(u'\n'));
        return;
    }
    const bool isChannelBoard = board < m_session.tester.settings.ChanContBrd;
    const QString name = isChannelBoard
                             ? QString("Controller %1").arg(board)
                             : QString("AI Board %1").arg(board - m_session.tester.settings.ChanContBrd);
    m_status->setText("Asking " + name);
    // The answer can come after the dialog was cancelled or deleted.
    m_session.commands.poll(board, [self = QPointer(this), board, name](const Answer &answer) {
        if (!self || !self->isVisible())
            return;
        if (answer.outcome != boards::Outcome::WantsFirmware)
            return self->serve(board + 1);
        self->m_status->setText("DownLoading " + name);
        self->m_session.commands.loadFirmware(board, [self, board](const Result<void> &loaded) {
            if (!self)
                return;
            // One failed board doesn't stop the others.
            if (!loaded)
                self->m_faults << loaded.error();
            if (self->isVisible())
                self->serve(board + 1);
        });
    });
}

} // namespace calibration
