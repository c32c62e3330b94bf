/*
 * Polls the board of the chosen panel with one single-shot timer, which each step restarts with
 * its own delay. An answer goes to the listener and sets the next poll 400 ms later, while a wish
 * for firmware starts a download first.
 */
#include "calibration/core/auxiliary/auxreader.h"

namespace calibration {

using namespace std::chrono_literals;

AuxReader::AuxReader(Commands &commands, const Tester &tester, Listener listener)
    : m_commands(commands), m_tester(tester), m_listener(std::move(listener))
{
    m_timer.setSingleShot(true);
    m_timer.callOnTimeout([this] { poll(); });
}

void AuxReader::select(AuxPanel panel)
{
    // Without reading, the panel is only noted, and setReading switches it on later.
    if (m_isReading && panel != m_panel) {
        m_commands.switchPanel(m_panel, false);
        m_commands.switchPanel(panel, true);
    }
    m_panel = panel;
}

void AuxReader::setReading(bool wanted)
{
    if (wanted == m_isReading)
        return;
    m_isReading = wanted;
    m_commands.switchPanel(m_panel, wanted);
    if (wanted)
        m_timer.start(0ms);
    else
        m_timer.stop();
}

void AuxReader::poll()
{
    m_timer.start(5000ms); // a calibration that ends makes the link forget what it was asked
    m_commands.poll(address(), [this](const Answer &answer) { take(answer); });
}

void AuxReader::take(const Answer &answer)
{
    // An answer may come after reading was stopped. It must not start the timer again.
    if (!m_isReading)
        return;
    if (answer.outcome == boards::Outcome::WantsFirmware)
        return loadFirmware();
    m_listener.changed(answer.hasCome() ? "Status: Idle" : "Status: No Controller");
    m_listener.read(answer);
    m_timer.start(400ms);
}

void AuxReader::loadFirmware()
{
    m_timer.start(60s); // a cleared link forgets the download, too
    m_listener.changed(QString("Status: DownLoading AI Board %1").arg(m_panel.board + 1));
    m_commands.loadFirmware(address(), [this](const Result<void> &loaded) {
        // The panel is switched on again after a download, unless reading has ended meanwhile.
        if (!loaded)
            m_listener.changed("Status: No Controller. " + loaded.error());
        else if (m_isReading)
            m_commands.switchPanel(m_panel, true);
        if (m_isReading)
            m_timer.start(loaded ? 400ms : 5000ms);
    });
}

} // namespace calibration
