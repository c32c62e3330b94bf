#pragma once

#include "records/fields.h"

#include <QStringView>

// What the texts of a step mean to the PC.
namespace engine::exec {

// The index of the name in link::limitModeNames; 0 for any other text.
int stepModeOf(const records::Text8<8> &name);

// Field `index` of a value such as "3/0.05/10", as a number. A text without "/" has its number in fields 0
// and 1.
double numberInField(QStringView value, int index);

} // namespace engine::exec
