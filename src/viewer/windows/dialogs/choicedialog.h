#pragma once

#include "widgets/windows/dialog.h"

namespace viewer {

enum class Ending { Ok, Cancel, CloseBox };

// A dialog whose caller tells the Cancel button from the window's close box.
class ChoiceDialog : public widgets::Dialog
{
public:
    using Dialog::Dialog;

protected:
    // "OKBtn" closes only when `check` agrees.
    void addButtons(const QString &ok, const QString &cancel, std::function<bool()> check);
    Ending run();
    // Tells why, and hands the field to the user. Always false.
    static bool refuse(const QString &why, QWidget *field = nullptr);

private:
    bool m_cancelled = false;
};

} // namespace viewer
