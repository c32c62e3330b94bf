#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

#include <optional>

namespace editor {

// An end or report on an auxiliary input, or an end on a rate of change, as its dialog shows it.
struct AuxInput {
    enum Field { Input, Value, Time, FieldCount };
    struct Box {
        bool shown = false;
        QString text = "0";
        QString hint; // while it has the focus
    };
    struct Fault {
        Field field;
        QString text;
    };

    QString caption = "Auxiliary Input";
    QString hint;
    QString valueLabel;
    Oper oper = Oper::None;
    bool isPattern = false; // the value of an SMB register
    QString unit;           // the letter that the value came with, which it may keep: "0.5C"
    std::array<Box, FieldCount> boxes;

    static AuxInput of(const EndSlot &end);
    static AuxInput of(const ReportSlot &report);
    std::optional<Fault> firstFault() const;
    void storeIn(EndSlot &end) const;
    void storeIn(ReportSlot &report) const;
};

} // namespace editor
