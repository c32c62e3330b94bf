/*
 * Builds the window of the system settings out of five pages, and asks before changes on three of
 * them are lost. showSystem() keeps to one window for a parent and brings it to the front if it is
 * open.
 */
#include "formation/windows/setup/systemform.h"

#include "formation/windows/setup/pages/safetypage.h"
#include "formation/windows/setup/pages/scramblepage.h"
#include "formation/windows/setup/pages/securitypage.h"
#include "formation/windows/setup/pages/systemlayoutpage.h"
#include "formation/windows/setup/pages/traylayoutpage.h"

#include <QTabWidget>

namespace formation {

TSystemForm::TSystemForm(Shell &shell, QWidget *parent)
    : Dialog("SystemForm", "System settings", parent),
      m_safety(new SafetyPage(shell, *this)),
      m_system(new SystemLayoutPage(shell)),
      m_tray(new TrayLayoutPage(shell))
{
    // showSystem() relies on this: after closing it finds no window, and builds one from the
    // settings of that time.
    setAttribute(Qt::WA_DeleteOnClose);
    auto *pages = add(new QTabWidget, 1);
    pages->setObjectName("Pages");
    pages->addTab(m_safety, "Safety and Options");
    pages->addTab(m_system, "System Layout");
    pages->addTab(m_tray, "Tray Location Layout");
    pages->addTab(new ScramblePage(shell), "Scramble channels");
    pages->addTab(new SecurityPage(shell), "Security");
    QPushButton *close = addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole);
    setEscapeButton(close);
    // The page is asked when the window is about to close, not now. An empty text means that
    // nothing would be lost. The lambda is generic because isModified() belongs to each page
    // class, not to a shared base.
    const auto ask = [this](const auto *page, const QString &name, widgets::Keeping word) {
        askBeforeLosing([=] { return page->isModified() ? name : QString(); }, word);
    };
    ask(m_tray, "Tray layout", widgets::Keeping::Saved);
    ask(m_system, "System layout", widgets::Keeping::Saved);
    ask(m_safety, "Safety settings", widgets::Keeping::Set);
    m_safety->exemptFromChecks(close);
    resize(sizeHint().expandedTo({960, 640})); // a tray of 128 cells
}

void showSystem(Shell &shell, QWidget *parent)
{
    // Finds a window only if it was made with this parent or below it.
    auto *window = parent->findChild<TSystemForm *>();
    if (!window)
        window = new TSystemForm(shell, parent);
    window->show();
    window->raise();
    window->activateWindow();
}

} // namespace formation
