#include "labels/trayloader/windows/setupform.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/filedialogs.h"

namespace trayloader {
namespace {

QLineEdit *wide(QLineEdit *edit)
{
    constexpr int usualLength = 40;
    edit->setMinimumWidth(edit->fontMetrics().averageCharWidth() * usualLength);
    return edit;
}

} // namespace

TSetupForm::TSetupForm(const SystemSettings &settings, QWidget *parent)
    : Dialog("SetupForm", "Setup", parent),
      m_given(settings),
      m_trayLayout(settings.TrayLayout),
      TrayLayoutFN(settings.TrayLayoutFN)
{
    auto *form = add(new widgets::Form);
    ServerEdit = wide(widgets::readOnlyField("ServerEdit", settings.ServerPath));
    form->add("Server folder",
              widgets::row({ServerEdit, widgets::button("ServerBtn", "Server", [this] { chooseServer(); })}));
    TrayLayoutCombo =
        form->add("Tray layout", widgets::choice("TrayLayoutCombo",
                                                 {"Tvk 128 18650", "Tvk 8 flat pack", "IMPORT from file"}));
    RegimeEdit = wide(widgets::textField("RegimeEdit", settings.RegimeFN));
    RegimeEdit->setToolTip("Enter the exact of the regime file to be used if any. Only relevant for barcode "
                           "type 4.");
    form->add("Regime file name",
              widgets::row({RegimeEdit, widgets::button("RegimeBtn", "Select", [this] { chooseRegime(); })}));
    addOkCancel();
    showLayout();
    connect(TrayLayoutCombo, &QComboBox::activated, this, &TSetupForm::chooseLayout);
}

void TSetupForm::chooseServer()
{
    const auto folder = widgets::chooseFolder(this, {.title = "Server folder", .start = m_given.ServerPath});
    if (folder)
        ServerEdit->setText(folder->endsWith(u'\\') || folder->endsWith(u'/') ? *folder : *folder + u'\\');
}

void TSetupForm::chooseRegime()
{
    const auto path = widgets::chooseFileToOpen(
        this, {.title = "Regime file", .start = m_given.RegimeFolder, .filters = {"Regime file (*.QRF)"}});
    if (path)
        RegimeEdit->setText(platform::fileNameOf(*path));
}

void TSetupForm::chooseLayout(int index)
{
    if (index == ImportedTrayLayout) {
        const auto path = widgets::chooseFileToOpen(
            this,
            {.title = "Tray layout", .start = TrayLayoutFN, .filters = {"Trevik Tray Definition (*.QTD)"}});
        if (path)
            TrayLayoutFN = *path;
        else
            index = m_trayLayout;
    }
    m_trayLayout = index;
    showLayout();
}

// The path of an imported layout stays, also while its file is out of reach.
void TSetupForm::showLayout()
{
    QString import = "IMPORT from file";
    if (m_trayLayout == ImportedTrayLayout)
        import = platform::fileExists(TrayLayoutFN) ? "IMPORT from " + platform::fileNameOf(TrayLayoutFN)
                                                    : "Click here to import tray layout";
    TrayLayoutCombo->setItemText(ImportedTrayLayout, import);
    TrayLayoutCombo->setCurrentIndex(m_trayLayout);
}

SystemSettings TSetupForm::settings() const
{
    SystemSettings settings = m_given;
    settings.ServerPath = ServerEdit->text();
    settings.TrayLayout = m_trayLayout;
    settings.TrayLayoutFN = m_trayLayout == ImportedTrayLayout ? TrayLayoutFN : QString();
    const QString regime = platform::trim(RegimeEdit->text());
    settings.RegimeFN = regime.isEmpty() ? QString() : platform::baseNameOf(regime) + ".QRF";
    return settings;
}

} // namespace trayloader
