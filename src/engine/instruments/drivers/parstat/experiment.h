#pragma once

#include "engine/instruments/drivers/outside/display.h"

// A ParSTAT's set-up file as its library and its window want it.
namespace engine::instruments {

QString commonParams(const SweepFile &file);
QString BuildPotentiostaticParams(const SweepFile &file, bool hasBooster);
QString BuildGalvanostaticParams(const SweepFile &file);

WindowLook parStatLook();
BoxTexts parStatSetupTexts(const SweepFile &file);

} // namespace engine::instruments
