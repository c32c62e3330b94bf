#pragma once

#include "formation/windows/common/shell.h"

namespace formation {

// From the operator's click, or the scanned location, to the running tray.
class TrayStarter : public QObject
{
    Q_OBJECT

public:
    static constexpr char noTrayChosen[] = "Choose a tray location first.";

    TrayStarter(Shell &shell, QWidget *parent);

    void start(TrayPlace place); // returns at once; nothing happens while another start is being prepared

Q_SIGNALS:
    // Somebody goes on at another location, whose label has ended the start; the next one may begin.
    void leftFor(const QString &locationLabel);

private:
    bool mayStart(TrayPlace place) const;
    void askOperator(TrayPlace place);
    void run(TrayPlace place, const TrayStart &start);

    Shell &m_shell;
    QWidget *const m_parent;
    bool Waiting = false;
};

} // namespace formation
