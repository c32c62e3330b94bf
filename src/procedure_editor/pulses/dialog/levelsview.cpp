#include "procedure_editor/pulses/dialog/levelsview.h"

#include "formula_builder/dialog/formulabuilder.h"
#include "procedure_editor/core/values/stepformulas.h"
#include "procedure_editor/core/vocabulary/names.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QHeaderView>
#include <QKeyEvent>

using namespace widgets;

namespace editor {
namespace {

enum LevelColumn { Number, Value, VoltageEnd, Time, Options };

QString timeTitle(TimeUnit unit)
{
    return unit == TimeUnit::Seconds        ? "Time (Sec)"
           : unit == TimeUnit::Microseconds ? "Time (µS)"
                                            : "Time (mS)";
}

} // namespace

LevelsView::LevelsView(PulseTable &table, const PulseOptionsEditor &editOptions)
    : m_table(table),
      m_editOptions(editOptions),
      m_model(new TableModel(columns())),
      m_grid(tableView("PulseGrid", m_model)),
      m_formulaPanel(formulaPanel())
{
    m_grid->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_grid, 1);
    layout->addWidget(m_formulaPanel);
    connect(m_grid->selectionModel(), &QItemSelectionModel::currentChanged, this, &LevelsView::enterCell);
    connect(m_grid, &QTableView::clicked, this, &LevelsView::chooseOptions);
    connect(m_grid, &QTableView::activated, this, &LevelsView::chooseOptions);
}

QSize LevelsView::minimumSizeHint() const
{
    constexpr int rowsInSight = 10;
    return {(m_model->columnCount() + 1) * m_grid->horizontalHeader()->sectionSizeHint(VoltageEnd),
            rowsInSight * m_grid->verticalHeader()->defaultSectionSize()};
}

void LevelsView::refresh()
{
    m_model->setTitle(Time, timeTitle(m_table.unit));
    m_model->refresh(int(m_table.shownLevels().size()));
    m_formulaPanel->setHidden(!m_table.choice().offersFormulas);
    const bool takesFormulas = pulse::controls[size_t(m_table.pMode)].plain != ModeKind::Resistance;
    for (const FormulaRow &formula : m_formulas) {
        formula.box->setEnabled(takesFormulas);
        formula.box->setChecked(takesFormulas && formula.box->isChecked());
    }
}

void LevelsView::commit()
{
    if (QWidget *editor = m_grid->indexWidget(m_grid->currentIndex()))
        Q_EMIT m_grid->itemDelegate()->commitData(editor);
}

std::vector<widgets::Column> LevelsView::columns()
{
    widgets::Column time = textColumn(timeTitle(m_table.unit), &PulseLevel::time);
    time.cell = [this](int level) {
        return Cell(m_table.levels[size_t(level)].time, m_table.isTimeSuspect(level) ? Qt::red : QColor());
    };
    widgets::Column options = textColumn("Options", &PulseLevel::options);
    options.store = {};
    return {{.title = "Pulse",
             .cell = [](int level) { return QString::number(level + 1); },
             .alignment = Qt::AlignHCenter},
            textColumn("Value", &PulseLevel::value),
            textColumn("Voltage End", &PulseLevel::voltageEnd),
            time,
            options};
}

widgets::Column LevelsView::textColumn(const QString &title, QString PulseLevel::*field)
{
    const auto store = [this, field](int level, const QString &text) {
        // The formulas of two levels have their own fields.
        m_table.levels[size_t(level)].*field =
            (level < twoLevels ? text.section(u'|', 0, 0) : text).trimmed();
        Q_EMIT changed();
        return true;
    };
    const auto isEditable = [this, field](int level) {
        if (level == 0)
            return true;
        if (m_table.HighSpeedPulse) // its levels are entered from the top
            return !(m_table.levels[size_t(level - 1)].*field).isEmpty()
                   || !(m_table.levels[size_t(level)].*field).isEmpty();
        return field != &PulseLevel::voltageEnd;
    };
    // The second of two levels has neither of its own, though more levels may have left them there.
    const bool isOfStep = field == &PulseLevel::voltageEnd || field == &PulseLevel::options;
    const auto cell = [this, field, isOfStep](int level) {
        return isOfStep && !hasOptions(level) ? QString() : m_table.levels[size_t(level)].*field;
    };
    return {.title = title,
            .cell = cell,
            .store = store,
            .alignment = Qt::AlignHCenter,
            .isEditable = isEditable};
}

QWidget *LevelsView::formulaPanel()
{
    auto *panel = new QWidget;
    auto *grid = new QGridLayout(panel);
    grid->setContentsMargins({});
    for (int level = 0; FormulaRow & formula : m_formulas) {
        QString &stored = m_table.levels[size_t(level)].formula;
        const QString name = QString("Level%1Function").arg(level + 1);
        formula = {checkBox(name + "CB", QString("Level %1 Function").arg(level + 1), !stored.isEmpty()),
                   textField(name + "Edit", stored)};
        formula.text->setReadOnly(true);
        formula.text->setEnabled(formula.box->isChecked());
        formula.text->installEventFilter(this);
        connect(formula.box, &QCheckBox::toggled, this, [&formula, &stored](bool checked) {
            formula.text->setEnabled(checked);
            stored = checked ? formula.text->text() : QString();
        });
        grid->addWidget(formula.box, level, 0);
        grid->addWidget(formula.text, level++, 1);
    }
    return panel;
}

bool LevelsView::eventFilter(QObject *watched, QEvent *event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    if (event->type() != QEvent::MouseButtonRelease && key != Qt::Key_Space && key != Qt::Key_Return)
        return false;
    const auto formula = std::ranges::find(m_formulas, watched, &FormulaRow::text);
    if (formula->box->isChecked())
        chooseFormula(int(formula - m_formulas.begin()));
    return true;
}

bool LevelsView::hasOptions(int level) const
{
    return level == 0 || (level > 0 && m_table.HighSpeedPulse);
}

void LevelsView::enterCell(const QModelIndex &current, const QModelIndex &previous)
{
    if (previous.row() == 0 && previous.column() == Time) {
        if (QWidget *editor = m_grid->indexWidget(previous))
            Q_EMIT m_grid->itemDelegate()->commitData(editor);
        m_table.completePeriod();
    }
    if (hasOptions(current.row()) && m_table.levels[size_t(current.row())].options.isEmpty())
        m_table.levels[size_t(current.row())].options = defaultLevelOptions;
    Q_EMIT changed();
}

void LevelsView::chooseOptions(const QModelIndex &index)
{
    if (index.column() != Options || !hasOptions(index.row()))
        return;
    QString &options = m_table.levels[size_t(index.row())].options;
    options = m_editOptions(this, options).value_or(options);
    Q_EMIT changed();
}

void LevelsView::chooseFormula(int index)
{
    PulseLevel &level = m_table.levels[size_t(index)];
    formulas::FormulaRequest request = formulaRequest(formulas::FunctionType::SetPoint, level.formula);
    request.modeName = ModeNames(pulse::controls[size_t(m_table.pMode)].plain);
    request.initialValue = level.value;
    request.isLowPulseLevel = index > 0;
    if (const auto edited = formulas::editFormula(this, request)) {
        level.value = edited->initialValue;
        level.formula = edited->formula;
        m_formulas[size_t(index)].text->setText(level.formula);
        Q_EMIT changed();
    }
}

} // namespace editor
