/*
 * Shows one board's settings and saves them on request. ShowBoard() fills the form from the shared
 * record and keeps a snapshot of the choices in m_saved, against which unsaved() compares.
 * Choosing another board first passes through leaveBoard(), which may turn back. Saving asks and
 * checks first, then has the record built and stored, and ends by showing the board afresh, which
 * also renews the snapshot.
 */
#include "engine/dialogs/boards/boardsettingstab.h"

#include "boards/setup/choices.h"
#include "boards/windows/timingpanel.h"
#include "engine/base/events/notices.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/boards/boardsaving.h"
#include "engine/link/wire/boardtable.h"
#include "records/system.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

#include <QPointer>
#include <QVBoxLayout>

namespace engine::dialogs {

BoardSettingsTab::BoardSettingsTab()
    : m_form(new boards::BoardForm(base::settings().SystemType, base::shared().boards.count()))
{
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_form, 1);
    layout->addWidget(widgets::row(
        {widgets::stretch, widgets::button("SaveBoardBtn", "Save Board", [this] { SaveBoardBtnClick(); })}));
    connect(m_form, &boards::BoardForm::boardChosen, this, &BoardSettingsTab::leaveBoard);
    connect(m_form, &boards::BoardForm::boardTypeChosen, m_form->timing(), &boards::TimingPanel::setDefaults);
    ShowBoard();
    // Read-only until the edit permission is granted.
    EnableControls(false);
}

QString BoardSettingsTab::unsaved() const
{
    return chosenSettings() == m_saved ? QString() : QString("Board settings");
}

void BoardSettingsTab::leaveBoard()
{
    // The question runs its own event loop, in which the window may be closed and this tab
    // deleted; no member may be touched afterwards without this check.
    const QPointer stillOpen(this);
    const bool leaves = widgets::mayLose(unsaved(), "Continue");
    // The form already has the newly chosen board, while m_board is still the one whose settings
    // are shown, so a refusal goes back to it.
    if (stillOpen)
        leaves ? ShowBoard() : m_form->setBoard(m_board);
}

void BoardSettingsTab::ShowBoard()
{
    m_board = m_form->board();
    const int systemType = base::settings().SystemType;
    records::TVBBrdTypeStruct &board = base::shared().boards[m_board];
    // Clears the flag in the shared record itself, not just in the form, when the board has too
    // many or too few channels for pulse mode.
    if (boards::hasVariableBoards(systemType) && !boards::hasPulseMode(systemType, board.activeChan + 1))
        board.SWFlags &= ~boards::pulseModeFlag;
    m_form->showBoard(board);

    const bool hasOwnTiming = board.SWFlags & boards::userTimingFlag;
    // Needs the form's speed, so the board has to be shown first.
    m_form->timing()->setTiming(hasOwnTiming ? boards::storedTiming(board, m_form->speed())
                                             : boards::UserTiming{boards::defaultDelays(board.brdType)});
    m_form->timing()->setVisible(hasOwnTiming && systemType == 0 && usesBoardTimingData());
    // Taken last, since chosenSettings() includes the timing only if the panel is not hidden. An
    // earlier snapshot could differ from the form at once.
    m_saved = chosenSettings();
}

boards::BoardSettings BoardSettingsTab::chosenSettings() const
{
    boards::BoardSettings settings = m_form->settings();
    // Asks isHidden() and not isVisible(), which would be false as long as the tab itself is not
    // on screen, as in the constructor.
    if (!m_form->timing()->isHidden())
        settings.timing = m_form->timing()->timing();
    return settings;
}

// The boards are polled, and a remote client may start a test, while the operator is asked.
void BoardSettingsTab::SaveBoardBtnClick()
{
    const int board = m_form->board();
    if (!base::orWarn(checkBoardIsIdle(board)))
        return;
    const boards::BoardSettings settings = chosenSettings();
    const std::vector<int> channels = link::channelsOf(board);
    const QPointer stillOpen(this);
    // A board without channels is judged by the power limits of the tester's last channel. A
    // negative type means that none is chosen, and skips the question.
    const bool quit = settings.brdType >= 0
                      && QuitBdPwrSelection(channels.empty() ? base::channelCount() - 1 : channels.front(),
                                            settings.brdType);
    if (!stillOpen)
        return;
    if (quit)
        return ShowBoard();

    // The record is read only now, so that it includes what has changed while the question was
    // open.
    const auto changed = withTiming(base::shared().boards[board], settings);
    if (!changed)
        return refuse(changed.error());
    if (!m_form->checkSpeed())
        return;
    const Result<bool> isConfigured = saveBoard(board, *changed);
    if (!base::orWarn(isConfigured))
        return;
    // Also right when the board did not answer: the record is stored by then, so nothing is
    // unsaved.
    ShowBoard();
    const QString toDo =
        channels.empty()
            ? QString()
            : boards::rangesToSetUp(base::settings().SystemType, changed->brdType, changed->SpecialRange,
                                    base::shared().chParms[channels.front()].chg);
    if (*isConfigured)
        base::inform(toDo.isEmpty() ? "Board saved" : "Board saved." + toDo);
    else
        base::warn("Board saved, but the board did not answer and still works with its old settings. "
                   "Save it again when the board answers."
                   + toDo);
}

// The panel may be hidden, but the operator has to get at what was refused.
void BoardSettingsTab::refuse(const boards::TimingRefusal &refusal)
{
    m_form->forgetSpeedCheck();
    if (refusal.field != boards::DelayField::None) {
        // Once shown, the panel counts in chosenSettings(), so the corrected delays are used at
        // the next save.
        m_form->timing()->show();
        m_form->timing()->focusOn(refusal.field);
    }
    base::warn(refusal.text);
}

} // namespace engine::dialogs
