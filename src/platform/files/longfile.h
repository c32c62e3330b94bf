#pragma once

#include "platform/result.h"

#include <functional>

namespace platform {

// replaceFile() for more than should be in memory at once. `nextPiece` is asked until it gives an empty
// piece; when it fails instead, the target stays as it was.
Result<void> replaceFileInPieces(const QString &path, const std::function<Result<QByteArray>()> &nextPiece);
// The same for text: in Windows-1252, or in UTF-8 behind a mark where the first piece has a letter that it
// lacks.
Result<void> replaceTextInPieces(const QString &path, const std::function<Result<QString>()> &nextPiece);

} // namespace platform
