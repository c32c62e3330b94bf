/*
 * Defines the main window's commands and the way scanned labels reach them. Menus and buttons run
 * through the table from commands(), where most actions on trays ask first which trays they are
 * for. Scanned labels take one of two paths: processBarcode() for the main window, and the
 * stricter takeLostCode() for codes caught elsewhere. Both choose a tray from a tray label and
 * pass command labels to carryOut(), which acts on the chosen tray without asking. The grid's
 * current place is the state they share, so a tray label has to come before its command.
 */
#include "formation/windows/common/infoform.h"
#include "formation/windows/common/locationlabel.h"
#include "formation/windows/common/resume.h"
#include "formation/windows/detail/detailform.h"
#include "formation/windows/main/dialogs/aboutbox.h"
#include "formation/windows/main/mainform.h"
#include "formation/windows/openings.h"
#include "formats/rootconfig.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/input/quickkeys.h"
#include "widgets/program.h"

#include <QApplication>

namespace formation {
namespace {

constexpr char suspendLabel[] = "Suspend.CMD";
constexpr char isNoCommand[] = " does nothing. Commands are written like Suspend.CMD.";

// The comparison is exact, including upper and lower case.
bool isPrinted(const QString &command)
{
    return labels::commandLabels(false).contains(command);
}

// By the label of its location, or, while it is in use, by its own one.
const Tray *trayOn(const SystemState &state, const QString &label)
{
    // A location label is resolved by its position number, any other text by the label of the tray
    // itself. The result points into state, so it is valid only as long as the caller keeps that
    // state.
    if (!label.endsWith(locationEnding))
        return state.trayLabelled(label);
    const auto found = std::ranges::find(state.trays, TrayPosNoOn(label),
                                         [](const Tray &tray) { return tray.place.TrayPosNo; });
    return found == state.trays.end() ? nullptr : &*found;
}

} // namespace

// The lambdas here are copied into the table, because they run long after this method has
// returned. They hold this, so the table must not outlive the window.
std::vector<TMainForm::Command> TMainForm::commands()
{
    const auto program = [this](const char *name) {
        return [=, this] { guarded([=, this] { m_shell.StartProgram(name); }); };
    };
    // The check is made when the command runs, not when the table is built. clear() relies on it,
    // since it uses the current tray without a test of its own.
    const auto ofTray = [this](const std::function<void()> &command) {
        return [=, this] { currentTray() ? command() : platform::warn(TrayStarter::noTrayChosen); };
    };
    const auto mark = [this] {
        openings().markChannels(m_shell, this, m_grid->currentPlace(), Openings::Marks::BadOnly);
    };
    const auto grade = [=, this] { guarded([this] { openings().gradeEditor(m_shell, this); }); };
    const auto system = [=, this] { guarded([this] { openings().systemSetup(m_shell, this); }); };
    const auto start = [this] { m_starter.start(m_grid->currentPlace()); };
    const auto suspend = [this] {
        widgets::awaitQuickEnter();
        command(
            "Suspend", [this](Target target) { m_shell.suspend(target); }, TConfirmForm::Enter::AllToo);
    };
    // The suspends are read when the command is called, before the question opens. ResumeFormation
    // thus gets them as they were then, even if they change while the operator decides.
    const auto resume = [this] {
        command("Resume", [this, suspends = m_shell.system().suspends()](Target target) {
            ResumeFormation(m_shell, target, suspends);
        });
    };
    const auto showTester = [this] { guarded([this] { m_shell.system().raise(memshare::ShowTester); }); };
    const auto restartTester = [this] { guarded([this] { startTester(); }); };
    const auto about = [this] {
        TAboutBox box(this);
        widgets::runModal(box);
    };

    // Suspend, Resume and Stop go without ofTray, because with no tray chosen they offer all
    // trays. Detailed, Clear and Mark channels make sense for one tray only.
    return {
        {"ViewEvents", File, "&View Events.log", {}, {}, [this] { m_events.show(); }},
        {"ShowTester", File, "&Show Tester", {}, {}, showTester},
        {"RestartTester", File, "Restart &Tester", {}, {}, restartTester},
        {"ShutDown", File, "Shut &Down", {}, {}, [this] { close(); }},
        {"Detailed", View, "&Detailed", "Detailed", "Detailed", ofTray([this] { showDetail(); })},
        {"Start", Control, "&Start", "Start", "Start", start},
        {"Suspend", Control, "S&uspend", "Suspend", "Suspend", suspend},
        {"Resume", Control, "&Resume", "Resume", "Resume", resume},
        {"Stop", Control, "&Stop/Reset", "Stop/Reset", "Stop", [this] { stop(); }},
        {"Clear", Control, "&Clear", "Clear", "Clear", ofTray([this] { clear(); })},
        {"MarkChannels", NoMenu, {}, {}, "Mark channels", ofTray(mark)},
        {"EditProcedure", Edit, "&Procedure", "Edit Procedure", {}, program("ProcedureWorkbenchProject")},
        {"EditGrade", Edit, "&Grade", "Edit Grade", {}, grade},
        {"EditRegime", Edit, "&Regime", {}, {}, program("RegimePad")},
        {"BarcodeLabels", Edit, "Barcode labels", {}, {}, program("TvkPrintBarcode")},
        {"System", View, "&System", "System", {}, system},
        {"DigitalOutput", NoMenu, {}, "Digital output", {}, [this] { sendDigitalOutput(); }},
        {"HelpContents", Help, "&Help", {}, {}, [] { widgets::showHelp(formats::helpFile()); }},
        {"About", Help, "&About", {}, {}, about},
    };
}

void TMainForm::showDetail()
{
    if (!currentTray())
        return;
    openings().detail(m_shell, this, m_grid->currentPlace());
    // takeLostCode() leaves a label here when it closes the Detail window. Only now can it go the
    // full way, which may also start the tray. The exchange empties m_nextLabel first, so a label
    // is handled once.
    if (const QString label = std::exchange(m_nextLabel, {}); !label.isEmpty())
        processBarcode(label);
}

// Asks "Stop tray 5?" with a tray chosen and "Stop all trays?" without one, then calls carryOut
// with the answer. A cancel calls nothing.
void TMainForm::command(const QString &verb, const std::function<void(Target)> &carryOut,
                        TConfirmForm::Enter enter)
{
    const Tray *tray = currentTray();
    const QString question =
        tray ? QString("%1 tray %2?").arg(verb).arg(tray->place.TrayPosNo) : verb + " all trays?";
    // Copied before the box opens, so "this tray" remains the one named in the question even if
    // the grid's choice changes meanwhile.
    const auto place = tray ? std::optional(m_grid->currentPlace()) : std::nullopt;
    if (const auto target = TConfirmForm(question, place, enter, this).ask())
        carryOut(*target);
}

void TMainForm::stop()
{
    widgets::awaitQuickEnter();
    command("Stop", [this](Target target) {
        // A single tray stops without a password; only stopping all of them asks for it, after the
        // confirmation.
        if (target.kind == Target::OneTray || m_shell.askPassword())
            m_shell.stop(target);
    });
}

void TMainForm::clear()
{
    const Tray *tray = currentTray();
    // The current tray must be complete even if the operator means to clear all: the choice
    // between one and all comes only after this test.
    if (tray->GenStatus != TrayStatus::Complete) {
        platform::ask({.text = QString("Tray location%1 is not completed.").arg(tray->place.TrayPosNo)});
        return;
    }
    // Clearing is a stop of a completed tray. For all trays, those that aren't complete are passed
    // over, as a stop sent to the whole system would end their tests too.
    command("Clear completed", [this](Target target) {
        if (target.kind == Target::OneTray)
            return m_shell.stop(target);
        // The loop works on its own copy, so stopping a tray can't change the list under it. trays
        // and places run in parallel: the same index means the same tray.
        const SystemState state = m_shell.state();
        for (size_t index = 0; index < state.trays.size(); ++index) {
            if (state.trays[index].GenStatus == TrayStatus::Complete)
                m_shell.stop(Target::of(state.places[index]));
        }
    });
}

// Puts the password before a command; without it the command is dropped.
void TMainForm::guarded(const std::function<void()> &command)
{
    if (m_shell.askPassword())
        command();
}

// For the service engineer.
void TMainForm::sendDigitalOutput()
{
    // A cancelled prompt and text that is no number both give nothing, and so end in the same
    // message below.
    const auto ask = [](const char *prompt, const char *proposal) -> std::optional<int> {
        const auto typed = platform::askText("Digital output", prompt, proposal);
        return typed ? platform::parseInt(*typed) : std::nullopt;
    };
    // Checked before the casts to quint8, which would turn 256 into 0.
    const auto isByte = [](std::optional<int> value) { return value && *value >= 0 && *value <= 255; };
    const auto board = ask("Enter board no.", "1");
    const auto output = ask("Enter byte to output", "0");
    const auto mask = ask("Enter blink mask", "0");
    if (!board || *board < 1 || *board > SystemState::maxBoards || !isByte(output) || !isByte(mask)) {
        platform::ask({.text = "Illegal values."});
        return;
    }
    m_shell.system().SetDigOut(*board, {quint8(*output), quint8(*mask)});
}

// Sets up both paths for codes. The main window's own input accepts any text as a code, while the
// one for everywhere needs patterns to tell labels from ordinary typing.
void TMainForm::hearCodes()
{
    using widgets::ScanInput;
    new ScanInput(*this, ScanInput::never,
                  {.scanned = [this](const QString &code) { processBarcode(code); },
                   .textBegins = {},
                   .isCode = [](const QString &) { return true; }});
    ScanInput::leaveCodesTo(*this);
    ScanInput::guardAllWindows();
    // Builds one alternative per command label. The dots are escaped, as a bare dot in a pattern
    // would match any character.
    const QString commands = labels::commandLabels(false).join(u'|').replace(u'.', "\\.");
    ScanInput::takeEverywhere(
        this, {.ending = QRegularExpression(R"(^.*(\.TRAY|(?i:ayLoc|\.CMD))$)"), // maybe only a label's end
               .isWhole = true,
               .scanned = [this](const QString &code, const QWidget *) { takeLostCode(code); },
               .typed = QRegularExpression(u'(' + commands + ")$", QRegularExpression::CaseInsensitiveOption),
               .unread =
                   [this](const QString &text) {
                       if (labels::isMeantAsCommand(text)) // it may begin with a password
                           m_shell.AddToLog(QString("An unknown command") + isNoCommand);
                       else // the next command isn't for the tray before it
                           m_grid->selectNone();
                   }});
    // Codes passed on by the shell are treated like those caught in other windows, so they too
    // can't start or stop a tray.
    connect(&m_shell, &Shell::codePassedOn, this, &TMainForm::takeLostCode);
    connect(&m_shell, &Shell::trayChosen, m_grid, &TrayGrid::setCurrentPlace);
}

// Whoever stands at the trays doesn't see what others have left open on the screen: there a label only
// chooses its tray, and nothing but a suspend acts.
void TMainForm::takeLostCode(const QString &code)
{
    if (labels::isMeantAsCommand(code)) {
        // A suspend acts on the tray chosen last. An unprinted command goes along only for the log
        // entry that carryOut() writes about it.
        if (code == suspendLabel || !isPrinted(code))
            carryOut(code);
        else
            m_shell.AddToLog(code + " does nothing while another window or a menu is open.");
        return;
    }
    // Menus can be nested, so they are closed one after another. The break prevents an endless
    // loop when one refuses to close.
    while (QWidget *menu = QApplication::activePopupWidget()) { // its commands were for the tray before
        if (!menu->close())
            break;
    }
    chooseTray(code);
    // The Detail window still shows the tray before. The label is stored before the reject, and
    // showDetail() picks it up once the window has closed. If another dialog is on top of it, the
    // label only changes the choice in the grid.
    if (auto *detail = qobject_cast<TDetailForm *>(QApplication::activeModalWidget())) {
        m_nextLabel = code;
        detail->reject();
    }
}

void TMainForm::processBarcode(const QString &scanned)
{
    const QString code = platform::trim(scanned);
    TInfoForm::showBarcode(this, code);
    if (labels::isMeantAsCommand(code)) {
        // Text such as a tray label run together with a command is no printed label, so carryOut()
        // merely logs it. Dropping the choice also keeps the next command from hitting the tray
        // scanned earlier.
        if (code.contains(locationEnding) || code.contains(labels::trayEnding)) // an Enter was forgotten
            m_grid->selectNone();
        return carryOut(code);
    }
    chooseTray(code);
    const Tray *tray = currentTray();
    // Only the label of a location starts a tray, and only a ready one. A tray's own label just
    // chooses it. The tray is looked up after chooseTray(), so an unknown label, which clears the
    // choice, starts nothing.
    if (tray && tray->isReady() && code.endsWith(locationEnding))
        m_starter.start(m_grid->currentPlace());
}

// After any other text the next command is for none.
void TMainForm::chooseTray(const QString &label)
{
    // The reference keeps the state at hand while tray points into it. The place is found by the
    // tray's start channel, from the same state, so the two belong together.
    const SystemState &state = m_shell.state();
    if (const Tray *tray = trayOn(state, label))
        m_grid->setCurrentPlace(*state.GetTrayPos(tray->place.StartChannel));
    else
        m_grid->selectNone();
}

// Runs a scanned command without a question or a password. It needs a printed label and a chosen
// tray; failing either, it writes to the log and stops.
void TMainForm::carryOut(const QString &label)
{
    if (!isPrinted(label))
        return m_shell.AddToLog(label + isNoCommand);
    const Tray *tray = currentTray();
    if (!tray)
        return m_shell.AddToLog(label + " does nothing, since no tray is chosen. Scan its label first.");
    if (!tray->isInUse()) // a start may still be on its way
        m_shell.AddToLog(
            QString("%1: there is no test in tray location %2.").arg(label).arg(tray->place.TrayPosNo));
    // The target is one tray in each case, so a scan can't reach all trays as the menu commands
    // can. A Clear.CMD for a tray that isn't complete falls through without effect, where Stop.CMD
    // would end the test.
    const Target target = Target::of(m_grid->currentPlace());
    if (label == suspendLabel)
        m_shell.suspend(target);
    else if (label == u"Resume.CMD")
        ResumeFormation(m_shell, target);
    else if (label == u"Stop.CMD" || (label == u"Clear.CMD" && tray->GenStatus == TrayStatus::Complete))
        m_shell.stop(target);
}

} // namespace formation
