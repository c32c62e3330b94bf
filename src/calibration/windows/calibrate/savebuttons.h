#pragma once

#include "calibration/core/constants/saving.h"
#include "calibration/core/session.h"

#include <QWidget>

namespace calibration {

void tellOfSaved(const Tester &tester, const Result<SavedConstants> &saved);

// "S&ave" stores the new constants of what is ticked. "Default", in a service installation, makes new ones
// first that change nothing.
class SaveButtons final : public QWidget
{
    Q_OBJECT

public:
    explicit SaveButtons(Session &session);

Q_SIGNALS:
    void saved();

private:
    void SaveChCalButtonClick(bool setsDefaults);

    Session &m_session;
    Sequence m_steps;
};

} // namespace calibration
