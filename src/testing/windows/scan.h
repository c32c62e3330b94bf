#pragma once

#include <QStringList>
#include <QWidget>

namespace test {

// Types into what has the focus, as a barcode scanner does: by their stamps the keys come at once, however
// long the machine takes over them. With a gap it types as people do.
void scan(QWidget &window, const QString &code, int gapMs = 0);
// One code after the other. From the first key of one to that of the next it takes `everyMs`.
void scanSeveral(QWidget &window, const QStringList &codes, int gapMs, int everyMs);
// On a desktop with a keyboard for other than Latin letters: the keys that have the places of `keys` in the
// United States arrive as `letters`.
void typeAbroad(QWidget &window, const QString &keys, const QString &letters, int gapMs = 10);

} // namespace test
