#pragma once

#include "viewer/core/store.h"

#include <QString>

#include <optional>

namespace viewer {

// What the menu "Test Review Options" has chosen for power, or for resistance.
enum class Review : quint8 { Off, Mode, Limit, End };

// A line of the record check list.
struct Finding {
    enum Kind : quint8 {
        MissingAbove,
        BadRecNumber,
        MissingSuspend,
        RepeatedZeroCode,
        BadStepNumber,
        BadPause,
        BadResume,
        UnwantedReport,
        AbnormalEnd,
        OutsideTolerance,
        WithinTolerance,
        CheckComplete,
    };

    quint32 record; // at which it was made
    Kind kind;
    bool ofResistance; // or else of power
    Review review;     // that is complete
    float target, tolerance;

    bool flagsRow() const { return kind <= OutsideTolerance; }
    quint32 subject() const { return kind == BadPause ? record - 1 : record; }
    // `row` is the subject's, from 0; a record that the filter hides has none.
    QString text(quint32 RecNum, std::optional<qsizetype> row) const;
};
using Findings = SharedList<Finding>;

} // namespace viewer
