#pragma once

#include <QWidget>

namespace test {

// Types into what has the focus, as a barcode scanner does: by their stamps the keys come at once, however
// long the machine takes over them. With a gap it types as people do.
void scan(QWidget &window, const QString &code, int gapMs = 0);

} // namespace test
