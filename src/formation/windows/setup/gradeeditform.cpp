/*
 * Edits a list of grade capacities and stores it as a profile file. m_limits holds the list, and
 * the table reads its cells from there, so each change of it has to be followed by
 * refreshGrades(). Changes also set Modified, which makes opening another profile or closing ask
 * first. Opening and saving both end in showSaved(), which clears that flag.
 */
#include "formation/windows/setup/gradeeditform.h"

#include "formation/windows/setup/messages.h"
#include "formats/formation/gradeprofile.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"
#include "widgets/windows/filedialogs.h"

namespace formation {

TGradeEditForm::TGradeEditForm(const QString &folder, QWidget *parent)
    : Dialog("GradeEditForm", "Grade Editor", parent),
      m_folder(folder),
      NameEdit(widgets::readOnlyField("NameEdit")),
      DescEdit(widgets::textField("DescEdit")),
      GradeEdit(widgets::textField("GradeEdit"))
{
    auto *profile = add(new widgets::Form);
    profile->add("Grade profile:", NameEdit);
    profile->add("&Description:", DescEdit);
    add(makeGrades(), 1);
    addButton("OpenBtn", "&Open", [this] { openGrades(); });
    addButton("SaveBtn", "&Save", [this] { save(); });
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
    DescEdit->setFocus();
    // Qt sends textEdited for typing only, not for setText(), so loading a description doesn't
    // count as a change.
    connect(DescEdit, &QLineEdit::textEdited, this, [this] { Modified = true; });
    connect(GradeEdit, &QLineEdit::returnPressed, this, [this] {
        // The field is emptied only if the grade was added; refused input stays there to be
        // corrected.
        if (addGrade())
            GradeEdit->clear();
    });
}

QWidget *TGradeEditForm::makeGrades()
{
    // The row gives the grade's number: row 0, with the largest capacity, is grade 1.
    m_grades = new widgets::TableModel(
        {{.title = "Grade", .cell = [](int row) { return QString::number(row + 1); }},
         {.title = "Capacity [Ah]", .cell = [this](int row) { return m_limits[size_t(row)].text; }}});
    GradeGrid = widgets::tableView("GradeGrid", m_grades);
    widgets::showAllColumns(*GradeGrid);
    QLabel *caption = widgets::label("GradeLabel", "&New grade capacity [Ah]");
    caption->setBuddy(GradeEdit);
    return widgets::row(
        {GradeGrid,
         widgets::column(
             {caption, GradeEdit, widgets::button("AddBtn", "<-- &Add grade", [this] { addGrade(); }),
              widgets::button("RemBtn", "--> De&l. grade", [this] { removeGrade(); }), widgets::stretch})});
}

// Compares the numbers, not the texts, so another spelling of the same capacity is found too. Text
// that is no number is no grade.
bool TGradeEditForm::isGrade(const QString &typed) const
{
    const auto capacity = widgets::typedNumber(typed);
    return capacity && std::ranges::count(m_limits, *capacity, &Limit::capacity) > 0;
}

bool TGradeEditForm::addGrade()
{
    const auto capacity = widgets::typedNumber(GradeEdit->text());
    if (!capacity || *capacity <= 0) {
        // A number that is 0 or less gets the first message, and text that is no number the
        // second.
        inform(capacity ? "Grades must be larger than 0." : "Invalid input - only numbers");
        return false;
    }
    // Finds the first limit that isn't larger, which keeps the order descending: 2.5 goes between
    // 3 and 2. An equal capacity is put before the one already there, so duplicates are possible.
    const auto next =
        std::ranges::find_if(m_limits, [&](const Limit &limit) { return limit.capacity <= *capacity; });
    // Keeps the text as typed for the table, and the number for sorting and saving.
    m_limits.insert(next, {GradeEdit->text().trimmed(), *capacity});
    Modified = true;
    refreshGrades();
    return true;
}

void TGradeEditForm::removeGrade()
{
    const QModelIndex current = GradeGrid->currentIndex();
    // Without a current row there is nothing to erase, and row -1 would point before the list.
    if (!current.isValid())
        return;
    m_limits.erase(m_limits.begin() + current.row());
    Modified = true;
    refreshGrades();
}

void TGradeEditForm::openGrades()
{
    if (Modified && !acceptCarefully("Grade profile not Saved."))
        return;
    (void)platform::makeFolders(m_folder);
    const auto path =
        widgets::chooseFileToOpen(this, {.title = "Open Grade Profile",
                                         .start = m_folder,
                                         .filters = {"Trevik Grade File (*.QGF)", "All files (*)"},
                                         .defaultSuffix = "QGF"});
    if (!path)
        return;
    // Read before anything in the window changes, so a file that can't be read leaves the present
    // grades as they are.
    const auto profile = formats::readGradeProfile(*path);
    if (!profile)
        return complain(profile.error());
    DescEdit->setText(profile->description);
    m_limits.clear();
    // The limits are taken in the order of the profile, and the search in addGrade() relies on
    // that being descending.
    for (const double limit : profile->limits)
        m_limits.push_back({platform::localized(platform::formatGeneral(limit)), limit});
    showSaved(*path);
}

void TGradeEditForm::save()
{
    // A grade that was deleted again may still stand in the field: it isn't added unasked.
    if (const QString typed = GradeEdit->text().trimmed(); !typed.isEmpty() && !isGrade(typed))
        return inform(typed + " is not among the grades. Add it, or empty the field.");
    (void)platform::makeFolders(m_folder);
    const auto path =
        widgets::chooseFileToSave(this, {.title = "Save Grade Profile",
                                         .start = m_folder,
                                         .filters = {"Trevik Grade File (*.QGF)", "All files (*)"},
                                         .defaultSuffix = "QGF"});
    if (!path)
        return;
    formats::GradeProfile profile{.description = DescEdit->text()};
    for (const Limit &limit : m_limits)
        profile.limits.push_back(limit.capacity);
    // After a failure Modified keeps its value, so unsaved changes are still asked about on
    // closing.
    if (const auto saved = formats::saveGradeProfile(*path, profile); !saved)
        return complain(saved.error());
    showSaved(*path);
}

void TGradeEditForm::showSaved(const QString &path)
{
    NameEdit->setText(platform::fileNameOf(path));
    // Whatever was typed but not added is dropped here, so the field starts empty after opening or
    // saving.
    GradeEdit->clear();
    Modified = false;
    refreshGrades();
}

void TGradeEditForm::refreshGrades()
{
    m_grades->refresh(int(m_limits.size()));
}

// The Close button and the Escape key both end here, so neither loses changes unasked.
void TGradeEditForm::reject()
{
    if (!Modified || acceptCarefully("Grade profile not Saved. Close without saving?"))
        Dialog::reject();
}

void editGrades(Shell &shell, QWidget *parent)
{
    // The editor lives on the stack, so runModal() must not return before the dialog is done.
    TGradeEditForm editor(shell.settings().gradeProfileFolder(), parent);
    widgets::runModal(editor);
}

} // namespace formation
