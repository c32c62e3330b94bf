#pragma once

#include <QString>

#include <optional>

class QWidget;

namespace editor {

// Edits and saves FRA files, beginning with `FRAProcName`. The path that the step is to get; nothing after
// Cancel.
std::optional<QString> setUpFra(QWidget *parent, const QString &FRAProcName);

} // namespace editor
