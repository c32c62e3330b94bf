#include "procedure_editor/pulses/dialog/pulsedialog.h"

#include "formats/rootconfig.h"
#include "platform/messages.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/pulses/dialog/levelsview.h"
#include "procedure_editor/pulses/pulsesteps.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/program.h"
#include "widgets/views/chart.h"
#include "widgets/windows/dialog.h"

#include <QBoxLayout>
#include <QMenuBar>
#include <QPlainTextEdit>

using namespace widgets;
using platform::Button;

namespace editor {
namespace {

constexpr int mostRepetitions = 100;
constexpr int onVoltageUnit = 1; // of the step duration

void setItems(QComboBox *list, const QStringList &items, int current)
{
    if (list->count() != items.size()) {
        list->clear();
        list->addItems(items);
    }
    list->setCurrentIndex(current);
}

class TMultiPulseFrm final : public Dialog
{
public:
    TMultiPulseFrm(QWidget *parent, PulseTable &table, const PulseOptionsEditor &editOptions,
                   std::function<Result<void>()> store);

private:
    void addBoardSettings();
    void addCounts();
    void whenChosen(QComboBox *list, std::function<void(int)> take);
    void showTable();
    void UpdateChart();
    bool settleIdenQuestion();
    void finish();

    PulseTable &m_table;
    std::function<Result<void>()> m_store;
    LevelsView *m_levels;
    Form *m_settings = new Form;
    QComboBox *m_mode = choice("ModeCombo", {});
    QLineEdit *m_period = textField("PeriodEdit");
    QLineEdit *m_interval = textField("ReportIntervalEdit");
    QLineEdit *m_duration = textField("StepDurationEdit");
    QComboBox *m_durationUnit = choice("StepDurationCombo", {});
    QLineEdit *m_boardSpeed = textField("BoardSpeedEdit");
    QComboBox *m_pulseMode = choice("PulseModeCombo", {"Auto", "\"10 ms\"", "\"1 ms\"", "\"100 us\""});
    QPlainTextEdit *m_rules = new QPlainTextEdit;
    Chart *m_chart = new Chart("PulseChart");
    int m_curve = m_chart->addCurve({.color = Qt::red, .width = 2, .inArrivalOrder = true});
    QSpinBox *m_repetitions = spinBox("PreviewSpin", 1, mostRepetitions, 1);
};

TMultiPulseFrm::TMultiPulseFrm(QWidget *parent, PulseTable &table, const PulseOptionsEditor &editOptions,
                               std::function<Result<void>()> store)
    : Dialog("MultiPulseFrm", " Multiple Level Pulses", parent),
      m_table(table),
      m_store(std::move(store)),
      m_levels(new LevelsView(table, editOptions))
{
    auto *menu = new QMenuBar(this);
    menu->addAction(action(this, {.name = "Help", .caption = "&Help"}, [] {
        showHelp(formats::helpFile(), "Trevik.chm was not found in the Trevik directory.");
    }));
    layout()->setMenuBar(menu);

    whenChosen(m_settings->add("Mode", m_mode), [this](int index) { m_table.pMode = index; });
    whenChosen(m_settings->add("Time Unit", choice("TimeUnitCombo", {"Sec", "mS", "µS"}, int(table.unit))),
               [this](int index) { m_table.unit = TimeUnit(index); });
    m_settings->add("Period", m_period)->setEnabled(false);
    addBoardSettings();
    m_rules->setObjectName("MessageMemo");
    m_rules->setReadOnly(true);
    m_rules->setTabChangesFocus(true);

    QWidget *profile = group("Pulse Profile", m_chart);
    QWidget *left =
        column({m_levels, profile, row({label("PreviewLabel", "Preview"), m_repetitions, stretch})});
    auto *sides = new QHBoxLayout;
    content()->addLayout(sides);
    sides->addWidget(left, 1);
    sides->addWidget(column({m_settings, m_rules}));
    addButton(
        "OKBtn", "&OK", [this] { finish(); }, QDialogButtonBox::AcceptRole);
    setEscapeButton(addButton(
        "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));

    connect(m_levels, &LevelsView::changed, this, &TMultiPulseFrm::showTable);
    connect(m_repetitions, &QSpinBox::valueChanged, this, &TMultiPulseFrm::UpdateChart);
    showTable();
}

void TMultiPulseFrm::addBoardSettings()
{
    if (!isNextGeneration() && !m_table.choice().name.isEmpty()) {
        QStringList choices, boards;
        for (const BoardSpeedChoice &each : m_table.choices)
            choices.append(each.name);
        for (size_t board = 0; board < m_table.boards.size(); ++board)
            boards.append(QString::number(board));
        whenChosen(m_settings->add("Controller Board Configuration",
                                   choice("BoardSpeedCombo", choices, m_table.choiceIndex)),
                   [this](int index) { m_table.choose(index); });
        whenChosen(m_settings->add("Board No.", choice("BoardNoCombo", boards)), [this](int index) {
            m_table.boardIndex = index;
            m_table.choose(m_table.choiceIndex);
        });
    }
    addCounts();
    m_settings->add("Board Speed", m_boardSpeed, "mS");
    connect(m_boardSpeed, &QLineEdit::editingFinished, this, [this] {
        if (m_boardSpeed->isModified())
            m_table.typeBoardSpeed(m_boardSpeed->text());
        showTable();
    });
    whenChosen(m_settings->add("Mode", m_pulseMode),
               [this](int index) { m_table.modeByHand = pulse::Mode(index); });
}

void TMultiPulseFrm::addCounts()
{
    for (const auto &[field, text] :
         {std::pair(m_interval, &m_table.reportInterval), {m_duration, &m_table.stepDuration}}) {
        field->setText(*text);
        field->setMinimumWidth(fontMetrics().horizontalAdvance("000000000"));
        connect(field, &QLineEdit::textChanged, this,
                [target = text](const QString &typed) { *target = typed.trimmed(); });
    }
    m_settings->add("Report Interval", row({m_interval, choice("ReportIntervalCombo", {"In Pulses"})}));
    m_settings->add("Step Duration", row({m_duration, m_durationUnit}));
    whenChosen(m_durationUnit, [this](int index) { m_table.endsOnVoltage = index == onVoltageUnit; });
    const auto refuseEveryPulse = [this] {
        if (!isVisible() || m_table.reportInterval != u"1")
            return;
        platform::ask(
            {.text = "Report Interval must be greater than 1. Click Help menu, or refer to Pulsing Test "
                     "Procedure Examples in the User Manual."});
        m_interval->setFocus();
    };
    connect(m_interval, &QLineEdit::editingFinished, this, refuseEveryPulse, Qt::QueuedConnection);
}

void TMultiPulseFrm::whenChosen(QComboBox *list, std::function<void(int)> take)
{
    connect(list, &QComboBox::activated, this, [this, take = std::move(take)](int index) {
        take(index);
        showTable();
    });
}

void TMultiPulseFrm::showTable()
{
    const BoardSpeedChoice &chosen = m_table.choice();
    setItems(m_mode,
             m_table.HighSpeedPulse ? QStringList{"Current"} : QStringList{"Current", "Power", "Resistance"},
             m_table.pMode);
    setItems(m_durationUnit,
             m_table.HighSpeedPulse ? QStringList{"In Pulses", "End On Voltage"} : QStringList{"In Reports"},
             m_table.endsOnVoltage ? onVoltageUnit : 0);
    m_duration->setHidden(m_table.endsOnVoltage);
    m_boardSpeed->setText(numberText(u"##0.00", m_table.BoardSpeed));
    m_settings->setRowVisible(m_pulseMode, chosen.offersModes);
    m_pulseMode->setCurrentIndex(int(m_table.modeByHand));
    m_rules->setPlainText(chosen.rules.join(u'\n'));
    m_levels->refresh();
    UpdateChart();
}

void TMultiPulseFrm::UpdateChart()
{
    constexpr double headroom = 1.05;
    const std::vector<QPointF> points = m_table.profile(m_repetitions->value());
    const double highest = std::ranges::max(points, {}, &QPointF::y).y();
    m_period->setText(numberText(u"#,##0.0##", m_table.PulsePeriod()));
    m_chart->clear(m_curve);
    m_chart->append(m_curve, points);
    m_chart->setAxisRange(Chart::Left, {}, highest > 0 ? std::optional(highest * headroom) : std::nullopt);
}

bool TMultiPulseFrm::settleIdenQuestion()
{
    if (m_table.HighSpeedPulse || m_table.reportInterval != u"1" || m_table.stepDuration != u"2")
        return true;
    const Button answer = platform::ask(
        {.text = "If you are programming an iDEN pulse, the Report Interval and Step Durations are not "
                 "legal and will not produce correct data. Do you want to correct this",
         .severity = platform::Severity::Question,
         .buttons = {Button::Yes, Button::No, Button::Cancel}});
    if (answer == Button::Yes) {
        m_interval->setText("2");
        m_duration->setText("1");
    }
    m_interval->setFocus();
    return answer == Button::No;
}

void TMultiPulseFrm::finish()
{
    // With Alt+O the focus has not left the field that was typed into.
    if (m_boardSpeed->isModified())
        m_table.typeBoardSpeed(m_boardSpeed->text());
    m_levels->commit();
    if (!settleIdenQuestion())
        return;
    if (const Result<void> stored = m_store(); !stored) {
        platform::ask({.text = stored.error()});
        return;
    }
    if (m_table.isHighTimeRounded())
        platform::ask({.text = "Pulse ON time does not equal or is not a multiple of the board speed."});
    accept();
}

} // namespace

bool editPulse(QWidget *parent, Procedure &procedure, int ActiveStep, const PulseOptionsEditor &editOptions)
{
    // Kept from one pulse to the next.
    static TimeUnit unit = TimeUnit::Milliseconds;
    static bool BrdSpdChanged = false;

    if (isPulseBroken(procedure.StepInfo, ActiveStep)) {
        platform::ask(
            {.text = "Other steps stand between the Do and the Loop of this pulse, or one of the two is "
                     "missing. Correct that before you edit the pulse."});
        return false;
    }
    PulseTable table{.unit = unit, .BrdSpdChanged = BrdSpdChanged};
    if (const QString notice = loadPulse(procedure.StepInfo, ActiveStep, table); !notice.isEmpty())
        platform::ask({.text = notice});
    TMultiPulseFrm form(parent, table, editOptions, [&] { return storePulse(table, procedure, ActiveStep); });
    const bool stored = runModal(form);
    unit = table.unit;
    BrdSpdChanged = table.BrdSpdChanged;
    return stored;
}

} // namespace editor
