#pragma once

#include "platform/result.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

namespace jsonprobe {

class TMainForm;
struct Template;

// The channels from 0, in the order of their starts: those of `selection` ("1-4,9", "all"), or without one
// those of `list` ("5,1,5").
Result<std::vector<int>> startList(const QString &selection, const QString &list, int channels);

// Starts one regime on many channels, through the main window. Both stay usable meanwhile.
class TRegimeForm : public widgets::Dialog
{
public:
    explicit TRegimeForm(TMainForm &main);

private:
    void StartButtonClick();
    Result<void> startAll();
    Result<void> startIfAvailable(int channel);
    Result<QString> exchange(const Template &request, int channel = 0);

    TMainForm &m_main;
    QLineEdit *ChansEdit, *RegimeEdit, *CSVEdit;
    widgets::NumberField *TimeEdit;
    QPushButton *StartButton;
};

} // namespace jsonprobe
