/*
 * Turns key presses and scanned codes into commands for channels. Codes from ScanInput and from
 * takeLabel go to ProcessBarcode, which tells channel labels from command labels. A channel label
 * is kept in m_label, and a command acts on the channel kept there, so the channel has to be
 * scanned first. Keys that Form_KeyDown collects in m_scanner take another path:
 * CheckBarcodeTimeout shows them as text and carries nothing out.
 */
#include "frontend/status/window/mainstatus.h"

#include "frontend/maintenance/menu/checkout.h"
#include "frontend/start/dialogs.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/operator/labels.h"
#include "frontend/status/channels/selection.h"
#include "frontend/status/detailed/detailedview.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "widgets/fields/scans/scaninput.h"

#include <QStackedWidget>

namespace frontend {

// Whoever stands at the cells doesn't see what others have left open on the screen.
void MainStatus::hearCodes()
{
    // The group makes the $ hold for the whole pattern. Without it, in a pattern such as a|b, only
    // b would have to stand at the end.
    const QRegularExpression ending("(?:" + channelCodes().pattern() + ")$", channelCodes().patternOptions());
    widgets::ScanInput::takeEverywhere(
        this, {.ending = ending,
               .scanned =
                   [this](const QString &code, const QWidget *window) {
                       // A code counts as scanned here only if this window got it and no modal
                       // dialog is open. carryOut needs that for everything but Suspend.
                       ProcessBarcode(code.toUpper(), window == this && !QApplication::activeModalWidget());
                   },
               // Because it can't be read. The next command isn't for the one before it.
               .unread =
                   [this](const QString &code) {
                       if (code.endsWith(labels::channelEnding, Qt::CaseInsensitive))
                           m_label.reset();
                   }});
}

bool MainStatus::Form_KeyDown(const QKeyEvent &key)
{
    // Keys pressed on the blank page don't even reach the scanner, so no code builds up there.
    if (m_pages->currentWidget() == m_blankPage)
        return false;
    // Before the test for the maintenance page, whose answer depends on isBurst.
    m_scanner.add(key);
    if (m_checkout) // the Enter behind a code would press the button in focus
        return platform::isOneOf(key.key(), Qt::Key_Return, Qt::Key_Enter) && m_scanner.isBurst();
    m_branches.reloadIntermediateCountdown();
    if (key.key() == Qt::Key_F9
        && key.modifiers().testFlags(Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier)) {
        dll::RequestProfiling();
        return true;
    }
    // testFlags asks for at least these modifiers, so Shift held as well makes no difference.
    if (key.key() == Qt::Key_F12 && key.modifiers().testFlags(Qt::ControlModifier | Qt::AltModifier)) {
        outsideTimer([this] { main_menu(Command::ResetAll); });
        return true;
    }
    return false;
}

// Codes of other kinds are only shown.
void MainStatus::CheckBarcodeTimeout()
{
    const std::optional<QString> code = m_scanner.takeCode();
    if (!code)
        return;
    const QString text = widgets::FixDoubleKeystrokes(platform::trim(*code).toUpper());
    showStatus("Barcode = " + text);
    // A command that comes this way isn't carried out, but it still uses up the label, so that a
    // later command can't act on it.
    if (isCommandLabel(text))
        m_label.reset();
}

void MainStatus::takeLabel(const QString &label)
{
    // One text may hold several codes, which are taken from left to right, so a channel followed
    // by a command works. Because isHere is false, Suspend is the only command that gets through.
    for (const QRegularExpressionMatch &code : channelCodes().globalMatch(label))
        ProcessBarcode(code.captured(), false);
}

void MainStatus::ProcessBarcode(const QString &code, bool isHere)
{
    // Drops the keys collected so far, or CheckBarcodeTimeout could take them up as a code of
    // their own.
    m_scanner.clear();
    showStatus("Barcode = " + code);
    if (const std::optional<Command> command = commandOfLabel(code))
        carryOut(*command, code, isHere);
    else
        takeChannelLabel(code, isHere);
}

std::optional<int> MainStatus::channelInSight() const
{
    const std::optional<Aim> aim = presentAim();
    return aim ? std::optional(aim->channel) : std::nullopt;
}

// A command that is scanned asks only about a channel that somebody has turned to.
void MainStatus::turnToStarted(int channel)
{
    // Has to be asked before setCurrent changes what is in sight. If nobody had turned, the new
    // channel becomes the one to compare with: with 3 in sight at the label and a start that turns
    // to 7, a scanned Suspend doesn't ask about 7.
    const bool hasTurned = channelInSight() != m_inSightAtLabel;
    m_channels.setCurrent(channel);
    if (tab() == Detailed) // where commands go by its box
        m_detailed->showCurrentChannel();
    if (!hasTurned)
        m_inSightAtLabel = channelInSight();
}

void MainStatus::takeChannelLabel(const QString &label, bool isHere)
{
    const std::optional<int> channel = isChannelLabel(label) ? channelOfLabel(label) : std::nullopt;
    // A label without a channel clears the one before it, so the next command finds none instead
    // of a wrong one.
    m_label = channel ? std::optional(aimAt(*channel, Aim::From::Label)) : std::nullopt;
    m_inSightAtLabel = channelInSight();
    closeSelectionDialogs(*this);
    if (!isHere) // or the name of the next cell would start the one before it
        cancelStartDialog();
    // Closes nested menus one after another. The loop ends when a menu refuses to close, or it
    // would run forever.
    for (QWidget *menu = QApplication::activePopupWidget(); menu && menu->close();)
        menu = QApplication::activePopupWidget();
    if (!channel)
        return showStatus("Barcode = " + label + " names no channel of this tester.");
    // Asked only now, because the dialogs closed above no longer count as waiting.
    const bool waitsForAnswer = QApplication::activeModalWidget() || m_asksForReset;
    if (isFree(*channel) && heeds(Command::StartTest) && !waitsForAnswer) {
        // The aim is copied, since the next code may replace or reset m_label.
        outsideTimer([this, aim = *m_label] {
            m_channels.setCurrent(aim.channel);
            trapped([&] { startTests(aim); });
        });
    }
}

// One that only opens a question doesn't use up the label: its cell may have to be stopped at once.
void MainStatus::carryOut(Command command, const QString &code, bool isHere)
{
    const std::optional<Aim> label = m_label;
    if (command != Command::StopAndReset)
        m_label.reset();
    if (command == Command::StopAndReset && m_asksForReset) // which it answers
        return;
    if (!label)
        return showStatus("Barcode = " + code + " does nothing. Scan the label of the channel before it.");
    if (command == Command::Suspend) {
        const std::optional<int> inSight = channelInSight();
        // With 3 in sight at the label and 5 now, this is 5. With 3 still in sight it is empty,
        // and nothing is asked. Suspend branches off ahead of the test below, so an open window
        // doesn't hold it up.
        const std::optional<int> turnedTo = inSight == m_inSightAtLabel ? std::nullopt : inSight;
        return outsideTimer([=, this] { suspendByLabel(label->channel, turnedTo); });
    }
    if (!isHere || !heeds(command))
        return showStatus("Barcode = " + code + " does nothing while a window waits for an answer.");
    outsideTimer([=, this] {
        m_channels.setCurrent(label->channel);
        main_menu(command, label);
    });
}

void MainStatus::suspendByLabel(int channel, std::optional<int> turnedTo)
{
    constexpr std::chrono::milliseconds retryInterval(100);
    const std::optional<RuntimeError> error = trapped([&] {
        if (!suspendScanned(channel)) {
            // Tries again every 100 ms until the scanned channel is suspended, with turnedTo as it
            // was at the scan. The timer is bound to this window and dies with it.
            QTimer::singleShot(retryInterval, this,
                               [=, this] { outsideTimer([=, this] { suspendByLabel(channel, turnedTo); }); });
            return;
        }
        m_channels.setCurrent(channel);
        // The scanned channel is already suspended by now, so the time that the question takes
        // costs it nothing.
        if (turnedTo && turnedTo != channel && goesOn(*turnedTo)
            && confirm(QString("SUSPEND.CMD is for channel %1, whose label was scanned last. Suspend channel "
                               "%2 as well?")
                           .arg(shownNumber(channel))
                           .arg(shownNumber(*turnedTo))))
            suspendCommand(*turnedTo);
    });
    if (error)
        alert("Menu error " + error->text());
}

} // namespace frontend
