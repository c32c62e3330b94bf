#pragma once

#include "formation/core/settings.h"

#include <optional>

class QWidget;

// The file dialogs of tray layouts and system layouts, each in its folder.
namespace formation {

std::optional<QString> chooseTrayLayoutToOpen(QWidget *parent, const TShellSettings &settings);
std::optional<QString> chooseTrayLayoutToSave(QWidget *parent, const TShellSettings &settings,
                                              const QString &proposal);
std::optional<QString> chooseSystemLayoutToOpen(QWidget *parent, const TShellSettings &settings);
std::optional<QString> chooseSystemLayoutToSave(QWidget *parent, const TShellSettings &settings,
                                                const QString &proposal);

} // namespace formation
