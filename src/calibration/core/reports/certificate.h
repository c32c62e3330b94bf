#pragma once

#include "calibration/core/results/criteria.h"

namespace calibration {

// What a certificate says, ready to be printed: nothing but what was measured and what the operator entered.
struct Certificate {
    struct Section {
        QString title;
        QStringList columns; // none for labels with their texts
        std::vector<QStringList> rows;
    };
    std::vector<Section> sections;
    QStringList notes; // for the operator: what it lacks
};

// What was left so is true of the constants in force only. Refuses a certificate without any verified point,
// or that is dated before its last one.
Result<Certificate> certificateOf(const Tester &tester, const Settings &settings,
                                  const AdvancedVerify &advanced, const VerifyData &all);

} // namespace calibration
