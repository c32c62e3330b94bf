#pragma once

#include "engine/instruments/scheduler/driver.h"

#include <map>
#include <memory>

namespace engine::instruments {

class InstrumentDisplay;
class InstrumentLibrary;
struct UnitContext;
struct WindowLook;

// Makes the drivers of one tester. Units of one type share their window and their library.
class DriverFactory
{
public:
    // Null for a unit that can't be driven.
    std::unique_ptr<FraDriver> operator()(FraSettings &settings, int FRANum);

private:
    UnitContext contextOf(FraSettings &settings, int FRANum, const WindowLook &look);
    std::shared_ptr<InstrumentLibrary> library(const QString &name);

    std::map<FraType, std::shared_ptr<InstrumentDisplay>> m_displays;
    std::map<QString, std::shared_ptr<InstrumentLibrary>> m_libraries;
};

} // namespace engine::instruments
