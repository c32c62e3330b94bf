/*
 * Lets the operator name a test file and choose how the test starts: cycles, rates, resistors,
 * gain, CAN and the restart of a suspended channel. The constructor builds and wires the fields,
 * and reset() prepares them for each opening. Two modes then limit what can be typed, the tick on
 * opSMR and the append begun by setAppendedFile(), and showLocks() derives the locks from both. An
 * append needs setAppendedFile() before showRates(), because the first saves the typed rates that
 * the second overwrites.
 */
#include "frontend/start/pages/generalpage.h"

#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/rules/offers.h"
#include "frontend/start/rules/pagechecks.h"
#include "frontend/startup/config/systemini.h"
#include "frontend/startup/files/restartpoint.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "records/vocabulary.h"
#include "widgets/fields/controls.h"
#include "widgets/input/inputmethod.h"

namespace frontend::start {
namespace {

using widgets::checkBox;
using widgets::choice;
using widgets::forNumber;
using widgets::textField;

constexpr char namesHeading[] = "Test Name";
constexpr int maxCommentLength = 255;
constexpr char suspendedStartWarning[] =
    "WARNING! The intent of the suspend-modify-resume feature is to allow modifications of parameters.\r\n"
    "Inserting, removing and otherwise modifying steps is not recommended and may be fatal to the test.\r\n"
    "Please read the precautions in the manual before you proceed.\r\n"
    "Channels in PAUSE are started immediately.";

// There the engine's firing control decides how a test runs.
bool hasFiringControl()
{
    return settings().Special_GUI == records::TwoFiringSupplies;
}

// An ini file that can't be loaded is replaced by an empty one, with "1.000" as the default. The
// text goes through a number and back to get three decimals: "2.5" becomes "2.500".
QString storedFiringVoltage()
{
    const QString stored =
        GetIniString(loadSystemIni().value_or(platform::IniFile()), u"Misc_Options", u"PSVoltage", "1.000");
    return platform::formatFixed(numberIn(stored), 3);
}

} // namespace

GeneralPage::GeneralPage(widgets::FieldChecks &checks) : Page("IniFrame_0_1_", "Initialize0.dat", checks)
{
    // Made directly rather than by names(), so the base class doesn't count this box among its
    // history lists. reset() and history() below have to load and store it themselves.
    TestFileNameEdit = forCodes(new HistoryBox("TestFileNameEdit", HistoryOrder::Appended));
    TestFileNameEdit->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    checks.add(TestFileNameEdit, {.entered = [this] { selectOnEntry(TestFileNameEdit->lineEdit()); }});
    SetDefFNameBtn =
        widgets::button("SetDefFNameBtn", "Set as default file name", [this] { storeDefaultName(); });
    m_top->add("Enter a valid filename", widgets::row({TestFileNameEdit, SetDefFNameBtn}));
    Comment_0_1_Edit = m_top->add("Comment", text("Comment_0_1_Edit"));
    Comment_0_1_Edit->setMaxLength(maxCommentLength);

    // The number fields come from textField() and not from text(), so Page::reset() knows nothing
    // of them; resetOptions() has to give each its starting value.
    StartCycleEdit = m_left->add("Starting cycle", forNumber(textField("StartCycleEdit")));
    CyclesEdit = m_left->add("Number of cycles", forNumber(textField("CyclesEdit")));
    CyclesEdit->setToolTip("Counts the steps \"Advance Cycle\" of the procedure. 0 is no limit.");
    CrateEdit = m_left->add("C-rate (in Amps)", forNumber(textField("CrateEdit")));
    addChamberList(m_left, "EVCombo");
    VGainCombo = m_left->add("V gain", choice("VGainCombo", {"Gain x1", "Gain x2", "Gain x4", "Gain x8",
                                                             "Gain /1", "Gain /2", "Gain /4", "Gain /8"}));
    CanPosCombo = m_left->add("CAN position", choice("CanPosCombo", {}));
    CanProfCombo = m_left->add("CAN profile", choice("CanProfCombo", {}));
    FiringVEdit = m_left->add("Firing voltage (in Volts)", forNumber(textField("FiringVEdit")));

    ParREdit = m_right->add("Parallel R (in Ohms)", forNumber(textField("ParREdit")));
    ParREdit->setToolTip("Enter the value of the parallel resistor. A value of 0 will disable this feature.");
    VDivHiREdit = m_right->add("V div high R (in Ohms)", forNumber(textField("VDivHiREdit")));
    VDivHiREdit->setToolTip("Enter the value of the high voltage divide resistor.");
    VDivLoREdit = m_right->add("V div low R (in Ohms)", forNumber(textField("VDivLoREdit")));
    VDivLoREdit->setToolTip(
        "Enter the value of the low voltage divide resistor. A value of 0 will disable this feature.");
    opSMR = m_right->add({}, checkBox("opSMR", "Start a suspended channel"));
    ScapCk = m_right->add({}, checkBox("ScapCk", "Use specific capacity"));
    AbsTRepAlignCheck = m_right->add({}, checkBox("AbsTRepAlignCheck", "Use absolute time report alignment"));
    AdvStartCheck = m_right->add({}, checkBox("AdvStartCheck", "Advanced start"));
    IgnoreLostSMBcheck = m_right->add({}, checkBox("IgnoreLostSMBcheck", "Ignore lost SMB"));
    CrateEdit->setMinimumWidth(fontMetrics().horizontalAdvance("0.000000"));

    opSMR->setToolTip("The channel that was outlined when this window opened");
    connect(opSMR, &QCheckBox::toggled, this, &GeneralPage::suspendedStartChanged);
    // The two ways to start exclude each other. Ticking this box unticks opSMR, and
    // suspendedStartChanged() unticks this one in turn; unticking does nothing here, so the
    // handlers can't chase each other.
    connect(AdvStartCheck, &QCheckBox::toggled, this, [this](bool on) {
        if (on)
            opSMR->setChecked(false);
    });
    // activated comes from the operator's choice and not from setCurrentIndex(), so filling the
    // lists doesn't trigger this. Row 0 is "Disabled", which needs no profile.
    connect(CanPosCombo, &QComboBox::activated, this, [this](int index) {
        if (index == 0)
            CanProfCombo->setCurrentIndex(-1);
    });
}

void GeneralPage::reset()
{
    opSMR->setChecked(false);
    // Called outright, because setChecked(false) emits nothing when the box is already off, and
    // the lost-SMB box would then keep its old state instead of following the settings.
    suspendedStartChanged(false);
    Page::reset();
    QStringList names = entriesUnder(readHistory(historyPath()), namesHeading);
    std::ranges::reverse(names);
    TestFileNameEdit->setEntries(names);
    TestFileNameEdit->setEditText(defaultFileName());
    SetDefFNameBtn->setVisible(hasOwnDefaultFileName());
    resetOptions();
    LoadCanCombos();
}

// Hidden rows get their starting values too, because options() reads its fields whether they can
// be seen or not.
void GeneralPage::resetOptions()
{
    for (QLineEdit *field : {StartCycleEdit, CyclesEdit, CrateEdit}) {
        field->setText("0");
        m_left->setRowVisible(field, !hasFiringControl());
    }
    for (QLineEdit *field : {ParREdit, VDivHiREdit, VDivLoREdit}) {
        field->setText("0");
        m_right->setRowVisible(field, settings().UseParallelR);
    }
    VGainCombo->setCurrentIndex(0);
    m_left->setRowVisible(VGainCombo, settings().offerVGain);
    const bool fires = settings().Special_GUI == records::OneFiringSupply;
    FiringVEdit->setText(fires ? storedFiringVoltage() : QString());
    m_left->setRowVisible(FiringVEdit, fires);

    offerSuspendedStart(true);
    ScapCk->setChecked(false);
    ScapCk->setVisible(!hasFiringControl());
    AbsTRepAlignCheck->setChecked(false);
    AbsTRepAlignCheck->setVisible(settings().offerAbsTRepAlign);
}

void GeneralPage::LoadCanCombos()
{
    const bool offered = isGeneralScreen(settings().Initialization_Screen) && CountSelected() == 1
                         && settings().CAN_Channels > 0;
    for (QComboBox *list : {CanPosCombo, CanProfCombo}) {
        list->clear();
        m_left->setRowVisible(list, offered);
    }
    // Added even when the rows are hidden. Its data 0 becomes position -1 in options(), so a
    // hidden list reads as no CAN.
    CanPosCombo->addItem("Disabled", 0);
    if (!offered)
        return;
    for (const int position : freeCanPositions())
        CanPosCombo->addItem("CAN Position " + signedText(position), position);
    // With one free position the list holds two rows, "Disabled" and that one, and the position is
    // preselected. With none or several it starts on "Disabled".
    CanPosCombo->setCurrentIndex(CanPosCombo->count() == 2 ? 1 : 0);

    CanProfCombo->addItems(platform::findFiles(paths().TrevikPath + "\\CAN", "*.CAN"));
    // Filling an empty combo box makes its first row current, so -1 is needed to leave the choice
    // open when there are several profiles.
    CanProfCombo->setCurrentIndex(CanProfCombo->count() == 1 ? 0 : -1);
    if (CanProfCombo->count() == 0)
        alert("There are no CAN profiles available.");
}

std::vector<HistorySection> GeneralPage::history() const
{
    return {{namesHeading, newestNames(TestFileNameEdit->entries(), TestFileNameEdit->currentText(),
                                       settings().AutoComplete)}};
}

PageEntries GeneralPage::entries() const
{
    return {.name = {TestFileNameEdit->currentText(), TestFileNameEdit->objectName()},
            .comment = entryOf(Comment_0_1_Edit),
            .chamber = {chamberList()->number(), chamberList()->objectName()},
            .needsChamber = chamberList()->isNeeded()};
}

StartOptions GeneralPage::options() const
{
    // Turns the row's data into a zero-based position: "Disabled" has 0 and gives -1, CAN position
    // 3 gives 2. Below zero the profile is sent empty, even if its list still shows one.
    const int canPosition = CanPosCombo->currentData().toInt() - 1;
    return {.suspendedChannel = opSMR->isChecked(),
            .startCycle = countIn(StartCycleEdit->text()),
            .cycles = countIn(CyclesEdit->text()),
            .cRate = numberIn(CrateEdit->text()),
            .vGain = VGainCombo->currentIndex(),
            .canPosition = canPosition,
            .canProfile = canPosition < 0 ? QString() : CanProfCombo->currentText(),
            .parallelR = numberIn(ParREdit->text()),
            .vDivHiR = numberIn(VDivHiREdit->text()),
            .vDivLoR = numberIn(VDivLoREdit->text()),
            .specificCapacity = ScapCk->isChecked(),
            .absoluteReportTimes = AbsTRepAlignCheck->isChecked(),
            .ignoreLostSmb = IgnoreLostSMBcheck->isChecked()};
}

// numbersIn() passes over hidden and locked fields. With opSMR ticked, for example, the start
// cycle, C-rate and resistors drop out, while the number of cycles is not locked.
std::vector<TypedNumber> GeneralPage::numbers() const
{
    return numbersIn({{StartCycleEdit, Unit::Count},
                      {CyclesEdit, Unit::Count},
                      {CrateEdit, Unit::Ampere},
                      {FiringVEdit, Unit::Volt},
                      {ParREdit, Unit::Ohm},
                      {VDivHiREdit, Unit::Ohm},
                      {VDivLoREdit, Unit::Ohm}});
}

double GeneralPage::firingVoltage() const
{
    return numberIn(FiringVEdit->text());
}

void GeneralPage::nameSuspendedChannel(int channel)
{
    const bool isSuspended = stateOf(channel) == ChannelState::Suspended;
    opSMR->setText(isSuspended ? QString("Start suspended channel %1").arg(shownNumber(channel))
                               : "Start a suspended channel");
    opSMR->setEnabled(isSuspended);
}

void GeneralPage::offerSuspendedStart(bool offered)
{
    // Unticked before it is hidden, or the page would stay locked for a suspended start with no
    // visible box to undo it.
    if (!offered)
        opSMR->setChecked(false);
    opSMR->setVisible(offered && !hasFiringControl());
}

bool GeneralPage::offersSuspendedStart() const
{
    return opSMR->isVisible() && opSMR->isEnabled();
}

// Serves the start, the change and the end of an append. Rates saved by an earlier append go back
// first, and only then are the texts saved again, so the operator's own entry survives a change of
// file. With 2 typed and 5 shown for file A, choosing file B returns the field to 2 and saves 2;
// an empty name later brings back 2.
void GeneralPage::setAppendedFile(const QString &fileName)
{
    for (qsizetype place = 0; place < m_typedRates.size(); ++place)
        rateFields()[size_t(place)]->setText(m_typedRates[place]);
    m_typedRates.clear();
    m_appending = !fileName.isEmpty();
    for (const QLineEdit *field : rateFields()) {
        if (m_appending)
            m_typedRates << field->text();
    }
    TestFileNameEdit->setEditText(fileName);
    Comment_0_1_Edit->clear();
    m_top->setRowVisible(Comment_0_1_Edit, !m_appending);
    showLocks();
}

// Overwrites the fields without saving them. Seven digits suit a float: 0.1 stored as one widens
// to 0.10000000149, and seven digits cut that tail.
void GeneralPage::showRates(const RestartPoint &point)
{
    constexpr int digitsOfFloat = 7;
    for (const auto &[edit, value] : {std::pair(CrateEdit, point.C_Rate),
                                      {ParREdit, point.ParallelR},
                                      {VDivHiREdit, point.VDivHiR},
                                      {VDivLoREdit, point.VDivLoR}})
        edit->setText(platform::localized(platform::formatGeneral(value, digitsOfFloat)));
}

void GeneralPage::setFileName(const QString &name)
{
    if (TestFileNameEdit->isEnabled())
        TestFileNameEdit->setEditText(name);
}

void GeneralPage::proposeFileName(const QString &name)
{
    setFileName(name);
    TestFileNameEdit->setFocus();
    TestFileNameEdit->lineEdit()->selectAll();
}

void GeneralPage::suspendedStartChanged(bool on)
{
    // With opSMR ticked the setting is passed over. Otherwise LostSmbNeverStops ticks the box but
    // hides it: options() still reports it as ticked, and the operator can't change it.
    const int option = on ? 0 : settings().LostSMBOption;
    IgnoreLostSMBcheck->setChecked(option == records::LostSmbChoiceIsOn
                                   || option == records::LostSmbNeverStops);
    IgnoreLostSMBcheck->setVisible(option == records::LostSmbChoiceIsOff
                                   || option == records::LostSmbChoiceIsOn);
    // Comes before the early return, because unticking has to release the fields too.
    showLocks();
    if (!on)
        return;
    AdvStartCheck->setChecked(false);
    // Empties fields that showLocks() has just locked, so that no earlier entry stays in them.
    // CyclesEdit is neither emptied nor locked: a new number of cycles can go with a suspended
    // start.
    TestFileNameEdit->clearEditText();
    Comment_0_1_Edit->clear();
    for (QCheckBox *box : {ScapCk, AbsTRepAlignCheck})
        box->setChecked(false);
    for (QLineEdit *field : {StartCycleEdit, CrateEdit, ParREdit, VDivHiREdit, VDivLoREdit})
        field->setText("0");
    postAlert(suspendedStartWarning);
}

// What a test that goes on has already, and keeps.
void GeneralPage::showLocks()
{
    const bool suspended = opSMR->isChecked();
    for (QWidget *field : QWidgetList{StartCycleEdit, Comment_0_1_Edit, ScapCk, AbsTRepAlignCheck})
        field->setDisabled(suspended);
    // Either mode is enough to lock these, whereas the group above gives way only to a suspended
    // start.
    for (QWidget *field :
         QWidgetList{TestFileNameEdit, CrateEdit, VGainCombo, ParREdit, VDivHiREdit, VDivLoREdit})
        field->setEnabled(!suspended && !m_appending);
    chamberList()->setKept(suspended);
}

// The name is trimmed before it is measured, and one that is blank or longer than
// maxGeneralNameLength is ignored without a message.
void GeneralPage::storeDefaultName()
{
    const QString name = TestFileNameEdit->currentText().trimmed();
    if (name.isEmpty() || name.size() > maxGeneralNameLength)
        return;
    settings().Default_Filename = name;
    const Result<void> stored = changeSystemIni(
        [&](platform::IniFile &ini) { ini.writeString(u"Misc_Options", u"Default_Filename", name); });
    alert(stored ? "The default file name has been changed to: " + name : stored.error());
}

} // namespace frontend::start
