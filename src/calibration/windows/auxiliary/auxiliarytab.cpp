/*
 * Runs the page on which an operator views, edits, calibrates and saves the auxiliary inputs, one
 * panel at a time. Edits go into m_inputs, which holds the edited values beside those in force,
 * and LoadAiGrids then redraws both grids from it. The reader delivers answers to showReadings,
 * which converts the same raw values once with each set of calibrations. AuxRun works on the same
 * m_inputs and reports back through callbacks, and while it runs nearly all controls are disabled.
 * Moving to another board or panel first goes through ConfirmSaveAuxChanges, so unsaved edits are
 * saved, dropped or kept by staying.
 */
#include "calibration/windows/auxiliary/auxiliarytab.h"

#include "calibration/core/auxiliary/auxreader.h"
#include "calibration/core/auxiliary/auxrun.h"
#include "calibration/core/auxiliary/auxverifylog.h"
#include "calibration/windows/auxiliary/aidevelopform.h"
#include "calibration/windows/auxiliary/auxgrid.h"
#include "calibration/windows/auxiliary/auxsaveform.h"
#include "calibration/windows/auxiliary/setthermistorform.h"
#include "calibration/windows/masterpassword.h"
#include "calibration/windows/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/fields/stepbox.h"
#include "widgets/windows/windowslot.h"

#include <QBoxLayout>
#include <QScrollBar>

namespace calibration {
namespace {

using platform::Button, platform::Severity;
using records::AiPanelParam, records::AiParam;

constexpr int longestUnit = 3;
// The order is that of the buttons in rgAuxsToCal, whose index is compared with these values.
enum Selection { Single, Group, WholePanel };

class AuxiliaryTab : public Tab
{
public:
    explicit AuxiliaryTab(Session &session);

    void showSettings() override;
    void storeSettings() override;
    void enter() override;
    // The run works with this page's inputs and widgets, so the page can't be left until it ends.
    bool mayLeave() override { return !m_run.isRunning(); }
    void leave() override { m_reader.setReading(false); }
    bool offerToSave() override;

private:
    Tester &tester() const { return session().tester; }
    bool isThermocouple() const;
    QWidget *makeHead();
    QWidget *makeGrids();
    QWidget *makeFields();
    QWidget *makeActions();

    void showPanel(AuxPanel place);
    void LoadAiGrids();
    void showInput(int input);
    void showReadings(const Answer &answer);
    void seAIBoardNrChange(int number);
    void seAiPanelNrChange(int number);
    void PanelTypeComboChange(int kind);
    void TCTypeComboChange(int type);
    void btnSetPanelTypeClick();
    void btnCopyAuxClick();
    void checkLimit(QLineEdit &field, const char *name);

    // Empty when the operator cancels.
    QString askForInputs() const;
    void btnSaveAiCalClick();
    void btnCalAiClick();
    void TestAuxLogButtonClick();
    void showRun();
    Button askToSave(const QString &text, const std::vector<Button> &buttons) const;
    bool followAnswer(Button answer);
    bool ConfirmSaveAuxChanges();
    void SaveAuxPositions(const QString &list);
    void openDevelopment();

    // Declared before m_run, which is constructed with it and shares it, so the order of these two
    // members matters.
    AuxInputs m_inputs;
    // Board and panel count from 0, while the step boxes show them from 1.
    AuxPanel m_place;
    // The chosen row, from 0. It survives a change of panel, so the same position stays selected.
    int m_input = 0;
    AuxGridModel *m_inForceModel, *m_editedModel;
    QTableView *m_inForce, *m_edited;
    widgets::StepBox *m_board, *m_panel;
    QComboBox *m_kind, *m_thermocouple, *m_unit;
    QLineEdit *m_low, *m_high, *m_range;
    widgets::RadioGroup *m_toCalibrate, *m_task;
    QCheckBox *m_isAsFound;
    QPushButton *m_calibrate, *m_save;
    std::vector<QWidget *> m_heldByRun; // what a run needs as it was
    widgets::WindowSlot m_development;
    widgets::WindowSlot m_saveQuestion;
    AuxReader m_reader;
    AuxRun m_run;
};

AuxiliaryTab::AuxiliaryTab(Session &session)
    : Tab("AuxiliaryTab", session),
      m_inputs(session.tester),
      m_inForceModel(new AuxGridModel(u"0.###")),
      m_editedModel(new AuxGridModel(u"0.000")),
      m_reader(session.commands, session.tester,
               {.read = [this](const Answer &answer) { showReadings(answer); },
                .changed =
                    [this](const QString &status) {
                        // During a run the reader's status isn't passed on, though its readings
                        // still reach the grids.
                        if (!m_run.isRunning())
                            Q_EMIT statusChanged(0, status);
                    }}),
      m_run(session, m_inputs,
            {.changed = [this] { LoadAiGrids(); },
             .asksToSave =
                 [this](const Take<bool> &answered) {
                     // The run doesn't get its answer as a return value: the form calls "answered"
                     // once it is finished.
                     m_saveQuestion.open([&] { return new TAuxSaveForm(answered, this); });
                 },
             .ended =
                 [this] {
                     // The question belongs to the run, so it must not stay open after the run has
                     // ended.
                     m_saveQuestion.close();
                     showRun();
                 }})
{
    auto *content = new QVBoxLayout(this);
    // These come before makeActions, which appends its own widgets to this list and then applies
    // the run's state to all of them.
    m_heldByRun = {makeHead(), makeGrids(), makeFields()};
    content->addWidget(m_heldByRun[0]);
    content->addWidget(m_heldByRun[1], 1);
    // Braces are evaluated from left to right, so element 2 is read before makeActions appends to
    // the vector and perhaps moves its storage.
    content->addWidget(widgets::row({m_heldByRun[2], makeActions()}));
    // With no auxiliary board there is no panel whose records could be shown.
    if (tester().settings.AddInputBrd > 0)
        showPanel({});
}

QWidget *AuxiliaryTab::makeHead()
{
    m_board = new widgets::StepBox("seAIBoardNr", 1, tester().settings.AddInputBrd, 1);
    m_panel = new widgets::StepBox("seAiPanelNr", 1, records::auxPanelsPerBoard, 1);
    // A step past either end has to reach the change handlers, which turn it into a jump to the
    // other end.
    for (widgets::StepBox *number : {m_board, m_panel})
        number->letStepsGoBeyond();
    m_kind = widgets::choice("PanelTypeCombo", auxKindNames());
    m_thermocouple = widgets::choice("TCTypeCombo", thermocoupleNames());
    connect(m_board, &QSpinBox::valueChanged, this, [this](int number) { seAIBoardNrChange(number); });
    connect(m_panel, &QSpinBox::valueChanged, this, [this](int number) { seAiPanelNrChange(number); });
    // "activated" comes only from the operator's choice, unlike currentIndexChanged. LoadAiGrids
    // can therefore set both boxes without being taken for an edit.
    connect(m_kind, &QComboBox::activated, this, [this](int kind) { PanelTypeComboChange(kind); });
    connect(m_thermocouple, &QComboBox::activated, this, [this](int type) { TCTypeComboChange(type); });
    const auto caption = [](const char *name, const char *text, QWidget *field) {
        QLabel *label = widgets::label(name, text);
        label->setBuddy(field);
        return label;
    };
    return widgets::row(
        {caption("BoardLabel", "&Board:", m_board), m_board, caption("PanelLabel", "&Panel:", m_panel),
         m_panel, caption("TypeLabel", "Panel &type:", m_kind), m_kind, m_thermocouple,
         widgets::button("btnSetPanelType", "&Set", [this] { btnSetPanelTypeClick(); }), widgets::stretch});
}

QWidget *AuxiliaryTab::makeGrids()
{
    m_inForce = widgets::tableView("sgAuxInputs", m_inForceModel);
    m_edited = widgets::tableView("sgAuxInputsNew", m_editedModel);
    // Each grid is wired to the other, so scrolling or selecting in one moves both. This doesn't
    // go round in circles, because a scroll bar set to the value it already has emits nothing.
    for (const auto &[view, other] : {std::pair(m_inForce, m_edited), {m_edited, m_inForce}}) {
        view->setSelectionBehavior(QAbstractItemView::SelectRows);
        widgets::showAllColumns(*view, records::auxInputsPerPanel);
        // While a run holds them, the operator watches the readings settle.
        QPalette palette = view->palette();
        palette.setBrush(QPalette::Disabled, QPalette::Text, palette.brush(QPalette::Active, QPalette::Text));
        view->setPalette(palette);
        for (const auto bar : {&QTableView::horizontalScrollBar, &QTableView::verticalScrollBar})
            connect((view->*bar)(), &QScrollBar::valueChanged, (other->*bar)(), &QScrollBar::setValue);
        // showInput selects the row in both grids, which brings the signal of the other one here
        // too. It settles because the signal comes only when the current row really changes.
        connect(view->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
                [this](const QModelIndex &row) { showInput(row.row()); });
    }
    return widgets::row(
        {widgets::group("Existing Values", m_inForce), widgets::group("New Values", m_edited)});
}

QWidget *AuxiliaryTab::makeFields()
{
    m_low = widgets::textField("edLow", "0");
    m_high = widgets::textField("edHigh", "0");
    m_unit = widgets::choice("cbUnits", {"V", "C", "psi", "Ohm"});
    m_unit->setEditable(true);
    m_range = widgets::textField("edRange", "1 - 16");
    // textEdited is emitted for typing but not for setText, so neither showInput nor the "0" set
    // by checkLimit starts another check.
    connect(m_low, &QLineEdit::textEdited, this, [this] { checkLimit(*m_low, "Low"); });
    connect(m_high, &QLineEdit::textEdited, this, [this] { checkLimit(*m_high, "High"); });
    // This signal also comes when showInput fills the box, not just when the operator types.
    connect(m_unit, &QComboBox::editTextChanged, this, [](const QString &unit) {
        if (unit.size() > longestUnit)
            complain("Units cannot exceed three characters");
    });
    auto *form = new QGridLayout;
    const std::tuple<const char *, const char *, QWidget *> fields[] = {
        {"LowLabel", "&Low:", m_low},
        {"HighLabel", "Hi&gh:", m_high},
        {"UnitLabel", "&Unit:", m_unit},
        {"RangeLabel", "Positi&ons:", m_range}};
    for (int column = 0; const auto &[name, text, field] : fields) {
        QLabel *label = widgets::label(name, text);
        label->setBuddy(field);
        form->addWidget(label, 0, column);
        form->addWidget(field, 1, column++);
    }
    // The four fields take columns 0 to 3, and the button follows in the row of the fields, below
    // the captions.
    form->addWidget(widgets::button("btnCopyAux", "&Copy", [this] { btnCopyAuxClick(); }), 1, 4);
    form->setRowStretch(2, 1);
    auto *content = new QWidget;
    content->setLayout(form);
    return widgets::group("Limits and unit", content);
}

QWidget *AuxiliaryTab::makeActions()
{
    m_toCalibrate =
        new widgets::RadioGroup("rgAuxsToCal", "Calibrate/Save", {"Single", "Group", "All - Panel"});
    m_task = new widgets::RadioGroup("rgAuxTask", "Task", {"Verify Only", "Calibrate", "Cal-Verify"}, 1);
    m_isAsFound = widgets::checkBox("AuxPreCalVerCB", "Pre-Cal");
    m_save = widgets::button("btnSaveAiCal", "S&ave", [this] { btnSaveAiCalClick(); });
    // The caption is left empty because showRun sets it, "&Calibrate" or "&Stop".
    m_calibrate = widgets::button("btnCalAi", {}, [this] { btnCalAiClick(); });
    QPushButton *password = widgets::button("EnterPassword", "Enter password", [this] { openDevelopment(); });
    QPushButton *log = widgets::button("TestAuxLogButton", "TestLog", [this] { TestAuxLogButtonClick(); });
    QWidget *task = widgets::column({m_task, m_isAsFound});
    // m_calibrate is missing from this list because it has to stay enabled as the stop button of a
    // run.
    m_heldByRun.insert(m_heldByRun.end(), {m_toCalibrate, task, m_save, password, log});
    showRun();
    return widgets::row({m_toCalibrate, task,
                         widgets::column({m_save, m_calibrate, password, log, widgets::stretch}),
                         widgets::stretch});
}

void AuxiliaryTab::showSettings()
{
    const AuxiliaryOptions &options = session().settings.auxiliary;
    // A stored number outside the three choices is brought to the nearest one: 7 selects the last
    // button and -1 the first.
    m_toCalibrate->setCurrent(std::clamp(options.toCalibrate, 0, 2));
    m_task->setCurrent(std::clamp(options.task, 0, 2));
    m_isAsFound->setChecked(options.verifyBefore);
}

void AuxiliaryTab::storeSettings()
{
    session().settings.auxiliary.toCalibrate = m_toCalibrate->current();
    session().settings.auxiliary.task = m_task->current();
    session().settings.auxiliary.verifyBefore = m_isAsFound->isChecked();
}

// Reading starts only if the link is open at this moment, and leave() ends it.
void AuxiliaryTab::enter()
{
    m_reader.setReading(session().link.isOpen());
}

// Asks the edited panel and not the one in force, so a newly chosen type takes effect on the page
// before it is saved.
bool AuxiliaryTab::isThermocouple() const
{
    return m_inputs.edited(m_place).Kind == PanelKind::Thermocouple;
}

// Switches everything to another panel. m_place has to be set first, since the calls below look up
// their records by it, and the session's copy is kept equal to it. The empty answer removes the
// readings of the panel before, which would otherwise stand beside the new panel's settings until
// its board answers.
void AuxiliaryTab::showPanel(AuxPanel place)
{
    m_place = session().auxPanel = place;
    m_reader.select(place);
    showReadings({});
    LoadAiGrids();
    showInput(m_input);
}

// Redraws the grids and the type boxes after any change to m_inputs. The fields for limits and
// unit are left alone, since only showInput fills them, so what the operator is typing there isn't
// overwritten.
void AuxiliaryTab::LoadAiGrids()
{
    const AiPanelParam &panel = m_inputs.edited(m_place);
    m_inForceModel->showPanel(m_inputs.inForce(m_place), m_place);
    m_editedModel->showPanel(panel, m_place);
    m_kind->setCurrentIndex(panel.Kind);
    m_thermocouple->setVisible(isThermocouple());
    // The first input stands for the whole panel, as TCTypeComboChange gives all inputs the same
    // type.
    m_thermocouple->setCurrentIndex(isThermocouple() ? panel.Input[0].Chan.TCType : 0);
}

void AuxiliaryTab::showInput(int input)
{
    // The row is -1 when a grid loses its current row. The last chosen input then stays chosen.
    if (input < 0)
        return;
    m_input = input;
    m_inForce->selectRow(input);
    m_edited->selectRow(input);
    const AiParam &edited = m_inputs.edited(m_place).Input[input];
    m_low->setText(platform::shownNumber(u"0.0###", edited.RGE.low));
    m_high->setText(platform::shownNumber(u"0.0###", edited.RGE.high));
    m_unit->setEditText(unitOf(edited));
    // The development window may stay open while rows change, so it is moved to the new input,
    // which it gets counted from 1.
    if (auto *window = m_development.window<TAiDevelopForm>())
        window->showInput(input + 1, edited);
}

// Both grids get the same raw values, one with the board's parameters in force and the other with
// the edited ones, so their adjusted values show what the edits change.
void AuxiliaryTab::showReadings(const Answer &answer)
{
    const records::AiBoardParam &inForce = tester().AiBoardParams[m_place.board];
    const records::AiBoardParam &edited = m_inputs.editedBoard(m_place.board);
    const auto raw = rawInputsIn(answer, edited);
    m_inForceModel->showReadings(inForce, m_place.panel, raw);
    m_editedModel->showReadings(edited, m_place.panel, raw);
}

// Handles steps by the operator and also the values it sets itself, since setValue brings it back
// here. With 3 boards, a step to 4 sets 1 and a step to 0 sets 3, and the second call then does
// the work.
void AuxiliaryTab::seAIBoardNrChange(int number)
{
    const int count = tester().settings.AddInputBrd;
    if (number < 1 || number > count)
        return m_board->setValue(number < 1 ? count : 1);
    // Stops the call that follows when a cancelled change is put back below, which would otherwise
    // ask the question again.
    if (number - 1 == m_place.board)
        return;
    // After Cancel, m_place still names the old board, so the box returns to it.
    if (!ConfirmSaveAuxChanges())
        return m_board->setValue(m_place.board + 1);
    showPanel({number - 1, m_place.panel});
}

// Works as seAIBoardNrChange does, with the fixed number of panels on a board. Unsaved changes are
// asked about even when the board stays the same.
void AuxiliaryTab::seAiPanelNrChange(int number)
{
    constexpr int count = records::auxPanelsPerBoard;
    if (number < 1 || number > count)
        return m_panel->setValue(number < 1 ? count : 1);
    if (number - 1 == m_place.panel)
        return;
    if (!ConfirmSaveAuxChanges())
        return m_panel->setValue(m_place.panel + 1);
    showPanel({m_place.board, number - 1});
}

void AuxiliaryTab::PanelTypeComboChange(int kind)
{
    // The index in the box is used as the kind itself, so auxKindNames must list the names in the
    // order of the kinds.
    m_inputs.edit(m_place).Kind = quint16(kind);
    LoadAiGrids();
}

void AuxiliaryTab::TCTypeComboChange(int type)
{
    for (AiParam &input : m_inputs.edit(m_place).Input)
        input.Chan.TCType = quint16(type);
    LoadAiGrids();
}

// Puts the panel's type into force without saving its inputs through SaveAuxPositions. A
// thermistor panel needs its equation first, and cancelling that window returns before anything is
// saved.
void AuxiliaryTab::btnSetPanelTypeClick()
{
    AiPanelParam &panel = m_inputs.edit(m_place);
    if (panel.Kind == PanelKind::Thermistor) {
        TSetThermistorForm window(panel, this);
        if (!widgets::runModal(window))
            return;
        // The equation goes into the edited panel before saveType is called, since saveType is
        // told only the place and takes its values from m_inputs.
        panel = window.panel();
    }
    if (const auto saved = m_inputs.saveType(m_place); !saved)
        return complain(saved.error());
    LoadAiGrids();
}

void AuxiliaryTab::checkLimit(QLineEdit &field, const char *name)
{
    const QString text = field.text();
    // An empty field and a lone "-" are let through because a number such as -5 is typed by way of
    // them. Text like "1x" is replaced by 0 at once.
    if (text.isEmpty() || text == u"-" || numberIn(text))
        return;
    field.setText("0");
    complain(QString("%1 Value must be a real number").arg(name));
}

void AuxiliaryTab::btnCopyAuxClick()
{
    // The list is checked before it is taken apart, so a bad one leaves all inputs as they were.
    if (const auto checked = checkAuxInputs(m_range->text()); !checked)
        return warn(checked.error());
    // The indices count from 0 and go straight into Input. Only edited values change here, and
    // they come into force when they are saved.
    for (const int index : auxInputsIn(m_range->text())) {
        AiParam &input = m_inputs.edit(m_place).Input[index];
        // checkLimit accepts an empty field or "-", and such a limit is copied as 0.
        input.RGE.low = float(numberIn(m_low->text()).value_or(0));
        input.RGE.high = float(numberIn(m_high->text()).value_or(0));
        setUnit(input, m_unit->currentText());
    }
    LoadAiGrids();
}

// Gives the positions as text counted from 1, so the first row gives "1". Cancelling the question
// and entering only blanks both give an empty text, which the callers take as a request to do
// nothing.
QString AuxiliaryTab::askForInputs() const
{
    switch (m_toCalibrate->current()) {
    case Single:
        return QString::number(m_input + 1);
    case Group:
        return platform::askText("Group of Channels", "Enter Channel Range").value_or(QString()).trimmed();
    default:
        return "1 - 16";
    }
}

void AuxiliaryTab::btnSaveAiCalClick()
{
    if (const QString list = askForInputs(); !list.isEmpty())
        SaveAuxPositions(list);
}

// One button starts and stops. While a run goes on, a click only asks it to stop, and the page is
// released later, when the run reports its end.
void AuxiliaryTab::btnCalAiClick()
{
    if (m_run.isRunning())
        return session().run.stop();
    const QString list = askForInputs();
    if (list.isEmpty())
        return;
    const auto started = m_run.start({.place = m_place,
                                      .input = m_input,
                                      .list = list,
                                      .extent = AuxRun::Choice::Extent(m_toCalibrate->current()),
                                      .task = AuxRun::Task(m_task->current()),
                                      .isAsFound = m_isAsFound->isChecked()});
    if (!started)
        warn(started.error());
    // Needed after a failed start too, because the state is read from the run and not assumed.
    showRun();
}

void AuxiliaryTab::TestAuxLogButtonClick()
{
    // The second log is tried only if the first one was made, so at most one error is shown.
    const auto made =
        CreateAuxiliaryLog(tester(), false).and_then([this] { return CreateAuxiliaryLog(tester(), true); });
    if (!made)
        complain(made.error());
}

void AuxiliaryTab::showRun()
{
    m_calibrate->setText(m_run.isRunning() ? "&Stop" : "&Calibrate");
    for (QWidget *held : m_heldByRun)
        held->setEnabled(!m_run.isRunning());
}

void AuxiliaryTab::SaveAuxPositions(const QString &list)
{
    // If saving fails, the message replaces the notice of success and the edits stay on the page.
    if (const auto saved = m_inputs.save(m_place, list); !saved)
        return warn(saved.error());
    LoadAiGrids();
    inform("Position(s) " + list + " saved.");
}

Button AuxiliaryTab::askToSave(const QString &text, const std::vector<Button> &buttons) const
{
    platform::Message question{.text = text, .severity = Severity::Warning, .buttons = buttons};
    // They may have been declined already.
    if (const QStringList calibrated = m_inputs.newCalibrations(); !calibrated.isEmpty()) {
        question.text += "\n\nNew calibration values: " + calibrated.join("; ") + '.';
        // With new calibrations in question, the Enter key answers No, so they come into force
        // only by a deliberate Yes.
        question.enter = Button::No;
    }
    return platform::ask(question);
}

// False when the operator cancels, since "No" drops the changes.
bool AuxiliaryTab::followAnswer(Button answer)
{
    if (answer == Button::Yes) {
        // Saves by the choice in rgAuxsToCal and may ask for a range. Cancelling that range still
        // counts as going on, so callers that need everything saved must look at hasChanges again.
        btnSaveAiCalClick();
    } else if (answer == Button::No) {
        m_inputs.discard();
        LoadAiGrids(); // the program may go on
    } else if (answer == Button::YesToAll) {
        platform::orComplain(m_inputs.saveAll());
        LoadAiGrids();
    }
    return answer != Button::Cancel;
}

// True when the caller may go on. Without changes no question is asked.
bool AuxiliaryTab::ConfirmSaveAuxChanges()
{
    return !m_inputs.hasChanges()
           || followAnswer(
               askToSave("You have unsaved changes on the Auxiliary tab.  Would you like to save them?",
                         {Button::Yes, Button::No, Button::YesToAll, Button::Cancel}));
}

// "Yes" saves only the inputs that are chosen for it, and the others would be lost with the program.
bool AuxiliaryTab::offerToSave()
{
    // Suppose inputs 2 and 5 have changes and "Single" is chosen with input 2 selected. Yes saves
    // input 2, input 5 still counts as changed, and so the second question follows.
    if (!ConfirmSaveAuxChanges())
        return false;
    if (!m_inputs.hasChanges())
        return true;
    const Button answer = askToSave("Other positions are not saved yet. Save them too?",
                                    {Button::Yes, Button::No, Button::Cancel});
    // Yes now has to mean all that is left, not the chosen inputs again. If saveAll fails, changes
    // remain and the result is false, so they aren't lost by closing.
    return followAnswer(answer == Button::Yes ? Button::YesToAll : answer) && !m_inputs.hasChanges();
}

void AuxiliaryTab::openDevelopment()
{
    if (!askMasterPassword(tester()))
        return;
    m_development.open(
        [this] {
            auto *window = new TAiDevelopForm(this);
            window->showInput(m_input + 1, m_inputs.edited(m_place).Input[m_input]);
            connect(window, &TAiDevelopForm::typed, this, [this](const AiParam &input) {
                // The window isn't modal, so m_input is read when something is typed and not when
                // the window opens. showInput keeps the window on the same input, so the values go
                // where they belong.
                m_inputs.edit(m_place).Input[m_input] = input;
                LoadAiGrids();
            });
            return window;
        },
        Qt::NonModal);
}

} // namespace

// The class stays private to this file, and callers work with it only as a Tab.
Tab *makeAuxiliaryTab(Session &session)
{
    return new AuxiliaryTab(session);
}

} // namespace calibration
