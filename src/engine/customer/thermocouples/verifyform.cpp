/*
 * Shows the verification window and drives the test behind it once a second. The timer's tick
 * advances the test first and then lets the window redraw itself from the test's state; button
 * clicks change the test and redraw at once. The test lives beside the window in the unit's state
 * rather than inside it, so it goes on ticking after the window has closed.
 */
#include "engine/customer/thermocouples/verifyform.h"

#include "engine/base/state/shared.h"
#include "engine/customer/colors.h"
#include "engine/customer/places.h"
#include "engine/customer/thermocouples/report.h"
#include "engine/watchdogs/events.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "printing/printer/printer.h"
#include "records/sharedtable.h"
#include "records/system.h"
#include "records/vocabulary.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/scans/scanner.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

#include <QHeaderView>
#include <QProgressBar>
#include <QTableView>
#include <QTimer>

namespace engine::customer {
namespace {

using namespace widgets;
using State = BoardVerification::State;

// The window refers to the test held here, so the test must outlive it.
struct VerificationBench {
    VerificationBench() { timer.callOnTimeout(verificationTick); }

    QTimer timer;
    watchdogs::TickGuard guard{Place::VerificationTick};
    BoardVerification test;
    WindowSlot window;
};

constinit UnitOf<VerificationBench> state;

class TTC_VerifyForm : public Dialog
{
public:
    explicit TTC_VerifyForm(BoardVerification &test)
        : Dialog("TTC_VerifyForm", "TREVIK Thermocouple Verification"), m_test(test)
    {
        constexpr int largePoints = 24;
        // Customizing drops the default title bar buttons, leaving the title and the close button.
        setWindowFlags(Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint
                       | Qt::WindowCloseButtonHint);
        setEmphasis(*m_programming, largePoints);
        setEmphasis(*m_result, largePoints, false);
        for (QLabel *large : {m_programming, m_result})
            large->setAlignment(Qt::AlignCenter);
        m_progress->setObjectName("ProgressBar");
        m_progress->setTextVisible(false);
        QWidget *testing = column({label("BarcodeLabel", "Board barcode"), m_barcode, m_progress, m_result,
                                   row({m_start, m_print})});
        add(row({makeGrid(), column({group("Programming", column({m_programming, m_onOff})),
                                     group("Test", testing), stretch})}),
            1);
        // A scanner types like a keyboard, and a focused button could take its keys as a press.
        // During a test that would clear it.
        keepScansOffButtons(*this);
        m_barcode->setFocus();
        // Needs the table model, which exists only after makeGrid has run in the layout above.
        refresh();
    }

    void tick()
    {
        // Brings a minimized window back within a second.
        if (isMinimized())
            showNormal();
        m_blinkOn = !m_blinkOn;
        refresh();
    }

    void reject() override
    {
        // Clearing sends the command to switch the board off before shutdown is requested. The
        // request is added by OR so that others still pending are kept.
        m_test.clear();
        *base::shared().engineRequests |= records::ShutDown;
        Dialog::reject();
    }

private:
    QWidget *makeGrid()
    {
        // Reads the test's values whenever a cell is drawn, so refreshing the model is enough to
        // show new readings.
        const auto cell = [this](int input) {
            const VerifiedInput &value = m_test.Values[input];
            return Cell(QString("Ch. %1      %2").arg(input + 1).arg(value.S), Colors::black,
                        value.isWithinLimits ? Colors::lime : Colors::red);
        };
        m_model = new TableModel({{.cell = cell, .widest = "Ch. 16      No controller"}});
        QTableView *grid = tableView("Grid", m_model);
        grid->setSelectionMode(QAbstractItemView::NoSelection);
        showAllColumns(*grid, verifiedInputs);
        grid->horizontalHeader()->hide();
        grid->verticalHeader()->setSectionResizeMode(QHeaderView::Stretch);
        return grid;
    }

    // Derives what the window shows from the test, so every click handler that changes the test
    // ends by calling it.
    void refresh()
    {
        const bool isIdle = m_test.TestState == State::Idle, isDone = m_test.TestState == State::Done;
        m_model->refresh(verifiedInputs);
        m_programming->setText(m_test.isProgramming ? "ON" : "OFF");
        // While programming is on, the colour alternates between lime and red with the ticks; off
        // is steadily red.
        setColors(*m_programming, m_test.isProgramming && m_blinkOn ? Colors::lime : Colors::red);
        m_onOff->setEnabled(isIdle);
        m_barcode->setReadOnly(!isIdle); // it is printed beside the result
        // Programming can be toggled only in Idle and a test started only with programming off, so
        // the two never compete for the board's power.
        m_start->setEnabled(!m_test.isProgramming);
        m_start->setText(isIdle ? "Start" : isDone ? "Clear" : "In progress");
        m_print->setEnabled(isDone);
        // Warm-up is measured against 60 seconds, so a good board leaves it with the bar about
        // half full. The bar then starts over for the 5 seconds of settling.
        m_progress->setMaximum(m_test.secondsOfPhase());
        m_progress->setValue(m_test.Time01);
        // Until the test is done these are the results of an earlier test, or the failing
        // defaults, which is why the text stays empty.
        const bool passed = allPass(m_test.ResultValues);
        m_result->setText(!isDone ? "" : passed ? "Pass" : "Fail");
        setColors(*m_result, passed ? Colors::lime : Colors::red);
    }

    void TestStartBtnClick()
    {
        // The one button starts, cancels and clears: in any state but Idle it returns to Idle,
        // with the power off. Emptying the barcode makes the operator enter one for the next
        // board.
        if (m_test.TestState != State::Idle) {
            m_test.clear();
            m_barcode->clear();
        } else if (platform::trim(m_barcode->text()).isEmpty()) {
            platform::notify({.text = "You must enter a barcode."});
            m_barcode->setFocus();
        } else {
            m_test.start();
        }
        refresh();
    }

    void ProgrammingOnOffBtnClick()
    {
        m_test.setProgramming(!m_test.isProgramming);
        // Shows ON in lime at once instead of waiting for the next blink.
        m_blinkOn = true;
        refresh();
    }

    void PrintBtnClick()
    {
        if (!printing::Printer().runPrintDialog(0, this))
            return;
        // Prints the results saved at the finish with the barcode, which has been read-only since
        // the start and so still belongs to them.
        if (const Result<void> printed = printVerification(m_barcode->text(), m_test.ResultValues); !printed)
            platform::notify({.text = printed.error(), .severity = platform::Severity::Error});
    }

    BoardVerification &m_test;
    bool m_blinkOn = false;
    TableModel *m_model = nullptr;
    // The widgets are made by these initializers before the constructor's body runs, so the body
    // can lay them out.
    QLabel *m_programming = label("ProgrammingLabel");
    QPushButton *m_onOff = button("ProgrammingOnOffBtn", "ON/OFF", [this] { ProgrammingOnOffBtnClick(); });
    QLineEdit *m_barcode = textField("BarcodeEdit");
    QProgressBar *m_progress = new QProgressBar;
    QLabel *m_result = label("ResultLabel");
    QPushButton *m_start = button("TestStartBtn", "Start", [this] { TestStartBtnClick(); });
    QPushButton *m_print = button("PrintBtn", "Print", [this] { PrintBtnClick(); });
};

} // namespace

Unit &verificationUnit()
{
    return state;
}

void startVerification()
{
    // The window opens before the first reading; its inputs stay red and without values until the
    // first tick a second later.
    state->window.open([] { return new TTC_VerifyForm(state->test); }, Qt::NonModal);
    state->timer.start(std::chrono::seconds(1));
}

void verificationTick()
{
    state->guard.run([] {
        // Stops the timer once the settings no longer choose this GUI, leaving the test as it
        // stands.
        if (base::settings().Special_GUI != records::ThermocoupleVerification)
            return state->timer.stop();
        state->test.tick();
        // The window may be closed by now. The test has still ticked, which repeats a switch-off
        // the board did not answer.
        if (auto *window = state->window.window<TTC_VerifyForm>())
            window->tick();
    });
}

} // namespace engine::customer
