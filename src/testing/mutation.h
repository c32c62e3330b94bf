#pragma once

#include <QByteArray>

#include <functional>

namespace test {

// Hands `decode` damaged copies of `original` (wrong bytes, extreme numbers, pieces lost or doubled, a torn
// end) for TREVIK_MUTATION_MS milliseconds, 300 by default. The rounds are the same in every run;
// TREVIK_MUTATION_SEED starts at another one.
void forEachMutation(const QByteArray &original, const std::function<void(const QByteArray &)> &decode);

} // namespace test
