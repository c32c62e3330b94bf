#pragma once

#include "engine/start/compiler/step/context.h"
#include "records/procedures/endkinds.h"

namespace engine::start {

// An end or a report, before it is scaled.
struct Condition {
    Side side = Side::Charge;
    bool isEnd = false;
    int index = 0; // in its list
    int kind = records::EndKind::None;
    int oper = Operator::Equal;
    std::span<const char> text;
};

// Fills in all of the record but its goto. What only the PC can evaluate becomes a condition that is never
// met.
Refusable<void> EncodeStepLimits(StepCompileContext &context, const Condition &condition,
                                 records::dlERParam &Er);

// A pattern of digital lines; one that touches none where the PC serves the lines.
records::u16 boardPattern(const CompileTarget &target, std::span<const char> pattern, int softwareBoards);

} // namespace engine::start
