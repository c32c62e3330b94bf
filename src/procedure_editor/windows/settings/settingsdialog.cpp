#include "procedure_editor/windows/settings/settingsdialog.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/dialogs/options.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/editing/special/options.h"
#include "procedure_editor/files/master.h"
#include "procedure_editor/windows/settings/fontpage.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/filedialogs.h"

using namespace widgets;

namespace editor {
namespace {

QString usableFolder(const QString &path)
{
    const QString folder = path.isEmpty() ? "c:\\trevik\\procedur\\" : path;
    return platform::folderExists(folder) ? folder : "c:\\";
}

QWidget *page(QWidget *content)
{
    auto *made = new QWidget;
    auto *layout = new QVBoxLayout(made);
    layout->addWidget(content);
    layout->addStretch();
    return made;
}

class TSettingsFrm final : public Dialog
{
public:
    explicit TSettingsFrm(QWidget *parent) : Dialog("SettingsFrm", "Settings", parent)
    {
        auto *pages = add(new QTabWidget, 1);
        pages->setObjectName("Pages");
        pages->addTab(new FontPage(m_edited), "Fonts");
        pages->addTab(page(procedureDefaults()), "Procedure Defaults");
        pages->addTab(page(m_options = new OptionFields(m_edited.Options, allRanges)),
                      "Default Step Options");
        pages->addTab(page(synchronization()), "Synchronize");
        addOkCancel();
    }

    void apply()
    {
        TSystemSettings &system = systemSettings();
        m_edited.ProcMasterPath = gridSettings().ProcMasterPath;
        m_edited.AutoSync = m_syncMode->current() == 0;
        m_edited.Options = m_options->options();
        if (!isNextGeneration())
            m_edited.Options.Option4 = 'N';
        m_edited.StartWithRest = m_startWithRest->isChecked();
        m_edited.UseWindowsOpenDialog = m_fileDialog->isChecked();
        m_edited.OpenProcPath = m_openPath->text();
        m_edited.SaveProcPath = m_savePath->text();
        // The chamber of the installation gives way only to one that was typed here.
        if (std::exchange(m_edited.DefaultChamberType, m_chamberType->value()) != m_chamberType->value())
            system.EVtype = m_edited.DefaultChamberType;
        if (m_canEnds->isChecked())
            system.UseCAN = std::max(system.UseCAN, 1);
        if (m_systemType->currentIndex() >= 0)
            system.SystemType = m_systemType->currentText().toInt();
        system.FRAProcPath = system.TrevikPath + "\\FRA";
        gridSettings() = m_edited;
    }

private:
    QWidget *procedureDefaults()
    {
        const QStringList types = {"0", "1", "2", "3", "4", "5", "6", "7", "100"};
        const auto current = int(types.indexOf(QString::number(systemSettings().SystemType)));
        auto *form = new Form;
        m_systemType = form->add("&System Type", choice("SystemType", types, current));
        m_chamberType =
            form->add("C&hamber Type", spinBox("ChamberType", 0, 0xFFFF, m_edited.DefaultChamberType));
        m_canEnds =
            form->add({}, checkBox("EnableCAN", "Enable CAN End Conditions", systemSettings().UseCAN > 0));
        m_startWithRest = form->add(
            {}, checkBox("StartWithRest", "Start All New Procedures with Rest Step", m_edited.StartWithRest));
        m_fileDialog = form->add(
            {}, checkBox("UseFileDialog", "Use Windows Open Dialog", m_edited.UseWindowsOpenDialog));
        m_openPath =
            form->add("Open Procedure Path", textField("OpenPath", usableFolder(m_edited.OpenProcPath)));
        m_savePath =
            form->add("Save Procedure Path", textField("SavePath", usableFolder(m_edited.SaveProcPath)));
        return form;
    }

    QWidget *synchronization()
    {
        m_master = readOnlyField("MasterPath", m_edited.ProcMasterPath);
        m_master->setPlaceholderText("\\\\Server\\Trevik\\Procedur\\");
        m_syncMode = new RadioGroup(
            "SyncMode", "Procedure Sync Options",
            {"Update from master location automatically", "Notify when procedure masters have changed"},
            m_edited.AutoSync ? 0 : 1);
        const auto cancelSync = [this] {
            m_master->clear();
            gridSettings().ProcMasterPath.clear();
        };
        QWidget *buttons = row({button("SetMasterButton", "Set Master", [this] { setMaster(); }),
                                button("CancelSyncButton", "Cancel Sync", cancelSync), stretch});
        return column({group("Procedure Master Location", column({m_master, buttons})), m_syncMode});
    }

    void setMaster()
    {
        const QString start = m_master->text().isEmpty() ? "C:\\" : m_master->text();
        const auto chosen = chooseFileToSave(this, {.title = "Set Master",
                                                    .start = start + "proc.000",
                                                    .filters = {"procedure (*.000)"},
                                                    .confirmOverwrite = false});
        if (!chosen)
            return;
        const QString folder = chosen->chopped(platform::fileNameOf(*chosen).size());
        m_master->setText(folder);
        if (!holdsProcedures(folder))
            return warn("No .000 or .999 files are found in this path, please check and retry.");
        gridSettings().ProcMasterPath = folder;
        gridSettings().AutoSync = true;
        m_syncMode->setCurrent(0);
    }

    TGridSettings m_edited = gridSettings();
    OptionFields *m_options;
    QComboBox *m_systemType;
    QSpinBox *m_chamberType;
    QCheckBox *m_canEnds, *m_startWithRest, *m_fileDialog;
    QLineEdit *m_openPath, *m_savePath, *m_master;
    RadioGroup *m_syncMode;
};

} // namespace

bool editSettings(QWidget *parent)
{
    TSettingsFrm dialog(parent);
    if (!runModal(dialog))
        return false;
    dialog.apply();
    if (const auto saved = SaveEditorSettings(); !saved)
        complain(saved.error());
    return true;
}

} // namespace editor
