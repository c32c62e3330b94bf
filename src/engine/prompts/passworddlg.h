#pragma once

#include "passwords/passwords.h"

#include <optional>

class QWidget;

namespace engine::prompts {

// Shows `TPasswordDlg` and waits. The text as it stands, or nothing after Cancel.
std::optional<QString> askPassword(QWidget *parent);

// With this system's System.ini. One that can't be read is named to the operator, and matches nothing.
bool matchesSetting(const passwords::Setting &setting, const QString &typed);

// Whether the operator gave the customer-service password in that dialog.
bool askServicePassword(QWidget *parent);

} // namespace engine::prompts
