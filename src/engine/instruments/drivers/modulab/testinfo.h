#pragma once

#include "engine/instruments/drivers/outside/display.h"

// What the tester makes of a ModuLab's experiment.
namespace engine::instruments {

// Its place in formats::externalBoosters. One that isn't listed scales like none.
int boosterIndexOf(const formats::ModuLabExperiment &experiment);

struct TestInfo {
    BoxTexts texts;
    bool hasAdvancedOptions = false;
    bool wantsSavingAgain = false; // an older editor wrote it for a booster, and did not scale it
};

TestInfo testInfoOf(const formats::ModuLabDocument &document, const QString &path);
QString pointRangeText(int rangeIndex, float BoosterIscale);

WindowLook moduLabLook();

} // namespace engine::instruments
