#pragma once

#include "records/devices/auxiliary.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace calibration {

// The calibration of one input, typed by hand.
class TAiDevelopForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TAiDevelopForm(QWidget *parent);

    void showInput(int number, const records::AiParam &input);

Q_SIGNALS:
    void typed(const records::AiParam &input);

private:
    void store();

    records::AiParam m_input{};
    std::vector<QLineEdit *> m_fields;
};

} // namespace calibration
