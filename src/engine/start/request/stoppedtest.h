#pragma once

#include "engine/base/neighbours/stoppedtest.h"

#include <QByteArray>

namespace engine::start {

struct StoppedTest : neighbours::StoppedTest {
    explicit StoppedTest(int channel);

    QByteArray procedureCopy;
};

} // namespace engine::start
