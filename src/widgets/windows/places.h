#pragma once

#include <QList>
#include <QUrl>

namespace widgets {

// What a file dialog offers beside its files: the drives that answer within a second, the network and the
// user's own folder. The boards are polled meanwhile.
QList<QUrl> places();

} // namespace widgets
