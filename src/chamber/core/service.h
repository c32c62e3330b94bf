#pragma once

#include "chamber/core/driver.h"

#include <condition_variable>
#include <thread>

namespace chamber {

// Gives each line of a driver its thread, and each chamber on it its turns: first a stop that waits, then the
// set point and the reading.
class Service
{
public:
    Service(Host &host, std::unique_ptr<Driver> driver);
    ~Service();
    Q_DISABLE_COPY_MOVE(Service)

    Driver &driver() const { return *m_driver; }
    void wake(int chamber); // it has a new order

private:
    class Line;

    std::unique_ptr<Driver> m_driver;
    std::map<QString, std::unique_ptr<Line>> m_lines;
    std::map<int, Line *> m_lineOf;
};

} // namespace chamber
