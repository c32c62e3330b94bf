/*
 * Sends one start request a second, for channel 0 up to the last row of the sheet, with a regime
 * that the user picks once. begin() stores the choice and starts the timer, and each timeout runs
 * startNext() until the rows run out.
 */
#include "nettools/nettest/windows/stresstestform.h"

#include "nettools/nettest/protocol/requests.h"
#include "nettools/nettest/windows/prompts.h"
#include "widgets/fields/controls.h"

namespace nettest {

TRegStressTestForm::TRegStressTestForm(Client &client, QWidget *parent)
    : Dialog("RegStressTestForm", "RegStressTestForm", parent), m_client(client)
{
    add(widgets::label("Explanation", "Starts a regime on every channel of the grid, one a second."));
    addButton("StartBtn", "Start regimes", [this] { begin(); });
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
    m_timer.callOnTimeout(this, &TRegStressTestForm::startNext);
}

void TRegStressTestForm::begin()
{
    if (const auto regime = chooseRegime(this)) {
        m_regime = *regime;
        StartChan = 0;
        m_timer.start(std::chrono::seconds(1));
    }
}

void TRegStressTestForm::startNext()
{
    if (StartChan < m_client.sheet.rows())
        m_client.link.send(startRegime(StartChan++, {"Random", m_regime}));
    // Tested after the send, so the timer stops in the same tick as the last channel. With an
    // empty sheet the first tick sends nothing and stops.
    if (StartChan >= m_client.sheet.rows())
        m_timer.stop();
}

} // namespace nettest
