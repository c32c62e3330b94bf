/*
 * Turns the codes stored in a procedure into lines for the user. It checks nothing itself, so the
 * marks and totals must be up to date before it is called. Each line is put in front of those
 * before it, so the list runs backwards: the totals stand on top, then the last step, and within a
 * step the reports come before the type.
 */
#include "procedure_editor/check/rules.h"
#include "procedure_editor/check/sentences.h"
#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/names.h"

namespace editor {
namespace {

// Rows count from zero, so this can't be taken for one.
constexpr int wholeStep = -1;

void addStepMessages(QStringList &lines, const TStepInfo &step, const TStepError &marks, int StepNum)
{
    const auto add = [&](int row, ErrorMark code, std::span<const Sentence> sentences,
                         const QString &name = {}) {
        // Zero has no sentence, which is how a field without a fault yields no line. A code
        // missing from its table is passed over just as quietly.
        const auto sentence = std::ranges::find(sentences, code, &Sentence::code);
        if (sentence == sentences.end())
            return;
        const QString place = row == wholeStep ? QString() : QString(", Row %1").arg(row + 1);
        // Steps and rows are shown from one: index 2 and row 0 give "[Error] Step 3, Row 1: ". The
        // sentence is joined on after both arg() calls, so they can't touch its own %1.
        lines.prepend(QString("[Error] Step %1%2: ").arg(StepNum + 1).arg(place)
                      + QString(sentence->text).replace("%1", name));
    };
    const QString type = StepTypeNames(step.StepType);
    // The sentences about types are given the loop level, not the name of the type as others are.
    add(wholeStep, marks.TypeErr, typeSentences, QString::number(LoopLevel(step.StepType)));
    add(wholeStep, marks.OptionErr, optionSentences);
    add(wholeStep, marks.ModeErr, modeSentences, type);
    add(wholeStep, marks.ModeValueErr, modeValueSentences, ModeNames(step.StepMode));
    for (int row = 0; row < shownLimits; ++row) {
        add(row, marks.LimitTypeErr[row], limitSentences, type);
        add(row, marks.LimitValueErr[row], limitValueSentences, LimitNames(step.Limits[row].Limit));
    }
    for (int row = 0; row < endSlots; ++row) {
        const QString end = EndTypeNames(step.Ends[row].EndType);
        add(row, marks.EndTypeErr[row], endSentences, type);
        add(row, marks.EndOpErr[row], operSentences, end);
        add(row, marks.EndValueErr[row], endValueSentences, end);
        add(row, marks.GotoErr[row], jumpSentences, end);
    }
    for (int row = 0; row < reportSlots; ++row) {
        add(row, marks.RptTypeErr[row], reportSentences, type);
        add(row, marks.RptValueErr[row], reportValueSentences, ReportNames(step.Reports[row].RptType));
    }
}

} // namespace

QStringList syntaxCheckMessages(const Procedure &procedure)
{
    QStringList lines;
    // `last` is the index of the last step, not a count, hence the <=.
    for (int index = 0, last = ProcedureSteps(procedure.StepInfo); index <= last; ++index)
        addStepMessages(lines, procedure.StepInfo[index], procedure.StepError[index], index);

    const TProcErrors &totals = procedure.ProcError;
    const BoardCapacity capacity = capacityOfBoard(systemSettings().CtrlBoardType);
    if (totals.MaxEndCount) {
        lines.prepend(
            QString("Too many end conditions, %1. Maximum %2, exclude AUX, SMB, CAN, DIG, EV, Function.")
                .arg(totals.TotalEndCount)
                .arg(capacity.ends));
    }
    if (totals.MaxRepCount)
        lines.prepend(QString("Too many report conditions, %1. Maximum %2.")
                          .arg(totals.TotalRepCount)
                          .arg(capacity.reports));
    // Done on the finished lines so that both the fixed sentences and the names put into them are
    // changed.
    return isNextGeneration() ? lines.replaceInStrings("EMLP", "AMLP", Qt::CaseInsensitive) : lines;
}

} // namespace editor
