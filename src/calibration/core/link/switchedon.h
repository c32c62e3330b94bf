#pragma once

#include "calibration/core/tester/tester.h"

#include <set>

namespace calibration {

// What this program has switched on and not off again. The disk has it too: channels and sources go on when
// the program is killed, and its next start has to find them.
class SwitchedOn
{
public:
    explicit SwitchedOn(const Tester &tester) : m_tester(tester) {}

    // What an earlier program has left.
    Result<void> load();

    bool holds(const QString &name) const { return m_names.contains(name); }
    void note(const QString &name, bool isOn);

private:
    const Tester &m_tester;
    std::set<QString> m_names;
};

} // namespace calibration
