#pragma once

#include "frontend/start/rules/entries.h"
#include "platform/result.h"

#include <QStringList>

#include <functional>
#include <optional>
#include <tl/expected.hpp>

namespace frontend::start {

struct Refusal {
    QString text;  // empty: the operator lacks the right, and has been told
    QString field; // takes the focus
};

using Verdict = tl::expected<void, Refusal>;

inline tl::unexpected<Refusal> refusal(QString text, QString field = {})
{
    return tl::unexpected(Refusal{std::move(text), std::move(field)});
}

// The archived files that a mask finds. A large archive takes longer to read than the boards can wait.
using ArchiveSearch = std::function<QStringList(const QString &mask)>;

// Every check of a start or jump, in their order. The procedure to start: for a regime, its first.
tl::expected<QString, Refusal> checkStart(const StartEntries &entries, const ArchiveSearch &search);

// It is offered for one channel, but others may have been marked since: they would be tested by its battery's
// data.
Result<void> checkCanPosition(const StartEntries &entries);

// A called waveform has no steps that a jump could lead to.
Result<void> checkPlaysNoWaveform(int channel);

// Whether its steps wait for signals from a CAN bus that the test won't read.
bool lacksCanProfile(const StartEntries &entries);

// The files of procedures that it would call, but that don't exist.
QStringList missingCalls(const StartEntries &entries);

// Whether it would wait in a step "E-Chamber", since its page offers no chamber.
bool lacksChamber(const StartEntries &entries);

// In °C, to which its steps would heat a chamber. Nothing where they set none, and for a jump: the test has
// begun with them.
std::optional<double> hottestChamber(const StartEntries &entries);

// The cycles behind which all procedures of a regime but the one that runs are cut short; 0 for none.
int cyclesOfAllProcedures(const StartEntries &entries);

} // namespace frontend::start
