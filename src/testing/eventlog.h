#pragma once

#include <QString>

#include <vector>

namespace test {

struct Event {
    int type = 0, code = 0;
    int channel = -1, board = -1;
    int p1 = 0, p2 = 0, p3 = 0;
};

// What SysEvent.log in that folder holds, in the order of its slots.
std::vector<Event> eventsIn(const QString &systemFolder);
int countEventsIn(const QString &systemFolder, int type, int code);

} // namespace test
