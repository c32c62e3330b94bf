#pragma once

#include "formation/core/model.h"
#include "widgets/windows/dialog.h"

namespace formation {

// Asks whether a command is for one tray location or for all.
class TConfirmForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TConfirmForm(const QString &question, TrayPlace place, QWidget *parent);

    std::optional<Target> ask(); // nothing when the operator cancels

private:
    const TrayPlace m_place;
    Target m_target;
};

} // namespace formation
