/*
 * Shows which board and position each channel is assigned to, and saves the changes after several
 * checks. The table edits m_assignment, a working copy, while m_constants records whether
 * calibration constants stay with their channel or move with the place. Saving runs in stages: the
 * assignment is checked, every board is polled, examine decides with the answers whether the
 * change is allowed, and save stores it. The polls are answered later, so the panel is disabled
 * until the last one is in.
 */
#include "calibration/windows/boards/assignmentpanel.h"

#include "calibration/windows/boards/statequestions.h"
#include "calibration/windows/messages.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

#include <QBoxLayout>

#include <numeric>

namespace calibration {
namespace {

// The last number is included: 2 gives 0, 1 and 2, and -1 gives an empty list.
QStringList numbersTo(int last)
{
    QStringList numbers;
    for (int number = 0; number <= last; ++number)
        numbers << QString::number(number);
    return numbers;
}

} // namespace

AssignmentPanel::AssignmentPanel(Session &session) : QGroupBox("Channel Assignment"), m_session(session)
{
    // Builds both editable columns, which differ only in the member they show and the highest
    // number they offer. Text that isn't a number is refused and leaves the old value.
    const auto column = [this](const char *title, int ChannelPlace::*value, auto lastOf) {
        return widgets::Column{
            .title = title,
            .cell = [=, this](int row) { return QString::number(m_assignment[std::size_t(row)].*value); },
            .store =
                [=, this](int row, const QString &text) {
                    const auto number = platform::parseInt(text);
                    if (number)
                        m_assignment[std::size_t(row)].*value = *number;
                    return number.has_value();
                },
            .choices = [=](int row) { return numbersTo(lastOf(row)); }};
    };
    m_model = new widgets::TableModel(
        {{.title = "Chan. no.",
          .cell = [this](int row) { return QString::number(m_session.tester.shownNumber(row)); }},
         column("Brd. addr.", &ChannelPlace::board,
                [this](int) { return m_session.tester.settings.ChanContBrd - 1; }),
         column("Brd. pos.", &ChannelPlace::position, [this](int row) {
             // The choice of positions follows the board that is entered in the same row. If the
             // type of that board isn't known, only 0 is offered.
             const int board = m_assignment[std::size_t(row)].board;
             return m_session.tester.BrdTypes.has(board) ? lastPosition(m_session.tester, board) : 0;
         })});
    auto *content = new QVBoxLayout(this);
    QTableView *grid = widgets::tableView("ChAssignGrid", m_model);
    widgets::showAllColumns(*grid);
    content->addWidget(grid, 1);
    content->addWidget(widgets::row(
        {widgets::button("SetDefBtn", "Set default",
                         [this] {
                             m_assignment = defaultAssignment(m_session.tester);
                             m_constants = Constants::StayWithChannel;
                             m_model->refresh(int(m_assignment.size()));
                         }),
         widgets::button("SaveAssignBtn", "Save", [this] { SaveAssignBtnClick(); }), widgets::stretch}));
    LoadChAssign();
}

// Drops whatever was edited or suggested and returns to the stored assignment.
void AssignmentPanel::LoadChAssign()
{
    m_assignment = storedAssignment(m_session.tester);
    m_constants = Constants::StayWithChannel;
    m_model->refresh(int(m_assignment.size()));
}

// Unlike a change by hand, a suggestion makes the constants move with the place. It is only shown
// here and has to be saved by the operator.
void AssignmentPanel::suggest(const Assignment &assignment)
{
    m_assignment = assignment;
    m_constants = Constants::MoveWithPlace;
    m_model->refresh(int(m_assignment.size()));
    inform("Please review and save suggested Channel Assignments.");
}

// A suggestion counts as present before it is saved, together with later edits to it. Other edits
// don't count until they are stored.
Assignment AssignmentPanel::present() const
{
    return m_constants == Constants::MoveWithPlace ? m_assignment : storedAssignment(m_session.tester);
}

// Every board is asked first whether it is there.
void AssignmentPanel::SaveAssignBtnClick()
{
    if (const auto checked = checkAssignment(m_session.tester, m_assignment); !checked)
        return warn(checked.error());
    const int boards = m_session.tester.settings.ChanContBrd;
    // Shared, because the answers arrive after this method may have returned, and each callback
    // needs the same set and counter.
    const auto silent = std::make_shared<std::set<int>>();
    const auto waiting = std::make_shared<int>(boards);
    setEnabled(false);
    for (int board = 0; board < boards; ++board) {
        m_session.commands.poll(board, [this, board, silent, waiting](const Answer &answer) {
            if (!answer.hasCome())
                silent->insert(board);
            // Answers may come in any order, and only the last one goes on. With 3 boards the
            // counter falls to 2, 1 and then 0.
            if (--*waiting > 0)
                return;
            setEnabled(true);
            examine(*silent);
        });
    }
}

void AssignmentPanel::examine(const std::set<int> &silentBoards)
{
    // Every channel is listed, from 0, since the assignment is stored as a whole.
    std::vector<int> channels(std::size_t(m_session.tester.channelCount()));
    std::iota(channels.begin(), channels.end(), 0);
    const StateTexts texts{
        "No Controller. If changing from fewer active channels to more, try exiting program, power cycling "
        "tester, and try again. Or, if you are sure you wish to save the channel assignments, click Yes to "
        "continue.",
        "changing the channel assignment. Are you sure you wish to save the channel assignments?",
        "All channels must be available for changing the channel assignment. "};
    if (mayChange(m_session.tester, channels, silentBoards, texts))
        save();
}

void AssignmentPanel::save()
{
    // The question about ratings is asked only when constants stay with their channels and may so
    // meet another board.
    if (m_constants == Constants::StayWithChannel) {
        const auto question = ratingsQuestion(m_session.tester, m_assignment);
        if (question && !platform::confirmCarefully(*question))
            return;
    }
    // Logs still being worked on are finished before the assignment changes beneath them.
    m_session.verifyLogs.waitUntilIdle();
    if (const auto stored = saveAssignment(m_session.tester, m_assignment, m_constants); !stored)
        return complain(stored.error());
    for (const QString &note : m_session.loadVerifications())
        warn(note);
    // The tester may have fewer channels now: with 4 left, a selected channel 7 becomes 3, the
    // last one.
    m_session.channel = std::min(m_session.channel, m_session.tester.channelCount() - 1);
    // Reloading also resets m_constants, so the next save doesn't move constants again. It comes
    // before the signal, so that listeners find the stored assignment.
    LoadChAssign();
    Q_EMIT saved();
    inform("Channel Assignments saved");
}

} // namespace calibration
