#pragma once

#include "frontend/start/advanced/counters.h"
#include "frontend/start/advanced/procedurefile.h"
#include "frontend/start/advanced/stepmodel.h"

class QTableView;

namespace frontend::start {

// The chosen procedure step by step, and the place in it at which one channel is to start or to go on.
class AdvancedPanel : public controls::GroupBoxX
{
    Q_OBJECT

public:
    // `archiveControls` stand at its top.
    explicit AdvancedPanel(QWidget *archiveControls);

    void reset(int channel, bool jump);
    int channel() const { return m_channel; }

    // Also resets the counters. A name that is no readable procedure leaves the table empty.
    void LoadAdvancedGrid(const QString &procedure);
    const StepTable &table() const { return m_model->table(); }
    // Whether the procedure's file still has the steps that are shown.
    bool isUpToDate() const { return table().hasStepsOf(readStepTable(m_procedure)); }
    const ProcedureSource &procedure() const { return m_procedure; }

    void resetCounters();
    void showPoint(const RestartPoint &point);
    // For a jump: where the channel's test stands, by its last record. Returns the step.
    Result<int> showPresentPoint();
    // By the operator, since it was last reset.
    bool isStepChosen() const { return m_isStepChosen; }

    // Takes over a value that is still being typed; false when it is refused.
    bool finishEditing();
    // The channel, the counters, and what they say of the start step.
    void fill(records::TAdvancedStartData &record) const;
    std::vector<TypedNumber> numbers() const { return m_counters->numbers(); }

Q_SIGNALS:
    void pauseStepClicked();

private:
    void clicked(const QModelIndex &cell);
    void chooseStepAt(int row);
    void stepChanged();
    RecordValues valuesAt(int step, const RecordValues &recorded) const;
    void offerLoops(int step, const RecordValues &present);
    void leaveOutPassesMade(records::TAdvancedStartData &record) const;
    Result<RestartPoint> presentPoint() const;

    QLineEdit *ChannelEdit;
    StepModel *m_model;
    QTableView *AdvProcGrid;
    Counters *m_counters;
    LoopCounts m_offeredLoops{};
    std::optional<RecordValues> m_recorded; // where the archived test stands
    ProcedureSource m_procedure;
    int m_channel = 0;
    bool m_jump = false;
    bool m_isStepChosen = false;
    bool m_editWasRefused = false;
};

} // namespace frontend::start
