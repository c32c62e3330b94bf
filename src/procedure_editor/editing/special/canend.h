#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

namespace editor {

struct CanEnd {
    QString signal, oper, value; // an empty operator is none

    static CanEnd of(const EndSlot &end);
    void storeSignalIn(EndSlot &end) const; // with the operator; the value is read like a typed one
};

} // namespace editor
