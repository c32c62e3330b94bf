#pragma once

#include "formats/procedure/steprows.h"

#include <span>

// What the notes of a procedure's steps ask of a battery, and how it has done so far. Steps count from 0.
namespace engine::customer {

inline constexpr int noStep = -1;

struct PelmarCriterion {
    bool Calculated = false, Passed = false;
    int Step = noStep;
    QChar Oper; // "=" never fails
    float Value = 0, Reading = 0;

    bool hasFailed() const { return Calculated && !Passed; }
};

struct PelmarVerdict {
    bool Calculated = false, Passed = false;
    int Step = noStep; // the last End step
    QString FailCode, FailCodeValueS;
};

struct TPelmarData {
    bool Loaded = false;
    QString dataFileName; // of the test that this belongs to
    int LastStep = noStep;
    quint8 LastRF2 = 0;
    float LastVoltage = -1;
    bool knowsItsFile = false; // with what an earlier run of the program has recorded
    bool hasFailed = false;    // and goes to its End, unless somebody changes its procedure or step
    qint64 sentToEndUs = 0;    // by base::PerfCounterUs()

    struct : PelmarCriterion {
        QString ID;
        bool isSilent = false; // a register has given no reading in the step at hand
        bool isUnseen = false; // some of that step's readings are not known
    } SMB;
    struct : PelmarCriterion {
        float V1 = 0, V2 = 0, V3 = 0, I2 = 0; // before, under and after the load
    } DCIR;
    PelmarCriterion Capacity, Voltage;

    struct { // the record before the test went past its pass step
        bool Calculated = false;
        quint8 RF2 = 0;
        float Voltage = 0;
    } NotPassed;
    struct {
        bool Passed = false;
        int Step = noStep, FailStep = noStep;
    } PassStep;
    PelmarVerdict FinalEndStep;
};

// Row 0 holds no step.
TPelmarData criteriaOf(std::span<const formats::StepParamStr> rows);

// The procedure of a test may change while that stands. What has been judged stays.
void takeCriteria(TPelmarData &data, std::span<const formats::StepParamStr> rows);

} // namespace engine::customer
