#pragma once

#include "records/fields.h"

// A procedure step as a fixed row: the record of binary procedure files and of the copy in a data file.
namespace records {

#pragma pack(push, 1)

struct LimitParam {
    Text8<8> Mode;
    Text8<8> Value;
};

struct EndParam {
    Text8<8> SType;
    Text8<3> Oper;
    Text8<16> Value;
    Text8<3> Step;
    u16 aiId; // 1 for an end on a CAN signal
};

struct ReportParam {
    Text8<8> SType;
    Text8<8> Value;
};

struct StepParam {
    Text8<8> SType;
    Text8<8> Mode;
    Text8<8> Value; // a longer file name goes on in bytes 48 to 71
    u8 Spare1[2];
    char Range;
    char Option1, Option2, Option3, Option4;
    u8 Spare2;
    std::array<LimitParam, 4> Limit;
    std::array<EndParam, 16> Ends;
    std::array<ReportParam, 8> Report;
    Text8<80> Listing;
};

#pragma pack(pop)

// A step's time, and its charge and energy, begin at zero with it, unless these options say that they go on
// from the step before. For a StepParam, and for the row of a procedure that it is made from.
bool keepsStepTime(const auto &step)
{
    return step.Option1 == 'Y';
}

bool keepsCounters(const auto &step)
{
    return step.Option2 == 'Y';
}

static_assert(sizeof(EndParam) == 32 && offsetof(EndParam, Value) == 11 && offsetof(EndParam, Step) == 27);
static_assert(sizeof(StepParam) == 816 && offsetof(StepParam, Range) == 26);
static_assert(offsetof(StepParam, Limit) == 32 && offsetof(StepParam, Ends) == 96);
static_assert(offsetof(StepParam, Report) == 608 && offsetof(StepParam, Listing) == 736);

} // namespace records
