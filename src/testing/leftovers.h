#pragma once

#include <QByteArrayList>

namespace test {

// Programs that the system starts outlive it, and would outlive the tests too. From now on they become this
// process's children when their starter ends.
void keepLeftovers();
// How each was started, as "TvkEVcontroller 2 TG".
QByteArrayList leftovers();
// The process whose start had these words in it; 0 without one.
qint64 idOfLeftover(QByteArrayView words);
// As a crash does. All, or those whose start had these words in it.
void endLeftovers(QByteArrayView words = {});

} // namespace test
