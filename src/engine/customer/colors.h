#pragma once

#include <QColor>

namespace engine::customer::Colors {

inline constexpr QColor white(255, 255, 255), black(0, 0, 0), red(255, 0, 0), lime(0, 255, 0),
    yellow(255, 255, 0), aqua(0, 255, 255), fuchsia(255, 0, 255), silver(192, 192, 192), grey(128, 128, 128);

} // namespace engine::customer::Colors
