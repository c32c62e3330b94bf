#pragma once

#include <QtGlobal>

#include <array>

// The library TvkAutoTestLIB, which drives the displays of the test fixtures on the auxiliary boards. It is
// opened by name, and only on a tester with the R340 option. It has no wire of its own: the front end
// collects its messages and sends them. On the UI thread only.
namespace autotest {

inline constexpr qint32 interfaceVersion = 3;
inline constexpr char libraryName[] = "TvkAutoTestLIB";

using DisplayData = std::array<char, 16>;
using BoardMessage = std::array<char, 65>; // a short request from its first tag byte on, and a spare byte

extern "C" {

qint32 AutoDisplayVersion();

// Shows the data on the display of that auxiliary board (from 0) if they are a text, and a new one.
void HandleAutoDisplayData(const qint16 *auxBoard, const DisplayData *data);

// 1 when it has put a message for that auxiliary board, which is `board` among all boards; else 0.
quint8 ReturnAutoDisplayData(const qint16 *auxBoard, const qint16 *board, BoardMessage *message);
}

} // namespace autotest
