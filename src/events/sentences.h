#pragma once

#include <QString>

namespace events {

// The wording of an event, with the names of the record's values in braces; empty when it has none.
QString sentenceOf(int type, int code);

} // namespace events
