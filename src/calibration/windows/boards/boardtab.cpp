/*
 * Shows the settings of one board at a time and saves them. A load fills the form from the
 * tester's record and keeps a snapshot of what the form then gives back; a difference from that
 * snapshot means unsaved entries. A save checks the entries, polls the board, puts the questions
 * to the operator, stores the change, loads the form anew and only then sends the change to the
 * board. While a command is under way the content is disabled, and that same flag keeps the
 * operator on the tab.
 */
#include "calibration/windows/boards/boardtab.h"

#include "boards/setup/choices.h"
#include "boards/windows/boardform.h"
#include "boards/windows/timingpanel.h"
#include "calibration/core/boards/boardsaving.h"
#include "calibration/core/start/startup.h"
#include "calibration/windows/boards/assignmentpanel.h"
#include "calibration/windows/boards/combinedlimitspanel.h"
#include "calibration/windows/boards/powersafety.h"
#include "calibration/windows/boards/statequestions.h"
#include "calibration/windows/messages.h"
#include "records/layouts.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

#include <QBoxLayout>

namespace calibration {
namespace {

using boards::BoardForm, boards::BoardSettings;

class BoardTab : public Tab
{
public:
    explicit BoardTab(Session &session);

    void enter() override;
    bool mayLeave() override { return m_content->isEnabled(); } // not while a board is being saved
    bool mayDropEntries() override;

private:
    Tester &tester() const { return session().tester; }
    void LoadBoard();
    void showTiming(const records::TVBBrdTypeStruct &board);
    void BoardTypeComboChange(int brdType);
    void RangeComboChange(int SpecialRange);
    BoardSettings chosenSettings() const;

    void SaveBoardBtnClick();
    bool confirmStates(int board, bool isSilent) const;
    void save(int board);
    void refuse(const boards::TimingRefusal &refusal);
    void sendTo(int board, const BoardChange &change);
    void tellSaved(int board, const BoardChange &change, const Result<void> &sent);

    BoardForm *m_form;
    int m_board = 0; // the shown one
    // Taken from the form right after a load, not from the record, so a value that the form gives
    // back differently doesn't count as an edit.
    BoardSettings m_saved;
    QCheckBox *m_useTimingData;
    AssignmentPanel *m_assignment;
    CombinedLimitsPanel *m_combinedLimits;
    QWidget *m_content;
};

BoardTab::BoardTab(Session &session)
    : Tab("CtrlBrdSheet", session),
      m_form(new BoardForm(session.tester.settings.SystemType, session.tester.settings.ChanContBrd,
                           BoardForm::Type7::WithoutRanges)),
      m_useTimingData(
          m_form->fields()->add({}, widgets::checkBox("UseTimingDataCB", "Use board timing data"))),
      m_assignment(new AssignmentPanel(session)),
      m_combinedLimits(new CombinedLimitsPanel(session))
{
    QWidget *save = widgets::button("SaveBoardBtn", "Save Board", [this] { SaveBoardBtnClick(); });
    m_content = widgets::row({widgets::column({m_form, widgets::row({widgets::stretch, save})}),
                              widgets::column({m_assignment, m_combinedLimits})});
    (new QHBoxLayout(this))->addWidget(m_content);
    // The form already carries the new number when the signal comes. It is set back first because
    // mayDropEntries may reload, and LoadBoard takes the number from the form. With board 2 shown
    // and 5 chosen, the form returns to 2, the question is about the entries of 2, and only a yes
    // leads on to 5.
    connect(m_form, &BoardForm::boardChosen, this, [this](int board) {
        m_form->setBoard(m_board);
        if (!mayDropEntries())
            return;
        m_form->setBoard(board);
        LoadBoard();
    });
    connect(m_form, &BoardForm::boardTypeChosen, this, &BoardTab::BoardTypeComboChange);
    connect(m_form, &BoardForm::rangeChosen, this, &BoardTab::RangeComboChange);
    // clicked comes from the operator only, not from setChecked. With toggled, showTiming would
    // replace a board's stored delays by the defaults of its type.
    connect(m_useTimingData, &QCheckBox::clicked, this, [this](bool isChecked) {
        m_form->timing()->setVisible(isChecked);
        BoardTypeComboChange(m_form->boardType());
    });
    m_form->setPowerFailEditable();
    m_form->timing()->setToolTip(
        "Relay cycle time in ms.\r\n"
        "\"CHG/DIS delay\" is the time from the DAC is off until the CHG/DIS relay is set\r\n"
        "\"ISO Close delay\" is the time CHG/DIS relay is set until the Isolation relay is set to close\r\n"
        "\"DAC ON delay\" is the time from the Isolation relay is set to close until the DAC turns on");
    // Handed over as a function, so that a check uses the speed chosen at that moment and not the
    // one from construction.
    m_form->timing()->checkDelays([this] { return m_form->speed(); });
    LoadBoard();
}

void BoardTab::enter()
{
    // Comes before LoadBoard, which reads the board number from this form.
    m_form->setBoardCount(tester().settings.ChanContBrd);
    m_assignment->LoadChAssign();
    LoadBoard();
}

// Asks only if the form differs from the snapshot. A no leaves the entries as they are.
bool BoardTab::mayDropEntries()
{
    if (chosenSettings() == m_saved)
        return true;
    const bool mayDrop = widgets::mayLose("Board settings", "Continue");
    // After the reload the form equals m_saved again, so the next call doesn't ask about the same
    // entries.
    if (mayDrop)
        LoadBoard();
    return mayDrop;
}

// Brings m_board, the form and m_saved into step for the board chosen in the form. Entries that
// were not saved are gone afterwards, so callers ask first or have just saved or refused.
void BoardTab::LoadBoard()
{
    m_board = m_form->board();
    records::TVBBrdTypeStruct board{};
    BrdTypeToVB(tester().BrdTypes[m_board], board);
    // Must come before showTiming, which works out the delays with the speed shown in the form.
    m_form->showBoard(board);
    showTiming(board);
    // Last of the form's steps, since chosenSettings also reads the timing box and the delays.
    m_saved = chosenSettings();
    m_combinedLimits->setVisible(tester().settings.Combyn);
    m_combinedLimits->LoadCmbAllowedSettings();
}

void BoardTab::showTiming(const records::TVBBrdTypeStruct &board)
{
    const bool isOffered = offersOwnTiming(tester());
    const bool hasOwnTiming = board.SWFlags & boards::userTimingFlag;
    m_useTimingData->setVisible(isOffered);
    // Follows the record even when the box is hidden, so chosenSettings still carries the timing
    // of a board that has the flag.
    m_useTimingData->setChecked(hasOwnTiming);
    m_form->timing()->setVisible(isOffered && hasOwnTiming);
    m_form->timing()->setTiming(
        boards::storedTiming(board, m_form->speed(), boards::Heartbeat::AtBoardSpeed));
}

void BoardTab::BoardTypeComboChange(int brdType)
{
    // A negative type means that none is chosen, and there are no defaults for it. Otherwise the
    // defaults replace any delays already typed.
    if (m_useTimingData->isChecked() && brdType >= 0)
        m_form->timing()->setDefaults(brdType);
}

void BoardTab::RangeComboChange(int SpecialRange)
{
    // Pairs of special range and channel count: choosing range 1 also chooses 4 channels, range 2
    // chooses 2. A range that isn't listed leaves the channel count alone.
    constexpr std::pair<int, int> channelsOfRanges[] = {{0, 8}, {1, 4}, {2, 2}, {boards::hyperSwitch, 4}};
    for (const auto &[range, channels] : channelsOfRanges) {
        if (range == SpecialRange)
            m_form->chooseChannels(channels);
    }
    if (SpecialRange == boards::hyperSwitch)
        inform("Please set Range 1 specs to match Range 4.\n"
               "Calibrate charge and discharge for Range 1, Range 4, and Voltage.");
}

BoardSettings BoardTab::chosenSettings() const
{
    BoardSettings settings = m_form->settings();
    // Without the check mark the timing stays as the form's own settings gave it, so delays left
    // in the hidden panel don't count as a change.
    if (m_useTimingData->isChecked())
        settings.timing = m_form->timing()->timing();
    return settings;
}

// The board is asked first whether it is there.
void BoardTab::SaveBoardBtnClick()
{
    if (!m_form->checkSpeed())
        return;
    const int board = m_form->board();
    // Keeps the entries and the board number from changing between the poll and the save, since
    // save reads the form only after the answer.
    m_content->setEnabled(false);
    // A board that doesn't answer may still be saved. Its silence only changes which question the
    // operator gets.
    session().commands.poll(board, [this, board](const Answer &answer) {
        m_content->setEnabled(true);
        if (confirmStates(board, !answer.hasCome()))
            save(board);
    });
}

bool BoardTab::confirmStates(int board, bool isSilent) const
{
    if (session().AdminPrivileges && isServiceInstallation(tester().paths().SystemPath))
        return true;
    // The set holds this board or nothing, so either all of its channels count as silent or none.
    // A board without channels raises no question.
    return mayChange(tester(), tester().channelsOf(board), isSilent ? std::set{board} : std::set<int>(),
                     {"no Controller. If you are sure you wish to save the board, click Yes to continue.",
                      "saving the board. Are you sure you wish to save the board?",
                      QString("The settings for board %1 are NOT saved.").arg(board)});
}

// Every step up to saveBoard can still give up with nothing stored. The entries stay in the form
// after a refusal, except after the power check, which reloads the board.
void BoardTab::save(int board)
{
    const BoardSettings settings = chosenSettings();
    if (settings.brdType < 0)
        return warn("No board type has been selected. Board not saved");
    // The power check needs a channel's limits. A board without channels is judged by the last
    // channel of the tester.
    const std::vector<int> channels = tester().channelsOf(board);
    if (CheckBoardPowerSafety(tester(), channels.empty() ? tester().channelCount() - 1 : channels.front(),
                              settings.brdType))
        return LoadBoard();
    // Works from the assignment on display, so a suggestion that still waits for "Save" is taken
    // into account.
    const auto change = changeOf(tester(), board, settings, m_assignment->present());
    if (!change)
        return refuse(change.error());
    if (const auto saved = saveBoard(tester(), board, *change); !saved)
        return complain(saved.error());
    // The range for calibration is an index into a list: control mode 1 gets index 3, which is
    // Range 1, and other modes get index 0, which is Range 4.
    if (change->record.SpecialRange == boards::hyperSwitch) {
        constexpr int range4 = 0, range1 = 3; // in the list of ranges
        ChannelOptions &options = session().settings.channel;
        options.range = options.controlMode == 1 ? range1 : range4;
    }
    // Renews the snapshot, so the saved entries no longer count as unsaved.
    LoadBoard();
    sendTo(board, *change);
}

void BoardTab::refuse(const boards::TimingRefusal &refusal)
{
    warn(refusal.text);
    if (refusal.field != boards::DelayField::None)
        m_form->timing()->focusOn(refusal.field);
}

void BoardTab::sendTo(int board, const BoardChange &change)
{
    // Keeps its own copy of the change, because the one in save() is gone by the time the board
    // answers.
    const auto sent = [this, board, change](const Result<void> &outcome) {
        m_content->setEnabled(true);
        Q_EMIT statusChanged(0, "Status: Idle");
        tellSaved(board, change, outcome);
    };
    m_content->setEnabled(false);
    // Either command ends in the same callback, which enables the content again and reports the
    // outcome.
    if (!change.needsOtherFirmware)
        return session().commands.configure(board, sent);
    Q_EMIT statusChanged(0, QString("Status: DownLoading Controller %1").arg(board));
    session().commands.reloadFirmware(board, sent);
}

// The settings are already stored here, so a failed transfer is a warning and not a failed save.
void BoardTab::tellSaved(int board, const BoardChange &change, const Result<void> &sent)
{
    const std::vector<int> channels = tester().channelsOf(board);
    // The first channel's charge limits stand for the whole board. Without channels there is
    // nothing to set up.
    const QString toDo =
        channels.empty()
            ? QString()
            : boards::rangesToSetUp(tester().settings.SystemType, change.record.brdType,
                                    change.record.SpecialRange, tester().ChParms[channels.front()].chg);
    if (sent)
        inform(toDo.isEmpty() ? "Board saved" : "Board saved." + toDo);
    else
        warn("Board saved. It gets its settings when the tester program starts, since it could not be told "
             "now: "
             + sent.error() + toDo);
    // A suggestion equal to the stored assignment leaves nothing to save, so the panel returns to
    // the stored one. An empty suggestion leaves the panel untouched.
    if (change.suggestion == storedAssignment(tester()))
        m_assignment->LoadChAssign(); // an earlier change was taken back
    else if (!change.suggestion.empty())
        m_assignment->suggest(change.suggestion);
    if (change.hasNewChannels)
        warn("New channels were detected. Please update channel specifications, if needed.");
}

} // namespace

Tab *makeBoardTab(Session &session)
{
    return new BoardTab(session);
}

} // namespace calibration
