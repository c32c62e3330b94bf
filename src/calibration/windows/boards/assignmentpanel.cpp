#include "calibration/windows/boards/assignmentpanel.h"

#include "calibration/windows/messages.h"
#include "platform/numbers.h"
#include "platform/oneof.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

#include <QBoxLayout>

namespace calibration {
namespace {

using platform::Button, platform::Severity;
using records::ChannelState;

QStringList numbersTo(int last)
{
    QStringList numbers;
    for (int number = 0; number <= last; ++number)
        numbers << QString::number(number);
    return numbers;
}

bool isSure(const QString &text, Button yes, Button no)
{
    return platform::ask({.text = text, .severity = Severity::Warning, .buttons = {yes, no}, .careful = true})
           == yes;
}

// Nothing when there is nothing to ask.
std::optional<bool> askAbout(const Tester &tester, int channel, bool isSilent)
{
    const ChannelState state = tester.PosData[channel].Stat;
    const QString name = QString("Channel %1 ").arg(channel + 1);
    if (isSilent) {
        const records::ExtParam &place = tester.ExtParams[channel];
        return isSure(
            name
                + QString("at Board %1, Position %2 has Status No Controller. If changing from fewer "
                          "active channels to more, try exiting program, power cycling tester, and "
                          "try again. Or, if you are sure you wish to save the channel assignments, "
                          "click Yes to continue.")
                      .arg(place.BrdNr)
                      .arg(place.BrdPos),
            Button::Yes, Button::Cancel);
    }
    if (!platform::isOneOf(state, ChannelState::Suspended, ChannelState::Completed))
        return std::nullopt;
    return isSure(name + (state == ChannelState::Suspended ? "is Suspended. " : "is Completed. ")
                      + "All channels must normally have Available status for changing the channel "
                        "assignment. Are you sure you wish to save the channel assignments?",
                  Button::Yes, Button::No);
}

} // namespace

AssignmentPanel::AssignmentPanel(Session &session) : QGroupBox("Channel Assignment"), m_session(session)
{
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
        {{.title = "Chan. no.", .cell = [](int row) { return QString::number(row + 1); }},
         column("Brd. addr.", &ChannelPlace::board,
                [this](int) { return m_session.tester.settings.ChanContBrd - 1; }),
         column("Brd. pos.", &ChannelPlace::position, [this](int row) {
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

void AssignmentPanel::LoadChAssign()
{
    m_assignment = storedAssignment(m_session.tester);
    m_constants = Constants::StayWithChannel;
    m_model->refresh(int(m_assignment.size()));
}

void AssignmentPanel::suggest(const Assignment &assignment)
{
    m_assignment = assignment;
    m_constants = Constants::MoveWithPlace;
    m_model->refresh(int(m_assignment.size()));
    tell("Please review and save suggested Channel Assignments.");
}

// Every board is asked first whether it is there.
void AssignmentPanel::SaveAssignBtnClick()
{
    if (const auto checked = checkAssignment(m_session.tester, m_assignment); !checked)
        return warn(checked.error());
    const int boards = m_session.tester.settings.ChanContBrd;
    const auto silent = std::make_shared<std::set<int>>();
    const auto waiting = std::make_shared<int>(boards);
    setEnabled(false);
    for (int board = 0; board < boards; ++board) {
        m_session.commands.poll(board, [this, board, silent, waiting](const Answer &answer) {
            if (!answer.hasCome())
                silent->insert(board);
            if (--*waiting > 0)
                return;
            setEnabled(true);
            examine(*silent);
        });
    }
}

void AssignmentPanel::examine(const std::set<int> &silentBoards)
{
    const Tester &tester = m_session.tester;
    // Nobody can agree to these, so they come before the first question.
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        using enum ChannelState;
        if (!platform::isOneOf(tester.PosData[channel].Stat, Available, Blocked, NotApplicable, Suspended,
                               Completed))
            return warn(
                QString("Channel %1 is not available. All channels must be available for changing the "
                        "channel assignment. ")
                    .arg(channel + 1));
    }
    for (int channel = 0; channel < tester.channelCount(); ++channel) {
        const auto agreed = askAbout(tester, channel, silentBoards.contains(tester.boardOf(channel)));
        if (agreed == false)
            return;
        if (agreed == true)
            break; // once is enough
    }
    save();
}

void AssignmentPanel::save()
{
    if (const auto stored = saveAssignment(m_session.tester, m_assignment, m_constants); !stored)
        return tellError(stored.error());
    LoadChAssign();
    Q_EMIT saved();
    tell("Channel Assignments saved");
}

} // namespace calibration
