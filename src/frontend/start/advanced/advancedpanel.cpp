#include "frontend/start/advanced/advancedpanel.h"

#include "frontend/start/advanced/startstep.h"
#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/rules/folders.h"
#include "frontend/startup/files/activefiles.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/procedures/stepkind.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

#include <QHeaderView>
#include <QPointer>
#include <QTimer>
#include <QVBoxLayout>

namespace frontend::start {

AdvancedPanel::AdvancedPanel(QWidget *archiveControls)
    : GroupBoxX("AdvancedStartFrame"),
      ChannelEdit(widgets::readOnlyField("ChannelEdit")),
      m_model(new StepModel(this)),
      AdvProcGrid(widgets::tableView("AdvProcGrid", m_model)),
      m_counters(new Counters)
{
    ChannelEdit->setFocusPolicy(Qt::NoFocus);
    ChannelEdit->setFixedWidth(fontMetrics().horizontalAdvance("00000000"));
    AdvProcGrid->setShowGrid(false);
    AdvProcGrid->setSelectionMode(QAbstractItemView::NoSelection); // the band shows the step
    AdvProcGrid->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContentsOnFirstShow);
    AdvProcGrid->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    AdvProcGrid->horizontalHeader()->setStretchLastSection(true);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(
        widgets::row({widgets::label("ChannelEditLabel", "Channel"), ChannelEdit, widgets::stretch}));
    layout->addWidget(archiveControls);
    layout->addWidget(AdvProcGrid, 1);
    layout->addWidget(m_counters);

    connect(m_counters->StepSpinEdit, &QLineEdit::textChanged, this, &AdvancedPanel::stepChanged);
    connect(AdvProcGrid, &QTableView::clicked, this, &AdvancedPanel::clicked);
    connect(AdvProcGrid->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            [this](const QModelIndex &cell, const QModelIndex &before) {
                if (cell.isValid() && before.isValid() && AdvProcGrid->hasFocus())
                    chooseStepAt(cell.row());
            });
    connect(m_model, &StepModel::editRefused, this, [this](const QString &sentence) {
        // The click that ended the edit may be the one on Start, and is still to come.
        m_editWasRefused = true;
        postAlert(sentence, [panel = QPointer(this)] {
            if (panel)
                QTimer::singleShot(0, panel, [panel] { panel->m_editWasRefused = false; });
        });
    });
}

void AdvancedPanel::reset(int channel, bool jump)
{
    m_channel = channel;
    m_jump = jump;
    m_isStepChosen = false;
    ChannelEdit->setText(signedText(shownNumber(channel)));
    // Only a jump runs edited values; every other start runs the procedure's file as it is.
    AdvProcGrid->setEditTriggers(jump ? QAbstractItemView::DoubleClicked | QAbstractItemView::EditKeyPressed
                                      : QAbstractItemView::NoEditTriggers);
    m_counters->offerLoopsOnly(jump);
    m_counters->setHidden(jump);
    LoadAdvancedGrid({});
}

void AdvancedPanel::LoadAdvancedGrid(const QString &procedure)
{
    const bool isProcedure = procedure.contains(procedureExtension);
    m_procedure = {.path = isProcedure ? inProcedureFolder(procedure) : QString(),
                   .running = m_jump ? std::optional(m_channel) : std::nullopt};
    m_model->setTable(isProcedure ? readStepTable(m_procedure) : StepTable(), m_channel);
    resetCounters();
}

void AdvancedPanel::resetCounters()
{
    m_recorded.reset();
    m_counters->reset(table().stepCount());
    AdvProcGrid->scrollToTop();
}

void AdvancedPanel::showPoint(const RestartPoint &point)
{
    m_recorded.reset();
    m_counters->showPoint(point, m_jump);
    if (!m_jump) {
        m_recorded = point;
        const QString shown = platform::fileNameOf(m_procedure.path);
        if (!point.subroutine.isEmpty() && shown.compare(point.subroutine, Qt::CaseInsensitive) != 0)
            m_recorded->step = 0; // the caller counts its own
        // An ended test goes on with the step that its procedure has by now in place of the end.
        if (table().hasStep(point.endStep) && table().kindOf(point.endStep) != records::StepKind::End)
            m_counters->StepSpinEdit->SetValue(point.endStep);
        stepChanged(); // a changed procedure may be too short for the recorded one
    }
    const int step = m_counters->StepSpinEdit->Value();
    const QModelIndex cell = m_model->index(table().firstRowOf(step), StepTable::Type);
    AdvProcGrid->selectionModel()->clearCurrentIndex(); // so that this is no choice of the operator's
    AdvProcGrid->setCurrentIndex(cell);
}

Result<int> AdvancedPanel::showPresentPoint()
{
    return presentPoint().map([this](const RestartPoint &point) {
        showPoint(point);
        offerLoops(point.step, point);
        return point.step;
    });
}

bool AdvancedPanel::finishEditing()
{
    if (QWidget *editor = AdvProcGrid->indexWidget(AdvProcGrid->currentIndex())) {
        Q_EMIT AdvProcGrid->itemDelegate()->commitData(editor);
        Q_EMIT AdvProcGrid->itemDelegate()->closeEditor(editor);
    }
    return !m_editWasRefused;
}

void AdvancedPanel::fill(records::TAdvancedStartData &record) const
{
    record.AdvChannel = records::i16(m_channel);
    m_counters->fill(record);
    if (m_jump)
        leaveOutPassesMade(record);
    describeStartStep(record, table());
}

void AdvancedPanel::clicked(const QModelIndex &cell)
{
    if (table().text(cell.row(), StepTable::Type) == u"Pause")
        Q_EMIT pauseStepClicked();
    else
        chooseStepAt(cell.row());
}

void AdvancedPanel::chooseStepAt(int row)
{
    m_isStepChosen = true;
    const int step = table().stepAt(row);
    m_counters->StepSpinEdit->SetValue(step);
    if (!m_jump)
        return;
    if (!table().isInsideLoop(step))
        offerLoops(step, {});
    else if (const Result<RestartPoint> point = presentPoint())
        offerLoops(step, *point);
    else
        postAlert(point.error());
}

void AdvancedPanel::stepChanged()
{
    const int step = m_counters->StepSpinEdit->Value();
    m_model->setStartStep(step);
    if (m_recorded)
        m_counters->offer(valuesAt(step, *m_recorded), m_jump);
}

// Any other step than the recorded one begins anew, and so does a loop that the test was not in. With 0 a
// loop makes all of its passes.
RecordValues AdvancedPanel::valuesAt(int step, const RecordValues &recorded) const
{
    RecordValues values = recorded;
    if (step == recorded.step)
        return values;
    const records::StepParam options = table().hasStep(step) ? table().record(step) : records::StepParam{};
    if (!keepsStepTime(options))
        values.stepTime = 0;
    if (!keepsCounters(options))
        values.capacity = values.energy = 0;
    const auto target = table().loopsAround(step), left = table().loopsAround(recorded.step);
    for (std::size_t level = 0; level < target.size(); ++level) {
        if (target[level] == 0 || target[level] != left[level])
            values.loopCounts[level] = 0;
    }
    return values;
}

// A jump shows them only inside a loop, and sends no number that isn't shown.
void AdvancedPanel::offerLoops(int step, const RecordValues &present)
{
    const bool isShown = table().isInsideLoop(step);
    const RecordValues values = isShown ? valuesAt(step, present) : RecordValues();
    m_offeredLoops = values.loopCounts;
    if (isShown)
        m_counters->offer(values, m_jump);
    else
        m_counters->showLoops({});
    m_counters->setVisible(isShown);
}

// The test has gone on since the passes were offered. In another loop, or behind this one, it counts others.
void AdvancedPanel::leaveOutPassesMade(records::TAdvancedStartData &record) const
{
    if (!table().isInsideLoop(record.Step))
        return;
    const Result<RestartPoint> point = presentPoint();
    if (!point)
        return;
    const auto target = table().loopsAround(record.Step), present = table().loopsAround(point->step);
    for (std::size_t level = 0; level < target.size(); ++level) {
        int &passes = record.Loops[level + 1];
        if (target[level] != 0 && target[level] == present[level] && passes == m_offeredLoops[level])
            passes = point->loopCounts[level];
    }
}

Result<RestartPoint> AdvancedPanel::presentPoint() const
{
    return ReadRestartPoint(
        LocateActiveFile(platform::trimmedText(state().positions[m_channel].DataFileName)), 0);
}

} // namespace frontend::start
