#pragma once

#include "platform/result.h"
#include "procedure_editor/core/steps/stepinfo.h"
#include "records/procedures/rows.h"

#include <QHash>
#include <QUuid>

// A procedure under edit, and what concerns its steps as a list. Steps count from 0.
namespace editor {

// The totals of the last syntax check, and whether they exceed what the control board holds.
struct TProcErrors {
    int TotalEndCount = 0, TotalRepCount = 0;
    bool MaxEndCount = false, MaxRepCount = false;
};

// A step as it was under each type that it has had since its last edit; the present one comes last.
struct FormerTypes {
    QList<QUuid> StepIds; // as the steps were numbered then
    std::vector<std::pair<TStepInfo, TStepError>> steps;
};

struct Procedure {
    Steps StepInfo = Steps(records::maxProcedureSteps);
    StepErrors StepError = StepErrors(records::maxProcedureSteps);
    QList<QUuid> StepIds = newStepIds(); // find a step again, wherever it has moved
    QString Description;
    QString FileName;           // empty while it is untitled
    bool IsWB000Format = false; // read from a binary file
    TProcErrors ProcError;

    // For whoever puts a mistaken choice right, by the id of its step.
    QHash<QUuid, FormerTypes> formerTypes;
    QHash<QUuid, TStepInfo> clearedNumbers; // each with its mode or limit

    // As last opened or saved.
    Steps PrevStepInfo = Steps(records::maxProcedureSteps);
    QList<QUuid> PrevStepIds = StepIds;
    QString PrevDescription;
    QByteArray PrevFile; // the bytes of its file

    static QList<QUuid> newStepIds();
    void UpdatePrevStepInfo();
    bool ChangesMade() const;
};

bool StepsDiffer(const Steps &a, const Steps &b);

// 127, or 124 in a procedure with a waveform.
int MaxStepIndex(const Steps &steps);
// The index of the last step that has a type; 0 without any.
int ProcedureSteps(const Steps &steps);
bool IsPauseFirstStep(const Steps &steps);
// Does nothing when no slot is left for the End step; the syntax check says so.
void EndAsLastStep(Steps &steps);

// On a formation system a GOTO cell holds 128 + action * 8 + fault for a tray action.
inline constexpr int firstTrayAction = 128, lastTrayAction = 159;
bool isTrayAction(int EndGoto);
bool leadsToAStep(const EndSlot &end);

// Both renumber the GOTOs behind the position. A step that leads to itself goes on doing so, and in front of
// an "End" only the step directly before leads to the inserted one. On a formation system a note stays behind
// the step that it grades. An insertion that would push out a step is refused.
Result<void> InsertStepAt(int Position, Procedure &procedure);
void DeleteStepAt(int Position, Procedure &procedure);

// A function step may hand its set point to another step. `moved` gets that step's number, from 1, and
// returns its present one.
void renumberSetStep(TStepInfo &step, const std::function<int(int)> &moved);

// Levels are 1 to 4.
StepKind DoStepForLevel(int level);
StepKind LoopStepForLevel(int level);
int LoopLevel(StepKind type);                              // of a Do or Loop step; 0 for any other
int FindDoStepBack(int Position, const Steps &steps);      // 0 without one
int FindLoopStepForward(int Position, const Steps &steps); // the last index without one
int FirstFreeDoLevel(int LastIndex, const Steps &steps);   // 0 when all four are used
// For each step the level of the innermost loop that it belongs to, or 0: what chooses its font.
std::vector<int> StepFont(const Steps &steps);

} // namespace editor
