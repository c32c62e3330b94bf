#pragma once

#include "records/screens.h"

#include <QString>

namespace engine::base {

struct StateLook {
    QStringView name;
    records::Color textColor = 0;
    records::Color backColor = 0;
};

} // namespace engine::base
