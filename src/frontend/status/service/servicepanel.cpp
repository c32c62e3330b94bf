#include "frontend/status/service/servicepanel.h"

#include "frontend/startup/boards/autotestlibrary.h"
#include "frontend/startup/boards/messages.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "frontend/status/service/displaytexts.h"
#include "platform/messages.h"
#include "platform/processes/protectedcall.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

#include <QGridLayout>

namespace frontend {
namespace {

using namespace widgets;

constexpr int displaysPerBoard = int(std::tuple_size_v<AutoDisplayData>);

// Cancel and an empty answer do nothing.
void askAnd(const QString &title, const QString &prompt, const QString &proposal,
            const std::function<Result<void>(const QString &)> &act)
{
    const QString answer = platform::askText(title, prompt, proposal).value_or(QString());
    if (answer.trimmed().isEmpty())
        return;
    if (const Result<void> done = act(answer); !done)
        alert(done.error());
}

void setDigitalOutputs()
{
    askAnd({}, "Enter output byte", {}, [](const QString &answer) {
        return numberBetween(answer, 0, UINT8_MAX, "The output byte").map([](int outputs) {
            SendDigitalOutputs(0, quint8(outputs), 0);
        });
    });
}

void checkCalibration()
{
    const int channel = state().CurrentChannel;
    const int error = UpdateChannelCal(channel);
    alert(error == 0 ? QString("Channel  %1 is good").arg(shownNumber(channel))
                     : QString("Range error  %1 on channel  %2").arg(error).arg(shownNumber(channel)));
}

void setIsolationRelay(bool on)
{
    askAnd(on ? "Iso relay ON" : "Iso relay OFF", on ? "Channabelel (1 based)" : "Channel (1 based)", {},
           [on](const QString &answer) {
               return numberBetween(answer, shownNumber(0), shownNumber(channelCount() - 1), "The channel")
                   .map([on](int number) {
                       dll::SetIsoRelay(*channelOfShownNumber(number), records::wordBool(on));
                   });
           });
}

Result<void> send(const DisplayText &text)
{
    auto *HandleAutoDisplayData =
        autoTestEntry<decltype(autotest::HandleAutoDisplayData)>("HandleAutoDisplayData");
    if (!HandleAutoDisplayData)
        return failure(QString("The library %1 is not installed.").arg(autotest::libraryName));
    const auto board = qint16(text.board);
    HandleAutoDisplayData(&board, &text.row);
    return {};
}

std::function<void()> sending(const QString &prompt, Result<DisplayText> (*textOf)(const QString &),
                              const QString &proposal = "0/0")
{
    return [=] {
        askAnd({}, prompt, proposal, [=](const QString &answer) { return textOf(answer).and_then(send); });
    };
}

void showRawResistance()
{
    if (const Result<void> sent = send(rawResistanceText()); !sent)
        alert(sent.error());
}

QWidgetList displayButtons()
{
    const QString numbers = "Enter the board/display numbers and hit OK. ";
    return {
        button(
            "SendLCD01Btn", "Send one set LCD",
            sending(numbers
                        + "You will then get one string to the display. If you enter display -1 it will be "
                          "sent to all.",
                    oneStringText)),
        button(
            "SendLCD02Btn", "Send all set LCD",
            sending(numbers
                        + "You will then get four strings to the display. If you enter display -1 they will "
                          "be sent to all.",
                    fourStringsText)),
        button(
            "SetLEDBtn", "Set LED",
            sending("Enter the board/display/redLED/greenLED numbers. To have it scanning through the LED's "
                    "enter board/display/SCAN and hit OK. ",
                    ledText, "0/0/SCAN")),
        button("ReadIDBtn", "ReadID", sending(numbers + "It will then send a ReadID.", readIdText)),
        button("DispRawResBtn", "Disp raw Resis", showRawResistance)};
}

} // namespace

ServicePanel::ServicePanel()
    : m_toggle(button("ShowDispBtn", "Show Disp Btns", [this] { toggleButtonFrame(); })),
      m_buttonFrame(makeButtonFrame())
{
    constexpr int perRow = 8;
    // No board reports its digital inputs to the front end.
    QWidgetList all = {button("Command5", "Digital IN", [] { alert("0"); }),
                       button("SetDigOutBtn", "Digital Out", setDigitalOutputs),
                       button("Command6", "Check cal", checkCalibration),
                       button("Command7", "Crash DLL", [] { platform::callProtected(dll::CrashDll); }),
                       button("Command8", "Iso relay OFF", [] { setIsolationRelay(false); }),
                       button("Command9", "Iso relay ON", [] { setIsolationRelay(true); }),
                       button("Command3", "SafetySuspend"),
                       checkBox("SlowRelayCheck", "Slow Relay"),
                       m_toggle};
    all << displayButtons() << checkBox("DualRangeCheck", "Dual Range");

    auto *grid = new QGridLayout(this);
    grid->setContentsMargins({});
    for (int index = 0; index < all.size(); ++index)
        grid->addWidget(all[index], index / perRow, index % perRow);
}

QWidget *ServicePanel::makeButtonFrame()
{
    std::vector<Column> columns = {
        {.cell = [](int display) { return QString("Disp  %1").arg(display); }, .widest = "Disp  00"}};
    for (int board = 0; board < std::clamp<int>(settings().Auxiliary_Input_Boards, 2, autoDisplayBoards);
         ++board) {
        columns.push_back(
            {.title = QString("Brd %1").arg(board),
             .cell =
                 [board](int display) {
                     return QString::number(state().AutoDisplayTable[board][display], 16).toUpper();
                 },
             .alignment = Qt::AlignHCenter});
    }
    m_buttons = new TableModel(std::move(columns));
    QTableView *view = tableView("AutoBtnGrid", m_buttons);
    view->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);

    auto *frame = new QWidget(this, Qt::Tool | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    frame->setObjectName("BtnFrame");
    frame->setWindowTitle("Buttons");
    (new QVBoxLayout(frame))->addWidget(view);
    return frame;
}

void ServicePanel::toggleButtonFrame()
{
    m_buttons->refresh(displaysPerBoard);
    m_buttonFrame->setVisible(!m_buttonFrame->isVisible());
    m_toggle->setText(m_buttonFrame->isVisible() ? "Hide Disp Btns" : "Show Disp Btns");
}

void ServicePanel::showDisplayButtons()
{
    if (m_buttonFrame->isVisible())
        m_buttons->refresh(displaysPerBoard);
}

} // namespace frontend
