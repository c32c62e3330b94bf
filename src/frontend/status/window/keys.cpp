#include "frontend/status/window/mainstatus.h"

#include "frontend/maintenance/menu/checkout.h"
#include "frontend/start/dialogs.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/operator/labels.h"
#include "frontend/status/channels/selection.h"
#include "frontend/status/detailed/detailedview.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"

#include <QStackedWidget>

namespace frontend {

bool MainStatus::Form_KeyDown(const QKeyEvent &key)
{
    if (m_pages->currentWidget() == m_blankPage)
        return false;
    if (m_scanner.add(key))
        m_channelBeforeKeys = m_channels.current();
    if (m_checkout) // the Enter behind a code would press the button in focus
        return platform::isOneOf(key.key(), Qt::Key_Return, Qt::Key_Enter) && m_scanner.isBurst();
    m_branches.reloadIntermediateCountdown();
    if (key.key() == Qt::Key_F9
        && key.modifiers().testFlags(Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier)) {
        dll::RequestProfiling();
        return true;
    }
    if (key.key() == Qt::Key_F12 && key.modifiers().testFlags(Qt::ControlModifier | Qt::AltModifier)) {
        outsideTimer([this] { main_menu(Command::ResetAll); });
        return true;
    }
    return false;
}

void MainStatus::CheckBarcodeTimeout()
{
    if (const std::optional<QString> code = m_scanner.takeCode())
        outsideTimer([this, code] { trapped([&] { ProcessBarcode(*code); }); });
}

void MainStatus::takeLabel(const QString &label)
{
    m_channelBeforeKeys = m_channels.current();
    outsideTimer([this, label] { trapped([&] { ProcessBarcode(label); }); });
}

void MainStatus::ProcessBarcode(const QString &code)
{
    const QString text = widgets::FixDoubleKeystrokes(platform::trim(code).toUpper());
    showStatus("Barcode = " + text);
    if (tab() == Detailed) { // the code may have been typed into the channel box
        m_channels.setCurrent(m_channelBeforeKeys);
        m_detailed->showCurrentChannel();
    }

    if (isChannelLabel(text)) {
        // A label of another tester must not leave the next command aimed at the channel scanned before.
        m_scannedChannel = channelOfLabel(text);
        if (!m_scannedChannel || !heeds(Command::StartTest) || !isFree(*m_scannedChannel))
            return;
        m_channels.setCurrent(*m_scannedChannel);
        startTests(aimAt(*m_scannedChannel, Aim::From::Label));
    } else if (isCommandLabel(text) && m_scannedChannel) {
        if (const std::optional<Command> command = commandOfLabel(text); command && heeds(*command)) {
            m_channels.setCurrent(*m_scannedChannel);
            main_menu(*command, aimAt(*m_scannedChannel, Aim::From::Label));
        }
        m_scannedChannel.reset();
    }
}

// In a message box. What is scanned next is for the channel on the label.
void MainStatus::takeLostCode(const QString &lost)
{
    if (!endsChannelLabel(widgets::FixDoubleKeystrokes(lost).toUpper()))
        return;
    m_scannedChannel.reset();
    cancelStartDialog();
}

} // namespace frontend
