#pragma once

#include <QByteArray>

// What goes into the data file with a data point.
namespace engine::link {

inline constexpr quint16 extraSectionsType = 1; // of base::DataExtension

// The sections that follow the point: type, length and data each. Empty for most points.
QByteArray takeExtraSections(int channel);

} // namespace engine::link
