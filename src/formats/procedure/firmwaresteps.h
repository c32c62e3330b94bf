/*
 * Describes the packed records of four step tables byte for byte, with TFWproc holding the tables
 * of one procedure together.
 */
#pragma once

#include "formats/wideint.h"

#include <vector>

// A procedure as the firmware ran it: the step tables of an NG data file.
namespace formats {

#pragma pack(push, 1)

struct TFWTest {
    quint8 step_type; // an index into ng::stepTypes
    quint8 mode;      // bit flags
    quint8 range;
    quint8 options; // bit flags
    quint32 i_limit;
    quint16 v_limit;
    quint64 p_limit;
    quint64 r_limit;
    quint16 end_stop_indx, end_start_indx;
    quint16 rpt_stop_indx, rpt_start_indx;
};

struct TFWEnd {
    struct Comparison {
        quint32 compare_val_low;
        quint16 compare_val_hi;
        quint32 compare_time;
    };
    struct Timer {
        quint64 timedelta2apply;
        quint16 timer_interrupt_divisor;
    };

    quint8 oper;
    quint8 goto_step;
    quint16 end_type;
    // The three readings share the same 10 bytes: 4 + 2 + 4 for a comparison, 8 + 2 for a timer.
    // T80Bit must take 10 too, or the size check below fails.
    union {
        T80Bit delta2apply;
        Comparison comparison;
        Timer timer;
    };
};

struct TFWRpt {
    quint8 rpt_type;
    quint8 value_shift;
    quint64 delta2apply;
};

struct TFWAMLP {
    quint8 ControlBits;
    quint8 RepeatCount;
    quint16 Setpoint;
    quint16 Duration_us;
};

#pragma pack(pop)

// The fields before p_limit take 4 + 4 + 2 = 10 bytes. With the usual alignment it would move to
// 16, so a change in packing or field order stops the build here.
static_assert(sizeof(TFWTest) == 34 && offsetof(TFWTest, p_limit) == 10
              && offsetof(TFWTest, end_stop_indx) == 26);
static_assert(sizeof(TFWEnd) == 14 && offsetof(TFWEnd, delta2apply) == 4);
static_assert(sizeof(TFWRpt) == 10 && sizeof(TFWAMLP) == 6);

struct TFWproc {
    std::vector<TFWTest> FWTest;
    std::vector<TFWEnd> FWEnd;
    std::vector<TFWRpt> FWRpt;
    std::vector<TFWAMLP> FWAMLP;
};

} // namespace formats
