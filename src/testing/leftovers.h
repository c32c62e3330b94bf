#pragma once

namespace test {

// Programs that the system starts outlive it, and would outlive the tests too. From now on they become this
// process's children when their starter ends.
void keepLeftovers();
void endLeftovers();

} // namespace test
