/*
 * Declares the dialog that edits a draft of its own, so the scheduler keeps its wiring until the
 * draft is applied.
 */
#pragma once

#include "engine/instruments/mux/assignmentdraft.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

namespace engine::instruments {

class AssignmentForm : public widgets::Dialog
{
public:
    AssignmentForm();

protected:
    void hideEvent(QHideEvent *event) override;

private:
    void openManualMux(int row);

    AssignmentDraft m_draft;
    widgets::WindowSlot m_manualMux;
};

} // namespace engine::instruments
