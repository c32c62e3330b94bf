#include "labels/trayloader/windows/mainform.h"

#include "labels/trayloader/windows/loadcellsform.h"
#include "labels/trayloader/windows/printlabelsform.h"
#include "labels/trayloader/windows/setupform.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"

#include <QCloseEvent>

namespace trayloader {

TMainForm::TMainForm() : Dialog("MainForm", "Trevik Barcode"), m_settings(GetIni())
{
    constexpr int farReadable = 18, tall = 70;
    setWindowFlags(Qt::Window);
    struct Command {
        const char *name, *caption;
        std::function<void()> run;
    };
    for (const Command &each : {
             Command{"LoadCellsBtn", "Load Cells in Tray", [this] { loadCells(); }},
             {"LoadTraysBtn", "Load Trays in Carrier", {}},
             {"PrintLabelsBtn", "Print labels",
              [this] {
                  TPrintLabelsForm form(this);
                  widgets::runModal(form);
              }},
             {"SetupBtn", "Setup", [this] { setUp(); }},
             {"CloseBtn", "Close", [this] { close(); }},
         }) {
        QPushButton *button = add(widgets::button(each.name, each.caption, each.run), 1);
        widgets::setEmphasis(*button, farReadable);
        button->setMinimumHeight(tall);
        button->setEnabled(bool(each.run));
    }
}

void TMainForm::loadCells()
{
    if (const Result<void> checked = checkSettings(m_settings); !checked)
        return platform::warn(checked.error());
    Result<TrayPlaces> places = trayPlaces(m_settings);
    if (!places)
        return platform::warn(places.error());
    TLoadCellsForm form(m_settings, *std::move(places), this);
    widgets::runModal(form);
}

void TMainForm::setUp()
{
    TSetupForm form(m_settings, this);
    if (!widgets::runModal(form))
        return;
    m_settings = form.settings();
    if (const Result<void> stored = SetIni(m_settings); !stored)
        platform::warn(stored.error());
}

void TMainForm::closeEvent(QCloseEvent *event)
{
    using platform::Button;
    const bool closes = platform::ask({.text = "Are you sure you want to close?",
                                       .severity = platform::Severity::Warning,
                                       .buttons = {Button::Ok, Button::Cancel}})
                        == Button::Ok;
    event->setAccepted(closes);
}

} // namespace trayloader
