/*
 * Edits how many channels each board may combine, in a table that shows only after the master
 * password. The table has no data of its own: its cells read and write m_limits, where the index
 * is the board number. Loading replaces that list, and "Save" writes it out as a whole. A
 * single-shot timer hides the table again.
 */
#include "calibration/windows/boards/combinedlimitspanel.h"

#include "calibration/windows/masterpassword.h"
#include "calibration/windows/messages.h"
#include "formats/config/combinedsupplies.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

#include <QBoxLayout>

namespace calibration {

using namespace std::chrono_literals;

CombinedLimitsPanel::CombinedLimitsPanel(Session &session)
    : QGroupBox("Combine Channels Limits"), m_session(session)
{
    // Accepts each choice, but changes only the list in memory. The stored limits stay as they are
    // until "Save".
    const auto store = [this](int row, const QString &text) {
        m_limits[row] = text;
        return true;
    };
    // System type 1 offers 32, 16, 8, 4, 2 and 0, the others only 8, 4, 2 and 0.
    const auto choices = [this](int) {
        const QStringList usual{"8", "4", "2", "0"};
        return m_session.tester.settings.SystemType == 1 ? QStringList{"32", "16"} + usual : usual;
    };
    m_model =
        new widgets::TableModel({{.title = "Board", .cell = [](int row) { return QString::number(row); }},
                                 {.title = "Max. combined",
                                  .cell = [this](int row) { return m_limits[row]; },
                                  .store = store,
                                  .choices = choices}});
    QTableView *grid = widgets::tableView("CombSplyGrid", m_model);
    widgets::showAllColumns(*grid, 4);
    m_content = widgets::column(
        {grid, widgets::row({widgets::button("CmbSaveButton", "Save", [this] { CmbSaveButtonClick(); }),
                             widgets::stretch})});
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    auto *content = new QVBoxLayout(this);
    content->addWidget(
        widgets::row({widgets::button("EnterPassword", "Enter password", [this] { EnterPasswordClick(); }),
                      widgets::stretch}));
    content->addWidget(m_content, 1);
    m_PswdTimer.setSingleShot(true);
    m_PswdTimer.callOnTimeout([this] { ShowCombined(false); });
    ShowCombined(false);
    LoadCmbAllowedSettings();
}

// Drops choices that were not saved. BoardTab calls this whenever it loads a board.
void CombinedLimitsPanel::LoadCmbAllowedSettings()
{
    m_limits.clear();
    const SystemSettings &system = m_session.tester.settings;
    for (const int limit : formats::LoadCombinedSupplies(m_session.tester.paths().SystemPath,
                                                         system.SystemType, system.ChanContBrd))
        m_limits << QString::number(limit);
    // The cells index m_limits by row, so the table must learn the new count whenever the list is
    // replaced.
    m_model->refresh(int(m_limits.size()));
}

void CombinedLimitsPanel::EnterPasswordClick()
{
    if (!askMasterPassword(m_session.tester))
        return;
    ShowCombined(true);
    if (!m_PswdTimer.isActive())
        m_PswdTimer.start(300s);
    inform("For security, edit permissions will time out in 5 minutes.");
}

void CombinedLimitsPanel::ShowCombined(bool isShown)
{
    m_content->setVisible(isShown);
}

void CombinedLimitsPanel::CmbSaveButtonClick()
{
    // Hands over the whole list, so the limits of all boards are stored together.
    const auto stored = formats::storeCombinedSupplies(m_session.tester.paths().SystemPath, m_limits);
    if (stored)
        inform("Combined settings saved");
    else
        complain(stored.error());
}

} // namespace calibration
