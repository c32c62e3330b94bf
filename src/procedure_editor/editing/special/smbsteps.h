/*
 * Holds an end and a refresh step in plain dialog form, each with a pair of conversions from and
 * to the step's slots.
 */
#pragma once

#include "procedure_editor/core/steps/stepinfo.h"
#include "procedure_editor/editing/texts/smbtexts.h"

// What the smart-battery dialogs show of a step.
namespace editor {

struct SmbEnd {
    SmbAddress address;
    bool isPattern = false; // for the operator "="
    // Counts only while isPattern is false; pattern and lowByte count only while it is true.
    int number = 0;
    QString pattern;
    bool lowByte = false;

    static SmbEnd of(const EndSlot &end);
    void storeIn(EndSlot &end) const;
};

struct SmbRefresh {
    struct Message {
        SmbAddress address;
        QString bytes = "0x0000";
        bool i2cOption = true;
    };

    bool deactivate = false;
    Message initial, periodic;
    // Reading a step without validation sets ignoreLastByte as well.
    bool validate = true, ignoreLastByte = true;
    int period = 120, firstSend = 1; // seconds
    QString duration = "00:00:10", reportInterval = "00:00:01";

    static SmbRefresh of(const TStepInfo &step);
    void storeIn(TStepInfo &step, int index) const;
};

} // namespace editor
