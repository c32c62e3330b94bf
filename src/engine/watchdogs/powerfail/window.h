#pragma once

#include "platform/processes/instancelock.h"
#include "widgets/windows/dialog.h"

class QLabel;

namespace engine::watchdogs {

struct PowerFailView {
    QString presentTime;
    QString stateLine;
    QString limitLine;
    bool offersExit = true;
};

class TPowerFailForm : public widgets::Dialog
{
public:
    explicit TPowerFailForm(std::function<void()> exitProgram);

    void display(const PowerFailView &view);

private:
    // Tells the formation shell that the tester waits for its power.
    const Result<std::optional<platform::InstanceLock>> m_sign =
        platform::InstanceLock::tryAcquire("TPowerFailForm");
    std::array<QLabel *, 3> m_lines;
    QPushButton *m_exit;
};

} // namespace engine::watchdogs
