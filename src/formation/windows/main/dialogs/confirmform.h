#pragma once

#include "formation/core/model.h"
#include "widgets/windows/dialog.h"

namespace formation {

// Asks whether a command is for one tray location or for all.
class TConfirmForm : public widgets::Dialog
{
    Q_OBJECT

public:
    // Without a place it is only for all, and Enter does so only where that harms nothing.
    enum class Enter { OneTray, AllToo };
    TConfirmForm(const QString &question, std::optional<TrayPlace> place, Enter enter, QWidget *parent);

    std::optional<Target> ask(); // nothing when the operator cancels

private:
    Target m_target;
};

} // namespace formation
