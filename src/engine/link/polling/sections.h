#pragma once

#include "engine/base/unit.h"
#include "records/forward.h"

#include <QByteArray>

// What goes into the data file with a data point.
namespace engine::link {

inline constexpr quint16 extraSectionsType = 1; // of base::DataExtension

Unit &sectionsUnit();

// The sections that follow the point: type, length and data each. Most points have none. A point that takes
// the place of the last one takes over what only that has told.
QByteArray takeExtraSections(int channel, bool replacesLast = false);
void recordWithSections(int channel, const records::VBchInfoType &point);

} // namespace engine::link
