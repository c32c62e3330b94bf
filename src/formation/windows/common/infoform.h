#pragma once

#include "widgets/windows/dialog.h"

namespace formation {

// Shows a text for a moment and takes no key.
class TInfoForm : public widgets::Dialog
{
    Q_OBJECT

public:
    static void showBarcode(QWidget *parent, const QString &code);

private:
    TInfoForm(const QString &title, const QString &text, QWidget *parent);
};

} // namespace formation
