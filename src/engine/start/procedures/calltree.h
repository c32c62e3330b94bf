#pragma once

#include "engine/start/procedures/stepformulas.h"
#include "records/procedures/stepparam.h"

#include <functional>
#include <optional>
#include <span>
#include <vector>

// A procedure with all the procedures that its subroutine steps can reach.
namespace engine::start {

inline constexpr int maxCallDepth = 50;

struct ProcedureFile {
    QString name;
    QString description;
    QByteArray content;                   // the file as it was read
    std::vector<records::StepParam> rows; // row 0 is its header
    std::vector<QString> calls;           // for each row: the file that it calls, or nothing
    std::vector<QString> pulseProfiles;   // for each row: the name of the one that it plays, or nothing
    std::vector<QString> sweepSetUps; // for each row: what an impedance analyzer is to measure, or nothing
    std::vector<QString> canLimits;   // for each row: the signals that limit its waveform, or nothing
    std::vector<std::vector<StepFormula>> formulas; // for each row: those that the PC evaluates
    std::vector<QString> lostParts;                 // for each row: what it has lost of its texts, or nothing
    std::vector<std::vector<formats::Item>> deviceValues; // for each row: see deviceValuesOf
    std::vector<int> formulaTargets; // for each row: the step that its formula sets, from 1; 0 without one
    std::optional<int> channel;      // whose test it belongs to, with copies of what it calls

    std::span<const records::StepParam> steps() const { return std::span(rows).subspan(!rows.empty()); }
    std::span<const int> formulaTargetsOfSteps() const
    {
        return std::span(formulaTargets).subspan(!formulaTargets.empty());
    }
};

Result<ProcedureFile> readProcedureFile(const QString &path);
Result<ProcedureFile> procedureFrom(const QString &name, const QByteArray &content);

struct TreeFindings {
    bool stopped = false;    // by the visitor
    bool tooDeep = false;    // more than maxCallDepth levels, as every cycle has
    bool incomplete = false; // a file is missing
};

// Gets each row of a file, the header too, before what the row calls. False ends the walk.
using RowVisitor = std::function<bool(const ProcedureFile &file, int row)>;

// Each file is read and visited once, however often it is called; those below maxCallDepth are not.
// `name` is that of a file in the procedure folder. Fails on a file that is there but can't be read.
Result<TreeFindings> walkCallTree(const QString &name, const RowVisitor &visit);
// The same from a procedure that is at hand.
Result<TreeFindings> walkCallTree(const ProcedureFile &root, const RowVisitor &visit);

} // namespace engine::start
