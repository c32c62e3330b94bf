/*
 * Runs the modal window in which an FRA setup is edited, loaded, saved and handed back as the path
 * of a file. The widgets are bound to m_setup, m_fileName and m_type through m_bindings, so code
 * that changes these fields calls showSetup afterwards. Loading and saving both end in noteSaved,
 * which records the content and name that later edits are compared with. That comparison decides
 * what Open and Insert say about unsaved work before they go on. The path leaves the window only
 * when it is accepted, by Insert or by saving an imported experiment.
 */
#include "procedure_editor/dialogs/fra/setupdialog.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/filenames.h"
#include "procedure_editor/dialogs/fra/groups.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/fra/experiment.h"
#include "procedure_editor/fra/frafolder.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/lettersearch.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/filedialogs.h"

using namespace widgets;

namespace editor {
namespace {

std::optional<QString> pickFraFile(QWidget *parent)
{
    // The cell functions of the model refer to this vector, so it must stay alive and unchanged
    // while the table is shown.
    const std::vector<FraListEntry> files = listFraFiles();
    Dialog dialog("OpenFRAProcForm", "Open FRA Procedure", parent);
    auto *model =
        new TableModel({{.title = "Procedure", .cell = [&](int row) { return files[row].fileName; }},
                        {.title = "Comment", .cell = [&](int row) { return files[row].comment; }}});
    model->refresh(int(files.size()));
    QTableView *table = tableView("ProcGrid", model);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->horizontalHeader()->setStretchLastSection(true);
    searchByTyping(*table);
    QObject::connect(table, &QTableView::doubleClicked, &dialog, &QDialog::accept);
    dialog.add(group("Select procedure", table), 1);
    dialog.setEnterButton(dialog.addButton("OpenBtn", "&Open", [&] { dialog.accept(); }));
    dialog.setEscapeButton(dialog.addButton("CancelBtn", "&Cancel", [&] { dialog.reject(); }));
    dialog.resize(760, 420);
    // Accepting without a selected row counts as cancelling. This also covers an empty list, where
    // the current index is invalid and its row, -1, must not be used on files.
    if (!runModal(dialog) || !table->selectionModel()->hasSelection())
        return {};
    return systemSettings().FRAProcPath + u'\\' + files[table->currentIndex().row()].fileName;
}

// Serialises the draft of a setup for comparison only; saving goes through fileFrom instead. The
// empty array stands for a setup from which no draft can be made.
QByteArray contentOf(const FraSetup &setup)
{
    const Result<formats::FraFile> file = draftFrom(setup);
    return file ? formats::fraFileContent(*file) : QByteArray();
}

class TFRASetupFrm final : public Dialog
{
public:
    TFRASetupFrm(QWidget *parent, const QString &path)
        : Dialog("FRASetupFrm", "FRA Setup", parent), FRAProcName(path)
    {
        add(generalGroup());
        add(row({column({parameterGroup(m_setup, m_bindings), instrumentGroup(m_setup, m_bindings)}),
                 boosterGroup(m_setup, m_bindings), advancedGroup(m_setup, m_bindings)}));
        add(importGroup(m_setup, m_bindings));
        addButtons();
        // The layout keeps the window at its size hint, so it shrinks and grows as the rules hide
        // and show rows.
        layout()->setSizeConstraint(QLayout::SetFixedSize);

        const Result<FraType> firstUnit = firstUnitType();
        if (!firstUnit)
            warn(firstUnit.error());
        // The system's type comes first, then that of the first unit, then None. With no system
        // type and a ModuLab unit, for example, the window begins with ModuLab and the user may
        // still change it.
        m_setup.setType(systemFraType().value_or(firstUnit.value_or(FraType::None)));
        m_mayChooseType = systemFraType().value_or(FraType::None) == FraType::None;
        // Taken before loading, so that a missing or unreadable file leaves the initial setup as
        // the state to compare with.
        m_savedContent = contentOf(m_setup);
        if (platform::fileExists(path))
            LoadFraForm(path);
        // LoadFraForm shows the setup itself only when it succeeds; this call covers a missing
        // file and a failed load.
        showSetup();
    }

    QString FRAProcName;

private:
    QWidget *generalGroup()
    {
        auto *form = new Form;
        form->add("File Name", m_bindings.text("FileNameEdit", m_fileName))->setMinimumWidth(320);
        QLineEdit *comment = form->add("Comment", m_bindings.text("CommentEdit", m_setup.comment));
        // The index in this list is cast to FraType and back in showSetup, so the entries must
        // stay in the order of the enumeration's values.
        QComboBox *type = form->add(
            "FRA Type", m_bindings.list("FRATypeCB",
                                        {"None", "Trevik EDA", "Trevik FRA", "ParSTAT 4000",
                                         "Solartron 1260/1287", "Solartron 1470/12xx", "Solartron ModuLab"},
                                        m_type, [this] { m_setup.setType(FraType(m_type)); }));
        // The rule runs again after this method has returned, so it takes the widget pointers by
        // copy.
        m_bindings.addRule([=, this] {
            form->setRowVisible(comment, !m_setup.imported);
            form->setRowVisible(type, !m_setup.imported);
            type->setEnabled(m_mayChooseType);
        });
        return group(" General ", form);
    }

    void addButtons()
    {
        QPushButton *import = addButton(
            "ImportBtn", {}, [this] { toggleImport(); }, QDialogButtonBox::ResetRole);
        QPushButton *open = addButton("OpenBtn", "&Open", [this] {
            // The file is picked before changes are asked about, so cancelling the list raises no
            // question.
            const auto path = pickFraFile(this);
            if (path && mayLose(hasChanged() ? "Setup" : QString(), "Open another file"))
                LoadFraForm(*path);
        });
        QPushButton *save = addButton("SaveBtn", "&Save", [this] { SaveFraForm(); });
        QPushButton *insert = addButton("InsertBtn", "&Insert && Close", [this] { insertFile(); });
        setEscapeButton(addButton(
            "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
        // During an import the setup can't be inserted or replaced through Open. Save is then
        // enabled whatever checkDcLevel says, and it closes the window itself, taking the place of
        // Insert.
        m_bindings.addRule([=, this] {
            const bool isImport = m_setup.imported.has_value();
            import->setVisible(m_setup.type == FraType::ModuLab);
            import->setText(isImport ? "Clear Imported File" : "Import Modulab File");
            import->setToolTip(
                isImport
                    ? "Clear curently selected Modulab Project File (.info)"
                    : "Select ModuLab Project Folder containing a valid modulab experiment file (.info)");
            open->setEnabled(!isImport);
            insert->setEnabled(!isImport);
            save->setEnabled(isImport || m_setup.checkDcLevel());
        });
    }

    void showSetup()
    {
        // The type list is bound to this integer and not to m_setup.type, so it must be brought up
        // to date before the bindings are shown.
        m_type = int(m_setup.type);
        m_bindings.show();
    }

    // A file that can't be read changes nothing: the setup, the path and the saved state stay as
    // they were.
    void LoadFraForm(const QString &path)
    {
        const Result<formats::FraFile> file = readFraFile(path);
        if (!file)
            return complain(file.error());
        // A system with a fixed type passes it on to setupFrom; where the user may choose, no type
        // is passed.
        m_setup = setupFrom(*file, m_mayChooseType ? std::nullopt : systemFraType());
        FRAProcName = path;
        m_fileName = FileNameForDisplay(path, FileKind::Fra);
        showSetup();
        noteSaved();
    }

    // The setup is turned into a file before a path is asked for, so an invalid setup is refused
    // without opening the file dialog. The path and the saved state change only once the file has
    // been written.
    void SaveFraForm()
    {
        const Result<formats::FraFile> file = fileFrom(m_setup);
        if (!file)
            return complain(file.error());
        const std::optional<QString> path = askForPath();
        if (!path)
            return;
        if (const auto written = platform::replaceFile(*path, formats::fraFileContent(*file)); !written)
            return complain(written.error());
        FRAProcName = *path;
        m_fileName = FileNameForDisplay(*path, FileKind::Fra);
        // Derived again from the settings just saved, and before noteSaved, so that the recorded
        // content includes it.
        m_setup.moduLab.isAdvanced = usesAdvancedSettings(m_setup.moduLab);
        showSetup();
        noteSaved();
        // A saved import ends the window, but only if the file lies in the FRA folder. Otherwise
        // the user gets a complaint and the window stays open, with the file already written.
        if (m_setup.imported && requireFraFolder())
            accept();
    }

    // Must run after m_fileName is set, since it copies the name as well as the content.
    void noteSaved()
    {
        m_savedContent = contentOf(m_setup);
        m_savedName = m_fileName;
    }

    // Compares content and not edits, so a value that is changed and then put back counts as
    // unchanged.
    bool hasChanged() const { return contentOf(m_setup) != m_savedContent; }

    bool requireFraFolder()
    {
        const Result<void> found = checkIsInFraFolder(FRAProcName);
        if (!found)
            complain(found.error());
        return found.has_value();
    }

    // An existing file outside the FRA folder is refused and the window stays open. A missing file
    // is never taken as saved, so the question always comes up, worded as inserting a file that
    // does not exist, or as plain closing if the path has no file name.
    void insertFile()
    {
        const bool exists = platform::fileExists(FRAProcName);
        if (exists && !requireFraFolder())
            return;
        const QString file = platform::fileNameOf(FRAProcName);
        const QString deed = file.isEmpty() ? "Close"
                             : exists       ? "Insert \"" + file + u'"'
                                            : "Insert \"" + file + "\", which does not exist,";
        // The name is compared too: typing another one in File Name without saving brings up the
        // question even if the setup is unchanged.
        const bool isSaved = exists && m_savedName && m_fileName == *m_savedName && !hasChanged();
        if (isSaved || mayLose("Setup", deed))
            accept();
    }

    // The question about overwriting must wait for the name with its extension.
    std::optional<QString> askForPath()
    {
        const QString extension = formats::fraExtension(m_setup.type), folder = systemSettings().FRAProcPath;
        // Drops the first character of the extension, which must therefore not be empty.
        const QString kind = m_setup.type == FraType::ModuLab ? "ModuLab" : extension.sliced(1);
        // A folder that can't be made brings only a warning; the user can still choose another
        // place.
        if (const auto made = platform::makeFolders(folder); !made)
            warn(made.error());
        const auto chosen =
            chooseFileToSave(this, {.title = "Save As",
                                    .start = folder + u'\\' + m_fileName,
                                    .filters = {QString("%1 files (*%2)").arg(kind, extension)},
                                    .confirmOverwrite = false});
        if (!chosen)
            return {};
        // An extension known to withoutExtension is replaced by the one for the current type, so
        // the final path can differ from the chosen one. That is why the check for an existing
        // file follows here.
        const QString path = withoutExtension(*chosen, FileKind::Fra) + extension;
        if (platform::fileExists(path)
            && !confirmCarefully(platform::fileNameOf(path) + " already exists.\nDo you want to replace it?"))
            return {};
        return path;
    }

    void toggleImport()
    {
        // Clearing an import gives back the file name from before it and sets the type to ModuLab,
        // which keeps the import button visible.
        if (m_setup.imported) {
            m_setup.imported.reset();
            m_setup.setType(FraType::ModuLab);
            m_fileName = std::exchange(m_oldFileName, {});
        } else if (const auto folder = chooseFolder(this, {.title = "Select ModuLab Project Folder"})) {
            // A folder that can't be imported leaves the setup and both names untouched.
            const auto reference = importFrom(*folder);
            if (!reference)
                return complain(reference.error());
            m_setup.imported = *reference;
            // The inner exchange puts the experiment's base name in the field and returns the
            // previous name, which is kept for when the import is cleared.
            m_oldFileName = std::exchange(m_fileName, platform::baseNameOf(reference->experimentPath));
        }
        showSetup();
    }

    FraSetup m_setup;
    QByteArray m_savedContent; // or what a new window begins with
    // Empty until a file has been loaded or saved in this window, so a new setup never counts as
    // saved.
    std::optional<QString> m_savedName;
    Bindings m_bindings;
    QString m_fileName, m_oldFileName;
    int m_type = 0;
    bool m_mayChooseType = false;
};

} // namespace

// Cancel after a save returns nothing, although the file stays written.
std::optional<QString> setUpFra(QWidget *parent, const QString &FRAProcName)
{
    TFRASetupFrm dialog(parent, FRAProcName);
    return runModal(dialog) ? std::optional(dialog.FRAProcName) : std::nullopt;
}

} // namespace editor
