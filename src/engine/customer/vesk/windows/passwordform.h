#pragma once

#include "engine/customer/vesk/station.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace engine::customer::vesk {

// Changes the password of that role, and logs the administrator out.
class TVESKPWForm : public widgets::Dialog
{
public:
    TVESKPWForm(Station &station, Mode PWtype, QWidget *parent);

private:
    bool changePassword();

    Station &m_station;
    Mode m_role;
    QLineEdit *m_present, *m_new, *m_repeated;
};

} // namespace engine::customer::vesk
