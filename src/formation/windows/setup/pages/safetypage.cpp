/*
 * Shows the safety limits, voltage colours, start options, cell info level and folders from the
 * shell's settings and writes them back on request. While the constructor builds the groups, each
 * control that edits a setting puts a pair of functions into m_fields: one shows the setting, the
 * other stores it. load() runs the first of each pair. store() checks the fields, runs the second
 * of each pair on a copy of the settings, has doubtful limits confirmed and hands the copy to
 * SetIni(). SafetyModified notes edits in between; a load or a successful store clears it.
 */
#include "formation/windows/setup/pages/safetypage.h"

#include "formation/windows/setup/messages.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/colorbutton.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/windows/filedialogs.h"

#include <QGridLayout>

namespace formation {
namespace {

using widgets::NumberField;

// By the hints below, type 2 just extends the tray name and looks nothing up in the barcode
// folder, so followBarcodeType() disables the fields in m_barcodeFields for it.
constexpr int typeWithoutFolders = 2;

// By type, from 1.
QString barcodeHint(int type)
{
    switch (type) {
    case 1:
        return "Type 1: Looks up individual cell barcodes from the barcode file in the barcode folder and "
               "inserts "
               "this barcode in the comment field.";
    case 2:
        return "Type 2: Adds the tray barcode to the auto-generated tray name.";
    case 3:
        return "Type 3: Adds the tray barcode to the auto-generated tray name and creates a "
               "\"barcode\".TRAY_BC "
               "file";
    default:
        return "Type 4:\nLooks up individual cell barcodes from the barcode file in the barcode folder and "
               "inserts "
               "this barcode in the comment field.\nUses a regime file for multi-process formation\n"
               "Data are appended to existing data files\n"
               "Tray summary is generated after the last entry in the regime";
    }
}

// As SafetyAction counts them.
QStringList safetyActions()
{
    // The position in this list is cast to SafetyAction and back, so a text that is added or moved
    // here without the same change in the enumeration would store a different action.
    // confirmLimits() takes its wording from here too.
    return {"Suspend channel", "Stop channel", "Suspend tray", "Suspend system", "No action"};
}

QStringList messagesOfLevel(int level)
{
    // Levels count from 1, as they are stored. Levels 5 and 6 can be chosen as well but have no
    // message, so they give an empty list and changeLevel() shows nothing for them.
    switch (level) {
    case 1:
        return {"Only very basic data will be included in the formation tray file."};
    case 2:
        return {"Only basic data will be included in the formation tray file."};
    case 3:
        return {"Default data will be included in the formation tray file."};
    case 4:
        return {
            "All data including AC impedance will be included in the formation tray file.",
            "Beware that this option is NOT compatiple with KVEL servers dated before\nJanuary 28th, 2002."};
    default:
        return {};
    }
}

// The refusal quotes what was typed: "4,x" gives "4,x is not a number" if the field can't read it.
Result<void> checkNumber(const NumberField &field)
{
    return field.value() ? Result<void>() : failure(field.text() + " is not a number");
}

} // namespace

// The checks report a refusal through inform(). The groups have to be built before addChecks() and
// load(), because both use the controls and lists that the make functions fill.
SafetyPage::SafetyPage(Shell &shell, QDialog &window)
    : m_shell(shell), m_checks(window, [](const QString &refusal) { inform(refusal); })
{
    auto *layout = new QHBoxLayout;
    // Three columns of two groups. The two calls inside a std::pair may run in either order, so
    // the make functions of one pair must not rely on each other's controls.
    for (const auto &[first, second] :
         {std::pair(makeSafety(), makeColors()), std::pair(makeOptions(), makeLevels()),
          std::pair(makeBarcodes(), makeProcedures())})
        layout->addWidget(widgets::column({first, second, widgets::stretch}));
    auto *page = new QVBoxLayout(this);
    page->addLayout(layout, 1);
    page->addWidget(
        widgets::row({widgets::stretch, widgets::button("SetSafeBtn", "&Set Safety and Options Settings",
                                                        [this] { store(); })}));
    // After the groups: it goes through m_numbers and copies the pointers to the two safe limits
    // into its checks.
    addChecks();
    load();
}

// Makes a field for one float of the safety settings and registers it twice: in m_numbers for the
// check that it holds a number, and in m_fields for showing and storing. The caller places the
// field in a layout.
NumberField *SafetyPage::voltage(const QString &name, float TSafetySettings::*setting)
{
    constexpr int decimals = 4;
    auto *field = new NumberField(name);
    field->setMinimumWidth(field->fontMetrics().horizontalAdvance("-000.0000"));
    m_numbers.push_back(field);
    // The member pointer is captured by value, so one pair of functions serves whichever setting
    // the caller names.
    m_fields.push_back({[=](const TShellSettings &settings) {
                            field->setText(platform::shownNumber(settings.SafetySettings.*setting, decimals));
                        },
                        [=](TShellSettings &settings) {
                            // Text that is no number would be stored as 0 here. store() therefore
                            // runs the checks before it gets to this function.
                            settings.SafetySettings.*setting = float(field->value().value_or(0));
                        }});
    // textEdited comes from typing but not from setText(), so filling the field in load() doesn't
    // count as a change.
    connect(field, &QLineEdit::textEdited, this, &SafetyPage::changed);
    return field;
}

// The settings keep a colour as a 32-bit number; storedColor() and storedValue() convert between
// that and what the button shows. Colours need no check and so go into m_fields only.
widgets::ColorButton *SafetyPage::color(const QString &name, quint32 TSafetySettings::*setting)
{
    auto *button = new widgets::ColorButton(name, {});
    m_fields.push_back(
        {[=](const TShellSettings &settings) {
             button->setColor(widgets::storedColor(settings.SafetySettings.*setting));
         },
         [=](TShellSettings &settings) { settings.SafetySettings.*setting = button->storedValue(); }});
    connect(button, &widgets::ColorButton::colorChosen, this, &SafetyPage::changed);
    return button;
}

// The setting is given as a function that returns a reference to the bool, since some of the boxes
// belong to SafetySettings and others to TShellSettings itself. The same function then serves for
// reading and for writing.
void SafetyPage::checkBox(QBoxLayout &group, const QString &name, const QString &caption,
                          std::function<bool &(TShellSettings &)> setting, const QString &hint)
{
    QCheckBox *box = widgets::checkBox(name, caption);
    box->setToolTip(hint);
    group.addWidget(box);
    // Takes its own copy of the settings, because the function needs settings that it may change,
    // and show() is given constant ones.
    m_fields.push_back({[=](TShellSettings settings) { box->setChecked(setting(settings)); },
                        [=](TShellSettings &settings) { setting(settings) = box->isChecked(); }});
    // clicked comes from the user only, whereas toggled would also come from setChecked() while
    // the page is loading.
    connect(box, &QCheckBox::clicked, this, &SafetyPage::changed);
}

// Works for read-only fields as well. Those send no textEdited, so the code that fills them by a
// dialog or a button calls changed() itself.
QLineEdit *SafetyPage::folder(QLineEdit *field, QString TShellSettings::*setting)
{
    field->setMinimumWidth(field->fontMetrics().horizontalAdvance("C:\\Trevik\\Barcodes\\Line 1"));
    m_fields.push_back({[=](const TShellSettings &settings) { field->setText(settings.*setting); },
                        [=](TShellSettings &settings) { settings.*setting = field->text(); }});
    connect(field, &QLineEdit::textEdited, this, &SafetyPage::changed);
    return field;
}

QWidget *SafetyPage::makeSafety()
{
    auto *limits = new widgets::Form;
    VSHiEdit = limits->add("V Safe &High", voltage("VSHiEdit", &TSafetySettings::VSafeHi));
    VSLoEdit = limits->add("V Safe &Low", voltage("VSLoEdit", &TSafetySettings::VSafeLo));
    NumberField *delay =
        limits->add("Force V Safe &delay (min)", voltage("VSDelayEdit", &TSafetySettings::ForceVChecksDelay));
    delay->setToolTip(
        "Setting this to a value higher than 0 will enforce the V safety checks after this time.");
    auto *action = new widgets::RadioGroup("VSRadioGroup", "Action", safetyActions());
    m_fields.push_back({[=](const TShellSettings &settings) {
                            // Keeps a signal that setCurrent() may send from marking the page as
                            // modified, as only a choice by the user should.
                            const QSignalBlocker quiet(action);
                            action->setCurrent(int(settings.SafetySettings.VSafeAction));
                        },
                        [=](TShellSettings &settings) {
                            settings.SafetySettings.VSafeAction = SafetyAction(action->current());
                        }});
    connect(action, &widgets::RadioGroup::changed, this, &SafetyPage::changed);
    return widgets::group("Safety voltage during formation", widgets::column({limits, action}));
}

// Each limit stands between the two colours that it divides.
QWidget *SafetyPage::makeColors()
{
    auto *bands = new QWidget;
    auto *grid = new QGridLayout(bands);
    grid->setContentsMargins({});
    int line = 0;
    for (QWidget *square : {color("VSHiColorShape", &TSafetySettings::VSHiColor),
                            color("VHiColorShape", &TSafetySettings::VHiColor),
                            color("VL1ColorShape", &TSafetySettings::VL1Color),
                            color("VL2ColorShape", &TSafetySettings::VL2Color),
                            color("VLoColorShape", &TSafetySettings::VLoColor),
                            color("VSLoColorShape", &TSafetySettings::VSLoColor)}) {
        grid->addWidget(square, line, 0, 2, 1);
        line += 2;
    }
    // Copies of the two safe limits, to complete the scale of colours. They have no entry in
    // m_fields, so nothing is stored from them; load() and the checks of the original fields fill
    // them.
    VSHiEdit2 = widgets::readOnlyField("VSHiEdit2");
    VSLoEdit2 = widgets::readOnlyField("VSLoEdit2");
    // One line below the top of the first colour, which gives the shift by half a colour. The
    // order from high to low has to match that of the colours above.
    line = 1;
    for (QLineEdit *limit : std::initializer_list<QLineEdit *>{
             VSHiEdit2, voltage("VHiEdit", &TSafetySettings::VHi), voltage("VLEdit", &TSafetySettings::VL),
             voltage("VLoEdit", &TSafetySettings::VLo), VSLoEdit2}) {
        grid->addWidget(limit, line, 1, 2, 1);
        line += 2;
    }
    return widgets::group("Voltage color coding",
                          widgets::column({widgets::label("ColorHint", "Click on colors to change"), bands}));
}

QWidget *SafetyPage::makeOptions()
{
    auto *options = new QGroupBox("Options");
    auto *rows = new QVBoxLayout(options);
    // Turns a member of SafetySettings into the kind of function that checkBox() takes. The return
    // type is written out because the lambda would otherwise return a copy of the bool, and
    // storing needs the reference.
    const auto safety = [](bool TSafetySettings::*setting) {
        return [=](TShellSettings &settings) -> bool & { return settings.SafetySettings.*setting; };
    };
    checkBox(*rows, "ShowDiscontVCheckBox", "Show discon't voltage ", safety(&TSafetySettings::ShowDiscontV),
             "Show voltage on disconnected channels");
    checkBox(*rows, "NumOfFileCheck", "Check number of files", safety(&TSafetySettings::CheckNumOfFiles),
             "Check the number of archived files before start of formation.");
    checkBox(*rows, "ComplWFaultCheck", "Complete w. faults", safety(&TSafetySettings::ComplWFaults));
    checkBox(*rows, "UseDefProcCheck", "Use default procedure", safety(&TSafetySettings::UseDefProc));
    checkBox(*rows, "UseDefStartInfoCheck", "Use default start info",
             safety(&TSafetySettings::UseDefStartInfo));
    return options;
}

QWidget *SafetyPage::makeLevels()
{
    CellInfoRadioGroup = new widgets::RadioGroup(
        "CellInfoRadioGroup", "Cell info level",
        {"Level 1", "Level 2", "Level 3 (Default)", "Level 4", "Level 5", "Level 6"}, -1);
    m_fields.push_back({[this](const TShellSettings &settings) {
                            // Without this a signal from setCurrent() would reach changeLevel()
                            // and ask the user to confirm a level that is merely being loaded.
                            const QSignalBlocker quiet(CellInfoRadioGroup);
                            // Levels are stored from 1 and the buttons count from 0: the stored
                            // level 3 selects the button with index 2, "Level 3 (Default)".
                            CellInfoRadioGroup->setCurrent(settings.SafetySettings.CellInfoLevel - 1);
                        },
                        [this](TShellSettings &settings) {
                            settings.SafetySettings.CellInfoLevel = CellInfoRadioGroup->current() + 1;
                        }});
    connect(CellInfoRadioGroup, &widgets::RadioGroup::changed, this, &SafetyPage::changeLevel);
    return CellInfoRadioGroup;
}

QWidget *SafetyPage::makeBarcodes()
{
    auto *group = new QGroupBox("Barcode");
    auto *rows = new QVBoxLayout(group);
    BCTypeCombo = widgets::choice("BCTypeCombo", {"Type 1", "Type 2", "Type 3", "Type 4"});
    // Showing the type also has to adjust the fields that depend on it: activated, which does this
    // for a choice by the user, isn't sent by setCurrentIndex().
    m_fields.push_back(
        {[this](const TShellSettings &settings) {
             BCTypeCombo->setCurrentIndex(settings.BarcodeType - 1);
             followBarcodeType();
         },
         [this](TShellSettings &settings) { settings.BarcodeType = BCTypeCombo->currentIndex() + 1; }});
    connect(BCTypeCombo, &QComboBox::activated, this, [this] {
        followBarcodeType();
        changed();
    });
    ServerEdit = folder(widgets::readOnlyField("ServerEdit"), &TShellSettings::BarcodePath);
    XMLServerEdit = folder(widgets::textField("XMLServerEdit"), &TShellSettings::XMLPushPath);
    ServerBtn = widgets::button("ServerBtn", "..", [this] { chooseFolder(ServerEdit); });
    XMLServerBtn = widgets::button("XMLServerBtn", "..", [this] { chooseFolder(XMLServerEdit); });
    for (QPushButton *browse : {ServerBtn, XMLServerBtn})
        browse->setMaximumWidth(2 * browse->sizeHint().height());
    auto *form = new widgets::Form;
    form->add("Barcode &type:", BCTypeCombo);
    rows->addWidget(form);
    rows->addWidget(widgets::label("ServerLabel", "Barcode server folder"));
    rows->addWidget(widgets::row({ServerEdit, ServerBtn}));
    rows->addWidget(widgets::label("XMLServerLabel", "Tray XML push server folder"));
    rows->addWidget(widgets::row({XMLServerEdit, XMLServerBtn}));
    checkBox(*rows, "NoManStartCheckBox", "Disable manual start",
             [](TShellSettings &settings) -> bool & { return settings.NoManStart; });
    checkBox(*rows, "ForceOperCheckBox", "Mandatory operator entry",
             [](TShellSettings &settings) -> bool & { return settings.ForceOper; });
    checkBox(*rows, "UseAutoNameCheckBox", "Use autoname",
             [](TShellSettings &settings) -> bool & { return settings.UseAutoName; });
    // The XML push folder isn't among these, so it can be edited with type 2 too. Neither is the
    // type itself, as the user couldn't choose another one otherwise.
    m_barcodeFields = {ServerEdit, ServerBtn};
    // Finds the three boxes made just above, which became children of the group when they were
    // added to its layout. A box that is added to the group after this loop wouldn't follow the
    // type, and one added before it would.
    for (QCheckBox *box : group->findChildren<QCheckBox *>())
        m_barcodeFields.push_back(box);
    return group;
}

QWidget *SafetyPage::makeProcedures()
{
    ProcMasterEdit = folder(widgets::readOnlyField("ProcMasterEdit"), &TShellSettings::ProcMasterFolder);
    // Clearing by code sends no textEdited, hence the explicit changed(). The folder is stored as
    // an empty text with the next store().
    const auto stop = [this] {
        ProcMasterEdit->clear();
        changed();
    };
    return widgets::group(
        "Procedure management",
        widgets::column(
            {widgets::label("ProcMasterLabel", "Procedure Master Folder"), ProcMasterEdit,
             widgets::row({widgets::button("SetProcMasterBtn", "Set", [this] { chooseProcMaster(); }),
                           widgets::button("CancelProcMasterBtn", "Stop", stop)})}));
}

void SafetyPage::addChecks()
{
    // Makes the check for one of the two safe limits. Both checks compare the same pair; they
    // differ in the refusal, which is worded for the field that is being left.
    const auto limits = [this](const NumberField *left, const char *refusal) {
        return [=, this]() -> Result<void> {
            const NumberField *other = left == VSHiEdit ? VSLoEdit : VSHiEdit;
            // If one of the two is no number, that is the refusal. The field being left is named
            // first, even if the other one is wrong as well.
            if (!left->value() || !other->value())
                return checkNumber(left->value() ? *other : *left);
            // Compared as float because that is how they are stored: 4.20000001 and 4.2 differ as
            // typed but become the same float, and equal limits are refused.
            return float(*VSHiEdit->value()) > float(*VSLoEdit->value()) ? Result<void>() : failure(refusal);
        };
    };
    // The two safe limits are in m_numbers as well. They are added again below, with the
    // comparison and with a function that carries their text over to the copies in the colour
    // scale.
    for (NumberField *field : m_numbers)
        m_checks.add(field, {.check = [=] { return checkNumber(*field); }});
    m_checks.add(VSHiEdit, {.check = limits(VSHiEdit, "High limit must be larger than low limit"),
                            .left = [this] { VSHiEdit2->setText(VSHiEdit->text()); }});
    m_checks.add(VSLoEdit, {.check = limits(VSLoEdit, "Low limit must be smaller than high limit"),
                            .left = [this] { VSLoEdit2->setText(VSLoEdit->text()); }});
}

// Starts in the folder that the field shows. Cancelling leaves both the field and SafetyModified
// as they are.
void SafetyPage::chooseFolder(QLineEdit *folder)
{
    if (const auto chosen = widgets::chooseFolder(this, {.start = folder->text()})) {
        folder->setText(*chosen);
        changed();
    }
}

// By one of its procedures, so that the operator sees that it is the right one.
void SafetyPage::chooseProcMaster()
{
    const auto chosen = widgets::chooseFileToOpen(
        this, {.start = ProcMasterEdit->text(), .filters = {"Procedures (*.000)", "Any file (*)"}});
    if (chosen) {
        // Only the folder is kept; the chosen file itself plays no further part.
        ProcMasterEdit->setText(platform::folderOf(*chosen));
        changed();
    }
}

// Called after loading and after a choice by the user, so that the tooltip and the enabled fields
// match the type shown. Disabled fields keep their contents, and store() still writes them.
void SafetyPage::followBarcodeType()
{
    const int type = BCTypeCombo->currentIndex() + 1;
    BCTypeCombo->setToolTip(barcodeHint(type));
    for (QWidget *field : m_barcodeFields)
        field->setEnabled(type != typeWithoutFolders);
}

void SafetyPage::changeLevel(int index)
{
    // The button is already switched when this question comes, so a refusal has to switch it back.
    if (!acceptCarefully(
            "Are you sure you want to change the Cell Info Level?\nThis may seriously alter you data "
            "processing.")) {
        // Otherwise switching back could count as another change of level and bring the same
        // question again.
        const QSignalBlocker quiet(CellInfoRadioGroup);
        CellInfoRadioGroup->setCurrent(m_shell.settings().SafetySettings.CellInfoLevel - 1);
        return;
    }
    changed();
    // The index counts from 0 and the messages go by level: index 3 is level 4, which has two
    // messages, shown one after the other.
    for (const QString &message : messagesOfLevel(index + 1))
        inform(message);
}

void SafetyPage::load()
{
    for (const Field &field : m_fields)
        field.show(m_shell.settings());
    // setText() doesn't run the functions that update the copies when a limit is left, so they are
    // filled here.
    VSHiEdit2->setText(VSHiEdit->text());
    VSLoEdit2->setText(VSLoEdit->text());
    // Last, so that whatever the controls signalled while they were being filled doesn't count as
    // a change.
    SafetyModified = false;
}

// A limit that no channel can measure switches its protection off, and one that is passed ends a formation.
bool SafetyPage::confirmLimits(const TSafetySettings &changed) const
{
    const TSafetySettings &stored = m_shell.settings().SafetySettings;
    // The widest range over the channels, starting from 0. Channels that measure 1 to 5 V thus
    // give 0 to 5 V, and a low limit of 0 V raises no question.
    float lowest = 0, highest = 0;
    for (int channel = 1; channel <= m_shell.settings().MaxChannels; ++channel) {
        const records::ChParm &range = m_shell.system().channelConfig(channel).parm;
        lowest = std::min(lowest, float(range.minV));
        highest = std::max(highest, float(range.maxV));
    }
    for (const auto &[name, limit] :
         {std::pair("V Safe High", &TSafetySettings::VSafeHi), {"V Safe Low", &TSafetySettings::VSafeLo}}) {
        const float volts = changed.*limit;
        // Only a limit that differs from the stored one is questioned; otherwise storing an
        // unrelated option would bring the question up again.
        const bool isChanged = volts != stored.*limit;
        // If no channel gives a range, both ends stay 0 and there is nothing to compare with. With
        // a range of 0 to 5 V, a new high limit of 6 V is asked about and 4.2 V is not. The first
        // refusal ends the whole store.
        if (highest > lowest && isChanged && (volts > highest || volts < lowest)
            && !confirmCarefully(
                QString("%1 is %2 V, but the channels only measure %3 to %4 V. Such a limit protects no "
                        "cell. Store it all the same?")
                    .arg(name)
                    .arg(volts)
                    .arg(lowest)
                    .arg(highest)))
            return false;
    }
    // Without an action nothing would happen to the running cells, so they needn't be counted or
    // asked about.
    const int beyond =
        changed.VSafeAction == SafetyAction::None ? 0 : m_shell.system().runningBeyond(changed);
    return beyond == 0
           || confirmCarefully(
               QString("%1 beyond these limits already. The action \"%2\" would come at "
                       "once. Store them all the same?")
                   .arg(beyond == 1 ? "1 running cell is" : QString("%1 running cells are").arg(beyond),
                        safetyActions().at(int(changed.VSafeAction))));
}

// Goes from checks that need no answer to questions, and stores last. Leaving at one of the steps
// keeps SafetyModified set if it was, and keeps what was entered in the controls.
void SafetyPage::store()
{
    // The field that has the focus may not have been checked yet when the button is pressed
    // through its shortcut.
    if (!m_checks.leaveField())
        return;
    // A copy of the whole settings, so that those this page doesn't show are handed on unchanged.
    TShellSettings changed = m_shell.settings();
    for (const Field &field : m_fields)
        field.store(changed);
    // Checks the folders as entered, before the limits, so that the user isn't asked to confirm
    // limits for settings that can't be saved. The focus then goes to the browse button of the
    // folder in question.
    if (const auto missing = missingFolder(changed)) {
        const bool isServer = *missing == MissingFolder::Barcodes;
        inform(QString("The %1: \"%2\" does not exist. The settings are not saved.")
                   .arg(isServer ? "server folder" : "XML push server folder",
                        isServer ? changed.BarcodePath : changed.XMLPushPath));
        (isServer ? ServerBtn : XMLServerBtn)->setFocus();
        return;
    }
    if (!confirmLimits(changed.SafetySettings))
        return;
    // On failure the page stays modified, and the user can try again with the same entries.
    if (const auto stored = m_shell.system().SetIni(changed); !stored)
        return complain(stored.error());
    SafetyModified = false;
}

} // namespace formation
