#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

#include <optional>

namespace editor {

// A Cell Balance step as its dialog shows it.
struct CellBalance {
    enum Field { Voltage, Current, TimeOut, SampleTime, FinishTime, Tolerance, FieldCount };
    struct Fault {
        Field field;
        QString text;
    };

    int cells = 8;
    std::array<QString, FieldCount> texts;

    static CellBalance of(const TStepInfo &step);
    std::optional<Fault> firstFault() const;
    void storeIn(TStepInfo &step, int index) const;
};

// One of the parameters that a step keeps in its ends: compared by "=", and leading to the next step.
void storeParameter(TStepInfo &step, int index, int slot, EndKind type, const QString &text);

} // namespace editor
