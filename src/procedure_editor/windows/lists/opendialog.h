#pragma once

#include <QString>

#include <optional>

class QWidget;

namespace editor {

// Lists the local procedures, beside those of the master folder if there is one, and brings them up to date
// as the settings say. The path of the one that the user chose.
std::optional<QString> chooseProcedure(QWidget *parent);

} // namespace editor
