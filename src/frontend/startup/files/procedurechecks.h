#pragma once

#include "platform/result.h"

#include <QStringList>

#include <optional>

namespace frontend {

// What a procedure and all that it calls hold. The walk ends at the first chamber step.
struct ProcedureFindings {
    bool usesChamber = false;
    bool external = false; // a step's value contains "EXTERN"
    int deepest = 0;       // 0: no such procedure; above 1: it calls subroutines
};

// Takes the name without folder and extension.
ProcedureFindings examineProcedure(const QString &name);
// Whether a step of it, or of what it calls, ends on a signal from the channel's CAN bus, is limited by one,
// or sends a message there.
bool usesCanBus(const QString &name);

// In °C, of all chamber steps of it and of what it calls. Nothing without a set point.
std::optional<double> hottestSetPoint(const QString &name);

// The file names of the procedures that it calls, or that these call, and that don't exist.
QStringList missingSubroutines(const QString &name);

// Takes the file's name with its extension. The findings of its first procedure with a chamber step, or else
// of its last.
Result<ProcedureFindings> examineRegime(const QString &fileName);

inline bool ProcUsesEnvChamber(const QString &name)
{
    return examineProcedure(name).usesChamber;
}

inline Result<bool> RegimeUsesEnvChamber(const QString &fileName)
{
    return examineRegime(fileName).map([](const ProcedureFindings &found) { return found.usesChamber; });
}

// At most 255 characters; empty when the file can't be read.
QString ReadProcDescriptionText(const QString &path);

} // namespace frontend
