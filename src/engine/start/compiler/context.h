#pragma once

#include "engine/start/compiler/compiler.h"
#include "engine/start/compiler/events.h"
#include "platform/bytes.h"
#include "platform/text.h"

// What the phases of BuildBoardStepTable share.
namespace engine::start {

enum class Side { Charge, Discharge };

inline constexpr int autoRangeCode = 0; // the board chooses
inline constexpr int fullRangeCode = 4;
inline constexpr int rangeCount = 4;
inline constexpr records::u16 autoRangeBit = 0x1000; // of a compiled step's SType

struct StepCompileContext {
    const CompileTarget &target;
    records::StepParam Step; // a copy: some phases rewrite it
    int StepNumber = 0;
    records::dlAlgParam &StepAlg;
    QByteArray &EndArea;

    int StepType = 0;
    int RangeCode = fullRangeCode;
    double StepRangeRatio = 1;
    float TickLength = 0; // hundredths of a second
    float TickCorrection = 0;
    bool VoltageGeEnd = false;

    bool AutoRange() const { return RangeCode == autoRangeCode; }

    records::CdParm parameters(Side side) const
    {
        return side == Side::Charge ? target.channel.chg : target.channel.dis;
    }

    // The ratios of both directions stand on the charge side.
    double rangeRatio(int range) const
    {
        const records::CdParm &chg = target.channel.chg;
        return range == 1 ? chg.Ratio1 : range == 2 ? chg.Ratio2 : range == 3 ? chg.Ratio3 : chg.Ratio4;
    }

    double fullScale(Side side) const { return parameters(side).Imax / StepRangeRatio; }

    Refusable<double> value(std::span<const char> field) const
    {
        return ParseStepValue(platform::fieldText(field), target.rates);
    }

    template<platform::Record T>
    void AppendToEndArea(const T &record)
    {
        EndArea.append(platform::bytesOf(record));
    }
};

// The codes of the step types that the compiler tells apart.
namespace StepKind {
enum : int { Charge = 1, Discharge = 2, Rest = 4, End = 7 };
}

namespace EndKind {
enum : int {
    None = 0,
    StepTime = 1,
    TestTime = 2,
    Current = 4,
    Voltage = 5,
    NoReport = 20,
    AutoRangeCurrent = 38
};
}

namespace Operator {
enum : int { Equal = 1, AtLeast = 2, AtMost = 3, Plus = 4, Minus = 5 };
}

// -1 for a name that is not in the vocabulary.
int stepKindOf(const records::StepParam &step);
int endKindOf(const records::Text8<8> &name);

int operatorOf(const records::EndParam &end);

inline bool isBlank(std::span<const char> field)
{
    return platform::trimmedText(field).isEmpty();
}

} // namespace engine::start
